#pragma once

#include <array>
#include <atomic>
#include <cstdint>

// Five equal one-pole low-passes one after another, whose frequency may be moved without a click. As a high-pass it
// returns what they take away.
class CIntOnePoleCascade {
public:
    static constexpr int32_t kWideOpen = 1 << 28;  // the target of stages that pass everything

    void Init(int start);               // frequency at first, in 1/65536 Hz
    void SetTarget(int32_t frequency);  // in 1/65536 Hz; the filters move towards it
    void ProcessLowPass(const int32_t* in, int32_t* out, int count);
    void ProcessHighPass(const int32_t* in, int32_t* out, int count);

    // What a block leaves for the next.
    struct State {
        int32_t frequency = 0;
        std::array<double, 5> stages{};
    };

private:
    std::atomic<int32_t> target_{0};
    State state_;
};
