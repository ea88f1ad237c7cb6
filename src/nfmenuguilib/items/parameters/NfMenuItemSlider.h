#pragma once

#include "nfmenuguilib/items/parameters/NfMenuItemParameter.h"

namespace nfgui {

// A number as a bar. Inside it, a row for each size of step: the operator picks one and turns.
class CNfMenuItemSlider : public CNfMenuItemParameter {
public:
    using CNfMenuItemParameter::CNfMenuItemParameter;

    bool IsSubMenu() override { return MayChange(); }
    bool LeavesOthersOnEnter() const override { return false; }
    void OnEnter() override;
    void Paint() override;
    void OnTurn(int steps) override;
    int GetGearRatio() const override { return GetGearRatioForRange(); }

private:
    friend class CNfMenuItemSliderSubItem;
};

}  // namespace nfgui
