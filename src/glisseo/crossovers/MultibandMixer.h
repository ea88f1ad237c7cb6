#pragma once

#include <cstdint>
#include <vector>

#include "glisseo/mixing/GlidingGain.h"

// Adds the bands of a crossover up again, for any number of channels: mix each of them, then advance once.
class CMultibandMixer {
public:
    static constexpr int kBands = 7;
    static constexpr int kFractionBits = 8;
    static constexpr int kUnity = 1 << kFractionBits;

    void SetGain(int band, int32_t gain) { gains_[band].Set(gain); }

    // Bands first to end - 1; silence when there are none. The output is none of the bands.
    void Mix(const int32_t* const* bands, int32_t* output, int first, int end, int count) const;

    // New gains glide from the first of these calls on, until a restart.
    void Advance(int count);
    void Restart();

private:
    std::vector<CGlidingGain> gains_ = std::vector(kBands, CGlidingGain(kFractionBits));
};
