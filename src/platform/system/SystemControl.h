#pragma once

#include <functional>
#include <string>
#include <vector>

// Acts that reach beyond this program: they end the machine's work, change its services or give a program the
// administrator's rights. All go through one record, which is the real one in an installed program (Installation.h) and
// refuses everything in any other; so neither a test nor a program started from a build folder can change a computer.
// A new act of this kind gets a member here, and a line in the package's polkit rules.
namespace platform {

enum class UnitOrder { Start, Stop };

struct SystemControl {
    std::function<bool(bool restart, bool force)> shutDown;

    // Starts a program with the administrator's rights once its user agreed.
    std::function<bool(const std::vector<std::string>& arguments)> startElevated;

    // Services of the system, by the names of their units without ".service".
    std::function<bool(const std::string& name, const std::string& unitText)> installUnit;  // starts at every boot
    std::function<bool(const std::string& name)> removeUnit;                                // stops it first
    std::function<bool(const std::string& name, UnitOrder order)> orderUnit;                // waits until it is done
};

void SetSystemControl(SystemControl control);  // for tests; an empty member refuses

// False, with the number in LastError, when refused.
[[nodiscard]] bool ShutDownComputer(bool restart, bool force);
[[nodiscard]] bool StartElevated(const std::vector<std::string>& arguments);
[[nodiscard]] bool InstallUnit(const std::string& name, const std::string& unitText);
[[nodiscard]] bool RemoveUnit(const std::string& name);
[[nodiscard]] bool OrderUnit(const std::string& name, UnitOrder order);

// A sentence for the operator about each act that was refused because the program is not installed.
void SetRefusalLog(void (*log)(const std::string& text));
std::string GetLastRefusal();  // empty: none yet

}  // namespace platform
