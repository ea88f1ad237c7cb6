#pragma once

#include <cstdint>

namespace nfgui {

// Turns the increments of a wheel or knob into whole steps at a reduction, and keeps the remainder between calls.
class CSpinGear {
public:
    // Another increment or divisor than last time, and so a change of direction, starts from zero. A divisor below 1
    // counts as 1.
    int Step(int increment, int divisor);

    // A strict gear steps only when it has more than the divisor, so a knob that is merely brushed moves nothing.
    void SetStrict(bool strict) { isStrict_ = strict; }

private:
    int lastIncrement_ = 0;
    int lastDivisor_ = 0;
    int64_t accumulator_ = 0;
    bool isStrict_ = true;
};

}  // namespace nfgui
