#pragma once

namespace nfgui {

// Whether fingers are told apart from the mouse. The registry value "allow_pointer_api" or the option "no_pointer_api"
// switches that off for panels whose touch driver misbehaves: a finger then drags and opens menus exactly as the mouse
// does.
class CPointerAPI {
public:
    CPointerAPI() = delete;

    static bool IsActive();  // asks the registry once
    static bool ReadAllowedSwitch();
    static void SetDisabled(bool isDisabled);  // whatever the registry says
};

}  // namespace nfgui
