#include "nfcommonlib/system/UacElevation.h"

#include "nfcommonlib/system/OptionTexts.h"
#include "nfcommonlib/system/SystemErrors.h"
#include "platform/ErrorNumbers.h"
#include "platform/File.h"
#include "platform/SystemControl.h"
#include "platform/UserAccounts.h"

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
