#pragma once

namespace platform {

// Switches the monitors of the program's display off or on. Input switches them on too. False without a display, and
// with one that has no power management: the screen stays lit.
bool SetMonitorPower(bool on);

}  // namespace platform
