#include "nfguivis/analysers/scope/ScopeManagerV2.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "glisseo/fft/FftFilterGenerator.h"
#include "glisseo/fft/FftInstance.h"

namespace nfgui {
namespace {

constexpr int kLowestRateClass = -1;
constexpr int kGainBits = 12;  // full scale at unity gain is 2^22 in the ring
constexpr int kRingToTraceBits = 8;
constexpr int32_t kRingLimit = 1 << 29;  // far beyond the screen, and leaves the envelopes room to subtract
constexpr int kFilterSpanSamples = 128;

int16_t ToPoint(int32_t ringValue) {
    return static_cast<int16_t>(std::clamp(ringValue >> kRingToTraceBits, INT16_MIN, INT16_MAX));
}

}  // namespace

// Fills in the zeros that were put between the samples.
class CScopeManagerV2::Lowpass {
public:
    explicit Lowpass(int interpolationSteps) : steps(interpolationSteps) {
        const int factor = 1 << steps, order = std::countr_zero(unsigned{kFilterSpanSamples}) + steps;
        fft_.SetOrder(order);
        kernel_ = CFFT_FilterGenMgr::GetGenerator(order)->DesignLowPass(0.5 / factor, 1, factor);
    }

    int GetLength() const { return fft_.GetBlockLength(); }

    // Whole blocks, in place. The first one comes out incomplete.
    void Filter(std::span<float> values) {
        for (size_t at = 0; at < values.size(); at += GetLength()) {
            fft_.FeedFloat(&values[at]);
            fft_.Multiply(kernel_.get());
            fft_.OutputFloat(&values[at]);
        }
    }

    const int steps;

private:
    CFFT_Instance fft_;
    FftKernel kernel_;
};

CScopeManagerV2::CScopeManagerV2(const CScopeManagerV2Settings& settings) : settings_(settings) {
    const size_t baseSize = std::bit_ceil(static_cast<size_t>(settings.sampleRate));
    ring_.resize(baseSize << settings.ringExtension);
    ringMask_ = static_cast<int>(baseSize) - 1;
    lightEnvelope_.resize(baseSize >> std::min(settings.decimation, -kLowestRateClass));
    heavyEnvelope_ = lightEnvelope_;
}

CScopeManagerV2::~CScopeManagerV2() = default;

void CScopeManagerV2::SetRateClass(int rateClass) {
    rateClass = std::clamp(rateClass, kLowestRateClass, settings_.ringExtension);
    if (std::exchange(rateClass_, rateClass) == rateClass) return;
    ringMask_ = Scaled(static_cast<int>(ring_.size() >> settings_.ringExtension)) - 1;
    write_ = 0;
}

void CScopeManagerV2::SetZoom(int steps) {
    zoom_ = std::clamp(steps, 0, settings_.maxZoom);
}

void CScopeManagerV2::SetOversampling(int steps) {
    oversampling_ = std::clamp(steps, 0, settings_.maxOversampling);
}

int CScopeManagerV2::GetEnvelopeShift() const {
    return std::max(rateClass_ + settings_.decimation, 0);
}

void CScopeManagerV2::Feed(std::span<const int32_t> samples, int gain) {
    const int shift = GetEnvelopeShift();
    for (const int32_t sample : samples) {
        const auto value =
            static_cast<int32_t>(std::clamp<int64_t>(int64_t{sample} * gain >> kGainBits, -kRingLimit, kRingLimit));
        ring_[write_] = value;
        light_ += (value - light_) >> settings_.lightEnvelope;
        if ((write_ & ((1 << shift) - 1)) == 0) {
            heavy_ += (light_ - heavy_) >> (settings_.heavyEnvelope - shift);
            lightEnvelope_[write_ >> shift] = light_;
            heavyEnvelope_[write_ >> shift] = heavy_;
        }
        write_ = (write_ + 1) & ringMask_;
    }
}

// The place in the ring, in the search window that ends at `latest`.
int CScopeManagerV2::FindTrigger(int latest) const {
    const int shift = GetEnvelopeShift(), window = Scaled(settings_.searchWindow), entryMask = ringMask_ >> shift;
    const int firstEntry = ((latest - window) & ringMask_) >> shift;
    const auto findCrest = [&](const std::vector<int32_t>& envelope) {
        int crest = firstEntry;
        for (int i = 1; i < window >> shift; ++i) {
            if (const int entry = (firstEntry + i) & entryMask; envelope[entry] > envelope[crest]) crest = entry;
        }
        return crest;
    };
    const int heavyCrest = findCrest(heavyEnvelope_), lightCrest = findCrest(lightEnvelope_);
    const bool lacksBass = heavyEnvelope_[heavyCrest] < lightEnvelope_[lightCrest] / 4;

    // An envelope lags by about its time constant.
    constexpr int kLagFactorQ16 = 67000;
    const int lagEntries =
        kLagFactorQ16 >> (shift + 16 - (lacksBass ? settings_.lightEnvelope : settings_.heavyEnvelope));
    return ((lacksBass ? lightCrest : heavyCrest) - lagEntries) * (1 << shift);
}

std::span<const int16_t> CScopeManagerV2::BuildTrace() {
    const int steps = zoom_ + oversampling_;
    const int count = (Scaled(settings_.traceLength) >> zoom_) + (steps > 0 ? kFilterSpanSamples : 0);
    const int start = FindTrigger(write_ - count / 2) - count / 2;
    if (steps > 0) {
        Interpolate(start, count, steps);
    } else {
        trace_.resize(count);
        for (int i = 0; i < count; ++i) trace_[i] = ToPoint(ring_[(start + i) & ringMask_]);
    }
    return trace_;
}

void CScopeManagerV2::Interpolate(int start, int count, int steps) {
    if (!lowpass_ || lowpass_->steps != steps) lowpass_ = std::make_unique<Lowpass>(steps);
    const int length = lowpass_->GetLength(), total = count << steps;
    work_.assign((total + length - 1) / length * length, 0.0f);
    for (int i = 0; i < count; ++i) work_[i << steps] = static_cast<float>(ring_[(start + i) & ringMask_]);
    lowpass_->Filter(work_);
    trace_.resize(total - length);
    std::transform(&work_[length], work_.data() + total, trace_.begin(),
                   [](float value) { return ToPoint(static_cast<int32_t>(value)); });
}

}  // namespace nfgui
