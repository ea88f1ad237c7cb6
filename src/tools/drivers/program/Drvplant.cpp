// DRIVER_ROOT=FOLDER Drvplant I|U PATH installs or uninstalls a driver package: a folder of sources for DKMS, with the
// .inf file that PATH names. Installers rely on its exit code being 0; the result is in its last line.

#include <algorithm>
#include <vector>

#include "drivers/DriverTools.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/text/ErrorNumbers.h"

using namespace drivers;

namespace {

std::optional<platform::CDriverStore::Package> ReadPackage(const std::string& description) {
    const auto settings = platform::ReadWholeFile(description.substr(0, description.rfind('/') + 1) + "dkms.conf");
    if (!settings || !platform::ReadWholeFile(description)) return {};
    const std::vector<std::string> lines = SplitString(*settings, '\n');
    const auto valueOf = [&](std::string_view start) {
        const auto line = std::ranges::find_if(lines, [&](const std::string& text) { return text.starts_with(start); });
        std::string value = line == lines.end() ? "" : line->substr(start.size());
        TrimChars(value, "\"' \t\r");
        return value;
    };
    return {{valueOf("PACKAGE_NAME="), valueOf("PACKAGE_VERSION="), description}};
}

}  // namespace

int main(int count, char** arguments) {
    Trace("Drvplant args:");
    for (int i = 1; i < std::min(count, 3); ++i) Trace(TextOf(arguments[i]));
    if (count < 3) return 0;
    const bool installs = EqualNoCase(arguments[1], "I");
    if (!installs && !EqualNoCase(arguments[1], "U")) return 0;

    const auto store = OpenStore();
    const auto package = store ? ReadPackage(TextOf(arguments[2])) : std::nullopt;
    const bool isDone = package && (installs ? store->Install(*package) : store->Uninstall(*package));
    Trace(
        FormatString("Return Value %s: 0x%X", installs ? "Install" : "Uninstall", isDone ? 0 : platform::LastError()));
    return 0;
}
