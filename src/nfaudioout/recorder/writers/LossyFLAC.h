#pragma once

#include <cstdint>
#include <memory>
#include <random>
#include <vector>

#include "glisseo/fft/FftSpectrum.h"
#include "glisseo/mixing/Delay.h"

struct CLossyFLACSettings {
    struct Band {
        int fromHz, toHz;
    };

    int channels = 2;
    int sampleRate = 48000;
    bool samples24 = false;
    float levelOffsetDb = -6;  // lower keeps more bits
    int minimumBits = 10;
    std::vector<Band> floorBands, peakBands;  // where the noise floor and the peak level are looked for
};

// Follows the lowest and the highest point of one channel's spectrum. A full-scale sine reads 0 dB.
class CNoiseFloorDetector final : private CFFT_Spectrum_Callback {
public:
    static constexpr float kSilenceDb = -144;
    static constexpr int kMostBits = 16;  // of a file, which would cut the others off unrounded

    void Configure(const CLossyFLACSettings& settings);
    void Feed(const int32_t* samples, int count) { analyser_.Feed(samples, count); }

    float GetNoiseFloorDb() const { return noiseFloorDb_; }  // falls at once and rises slowly
    float GetPeakDb() const { return peakDb_; }
    int GetBitsToKeep() const { return bitsToKeep_; }

private:
    void OnSpectrum(CFFT_Spectrum* spectrum) override;
    template <class Pick>
    int32_t Scan(const std::vector<CLossyFLACSettings::Band>& bands, int32_t start, Pick pick) const;

    CLossyFLACSettings settings_;
    CFFT_Spectrum analyser_;
    std::vector<int32_t> levels_;  // thousandths of a dB
    float noiseFloorDb_ = kSilenceDb, peakDb_ = kSilenceDb;
    int bitsToKeep_ = kMostBits;
};

// Rounds low bits of the samples away, at random so that nothing but noise is added: FLAC does not store bits that are
// always 0. Its analysis also tells the recorder whether there is anything to hear.
class CLossyFLAC {
public:
    static constexpr int kDelayFrames = 4096;

    void Configure(const CLossyFLACSettings& settings);
    void Reset() { detectors_.clear(); }

    void Analyse(const int32_t* const* channels, int frames);
    int GetLevel() const { return levelDb_; }  // of the strongest frequency in any channel; a full-scale sine reads 0
    void Reduce(int32_t* const* channels, int frames);
    void Delay(int32_t* const* channels, int frames) { delay_.ProcessInPlace(channels, frames); }

private:
    bool samples24_ = false;
    std::vector<std::unique_ptr<CNoiseFloorDetector>> detectors_;
    CDelay delay_;
    int levelDb_ = static_cast<int>(CNoiseFloorDetector::kSilenceDb);
    std::mt19937 random_;
};
