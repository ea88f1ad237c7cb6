#include "corvex/input/InputMeter.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double kFullScaleEnergy = 0x1p46;
constexpr double kLeastLevelDb = -144;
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
    for (size_t c = 0; c < energy_.size(); ++c) {
        double sum = 0;
        for (int i = 0; i < frames; ++i) sum += static_cast<double>(programme[c][i]) * programme[c][i];
        energy_[c] += sum;
    }
    frames_ += frames;
}

void CInputMeter::ForgetLostInput() {
    const int64_t samples = loudness_.GetSampleCount();
    restTicks_ = std::exchange(measuredSamples_, samples) == samples ? restTicks_ + 1 : 0;
    if (restTicks_ == kLostAfterTicks) loudness_.Reset();
}

std::array<float, 2> CInputMeter::TakeLevelsDb() {
    const auto frames = static_cast<double>(std::max<int64_t>(frames_.exchange(0), 1));
    const auto take = [&](std::atomic<double>& energy) {
        const double meanSquare = energy.exchange(0) / frames / kFullScaleEnergy;
        return static_cast<float>(std::max(10 * std::log10(meanSquare), kLeastLevelDb));
    };
    return {take(energy_[0]), take(energy_[1])};
}
