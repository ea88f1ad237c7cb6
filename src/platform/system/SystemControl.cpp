#include "platform/system/SystemControl.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <utility>

#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/system/Process.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr uint32_t kAcceptTimeoutMs = 30000;
constexpr uint32_t kLookAgainMs = 100;

bool Refuse(int error) {
    SetLastError(error);
    return false;
}

bool Run(std::vector<std::string> arguments) {
    CProcess request;
    if (!request.Start({.arguments = std::move(arguments), .newSession = true})) return false;
    return request.Wait(kAcceptTimeoutMs) == 0 || Refuse(kErrorPrivilegeNotHeld);
}

bool RunSystemctl(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), {"systemctl", "--no-ask-password"});
    return Run(std::move(arguments));
}

bool ShutDownBySystemd(bool restart, bool force) {
    return RunSystemctl({restart ? "reboot" : "poweroff", force ? "--check-inhibitors=no" : "--check-inhibitors=auto"});
}

std::string GetUnitPath(const std::string& name) {
    return "/etc/systemd/system/" + name + ".service";
}

// The unit's user may not exist yet.
bool InstallSystemdUnit(const std::string& name, const std::string& unitText) {
    return WriteWholeFile(GetUnitPath(name), unitText) && Run({"systemd-sysusers"}) &&
           RunSystemctl({"daemon-reload"}) && RunSystemctl({"enable", "--force", name + ".service"});
}

// The package's own unit file lies elsewhere, and stays.
bool RemoveSystemdUnit(const std::string& name) {
    const std::string path = GetUnitPath(name);
    return RunSystemctl({"disable", "--now", name + ".service"}) && (!FileExists(path) || DeleteFile(path)) &&
           RunSystemctl({"daemon-reload"});
}

bool OrderSystemdUnit(const std::string& name, UnitOrder order) {
    return RunSystemctl({order == UnitOrder::Start ? "start" : "stop", name + ".service"});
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

std::mutex mutex;
std::optional<SystemControl> replacement;
std::string lastRefusal;
std::atomic<void (*)(const std::string&)> refusalLog{nullptr};

SystemControl GetCurrent() {
    const std::scoped_lock lock(mutex);
    if (replacement) return *replacement;
    if (!IsInstalled()) return {};
    return {ShutDownBySystemd, StartByPolicyKit, InstallSystemdUnit, RemoveSystemdUnit, OrderSystemdUnit};
}

template <class Act, class... Arguments>
bool Do(const std::string& what, const Act& act, const Arguments&... arguments) {
    if (act) return act(arguments...);
    const std::string text = "Refused to " + what + ": this program is not installed";
    if (const auto log = refusalLog.load()) log(text);
    const std::scoped_lock lock(mutex);
    lastRefusal = text;
    return Refuse(kErrorAccessDenied);
}

}  // namespace

void SetSystemControl(SystemControl control) {
    const std::scoped_lock lock(mutex);
    replacement = std::move(control);
}

bool ShutDownComputer(bool restart, bool force) {
    return Do(restart ? "restart the computer" : "shut the computer down", GetCurrent().shutDown, restart, force);
}

bool StartElevated(const std::vector<std::string>& arguments) {
    return Do("ask for the administrator's rights", GetCurrent().startElevated, arguments);
}

bool InstallUnit(const std::string& name, const std::string& unitText) {
    return Do("install the service " + name, GetCurrent().installUnit, name, unitText);
}

bool RemoveUnit(const std::string& name) {
    return Do("remove the service " + name, GetCurrent().removeUnit, name);
}

bool OrderUnit(const std::string& name, UnitOrder order) {
    const std::string verb = order == UnitOrder::Start ? "start" : "stop";
    return Do(verb + " the service " + name, GetCurrent().orderUnit, name, order);
}

void SetRefusalLog(void (*log)(const std::string& text)) {
    refusalLog = log;
}

std::string GetLastRefusal() {
    const std::scoped_lock lock(mutex);
    return lastRefusal;
}

}  // namespace platform
