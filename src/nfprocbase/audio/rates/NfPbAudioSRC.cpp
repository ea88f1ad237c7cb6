#include "nfprocbase/audio/rates/NfPbAudioSRC.h"

#include <algorithm>
#include <functional>

#include "nfcommonlib/audio/rates/MeasureSampleRate.h"

namespace {

constexpr double kCutOff = 19500.0 / 44100.0;  // of the lower rate
constexpr int kBlocksInFilter = 4;  // the one being collected, the one given out, their overlap, and one to spare

CNfPbAudioSRC_Design MakeDesign(int fromRate, int toRate) {
    const int highRate = std::max(fromRate, toRate), lowRate = std::min(fromRate, toRate);
    const int order = GetSampleRateShift(highRate) == 1 ? 7 : 6;  // 129 or 65 taps
    const int shift = GetSampleRateShift(toRate) - GetSampleRateShift(fromRate);
    const double gain = shift > 0 ? 1 << shift : 1;  // for the zeros that are put between the samples
    CFFT_Filter_Generator generator(order);
    return {generator.DesignLowPass(lowRate * kCutOff, highRate, gain), shift, order, fromRate, toRate};
}

}  // namespace

void CNfPbAudioSRC::Init(int rateHz) {
    const int base = rateHz % 44100 == 0 ? 44100 : 48000;
    designs_.clear();
    for (const int from : {1, 2, 4}) {
        for (const int to : {1, 2, 4}) {
            if (from != to) designs_.push_back(MakeDesign(from * base, to * base));
        }
    }
}

const CNfPbAudioSRC_Design* CNfPbAudioSRC::GetConverter(int fromFactor, int toFactor) const {
    const auto design = std::find_if(designs_.begin(), designs_.end(), [&](const CNfPbAudioSRC_Design& candidate) {
        return GetSampleRateShift(candidate.fromRate) == fromFactor && GetSampleRateShift(candidate.toRate) == toFactor;
    });
    return design != designs_.end() ? &*design : nullptr;
}

CNfPbAudioASIO_SRC::CNfPbAudioASIO_SRC(int maxSamples, const CNfPbAudioSRC_Design& design)
    : shift_(design.shift), drainSamples_(kBlocksInFilter << design.order) {
    filter_.Init(design.order, maxSamples, 1, design.kernel.get(), false);
}

void CNfPbAudioASIO_SRC::Process(int32_t* buffer, int samples, int32_t* scratch) {
    if (StaysSilent(buffer, samples)) {
        std::fill_n(buffer, samples, 0);
    } else if (shift_ < 0) {
        const int step = 1 << -shift_;
        Filter(buffer, scratch, samples);
        for (int i = 0; i < samples / step; ++i) buffer[i] = scratch[i * step];
    } else {
        const int step = 1 << shift_;
        std::fill_n(scratch, samples, 0);
        for (int i = 0; i < samples / step; ++i) scratch[i * step] = buffer[i];
        Filter(scratch, buffer, samples);
    }
}

bool CNfPbAudioASIO_SRC::StaysSilent(const int32_t* buffer, int samples) {
    const bool isSilent = std::all_of(buffer, buffer + (samples >> std::max(shift_, 0)), std::logical_not());
    const bool isDrained = silentSamples_ == drainSamples_;
    silentSamples_ = isSilent ? std::min(silentSamples_ + samples, drainSamples_) : 0;
    return isSilent && isDrained;
}

void CNfPbAudioASIO_SRC::Filter(const int32_t* in, int32_t* out, int samples) {
    const void* const input = in;
    void* const output = out;
    filter_.Process(&input, &output, samples);
}
