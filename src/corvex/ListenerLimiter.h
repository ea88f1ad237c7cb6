#pragma once

#include <array>
#include <cstdint>

#include "corvex/BlockLimits.h"
#include "glisseo/dynamics/NewNatl.h"

// The programme on its way to the stereo generator may peak far above full scale: only the final clipper may take that
// away. This makes the copy for everybody else (sound card, audio sets, monitors), which has to fit 24 bits. The copy
// comes 96 frames later. One for each stream; on the audio thread.
class CListenerLimiter {
public:
    CListenerLimiter();

    // Left and right, valid until the next call.
    int32_t* const* Process(const int32_t* const* programme, int frames);

private:
    std::array<CNewNatl, 2> limiters_;
    std::array<std::array<int32_t, kMaxBlockFrames>, 2> samples_{};
    const std::array<int32_t*, 2> rows_{samples_[0].data(), samples_[1].data()};
};
