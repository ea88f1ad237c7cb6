#include "nfguilib/tools/SpinGear.h"

#include <algorithm>

namespace nfgui {

int CSpinGear::Step(int increment, int divisor) {
    divisor = std::max(divisor, 1);
    if (increment != lastIncrement_ || divisor != lastDivisor_) accumulator_ = 0;
    lastIncrement_ = increment;
    lastDivisor_ = divisor;
    accumulator_ += increment;

    const int heldBack = isStrict_ ? (accumulator_ > 0) - (accumulator_ < 0) : 0;
    const int64_t steps = (accumulator_ - heldBack) / divisor;
    accumulator_ -= steps * divisor;
    return static_cast<int>(steps);
}

}  // namespace nfgui
