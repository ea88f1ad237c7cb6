#pragma once

#include <atomic>
#include <cstdint>
#include <span>

// Gain stage for 24-bit samples in 32-bit words. It ramps to a new gain without a click and adds dither where it
// scales; unity gain leaves the samples untouched. Gains are fixed point, 131072 = 1.0, and at most about +48 dB, up to
// which full scale fits the words.
//
// Process runs on the audio thread, everything else may come from another one.
class CDitheredVolumeControl {
public:
    static constexpr int32_t kUnityGain = 131072;
    enum class Dither { Random = 1, Shaped = 2 };  // white, or weighted towards high frequencies

    CDitheredVolumeControl();
    virtual ~CDitheredVolumeControl() = default;

    // Ramp to the new gain once audio is running; the Immediate forms never ramp.
    void SetGainDb(float gainDb);
    void SetGainLinear(float factor);
    void SetGainDbImmediate(float gainDb);
    void SetGainLinearImmediate(float factor);
    void JumpToTarget();
    // The ramp has a time constant of 2^shift samples, 1024 at first.
    void SetRampShift(int shift);
    void SetDither(Dither dither) { requestedDither_ = dither; }
    void SetHighPrecision(bool on) { highPrecision_ = on; }

    int32_t GetTargetGain() const { return targetGain_; }
    int32_t GetCurrentGain() const { return currentGain_; }

    void Process(int32_t* const* channelData, int channels, int count);

private:
    void SetTarget(int32_t gain, bool immediate);
    void Scale(int32_t gain, int32_t* const* channelData, int channels, int begin, int end);

    std::span<const int16_t> ditherTable_;
    size_t ditherIndex_ = 0;
    std::atomic<int32_t> targetGain_{kUnityGain};
    std::atomic<int32_t> currentGain_{kUnityGain};
    std::atomic<bool> used_{false};  // by Process since the last immediate change
    std::atomic<int> rampShift_{10};
    std::atomic<Dither> requestedDither_{Dither::Shaped};
    Dither activeDither_ = Dither::Shaped;
    std::atomic<bool> highPrecision_{false};
};
