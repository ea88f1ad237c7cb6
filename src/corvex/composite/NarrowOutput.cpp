#include "corvex/composite/NarrowOutput.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfprocbase/audio/rates/NfPbAudioSRC.h"

namespace {

constexpr int kCompositeShift = 2;
// The low-pass is so soft that some of what it leaves is folded back, which adds up to 2 % between the samples.
constexpr float kRoom = 0.985F;
constexpr float kRisePerChunk = 0.0005F;  // 1 dB in a sixth of a second

}  // namespace

void CNarrowOutput::Restart(int deviceRateHz) {
    CNfPbAudioSRC converters;
    converters.Init(deviceRateHz);
    const CNfPbAudioSRC_Design* const design =
        converters.GetConverter(kCompositeShift, GetSampleRateShift(deviceRateHz));
    isNarrow_ = design != nullptr;
    if (!design) return;
    lowPass_.Init(design->order, kChunk, 1, design->kernel.get(), false);
    for (std::vector<int32_t>& line : lines_) line.assign(static_cast<size_t>(lowPass_.GetDelay() + 2 * kChunk), 0);
    linePosition_ = 0;
    begin_ = end_ = wanted_ = 1;
    peak_ = position_ = 0;
}

void CNarrowOutput::Process(int32_t* composite, int32_t* pilot, int samples, float limit) {
    if (!isNarrow_) return;
    for (int done = 0, count; done < samples; done += count) {
        count = std::min(samples - done, kChunk - position_);
        std::array<int32_t, kChunk> carried;
        const void* const in = composite + done;
        void* const out = carried.data();
        lowPass_.Process(&in, &out, count);
        for (int i = 0; i < count; ++i) {
            peak_ = std::max(peak_, std::abs(carried[i]));
            const float gain = std::lerp(begin_, end_, static_cast<float>(position_ + i) / kChunk);
            std::swap(composite[done + i], lines_[0][linePosition_]);
            std::swap(pilot[done + i], lines_[1][linePosition_]);
            if (gain < 1) composite[done + i] = static_cast<int32_t>(gain * static_cast<float>(composite[done + i]));
            linePosition_ = (linePosition_ + 1) % lines_[0].size();
        }
        position_ += count;
        if (position_ == kChunk) FinishChunk(limit);
    }
}

// Where two chunks meet the gain suits both, so it suits all that lies between.
void CNarrowOutput::FinishChunk(float limit) {
    const auto peak = static_cast<float>(std::exchange(peak_, 0));
    const float wanted = peak > kRoom * limit ? kRoom * limit / peak : 1;
    begin_ = end_;
    end_ = std::min({wanted, std::exchange(wanted_, wanted), end_ + kRisePerChunk});
    position_ = 0;
}
