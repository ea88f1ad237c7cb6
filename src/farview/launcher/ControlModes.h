#pragma once

#include <span>

#include "nfguipages/base/VoDivWindowParams.h"

// The entries of the launcher's three selectors. An entry's value is its index, which is stored.
namespace farview {

struct Choice {
    const char* texts;  // the lengths, with "|" between them
    const char* help;
};

// How the operator works the windows.
struct ControlMode {
    Choice choice;
    bool touchLayout = false;
    bool touchSimulation = false;
    bool presentation = false;
    bool remoteDesktop = false;
    int cursorHideDelayMs = 5000;  // 0: never

    nfgui::CVoDivWindowParams MakeWindowParams() const;
};

std::span<const ControlMode> GetControlModes();
const ControlMode& GetControlMode(int index);  // the mouse, while none is chosen
std::span<const Choice> GetAudioModeChoices();
std::span<const Choice> GetConnectionModeChoices();

}  // namespace farview
