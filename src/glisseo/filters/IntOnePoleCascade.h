#pragma once

#include <array>
#include <atomic>
#include <cstdint>

// Equal one-pole low-passes one after another, whose frequency may be moved without a click. As a high-pass it returns
// what they take away.
class CIntOnePoleCascade {
public:
    static constexpr int kMaxStages = 8;
    static constexpr int32_t kWideOpen = 1 << 28;  // the target of stages that pass everything

    void Init(int start, int stages);   // start: frequency at first, in 1/65536 Hz
    void SetTarget(int32_t frequency);  // in 1/65536 Hz; the filters move towards it
    void ProcessLowPass(const int32_t* in, int32_t* out, int count) { Run<false>(in, out, count); }
    void ProcessHighPass(const int32_t* in, int32_t* out, int count) { Run<true>(in, out, count); }

private:
    template <bool kHighPass>
    void Run(const int32_t* in, int32_t* out, int count);

    std::atomic<int32_t> target_{0};
    int32_t smoothed_ = 0;
    int stages_ = 0;
    std::array<double, kMaxStages> states_{};
};
