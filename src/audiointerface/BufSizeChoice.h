#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace audiointerface {

// How regularly a device called back with one buffer size. Jitter is in percent of a buffer's time.
struct BufSizeMeasurement {
    int size = 0;         // frames at 44.1 or 48 kHz
    bool isValid = true;  // else it stalled, or once came more than a whole buffer late
    float peakJitter = 0, meanJitter = 0;

    float GetJitterSamples() const { return static_cast<float>(size) * meanJitter * 0.01F; }
};

// What the buffer-size test tells another process.
struct DetectBufSizeResult {
    static constexpr int kBytes = 112;
    enum Verdict : int32_t { kNone = 0, kFound = 1, kNoGoodSize = 2, kNoRate = 3 };
    struct Size {
        float peakJitter = 0, meanJitter = 0;
        int32_t frames = 0;  // at the tested rate; 0: none
    };

    std::array<uint8_t, kBytes> ToBytes() const;

    bool isDone = false;
    std::string status;  // at most 63 characters are sent
    Verdict verdict = kNone;
    Size main, lowLatency, large;
    int32_t sampleRate = 0;
};

// Sets verdict and sizes for the result's sample rate.
void ChooseBufSizes(std::vector<BufSizeMeasurement> measurements, DetectBufSizeResult& result);

}  // namespace audiointerface
