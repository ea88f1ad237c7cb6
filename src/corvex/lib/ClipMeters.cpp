#include "corvexlib/ClipMeters.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/vis/NfVisMeters.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "stereogen/chain/ProcessingChain.h"

namespace {

constexpr uint16_t kBottom = 64000;
constexpr float kTopBassDb = 6, kBassSpanDb = 14, kReductionSpanDb = 10.5F;

uint16_t MeterOfFactor(float factor, float topDb, float spanDb) {
    const float db = 20 * std::log10(std::max(factor, 0.0001F));
    return static_cast<uint16_t>(kBottom * std::clamp((topDb - db) / spanDb, 0.0F, 1.0F));
}

// A constant of a meter description.
constexpr int32_t Item(int kind, int value) {
    return static_cast<int32_t>(static_cast<uint32_t>(kind) << 16 | static_cast<uint16_t>(value));
}
constexpr int32_t InHundredths(int kind, float db) {
    return Item(kind, static_cast<int>(100 * db));
}

std::unique_ptr<CNfMeterSourceDesc> Describe(CNfMeterSourceCallback* source, const std::string& name, int id) {
    auto meter = std::make_unique<CNfMeterSourceDesc>(source);
    meter->name = name;
    meter->id = meter->groupId = id;
    return meter;
}

std::unique_ptr<CNfMeterSourceDesc> DescribeScale(CNfMeterSourceCallback* source, const char* name, int id, float topDb,
                                                  float spanDb) {
    auto scale = Describe(source, name, id);
    scale->type = kNfMeterScale;
    for (const int32_t item : {InHundredths(kNfMeterScaleOffset, topDb), InHundredths(kNfMeterScaleTop, topDb),
                               InHundredths(kNfMeterScaleBottom, topDb - spanDb),
                               InHundredths(kNfMeterScaleSpan, spanDb), InHundredths(kNfMeterScaleStep, 3)}) {
        scale->AddDataItemSource(item);
    }
    return scale;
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

// The delay.

void CCorvex_Trevo_MeterDelay::Store(const Corvex_Trevo_ClipMeters& meters, platform::TickMs now) {
    const uint32_t number = written_;
    Entry& entry = ring_[number % kLength];
    const auto& [low, high, reduction] = meters;
    const std::array<uint16_t, 6> values = {low[0], low[1], high[0], high[1], reduction[0], reduction[1]};
    std::copy(values.begin(), values.end(), entry.values.begin());
    entry.time = now;
    written_ = number + 1;
}

bool CCorvex_Trevo_MeterDelay::Read(platform::TickMs time, Corvex_Trevo_ClipMeters& meters) const {
    const uint32_t written = written_;
    // Backwards to the first reading that is not later. The oldest ones may be overwritten meanwhile.
    for (uint32_t back = 2; back <= std::min(written, kLength / 2); ++back) {
        const Entry &before = ring_[(written - back) % kLength], &after = ring_[(written - back + 1) % kLength];
        const platform::TickMs start = before.time, step = after.time - start, passed = time - start;
        if (static_cast<int32_t>(passed) < 0) continue;
        if (passed > step) return false;  // the newest reading is older than that
        const float weight = step == 0 ? 1 : static_cast<float>(passed) / static_cast<float>(step);
        const auto between = [&](size_t i) {
            return static_cast<uint16_t>(std::lerp(before.values[i], after.values[i], weight));
        };
        meters = {{between(0), between(1)}, {between(2), between(3)}, {between(4), between(5)}};
        return true;
    }
    return false;
}

// The meters.

void CClipMeters::Define(CNfVisMeters& meters, int firstId) {
    constexpr int kBassGradient = 5, kReductionGradient = 29, kBassBackground = 28;
    firstId_ = firstId;
    meters.AddMeterItem(DescribeScale(this, "clip_in_out", firstId, kTopBassDb, kBassSpanDb));
    for (size_t i = 0; i < 2; ++i) {
        auto meter = Describe(this, FormatString("clip_bass_level_%zu", i), firstId + 1);
        meter->title = MakeTitle("Bass|B");
        meter->sizeShare = 50;
        meter->AddDataItemSource(kNfMeterLevel, &current_.bassHigh[i]);
        meter->AddDataItemSource(kNfMeterLevel + 1, &current_.bassLow[i]);
        meter->AddDataItemSource(Item(kNfMeterGradient, 0));
        meter->AddDataItemSource(Item(kNfMeterGradient + 1, kBassGradient));
        meter->AddDataItemSource(Item(kNfMeterBackground, kBassBackground));
        meters.AddMeterItem(std::move(meter));
    }
    meters.AddMeterItem(DescribeScale(this, "clip_reduction", firstId + 2, 0, kReductionSpanDb));
    for (size_t i = 0; i < 2; ++i) {
        auto meter = Describe(this, FormatString("clip_reduction_%zu", i), firstId + 3);
        meter->title = MakeTitle("Clip|C");
        meter->sizeShare = 50;
        meter->AddDataItemSource(kNfMeterLevel, &current_.reduction[i]);
        meter->AddDataItemSource(Item(kNfMeterGradient, kReductionGradient));
        meters.AddMeterItem(std::move(meter));
    }
}

void CClipMeters::Store(const StGenClipLevels& levels) {
    delay_.Store(ClipMetersOfLevels(levels, bassProtectionOn_), platform::TickCount());
}

void CClipMeters::OnMeterRefresh(CNfVisMeters* meters, int) {
    if (shownBass_.Set(bassProtectionOn_)) meters->PublishMeterData(this);
    (void)delay_.Read(platform::TickCount() - static_cast<platform::TickMs>(delayMs_), current_);
}

void CClipMeters::OnMeterVisibility(std::vector<CNfMeterVisibility>& list) {
    for (CNfMeterVisibility& meter : list) meter.shown = bassProtectionOn_ || meter.desc->id >= firstId_ + 2;
}
