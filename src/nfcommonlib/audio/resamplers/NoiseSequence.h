#pragma once

#include <array>
#include <cstdint>

// Cheap low-level noise for signals on their way into a filter: a linear congruential generator with 16 bits of state.
// Sixteen steps are taken at once, so that converting samples with it can use vectors.
class CNoiseSequence {
public:
    static constexpr int kLanes = 16;

    explicit CNoiseSequence(uint32_t seed) {
        for (uint32_t& state : states_) {
            state = seed & 0xFFFF;
            seed = seed * kFactor + kIncrement;
        }
    }

    // dest[i] = convert(i, state i), with states from 0 to 65535.
    template <class Convert>
    void Apply(float* dest, int count, Convert convert) {
        int i = 0;
        for (; i + kLanes <= count; i += kLanes) {
            for (int lane = 0; lane < kLanes; ++lane) {
                dest[i + lane] = convert(i + lane, static_cast<int32_t>(states_[lane]));
                states_[lane] = (states_[lane] * kLeap.factor + kLeap.increment) & 0xFFFF;
            }
        }
        for (int lane = 0; i + lane < count; ++lane) {
            dest[i + lane] = convert(i + lane, static_cast<int32_t>(states_[lane]));
        }
    }

private:
    static constexpr uint32_t kFactor = 33845;
    static constexpr uint32_t kIncrement = 25451;
    struct Step {
        uint32_t factor, increment;
    };
    static constexpr Step kLeap = [] {
        Step leap{1, 0};
        for (int i = 0; i < kLanes; ++i) leap = {leap.factor * kFactor, leap.increment * kFactor + kIncrement};
        return leap;
    }();

    std::array<uint32_t, kLanes> states_;
};
