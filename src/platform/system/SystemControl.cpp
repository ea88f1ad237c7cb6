#include "platform/system/SystemControl.h"

#include <mutex>
#include <utility>

#include "platform/system/Process.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr uint32_t kAcceptTimeoutMs = 30000;
constexpr uint32_t kLookAgainMs = 100;

std::mutex mutex;
SystemControl current;

SystemControl GetCurrent() {
    const std::scoped_lock lock(mutex);
    return current;
}

bool Refuse(int error) {
    SetLastError(error);
    return false;
}

bool ShutDownBySystemd(bool restart, bool force) {
    ProcessStart start{.arguments = {"systemctl", "--no-ask-password", restart ? "reboot" : "poweroff"},
                       .newSession = true};
    if (force) start.arguments.emplace_back("--ignore-inhibitors");
    CProcess request;
    if (!request.Start(start)) return false;
    return request.Wait(kAcceptTimeoutMs) == 0 || Refuse(kErrorPrivilegeNotHeld);
}

// The program that asks the user becomes the wanted one as soon as the user has agreed.
bool StartByPolicyKit(const std::vector<std::string>& arguments) {
    const std::string askingProgram = "pkexec";
    ProcessStart start{.arguments = {askingProgram}, .newSession = true};
    start.arguments.insert(start.arguments.end(), arguments.begin(), arguments.end());
    CProcess process;
    if (!process.Start(start)) return false;
    while (!process.Wait(kLookAgainMs)) {
        for (const ProcessInfo& info : ListProcesses()) {
            if (info.id == process.GetId() && info.name != askingProgram) return true;
        }
    }
    constexpr int kRefused = 126, kNotAllowed = 127;
    const int status = *process.Wait();
    return (status != kRefused && status != kNotAllowed) || Refuse(kErrorCancelled);
}

}  // namespace

void SetSystemControl(SystemControl control) {
    const std::scoped_lock lock(mutex);
    current = std::move(control);
}

SystemControl MakeRealSystemControl() {
    return {ShutDownBySystemd, StartByPolicyKit};
}

bool ShutDownComputer(bool restart, bool force) {
    const auto shutDown = GetCurrent().shutDown;
    return shutDown ? shutDown(restart, force) : Refuse(kErrorAccessDenied);
}

bool StartElevated(const std::vector<std::string>& arguments) {
    const auto startElevated = GetCurrent().startElevated;
    return startElevated ? startElevated(arguments) : Refuse(kErrorAccessDenied);
}

}  // namespace platform
