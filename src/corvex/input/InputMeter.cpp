#include "corvex/input/InputMeter.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

constexpr int32_t kPausePeak = 0x800000 / 32;  // -30 dBFS; a pause, or noise
constexpr int kLongestPauseS = 10;
constexpr int kLostAfterTicks = 4;

}  // namespace

void CInputMeter::Init(int sampleRate) {
    Itu1770Settings settings{.sampleRate = sampleRate, .channels = 2, .samples24 = true};
    settings.windowMs = {};  // none but this one
    settings.windowMs[kShortTerm] = 3000;
    loudness_.Init(settings);
}

void CInputMeter::Process(const int32_t* const* programme, int frames) {
    loudness_.Process(programme, 2, frames);
    for (size_t c = 0; c < peaks_.size(); ++c) {
        int32_t peak = peaks_[c];
        for (int i = 0; i < frames; ++i) peak = std::max(peak, std::abs(programme[c][i]));
        peaks_[c] = peak;
    }
}

void CInputMeter::ForgetLostInput() {
    const int64_t samples = loudness_.GetSampleCount();
    restTicks_ = std::exchange(measuredSamples_, samples) == samples ? restTicks_ + 1 : 0;
    if (restTicks_ == kLostAfterTicks) loudness_.Reset();
}

std::array<float, 2> CInputMeter::TakeLevelsDb() {
    const std::array<int32_t, 2> peaks{peaks_[0].exchange(0), peaks_[1].exchange(0)};
    const int32_t louder = std::max(peaks[0], peaks[1]);
    if (louder > kPausePeak) {
        pauseS_ = 0;
        for (size_t c = 0; c < peaks.size(); ++c) {
            levelsDb_[c] = GainToDb(std::max(peaks[c], 1) / static_cast<float>(louder));
        }
    } else if (++pauseS_ > kLongestPauseS) {
        levelsDb_ = {};
    }
    return levelsDb_;
}
