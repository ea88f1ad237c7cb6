#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

// The few things that the engine needs the administrator for. The unit corvex-admin@ACT does them as root, and trusts
// nothing that the engine says: every argument is checked here, and every signature again.
//
//     update FILE        installs a signed package
//     finish             installs it again when that was cut off; runs at every start of the engine
//     program FILE       puts a signed build in the place of the engine's program
//     ntp on SERVER...   sets the clock by these servers from now on
//     ntp off
//     snmp DIRECTIVE...  gives snmpd the engine's settings and its agent; without any it only reads its files again
//     usb PLACE          restarts the USB-to-UART bridge of a back-panel card
namespace admin {

struct Machine {
    std::string root;           // of its files, without "/" at the end; empty for the real one
    std::string programFolder;  // with "/" at the end
    std::function<int(const std::vector<std::string>& arguments)> run;  // waits; gives the exit status
};

// The arguments in a request file: each line that is not empty, as it stands.
std::vector<std::string> ParseRequest(const std::string& text);

class CAdminActs {
public:
    explicit CAdminActs(Machine machine) : machine_(std::move(machine)) {}

    [[nodiscard]] bool Do(const std::string& act, const std::vector<std::string>& arguments);
    const std::string& GetError() const { return error_; }

private:
    bool Update(const std::string& path);
    bool InstallPending();
    bool ReplaceProgram(const std::string& path);
    bool UseTimeServers(const std::vector<std::string>& servers);
    bool StopTimeService();
    bool ConfigureSnmp(const std::vector<std::string>& directives);
    bool WriteSnmpSettings(const std::string& path, const std::string& text);

    bool TakeSigned(const std::string& path, const std::string& ownPath);
    std::string GetStatePath(const char* name) const { return machine_.root + "/var/lib/corvex-admin/" + name; }
    bool Run(const std::vector<std::string>& arguments);
    bool Fail(const std::string& text);

    const Machine machine_;
    std::string error_;
};

}  // namespace admin
