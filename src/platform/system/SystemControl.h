#pragma once

#include <functional>
#include <string>
#include <vector>

// Acts that reach beyond this program: they end the machine's work or give a program the administrator's rights.
// All go through one record, which refuses everything until the installed program puts the real one in place; so
// neither a test nor a program started from a build folder can switch a computer off.
namespace platform {

struct SystemControl {
    std::function<bool(bool restart, bool force)> shutDown;

    // Starts a program with the administrator's rights once its user agreed.
    std::function<bool(const std::vector<std::string>& arguments)> startElevated;
};

void SetSystemControl(SystemControl control);
SystemControl MakeRealSystemControl();  // for the main function of installed programs, nobody else

// False, with the number in LastError, when refused.
[[nodiscard]] bool ShutDownComputer(bool restart, bool force);
[[nodiscard]] bool StartElevated(const std::vector<std::string>& arguments);

}  // namespace platform
