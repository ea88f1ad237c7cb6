#include "nfaudioout/recorder/writers/LossyFLAC.h"

#include <algorithm>

namespace {

constexpr int kFftOrder = 13;
constexpr int kUnreportedFrames = 2;      // with which the analyser begins
constexpr int32_t kSteepestDrop = 10000;  // thousandths of a dB
constexpr float kFloorRiseShare = 0.1f;

// What the analyser would read for a full-scale sine, in thousandths of a dB.
float FullScaleLevel(bool samples24) {
    return samples24 ? 124620 : 76620;
}

// Fills narrow gaps of the spectrum: they are chance, not the noise floor.
template <class Iterator>
void SoftenDrops(Iterator level, Iterator end) {
    for (int32_t before = *level; level != end; before = *level++) {
        if (*level < before) *level = before + std::max(*level - before, -kSteepestDrop) / 2;
    }
}

}  // namespace

void CNoiseFloorDetector::Configure(const CLossyFLACSettings& settings) {
    settings_ = settings;
    noiseFloorDb_ = kSilenceDb;
    analyser_.levelOffset = -FullScaleLevel(settings.samples24);
    analyser_.lowestLevel = static_cast<int32_t>(kSilenceDb) * 1000;
    analyser_.callback = this;
    analyser_.Init(kFftOrder);
    const std::vector<int32_t> silence(kUnreportedFrames << kFftOrder);  // so that the first audio is heard
    analyser_.Feed(silence.data(), static_cast<int>(silence.size()));
}

template <class Pick>
int32_t CNoiseFloorDetector::Scan(const std::vector<CLossyFLACSettings::Band>& bands, int32_t start, Pick pick) const {
    const float binHz = static_cast<float>(settings_.sampleRate) * 0.5f / static_cast<float>(levels_.size());
    const auto binOf = [&](int hz) {
        return std::min(static_cast<size_t>(static_cast<float>(hz) / binHz), levels_.size());
    };
    for (const auto& band : bands) {
        for (size_t bin = binOf(band.fromHz); bin < binOf(band.toHz); ++bin) start = pick(start, levels_[bin]);
    }
    return start;
}

void CNoiseFloorDetector::OnSpectrum(CFFT_Spectrum* spectrum) {
    levels_.assign(spectrum->GetResult(), spectrum->GetResult() + spectrum->GetBinCount());
    SoftenDrops(levels_.begin(), levels_.end());
    SoftenDrops(levels_.rbegin(), levels_.rend());

    const float floorDb = 0.001f * static_cast<float>(Scan(settings_.floorBands, 10'000'000, std::ranges::min));
    noiseFloorDb_ = std::min(floorDb, noiseFloorDb_ + (floorDb - noiseFloorDb_) * kFloorRiseShare);
    peakDb_ = 0.001f * static_cast<float>(Scan(settings_.peakBands, -1'000'000, std::ranges::max));
    // Each bit is worth 6 dB. At an offset of -6 dB, the noise of the rounding lies 12 dB below a white noise floor.
    const int bits = static_cast<int>((settings_.levelOffsetDb + noiseFloorDb_) / -6 - 5.9f);
    bitsToKeep_ = std::clamp(bits, settings_.minimumBits, kMostBits);
}

void CLossyFLAC::Configure(const CLossyFLACSettings& settings) {
    Reset();
    samples24_ = settings.samples24;
    delay_.SetSizeAndDelay(kDelayFrames, settings.channels);
    for (int i = 0; i < settings.channels; ++i) {
        detectors_.emplace_back(std::make_unique<CNoiseFloorDetector>())->Configure(settings);
    }
    levelDb_ = static_cast<int>(CNoiseFloorDetector::kSilenceDb);
}

void CLossyFLAC::Analyse(const int32_t* const* channels, int frames) {
    float levelDb = CNoiseFloorDetector::kSilenceDb;
    for (const auto& detector : detectors_) {
        detector->Feed(*channels++, frames);
        levelDb = std::max(levelDb, detector->GetPeakDb());
    }
    levelDb_ = static_cast<int>(levelDb);
}

void CLossyFLAC::Reduce(int32_t* const* channels, int frames) {
    const int bits = samples24_ ? 24 : 16;
    const int64_t fullScale = int64_t{1} << (bits - 1);
    for (const auto& detector : detectors_) {
        int32_t* const samples = *channels++;
        const int removedBits = bits - detector->GetBitsToKeep();
        if (removedBits <= 0) continue;
        const int64_t mask = (int64_t{1} << removedBits) - 1;
        for (int i = 0; i < frames; ++i) {
            const int64_t lifted = samples[i] + (static_cast<int64_t>(random_()) & mask);
            samples[i] = static_cast<int32_t>(std::clamp(lifted, -fullScale, fullScale - 1) & ~mask);
        }
    }
}
