#include "aoip/channels/base/SxGainAndPeak.h"

#include <cmath>

#include "nfcommonlib/data/numbers/Decibels.h"

namespace aoip {

void CSxGainAndPeak::Configure(const Settings& settings) {
    settings_ = settings;
    if (settings.hasGain) copies_.emplace(settings.channels, kMaxFrames);
    meters_ = std::vector<Meter>(settings.channels);
    for (Meter& meter : meters_) {
        meter.shortHold.Init(2, settings.sampleRate / 60);
        meter.longHold.Init(2, settings.sampleRate / 20);
    }
}

void CSxGainAndPeak::SetGainDb(float db) {
    gainDb_ = db;
    const double factor = db > kSilenceDb ? DbToGain(double{db}) * kUnity + 0.5 : 0;
    factor_ = static_cast<int32_t>(std::min<double>(factor, INT32_MAX));
}

// False when the gain is too near unity to be worth it.
bool CSxGainAndPeak::Scale(const int32_t* const* from, int32_t* const* to, int frames) const {
    constexpr int kInaudible = 4095;
    const int64_t factor = factor_;
    if (!settings_.hasGain || std::abs(factor - kUnity) <= kInaudible) return false;
    for (int c = 0; c < settings_.channels; ++c) {
        for (int i = 0; i < frames; ++i) to[c][i] = from[c] ? static_cast<int32_t>(factor * from[c][i] / kUnity) : 0;
    }
    return true;
}

void CSxGainAndPeak::ProcessInPlace(int32_t* const* rows, int frames) {
    Scale(rows, rows, frames);
    Measure(rows, frames);
}

const int32_t* const* CSxGainAndPeak::ProcessCopy(const int32_t* const* rows, int frames) {
    if (copies_ && Scale(rows, copies_->Get(), frames)) rows = copies_->Get();
    Measure(rows, frames);
    return rows;
}

void CSxGainAndPeak::Measure(const int32_t* const* rows, int frames) {
    if (!settings_.hasMeters) return;
    for (int c = 0; c < settings_.channels; ++c) {
        if (settings_.HasOwnRules()) {
            PushPeak(FindPeakByRules(c, rows[c], frames), c, frames);
        } else {
            detector_.Measure(rows[c], rows[c] ? frames : 0);
            PushPeak(detector_.lastPeak, c, frames);
        }
    }
}

void CSxGainAndPeak::PushPeak(int32_t peak, int channel, int frames) {
    if (areMetersStale_.exchange(false)) {
        for (Meter& meter : meters_) {
            meter.shortHold.Reset();
            meter.longHold.Reset();
        }
    }
    if (channel < 0 || channel >= std::ssize(meters_)) return;
    Meter& meter = meters_[channel];
    meter.shortHold.Update(peak, frames);
    meter.longHold.Update(peak, frames);
    meter.shortPeak = meter.shortHold.max;
    meter.longPeak = meter.longHold.max;
    lastAudio_.Set(platform::TickCount());
}

int32_t CSxGainAndPeak::GetPeak(int channel, bool isShort) {
    constexpr int kHoldMs = 500;
    if (channel < 0 || channel >= std::ssize(meters_)) return 0;
    if (lastAudio_.IsYoungerThan(platform::TickCount(), kHoldMs))
        return isShort ? meters_[channel].shortPeak : meters_[channel].longPeak;
    areMetersStale_ = true;
    return 0;
}

float CSxGainAndPeak::GetPeakDb(int channel, bool isShort) {
    const int32_t peak = GetPeak(channel, isShort);
    return peak == 0 ? kSilenceDb : GainToDb(static_cast<float>(peak) * 0x1p-23f);
}

// --- Idle: no program switches these on ---

int32_t CSxGainAndPeak::FindPeakByRules(int channel, const int32_t* samples, int frames) const {
    const std::vector<int32_t>& overrides = settings_.peakOverrides;
    if (channel < std::ssize(overrides) && overrides[channel] >= 0) return overrides[channel];
    int32_t peak = 0;
    for (int i = 0; samples && i < frames; ++i)
        peak = std::max(peak, std::abs(std::max(samples[i * settings_.stride], -INT32_MAX)));
    return peak;
}

}  // namespace aoip
