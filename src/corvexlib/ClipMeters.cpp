#include "corvexlib/ClipMeters.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/vis/meters/NfMeterTable.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/data/numbers/Decibels.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "stereogen/chain/ProcessingChain.h"

namespace {

constexpr uint16_t kBottom = 64000;
constexpr float kTopBassDb = 6, kBassSpanDb = 14, kReductionSpanDb = 10.5F;

uint16_t MeterOfFactor(float factor, float topDb, float spanDb) {
    const float db = GainToDb(std::max(factor, 0.0001F));
    return static_cast<uint16_t>(kBottom * std::clamp((topDb - db) / spanDb, 0.0F, 1.0F));
}

using Meters = Corvex_Trevo_ClipMeters;
enum Group : int { kBassScale = 544601, kBass, kReductionScale, kReduction };  // the next numbers are free

constexpr NfMeterRow kMeters[] = {
    NfMeterScale("clip_in_out", kBassScale, {.top = kTopBassDb, .bottom = kTopBassDb - kBassSpanDb, .step = 3}),
    {.type = kNfMeterInvertedBar,
     .name = "clip_bass_level_{i}",
     .title = "Bass|B",
     .group = kBass,
     .sizeShare = 50,
     .repeat = true,
     .items = {{kNfMeterLevel, NfField<&Meters::bassHigh>},
               {kNfMeterLevel + 1, NfField<&Meters::bassLow>},
               {kNfMeterGradient, NfMeterColour::Amber},
               {kNfMeterGradient + 1, NfMeterColour::Black},
               {kNfMeterBackground, NfMeterColour::FadingRed}}},
    NfMeterScale("clip_reduction", kReductionScale, {.top = 0, .bottom = -kReductionSpanDb, .step = 3}),
    {.type = kNfMeterInvertedBar,
     .name = "clip_reduction_{i}",
     .title = "Clip|C",
     .group = kReduction,
     .sizeShare = 50,
     .repeat = true,
     .items = {{kNfMeterLevel, NfField<&Meters::reduction>}, {kNfMeterGradient, NfMeterColour::AmberAboveRed}}},
};

}  // namespace

Corvex_Trevo_ClipMeters ClipMetersOfLevels(const StGenClipLevels& levels, bool bassProtectionOn) {
    Corvex_Trevo_ClipMeters meters{.bassLow = {kBottom, kBottom}};
    for (size_t channel = 0; channel < 2; ++channel) {
        meters.reduction[channel] = MeterOfFactor(levels.reduction[channel], 0, kReductionSpanDb);
        if (!bassProtectionOn) continue;
        meters.bassLow[channel] = MeterOfFactor(levels.bassLow[channel], kTopBassDb, kBassSpanDb);
        meters.bassHigh[channel] = MeterOfFactor(levels.bassHigh[channel], kTopBassDb, kBassSpanDb);
    }
    return meters;
}

void CCorvex_Trevo_MeterDelay::Interpolate(const Corvex_Trevo_ClipMeters& earlier, const Corvex_Trevo_ClipMeters&,
                                           float weight, Corvex_Trevo_ClipMeters& out) {
    const auto glide = [weight](const std::array<uint16_t, 2>& from, std::array<uint16_t, 2>& to) {
        for (size_t channel = 0; channel < 2; ++channel) {
            const float start = from[channel], end = to[channel];
            to[channel] = static_cast<uint16_t>(std::lerp(start, end, weight));
        }
    };
    // Takes the record apart into all its fields, so that one more does not compile until it glides too.
    const auto& [earlierTime, bassLow, bassHigh, reduction] = earlier;
    glide(bassLow, out.bassLow);
    glide(bassHigh, out.bassHigh);
    glide(reduction, out.reduction);
}

CClipMeters::CClipMeters() {
    constexpr int kRecords = 200;  // some 10 s
    delay_.SetSize(kRecords);
}

void CClipMeters::Define(CNfVisMeters& meters) {
    CNfMeterDeclarer(meters, this, current_).Repeat(2).Declare(kMeters);
}

void CClipMeters::Store(const StGenClipLevels& levels) {
    Corvex_Trevo_ClipMeters meters = ClipMetersOfLevels(levels, bassProtectionOn_);
    meters.timeStamp = GetTickCountNonZero();
    delay_.Push(meters);
}

void CClipMeters::OnMeterRefresh(CNfVisMeters* meters, int phase) {
    if (phase != 0) {
        current_ = ClipMetersOfLevels({}, false);
        return;
    }
    if (shownBass_.Set(bassProtectionOn_)) meters->PublishMeterData(this);
    constexpr int kReader = 1;
    (void)delay_.GetDelayed(current_, platform::TickCount() - static_cast<platform::TickMs>(delayMs_), kReader);
}

void CClipMeters::OnMeterVisibility(std::vector<CNfMeterVisibility>& list) {
    for (CNfMeterVisibility& meter : list) {
        const int group = meter.desc->groupId;
        const bool isOfBass = group == kBassScale || group == kBass;
        meter.shown = bassProtectionOn_ || !isOfBass;
    }
}
