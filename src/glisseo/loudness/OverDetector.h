#pragma once

#include <cstdint>
#include <cstdlib>

#include "glisseo/loudness/Itu1770Settings.h"

// Finds overs: some samples in a row at full scale, also across blocks. A converter that clips leaves them.
class COverDetector {
public:
    explicit COverDetector(const Itu1770Settings& settings = {.samples24 = true})
        : threshold_(int64_t{settings.overThreshold} << (settings.samples24 ? 8 : 0)), wanted_(settings.overCount) {}

    bool Find(const int32_t* samples, int count) {
        bool found = false;
        for (int i = 0; i < count; ++i) {
            inARow_ = std::abs(int64_t{samples[i]}) > threshold_ ? inARow_ + 1 : 0;
            found = found || inARow_ >= wanted_;
        }
        return found;
    }
    void Reset() { inARow_ = 0; }

private:
    const int64_t threshold_;
    const int wanted_;
    int inARow_ = 0;
};
