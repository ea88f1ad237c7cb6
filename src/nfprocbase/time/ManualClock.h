#pragma once

#include <array>

#include "newframeworklib/params/NfParameterCallback.h"
#include "platform/threads/Clock.h"

class CLogMgrClient;
class CNfBuilder;

// The sliders and buttons that set the computer's clock by hand.
class CManualClock final : private CNfParameterCallback {
public:
    explicit CManualClock(CLogMgrClient& log) : log_(log) {}

    void Declare(CNfBuilder& tree, CNfParameter* ntpSwitch);  // on the present page; grey while that switch is on

private:
    enum Half : int { kTime, kDate };

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CManualClock"; }

    void UpdateSliders(Half half);
    void Apply(Half half);

    CLogMgrClient& log_;
    std::array<std::array<CNfParameter*, 3>, 2> sliders_{};  // by half, largest unit first; owned by the tree
};
