#include "platform/system/SystemControl.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <utility>

#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/system/Process.h"
#include "platform/system/Registry.h"
#include "platform/system/TimeService.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr uint32_t kAcceptTimeoutMs = 30000;
constexpr uint32_t kHelperWaitMs = 100;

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

bool ShutDownBySystemd(const ShutdownRequest& request) {
    return RunSystemctl(
        {request.restart ? "reboot" : "poweroff", request.force ? "--check-inhibitors=no" : "--check-inhibitors=auto"});
}

std::string GetUnitPath(const std::string& name) {
    return "/etc/systemd/system/" + name + ".service";
}

// Of the package, or of "cmake --install". A unit of the same name at the administrator's place would hide it, also
// when the next package brings a better one.
bool HasUnitOfPackage(const std::string& name) {
    const std::string program = ProgramPath();
    const std::string library = program.substr(0, program.rfind('/', program.rfind('/') - 1));  // /usr/lib
    return FileExists(library + "/systemd/system/" + name + ".service");
}

// The unit's user may not exist yet.
bool InstallSystemdUnit(const std::string& name, const std::string& unitText) {
    const std::string path = GetUnitPath(name);
    const bool isReady =
        HasUnitOfPackage(name) ? !FileExists(path) || DeleteFile(path) : WriteWholeFile(path, unitText);
    return isReady && Run({"systemd-sysusers"}) && RunSystemctl({"daemon-reload"}) &&
           RunSystemctl({"enable", "--force", name + ".service"});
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
    while (!process.Wait(kHelperWaitMs)) {
        for (const ProcessInfo& info : ListProcesses()) {
            if (info.id == process.GetId() && info.name != askingProgram) return true;
        }
    }
    constexpr int kRefused = 126, kNotAllowed = 127;
    const int status = *process.Wait();
    return (status != kRefused && status != kNotAllowed) || Refuse(kErrorCancelled);
}

// The unit corvex-admin@ACT runs as root and finds its arguments in a file, one a line.
bool AskAdministrator(const std::string& act, const std::vector<std::string>& arguments,
                      const KeepWaiting& keepWaiting) {
    std::string text;
    for (const std::string& argument : arguments) text += argument + "\n";
    CProcess request;
    if (!WriteWholeFile(RuntimeFolder() + "/" + act + ".request", text) ||
        !request.Start({.arguments = {"systemctl", "--no-ask-password", "start", "corvex-admin@" + act + ".service"},
                        .newSession = true})) {
        return false;
    }
    while (keepWaiting()) {
        if (const auto status = request.Wait(kHelperWaitMs)) return *status == 0 || Refuse(kErrorPrivilegeNotHeld);
    }
    request.Terminate(false);
    return Refuse(kErrorCancelled);
}

KeepWaiting ForAWhile() {
    return [start = TickCount()] { return TickCount() - start < kAcceptTimeoutMs; };
}

bool InstallUpdateAsRoot(const std::string& path, const KeepWaiting& keepWaiting) {
    return AskAdministrator("update", {path}, keepWaiting);
}

bool ReplaceProgramAsRoot(const std::string& path) {
    return AskAdministrator("program", {path}, ForAWhile());
}

bool SetTimeServiceAsRoot(bool on, std::vector<std::string> servers) {
    servers.insert(servers.begin(), on ? "on" : "off");
    return AskAdministrator("ntp", servers, ForAWhile());
}

bool ConfigureSnmpAsRoot(const std::vector<std::string>& directives, const KeepWaiting& keepWaiting) {
    return AskAdministrator("snmp", directives, keepWaiting);
}

bool ResetUsbBridgeAsRoot(const std::string& place) {
    return AskAdministrator("usb", {place}, ForAWhile());
}

bool SetZoneBySystemd(const std::string& name) {
    return Run({"timedatectl", "--no-ask-password", "set-timezone", "--", name});
}

bool IsTimeServiceRunning() {
    const TimeService* const service = FindTimeService("");
    return service && RunSystemctl({"is-active", "--quiet", service->unit});
}

bool SetClockBySystemd(const SystemTime& time) {
    if (IsTimeServiceRunning()) return Refuse(kErrorTimeServiceRunning);
    return Run({"timedatectl", "--no-ask-password", "set-time",
                FormatText("%04i-%02i-%02i %02i:%02i:%02i.%03i", time.year, time.month, time.day, time.hour,
                           time.minute, time.second, time.milliseconds)});
}

// HELPER ADAPTER dhcp|static ADDRESS NETMASK GATEWAY, with the engine's own rights.
bool RunNetworkHelper(const NetworkSettings& settings) {
    const auto value = ReadRegistryValue({RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu"}, "NetworkHelper");
    const std::string* const helper = value ? std::get_if<std::string>(&*value) : nullptr;
    if (!helper) return Refuse(kErrorFileNotFound);
    return Run({*helper, settings.adapter, settings.isDhcp ? "dhcp" : "static", settings.address, settings.netmask,
                settings.gateway});
}

std::mutex mutex;
std::optional<SystemControl> replacementControl;
std::string lastRefusal;
std::atomic<void (*)(const std::string&)> refusalLog{nullptr};

SystemControl GetCurrent() {
    const std::scoped_lock lock(mutex);
    if (replacementControl) return *replacementControl;
    if (!IsInstalled()) return {};
    return {ShutDownBySystemd,   StartByPolicyKit,     InstallSystemdUnit,  RemoveSystemdUnit, OrderSystemdUnit,
            InstallUpdateAsRoot, ReplaceProgramAsRoot, SetZoneBySystemd,    SetClockBySystemd, SetTimeServiceAsRoot,
            ConfigureSnmpAsRoot, RunNetworkHelper,     ResetUsbBridgeAsRoot};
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
    replacementControl = std::move(control);
}

bool ShutDownComputer(const ShutdownRequest& request) {
    return Do(request.restart ? "restart the computer" : "shut the computer down", GetCurrent().shutDown, request);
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

bool InstallUpdate(const std::string& path, const KeepWaiting& keepWaiting) {
    return Do("install an update", GetCurrent().installUpdate, path, keepWaiting);
}

bool ReplaceProgram(const std::string& path) {
    return Do("replace the program", GetCurrent().replaceProgram, path);
}

bool SetTimeZone(const std::string& name) {
    return Do("set the time zone", GetCurrent().setTimeZone, name);
}

bool SetLocalTime(const SystemTime& time) {
    return Do("set the clock", GetCurrent().setLocalTime, time);
}

bool SetTimeService(bool on, const std::vector<std::string>& servers) {
    return Do("change the time service", GetCurrent().setTimeService, on, servers);
}

bool ConfigureSnmp(const std::vector<std::string>& directives, const KeepWaiting& keepWaiting) {
    return Do("have snmpd read its settings", GetCurrent().configureSnmp, directives, keepWaiting);
}

bool ApplyNetwork(const NetworkSettings& settings) {
    return Do("change the address of " + settings.adapter, GetCurrent().applyNetwork, settings);
}

bool ResetUsbBridge(const std::string& place) {
    return Do("reset the USB device " + place, GetCurrent().resetUsbBridge, place);
}

void SetRefusalLog(void (*log)(const std::string& text)) {
    refusalLog = log;
}

std::string GetLastRefusal() {
    const std::scoped_lock lock(mutex);
    return lastRefusal;
}

}  // namespace platform
