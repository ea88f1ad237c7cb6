#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/threads/Clock.h"

// Acts that reach beyond this program: they end the machine's work, change its services or give a program the
// administrator's rights. All go through one record, which is the real one in an installed program (Installation.h) and
// refuses everything in any other; so neither a test nor a program started from a build folder can change a computer.
// A new act of this kind gets a member here, and a line in the package's polkit rules or an act in tools/admin.
namespace platform {

// snmpd obeys this file as root, so only the administrator writes it.
inline constexpr char kSnmpSettingsPath[] = "/etc/snmp/snmpd.conf.d/corvex.conf";

enum class UnitOrder { Start, Stop };

// Asked several times a second while an act takes its time. False ends the wait, not the act.
using KeepWaiting = std::function<bool()>;

struct NetworkSettings {
    std::string adapter;
    bool isDhcp = false;
    std::string address, netmask, gateway;
};

struct ShutdownRequest {
    bool restart = false;
    bool force = false;  // doesn't wait for programs that ask for a delay
};

struct SystemControl {
    std::function<bool(const ShutdownRequest& request)> shutDown;

    // Starts a program with the administrator's rights once its user agreed.
    std::function<bool(const std::vector<std::string>& arguments)> startElevated;

    // Services of the system, by the names of their units without ".service".
    std::function<bool(const std::string& name, const std::string& unitText)> installUnit;  // starts at every boot
    std::function<bool(const std::string& name)> removeUnit;                                // stops it first
    std::function<bool(const std::string& name, UnitOrder order)> orderUnit;                // waits until it is done

    // Signed files (update/Signature.h). A package restarts the engine on its way.
    std::function<bool(const std::string& path, const KeepWaiting& keepWaiting)> installUpdate;
    std::function<bool(const std::string& path)> replaceProgram;

    std::function<bool(const std::string& name)> setTimeZone;
    std::function<bool(const SystemTime& time)> setLocalTime;  // refused while a time service sets the clock
    std::function<bool(bool on, const std::vector<std::string>& servers)> setTimeService;

    // Has snmpd read its settings again, after these directives have become those of kSnmpSettingsPath. Without any
    // that file stays as it is.
    std::function<bool(const std::vector<std::string>& directives, const KeepWaiting& keepWaiting)> configureSnmp;

    // Every system keeps its addresses in another way, so a program of the station's own does it.
    std::function<bool(const NetworkSettings& settings)> applyNetwork;

    std::function<bool(const std::string& place)> resetUsbBridge;  // of a back-panel card (serial/UsbBridge.h)
};

void SetSystemControl(SystemControl control);  // for tests; an empty member refuses

// False, with the number in LastError, when refused.
[[nodiscard]] bool ShutDownComputer(const ShutdownRequest& request);
[[nodiscard]] bool StartElevated(const std::vector<std::string>& arguments);
[[nodiscard]] bool InstallUnit(const std::string& name, const std::string& unitText);
[[nodiscard]] bool RemoveUnit(const std::string& name);
[[nodiscard]] bool OrderUnit(const std::string& name, UnitOrder order);
[[nodiscard]] bool InstallUpdate(const std::string& path, const KeepWaiting& keepWaiting);
[[nodiscard]] bool ReplaceProgram(const std::string& path);
[[nodiscard]] bool SetTimeZone(const std::string& name);
[[nodiscard]] bool SetLocalTime(const SystemTime& time);
[[nodiscard]] bool SetTimeService(bool on, const std::vector<std::string>& servers);
[[nodiscard]] bool ConfigureSnmp(const std::vector<std::string>& directives, const KeepWaiting& keepWaiting);
[[nodiscard]] bool ApplyNetwork(const NetworkSettings& settings);
[[nodiscard]] bool ResetUsbBridge(const std::string& place);

// A sentence for the operator about each act that was refused because the program is not installed.
void SetRefusalLog(void (*log)(const std::string& text));
std::string GetLastRefusal();  // empty: none yet

}  // namespace platform
