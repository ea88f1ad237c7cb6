// CorvexAdmin ACT REQUEST_FILE: the file holds the act's arguments, one a line. Started by the unit corvex-admin@ACT.

#include "admin/AdminActs.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/system/Process.h"
#include "platform/text/Console.h"

namespace {

constexpr uint64_t kLongestRequest = 4096;

int RunProgram(const std::vector<std::string>& arguments) {
    platform::CProcess process;
    return process.Start({.arguments = arguments}) ? *process.Wait() : 1;
}

int Fail(const std::string& text) {
    platform::WriteStandardOutput(text + "\n");
    return 1;
}

}  // namespace

int main() {
    const std::vector<std::string> commandLine = platform::CurrentArguments();
    if (commandLine.size() != 3) return Fail("Usage: CorvexAdmin ACT REQUEST_FILE");
    if (!platform::IsInstalled()) return Fail("Refused: this program is not installed");
    const std::vector<std::string> arguments =
        admin::ParseRequest(platform::ReadWholeFile(commandLine[2], kLongestRequest).value_or(""));
    admin::CAdminActs acts({.root = "", .programFolder = GetModuleFolder(), .run = RunProgram});
    return acts.Do(commandLine[1], arguments) ? 0 : Fail(acts.GetError());
}
