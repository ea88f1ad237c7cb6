#include "corvexlib/ClipMeters.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/vis/NfVisMeters.h"
#include "nfcommonlib/data/numbers/Decibels.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "stereogen/chain/ProcessingChain.h"

namespace {

constexpr uint16_t kBottom = 64000;
constexpr float kTopBassDb = 6, kBassSpanDb = 14, kReductionSpanDb = 10.5F;

uint16_t MeterOfFactor(float factor, float topDb, float spanDb) {
    const float db = GainToDb(std::max(factor, 0.0001F));
    return static_cast<uint16_t>(kBottom * std::clamp((topDb - db) / spanDb, 0.0F, 1.0F));
}

void AddScaleItems(CNfMeterSourceDesc& scale, float topDb, float spanDb) {
    const auto add = [&](int kind, float db) { scale.AddConstant(kind, static_cast<int>(100 * db)); };
    add(kNfMeterScaleOffset, topDb);
    add(kNfMeterScaleTop, topDb);
    add(kNfMeterScaleBottom, topDb - spanDb);
    add(kNfMeterScaleSpan, spanDb);
    add(kNfMeterScaleStep, 3);
}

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

void CCorvex_Trevo_MeterDelay::Interpolate(const Corvex_Trevo_ClipMeters& earlier, const Corvex_Trevo_ClipMeters& later,
                                           float weight, Corvex_Trevo_ClipMeters& out) {
    for (const auto pair :
         {&Corvex_Trevo_ClipMeters::bassLow, &Corvex_Trevo_ClipMeters::bassHigh, &Corvex_Trevo_ClipMeters::reduction}) {
        for (size_t channel = 0; channel < 2; ++channel) {
            const float from = (earlier.*pair)[channel], to = (later.*pair)[channel];
            (out.*pair)[channel] = static_cast<uint16_t>(std::lerp(from, to, weight));
        }
    }
}

CClipMeters::CClipMeters() {
    constexpr int kRecords = 200;  // some 10 s
    delay_.SetSize(kRecords);
}

void CClipMeters::Define(CNfVisMeters& meters, int firstId) {
    constexpr int kBassGradient = 5, kReductionGradient = 29, kBassBackground = 28;
    firstId_ = firstId;
    const auto add = [&](int type, const std::string& name, int group) -> CNfMeterSourceDesc& {
        return meters.AddMeter(this, type, name, firstId + group, firstId + group);
    };
    AddScaleItems(add(kNfMeterScale, "clip_in_out", 0), kTopBassDb, kBassSpanDb);
    for (size_t i = 0; i < 2; ++i) {
        CNfMeterSourceDesc& meter = add(kNfMeterInvertedBar, FormatString("clip_bass_level_%zu", i), 1);
        meter.title = MakeTitle("Bass|B");
        meter.sizeShare = 50;
        meter.AddDataItemSource(kNfMeterLevel, &current_.bassHigh[i]);
        meter.AddDataItemSource(kNfMeterLevel + 1, &current_.bassLow[i]);
        meter.AddConstant(kNfMeterGradient, 0);
        meter.AddConstant(kNfMeterGradient + 1, kBassGradient);
        meter.AddConstant(kNfMeterBackground, kBassBackground);
    }
    AddScaleItems(add(kNfMeterScale, "clip_reduction", 2), 0, kReductionSpanDb);
    for (size_t i = 0; i < 2; ++i) {
        CNfMeterSourceDesc& meter = add(kNfMeterInvertedBar, FormatString("clip_reduction_%zu", i), 3);
        meter.title = MakeTitle("Clip|C");
        meter.sizeShare = 50;
        meter.AddDataItemSource(kNfMeterLevel, &current_.reduction[i]);
        meter.AddConstant(kNfMeterGradient, kReductionGradient);
    }
}

void CClipMeters::Store(const StGenClipLevels& levels) {
    Corvex_Trevo_ClipMeters meters = ClipMetersOfLevels(levels, bassProtectionOn_);
    meters.timeStamp = GetTickCountNonZero();
    delay_.Push(meters);
}

void CClipMeters::OnMeterRefresh(CNfVisMeters* meters, int) {
    if (shownBass_.Set(bassProtectionOn_)) meters->PublishMeterData(this);
    constexpr int kReader = 1;
    (void)delay_.GetDelayed(current_, platform::TickCount() - static_cast<platform::TickMs>(delayMs_), kReader);
}

void CClipMeters::OnMeterVisibility(std::vector<CNfMeterVisibility>& list) {
    for (CNfMeterVisibility& meter : list) meter.shown = bassProtectionOn_ || meter.desc->id >= firstId_ + 2;
}
