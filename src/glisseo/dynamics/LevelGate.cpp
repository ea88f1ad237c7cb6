#include "glisseo/dynamics/LevelGate.h"

#include <algorithm>
#include <cmath>

void CLevelGate::SetThresholds(int slowDbfs, int freezeDbfs, bool samples24) {
    const double fullScale = samples24 ? 0x1p23 : 0x1p15;
    slowThreshold_ = TruncateToInt32(fullScale * std::exp2(slowDbfs / 6.0));
    freezeThreshold_ = TruncateToInt32(fullScale * std::exp2(freezeDbfs / 6.0));
}

CAgc::GateMode CLevelGate::Update(int32_t peak, int count, int holdLength) {
    openHold_ = std::max(openHold_ - count, 0);
    slowHold_ = std::max(slowHold_ - count, 0);
    CAgc::GateMode mode = CAgc::kGateOpen;
    if (peak < freezeThreshold_) {
        mode = CAgc::kGateFrozen;
    } else if (peak < slowThreshold_) {
        mode = CAgc::kGateSlow;
        slowHold_ = holdLength;
    } else {
        openHold_ = holdLength;
    }
    return openHold_ > 0 ? CAgc::kGateOpen : slowHold_ > 0 ? CAgc::kGateSlow : mode;
}
