#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace nfgui {

// Lengths are samples at 48 kHz; at higher rates they grow, so that the time shown stays the same. The programs keep
// these defaults.
struct CScopeManagerV2Settings {
    int sampleRate = 48000;
    int heavyEnvelope = 9, lightEnvelope = 3;  // time constants of 2^n samples, whatever the rate
    int searchWindow = 1400;
    int traceLength = 2048;
    int maxOversampling = 2, maxZoom = 4;  // steps of a factor of 2
    int ringExtension = 2;                 // the highest rate class
    int decimation = 1;                    // the envelopes keep one value in 2^n
};

// The sample store and trigger of an oscilloscope. It has no level to trigger on: the middle of each trace is the crest
// of the bass in the last 30 ms, or that of the treble where there is hardly any bass. One thread at a time.
class CScopeManagerV2 {
public:
    static constexpr int kUnityGain = 2048;
    static constexpr int kTraceFullScale = 16384;  // points reach twice as far

    explicit CScopeManagerV2(const CScopeManagerV2Settings& settings = {});
    ~CScopeManagerV2();

    void SetRateClass(int rateClass);  // 0 for 44.1 and 48 kHz, one more for each doubling
    void SetZoom(int steps);
    void SetOversampling(int steps);

    void Feed(std::span<const int32_t> samples, int gain);  // 24-bit samples
    std::span<const int16_t> BuildTrace();                  // valid until the next one

private:
    class Lowpass;

    int Scaled(int samples) const { return rateClass_ >= 0 ? samples << rateClass_ : samples >> -rateClass_; }
    int GetEnvelopeShift() const;
    int FindTrigger(int latest) const;
    void Interpolate(int start, int count, int steps);

    const CScopeManagerV2Settings settings_;
    int rateClass_ = 0, zoom_ = 0, oversampling_ = 0;

    std::vector<int32_t> ring_;
    int ringMask_ = 0;  // of the part that this rate class uses
    int write_ = 0;
    std::vector<int32_t> lightEnvelope_, heavyEnvelope_;
    int32_t light_ = 0, heavy_ = 0;

    std::unique_ptr<Lowpass> lowpass_;
    std::vector<float> work_;
    std::vector<int16_t> trace_;
};

}  // namespace nfgui
