#include "glisseo/loudness/TruePeak.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "glisseo/fft/FirDesign.h"
#include "glisseo/math/SampleConversion.h"
#include "platform/TargetClones.h"

namespace {

constexpr int kLanes = 32;            // samples that are filtered together
constexpr double kBandWidth = 0.475;  // of the sample rate
// Display levels have always been calibrated this way: 0.3 dB below the interpolated peak.
constexpr float kCalibration = 0.96547f;

// Largest magnitude of kLanes filtered samples; the newest tap comes first and belongs to the newest sample.
CORVEX_TARGET_CLONES float FilterLanes(const float* __restrict newest, const float* __restrict taps, int count) {
    std::array<float, kLanes> sums{};
    for (int k = 0; k < count; ++k) {
        const float tap = taps[k];
        const float* const x = newest - k;
        for (int i = 0; i < kLanes; ++i) sums[i] += tap * x[i];
    }
    float peak = 0;
    for (int i = 0; i < kLanes; ++i) peak = std::max(peak, std::abs(sums[i]));
    return peak;
}

}  // namespace

void CTruePeak::Init(int factor, int order) {
    factor = std::clamp(factor, 1, 1 << order);
    block_ = (1 << order) / factor;
    const std::vector<double> taps = DesignFir(FirKind::LowPass, (1 << order) + 1, kBandWidth / factor, 0);
    phases_.assign(static_cast<size_t>(factor), {});
    for (size_t i = 0; i < taps.size(); ++i)
        phases_[i % phases_.size()].push_back(static_cast<float>(taps[i] * factor) * kCalibration);
    history_ = phases_[0].size() - 1;
    samples_.resize(history_ + static_cast<size_t>((block_ + kLanes - 1) / kLanes * kLanes));
    Reset();
}

void CTruePeak::Reset() {
    std::fill(samples_.begin(), samples_.end(), 0.0f);
    position_ = 0;
    peak_ = 0;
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
    float peak = 0;
    for (const std::vector<float>& taps : phases_)
        for (int i = 0; i < block_; i += kLanes)
            peak =
                std::max(peak, FilterLanes(samples_.data() + history_ + i, taps.data(), static_cast<int>(taps.size())));
    peak_ = std::max(isFresh_ ? 0 : peak_, SaturateToInt32(peak));
    isFresh_ = false;
    std::copy_n(samples_.data() + block_, history_, samples_.data());
}
