#pragma once

#include "nfmenuguilib/items/parameters/NfMenuItemParameter.h"

namespace nfgui {

// The current choice of a parameter, and inside it the list of all.
class CNfMenuItemMultistring : public CNfMenuItemParameter {
public:
    using CNfMenuItemParameter::CNfMenuItemParameter;

    bool IsSubMenu() override { return MayChange(); }
    std::string GetClassName() const override { return "CNfMenuItemMultistring"; }
    void OnEnter() override;
    void Paint() override;
    void OnRight() override;
    void OnTurn(int steps) override;
    MenuWheelMode GetWheelMode() const override { return MenuWheelMode::SlowAccelerated; }
    int GetGearRatio() const override { return 1; }

private:
    friend class CNfMenuItemMultistringSubItem;

    void OnParameterChangedInGui() override;
    void BuildChoices();
    void Choose(int index);
};

}  // namespace nfgui
