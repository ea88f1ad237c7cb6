#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// Adds the bands of a crossover up again.
class CMultibandMixer {
public:
    static constexpr int kBands = 7;
    static constexpr int kUnity = 256;

    CMultibandMixer() { gains_.fill(kUnity); }

    void SetGain(int band, int32_t gain) { gains_[static_cast<size_t>(band)] = gain; }

    // Bands first to end - 1; silence when there are none.
    void Mix(const int32_t* const* bands, int32_t* output, int first, int end, int count) const;

private:
    std::array<int32_t, kBands> gains_;
};
