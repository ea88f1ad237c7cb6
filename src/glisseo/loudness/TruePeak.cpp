#include "glisseo/loudness/TruePeak.h"

#include <algorithm>
#include <cstring>

#include "glisseo/fft/FirDesign.h"
#include "glisseo/math/SampleConversion.h"
#include "platform/signal/TargetClones.h"

namespace {

constexpr int kLanes = 32;            // samples that are filtered together
constexpr double kBandWidth = 0.475;  // of the sample rate
// Display levels have always been calibrated this way: 0.3 dB below the interpolated peak.
constexpr float kCalibration = 0.96547f;

using Lanes = float __attribute__((vector_size(64)));
constexpr int kLanesTogether = 2 * sizeof(Lanes) / sizeof(float);  // samples

// Largest magnitude that four phases of the filter give for the next samples. `newest` belongs to the first tap of the
// first of them. Four taps, one of each phase, share each load.
CORVEX_TARGET_CLONES float FilterFourPhases(const float* newest, const float* taps, int count) {
    Lanes sums[4][2] = {};
    for (int k = 0; k < count; ++k) {
        Lanes early, late;
        std::memcpy(&early, newest - k, sizeof(Lanes));
        std::memcpy(&late, newest - k + kLanesTogether / 2, sizeof(Lanes));
        for (int phase = 0; phase < 4; ++phase) {
            const float tap = taps[4 * k + phase];
            sums[phase][0] += tap * early;
            sums[phase][1] += tap * late;
        }
    }
    Lanes peaks = {};
    for (const auto& phase : sums) {
        for (const Lanes& sum : phase) {
            const Lanes magnitude = sum < 0 ? -sum : sum;
            peaks = peaks > magnitude ? peaks : magnitude;
        }
    }
    float peak = 0;
    for (size_t i = 0; i < sizeof(Lanes) / sizeof(float); ++i) peak = std::max(peak, peaks[i]);
    return peak;
}

}  // namespace

void CTruePeak::Init(int factor, int order) {
    factor = std::clamp(factor, 1, 1 << order);
    block_ = (1 << order) / factor;
    const std::vector<double> taps = DesignFir(FirKind::LowPass, (1 << order) + 1, kBandWidth / factor, 0);
    tapsPerPhase_ = static_cast<int>(taps.size()) / factor + 1;
    phaseGroups_.assign(static_cast<size_t>(factor + 3) / 4,
                        std::vector<float>(static_cast<size_t>(tapsPerPhase_) * 4));
    for (size_t i = 0; i < taps.size(); ++i) {
        const size_t phase = i % static_cast<size_t>(factor), k = i / static_cast<size_t>(factor);
        phaseGroups_[phase / 4][4 * k + phase % 4] = static_cast<float>(taps[i] * factor) * kCalibration;
    }
    history_ = static_cast<size_t>(tapsPerPhase_) - 1;
    samples_.assign(history_ + static_cast<size_t>((block_ + kLanesTogether - 1) / kLanesTogether * kLanesTogether), 0);
    position_ = peak_ = skippedBlocks_ = 0;
}

// An emptied filter would find the programme's sudden beginning, which rings up to 0.9 dB above it. So the samples
// stay, and nothing is measured until these have passed.
void CTruePeak::Reset() {
    peak_ = 0;
    skippedBlocks_ = 1 + (static_cast<int>(history_) + block_ - 1) / block_;
}

int32_t CTruePeak::Measure(const int32_t* samples, int count, int inputShift) {
    isFresh_ = true;
    for (int done = 0, piece; done < count; done += piece) {
        piece = std::min(count - done, block_ - position_);
        IntToFloat(samples + done, samples_.data() + history_ + position_, piece, static_cast<float>(1 << inputShift));
        position_ += piece;
        if (position_ == block_) FinishBlock();
    }
    return peak_;
}

void CTruePeak::FinishBlock() {
    position_ = 0;
    if (skippedBlocks_ > 0) {
        --skippedBlocks_;
    } else {
        float peak = 0;
        for (const std::vector<float>& taps : phaseGroups_)
            for (int i = 0; i < block_; i += kLanesTogether)
                peak = std::max(peak, FilterFourPhases(samples_.data() + history_ + i, taps.data(), tapsPerPhase_));
        peak_ = std::max(isFresh_ ? 0 : peak_, SaturateToInt32(peak));
        isFresh_ = false;
    }
    std::copy_n(samples_.data() + block_, history_, samples_.data());
}
