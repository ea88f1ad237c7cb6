#pragma once

#include "nfguipages/base/GuiWatch.h"
#include "serialcommdev/lcd/CrystalFontzCtrl.h"

namespace nfgui {

class CMenuSettings;

// Backlight and contrast of the appliance's LCD module, as two more settings of the menu. Their values are left where
// the program that drives the module finds them.
class CNfMenuCrystalFontz {
public:
    explicit CNfMenuCrystalFontz(CMenuSettings& settings);

    void SetScreenOn(bool on);  // off: no backlight, whatever the setting

private:
    void WriteLevels();

    serialcommdev::CCrystalFontzCtrl module_;
    CNfParameter& backlight_;
    CNfParameter& contrast_;
    bool isScreenOn_ = true;
    CGuiParameterWatch watch_{[this](CNfParameter&, int) { WriteLevels(); }};
};

}  // namespace nfgui
