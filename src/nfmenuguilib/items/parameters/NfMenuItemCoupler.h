#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "nfmenuguilib/items/parameters/NfMenuItemParameter.h"

namespace nfgui {

// Moves one group of parameters with the knob and another against it. It shows how far they have moved since it got
// the focus, and leaves alone what the user may not access.
class CNfMenuItemCoupler : public CNfMenuItemParameter {
public:
    using AccessTest = std::function<bool(const CNfParameter&)>;

    explicit CNfMenuItemCoupler(
        CNfParameter& parameter, AccessTest mayAccess = [](const CNfParameter&) { return true; })
        : CNfMenuItemParameter(parameter), mayAccess_(std::move(mayAccess)) {}

    bool LeavesOthersOnEnter() const override { return false; }
    void Paint() override { PaintLine(DescribeBar()); }
    void OnFocusChanged(bool focused) override;
    void OnHide() override;
    void OnTurn(int steps) override;
    int GetGearRatio() const override { return GetGearRatioForRange(); }

private:
    struct Member {
        CNfParameter* parameter;
        int32_t startValue;
        int direction;  // 1 or -1
    };

    const AccessTest mayAccess_;
    std::vector<Member> members_;  // while it has the focus
};

}  // namespace nfgui
