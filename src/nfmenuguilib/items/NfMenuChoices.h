#pragma once

#include <functional>
#include <optional>

#include "nfmenuguilib/tree/NfMenuBase.h"

// What all lists of choices have in common.
namespace nfgui {

// Where so many steps lead from the current one of `count` choices, or from before the first or behind the last when
// that is -1. Grey choices are jumped over; none when there is no step, or it leads off the list.
std::optional<int> StepThroughChoices(int current, int steps, int count, const std::function<bool(int)>& isGrey);

// A line inside such a list: Right and Press choose it, and a turn steps through the list as it does from outside.
class CNfMenuChoiceLine : public CNfMenuBase {
public:
    void OnPress() override { OnRight(); }
    void OnTurn(int steps) override { GetParent()->OnTurn(steps); }
    MenuWheelMode GetWheelMode() const override { return GetParent()->GetWheelMode(); }
    int GetGearRatio() const override { return GetParent()->GetGearRatio(); }
};

}  // namespace nfgui
