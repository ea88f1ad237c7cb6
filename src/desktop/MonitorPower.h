#pragma once

namespace platform {

// Switches the monitors of the program's display off or on. Input switches them on too. Without a display, or with one
// that has no power management, nothing happens.
void SetMonitorPower(bool on);

}  // namespace platform
