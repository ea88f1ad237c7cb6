#include "nfcommonlib/system/programs/UacElevation.h"

#include "nfcommonlib/system/machine/SystemErrors.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "platform/files/File.h"
#include "platform/system/SystemControl.h"
#include "platform/system/UserAccounts.h"
#include "platform/text/ErrorNumbers.h"

bool CUacElevation::IsProcessElevated() const {
    return platform::IsAdministrator();
}

bool CUacElevation::IsRunAsAdmin() const {
    return platform::IsAdministrator();
}

bool CUacElevation::IsUserInAdminGroup() const {
    return platform::IsUserInAdminGroup();
}

bool CUacElevation::RelaunchElevated(std::string& errorText, const std::string& parameters) const {
    std::vector<std::string> arguments = SplitParameters(parameters);
    arguments.insert(arguments.begin(), platform::ProgramPath());
    if (platform::StartElevated(arguments)) return true;
    const int error = platform::LastError();
    errorText = error == platform::kErrorCancelled ? "User refused the elevation" : FormatSystemError(error);
    return false;
}
