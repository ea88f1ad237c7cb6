#include "corvexlib/processor/GlisseoNfMeters.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/vis/meters/NfMeterTable.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"

namespace {

// Meters of one group share a label and a cell of the layout.
enum Group : int {
    kInputGroup = 0x10000200,
    kEnhancerGroup = 0x10000300,
    kAgcGroup = 0x10000400,
    kWb1Group = 0x10000500,
    kBandGroup = 0x10000600,
    kWb2Group = 0x10000700,
    kWb3Group = 0x10000800,
    kLimiterGroup = 0x10000900,
    kLoudnessGroup = 0x10000a00,
    kOutputGroup = 0x10000b00,
    kStatusGroup = 0x10000c00,
};

// Whose bypass, besides the core's, greys a bar.
enum Link : int { kWb1Link = 1, kWb2Link, kWb3Link, kLimiterLink };

using Shown = GlisseoShownMeters;
using Record = glisseoMeterDataTag;
template <auto... Members>
constexpr NfFieldRef kRecord = NfField<&Shown::record, Members...>;

// A stage that can add gain has its scale begin at that gain.
constexpr NfMeterRow GainScale(const char* name, int group, const NfFieldRef& fullBar, const NfMeterRange& range) {
    NfMeterRange labels = range;
    labels.fullBar = fullBar;
    NfMeterRow row = NfMeterScale(name, group, labels);
    row.plusSign = true;
    return row;
}

constexpr NfMeterRange kLevelDb{.top = 12, .bottom = -68, .span = 78};
constexpr NfMeterRow kInputRows[] = {
    NfMeterScale("input_range", kInputGroup, kLevelDb),
    {.name = "input{i}",
     .title = "Input|In|I",
     .group = kInputGroup,
     .groupName = "input",
     .repeat = true,
     .items = {{kNfMeterLevel, kRecord<&Record::inputLevel>}, {kNfMeterGradient, NfMeterColour::Amber}}},
};
constexpr NfMeterRow kOutputRows[] = {
    NfMeterScale("output_range", kOutputGroup, kLevelDb),
    {.name = "output{i}",
     .group = kOutputGroup,
     .groupName = "output",
     .repeat = true,
     .items = {{kNfMeterLevel, kRecord<&Record::outputLevel>}, {kNfMeterGradient, NfMeterColour::Amber}}},
};

constexpr NfMeterRow kEnhancerRows[] = {
    {.type = kNfMeterSymmetric,
     .name = "stereo_enh{i}",
     .title = "Stereo Enhancer|Stereo Enh|St Enh|St",
     .group = kEnhancerGroup,
     .groupName = "stereo_enh",
     .sizeShare = 50,
     .repeat = true,
     .items = {{kNfMeterLevel, NfField<&Shown::widths>}, {kNfMeterGradient, NfField<&Shown::widthColours>}}},
};

constexpr NfMeterRange kStageDb{.top = 36, .bottom = -36, .span = 36};
constexpr NfMeterRow kInputAgcRows[] = {
    GainScale("inagc_range", kAgcGroup, NfField<&Shown::inputAgc, &Shown::Stage::range>, kStageDb),
    {.type = kNfMeterInvertedBar,
     .name = "inagc",
     .title = "AGC|AG|A",
     .group = kAgcGroup,
     .items = {{kNfMeterLevel, kRecord<&Record::inputAgc>},
               {kNfMeterGradient, NfMeterColour::Amber},
               {kNfMeterLevel + 1, kRecord<&Record::inputWithWb1>},
               {kNfMeterGradient + 1, NfMeterColour::DarkAmber, kWb1Link},
               {kNfMeterLevel + 2, kRecord<&Record::inputTotal>},
               {kNfMeterGradient + 2, NfMeterColour::DarkerAmber, kWb2Link},
               {kNfMeterLevel + 3, kRecord<&Record::preAgc>},
               {kNfMeterGradient + 3, NfMeterColour::Maroon},
               {kNfMeterBackground, NfField<&Shown::inputAgc, &Shown::Stage::background>}}},
};

constexpr std::array<NfMeterRow, 2> WidebandRows(const char* title, int group, Link link) {
    return {GainScale("wb{n}_range", group, NfField<&Shown::wideband, &Shown::Stage::range>,
                      {.top = 36, .bottom = -41, .span = 42}),
            NfMeterRow{.type = kNfMeterInvertedBar,
                       .name = "wb{n}",
                       .title = title,
                       .group = group,
                       .items = {{kNfMeterLevel, kRecord<&Record::wb, &WidebandCompStatus::reductionWord>},
                                 {kNfMeterGradient, NfMeterColour::Amber, link},
                                 {kNfMeterBackground, NfField<&Shown::wideband, &Shown::Stage::background>}}}};
}

constexpr NfMeterRow kMultibandRows[] = {
    GainScale("mb_range", kBandGroup, NfField<&Shown::multiband, &Shown::Stage::range>, kStageDb),
    {.type = kNfMeterInvertedBar,
     .name = "mb{i}",
     .title = "Multiband|MB",
     .group = kBandGroup,
     .groupName = "mb",
     .repeat = true,
     .items = {{kNfMeterLevel, kRecord<&Record::expander>},
               {kNfMeterGradient, NfMeterColour::Maroon},
               {kNfMeterLevel + 1, kRecord<&Record::bandAgc>},
               {kNfMeterGradient + 1, NfMeterColour::Amber},
               {kNfMeterLevel + 2, kRecord<&Record::bandWithCompressor>},
               {kNfMeterGradient + 2, NfMeterColour::DarkAmber},
               {kNfMeterLevel + 3, kRecord<&Record::bandTotal>},
               {kNfMeterGradient + 3, NfMeterColour::Red},
               {kNfMeterBackground, NfField<&Shown::multiband, &Shown::Stage::background>}}},
};

constexpr float kLimiterFall = 0.975F;
constexpr NfMeterRow kLimiterRows[] = {
    NfMeterScale("lim_range", kLimiterGroup, {.top = 0, .bottom = -12.4F}),
    {.type = kNfMeterInvertedBar,
     .name = "lim{i}",
     .group = kLimiterGroup,
     .groupName = "lim",
     .repeat = true,
     .items = {{kNfMeterLevel, kRecord<&Record::limiterLast>, kLimiterFall},
               {kNfMeterGradient, NfMeterColour::Amber, kLimiterLink},
               {kNfMeterLevel + 1, kRecord<&Record::limiterTotal>, kLimiterFall},
               {kNfMeterGradient + 1, NfMeterColour::Red, kLimiterLink}}},
};

constexpr NfMeterRow kLoudnessRows[] = {
    NfMeterScale("ld_lim_scale", kLoudnessGroup, {.top = 0, .bottom = -6.4F}),
    {.type = kNfMeterInvertedBar,
     .name = "ld_lim",
     .group = kLoudnessGroup,
     .items = {{kNfMeterLevel, kRecord<&Record::loudnessLimiter>}, {kNfMeterGradient, NfMeterColour::Red}}},
};

constexpr NfMeterRow kStatusRows[] = {
    {.type = kNfMeterStatusValues,
     .name = "numbands",
     .group = kStatusGroup,
     .items = {{kNfMeterStatus, kRecord<&Record::bandCount>}}},
    {.type = kNfMeterStatusValues,
     .name = "numchannels",
     .group = kStatusGroup,
     .items = {{kNfMeterStatus, kRecord<&Record::channelCount>}}},
    {.type = kNfMeterStatusValues,
     .name = "bypassed",
     .group = kStatusGroup,
     .items = {{kNfMeterStatus, kRecord<&Record::bypassed>}}},
};

int16_t RangeOf(uint16_t word) {
    return static_cast<int16_t>((kNoRangeWord - word) * 0.07325);
}

uint16_t BackgroundOf(int gateMode, bool isSpeech = false) {
    if (gateMode == CAgc::kGateFrozen) return NfMeterColour::BrightRedGlow;
    if (gateMode == CAgc::kGateSlow) return isSpeech ? NfMeterColour::GreenGlow : NfMeterColour::RedGlow;
    return isSpeech ? NfMeterColour::BrightGreenGlow : NfMeterColour::Black;
}

bool FollowsTheBands(const WidebandCompStatus& status) {
    return status.enable == kPostMultiband || status.enable == kBassOnly || status.enable == kBassWideband;
}

}  // namespace

// --- Declaring ---

void CGlisseoNfMeters::Init(CNfVisMeters& meters, const CStringAbbr& title) {
    meters_ = &meters;
    title_ = setTitle_ = title;
    const auto isCustom = [&](GlisseoMeterPlace place) { return owner_.AddCustomMeters(*this, place, meters); };
    const auto declare = [&](std::span<const NfMeterRow> rows, int count = 1, const CStringAbbr& rowsTitle = {}) {
        CNfMeterDeclarer(meters, this, shown_).Titled(rowsTitle).Repeat(count).Declare(rows);
    };
    const auto declareWideband = [&](int stage, const char* stageTitle, int group, Link link) {
        CNfMeterDeclarer(meters, this, shown_).DeclareItem(WidebandRows(stageTitle, group, link), stage);
    };
    if (!title.IsEmpty()) {
        constexpr NfMeterRow kTitleRow[] = {{.type = kNfMeterStatusText}};
        CNfMeterDeclarer(meters, this, shown_)
            .Titled(title)
            .BeforeAdd([this](CNfMeterSourceDesc& meter) { meter.AddDataItemSource(kNfMeterText, &title_); })
            .Declare(kTitleRow);
    }
    if (!isCustom(GlisseoMeterPlace::Input)) declare(kInputRows, init_.channels);
    if (init_.stereoEnhancerAvailable) declare(kEnhancerRows, init_.maxBands);
    declare(kInputAgcRows);
    declareWideband(0, init_.wb2 ? "WB AGC 1|WB1|W1" : "WB AGC|WB", kWb1Group, kWb1Link);
    declare(kMultibandRows, init_.maxBands);
    declareWideband(1, "WB AGC 2|WB2|W2", kWb2Group, kWb2Link);
    declareWideband(2, "WB AGC 3|WB3|W3", kWb3Group, kWb3Link);
    if (!init_.finalLimitersExternal) {
        if (!isCustom(GlisseoMeterPlace::Limiters))
            declare(kLimiterRows, init_.channels, init_.finalLimitersMeterTitle);
        isCustom(GlisseoMeterPlace::AfterLimiters);
    }
    // Its hundredths of a dB, from -640 up to 0, fill the bar.
    CNfMeterDeclarer(meters, this, shown_)
        .Titled(init_.loudnessLimitersMeterTitle)
        .BeforeAdd([](CNfMeterSourceDesc& meter) {
            if (meter.type != kNfMeterScale) meter.GetItems()[0].SetScaling(640, -102.4F, 65536);
        })
        .Declare(kLoudnessRows);
    if (!isCustom(GlisseoMeterPlace::Output)) declare(kOutputRows, init_.channels, init_.outputTitle);
    isCustom(GlisseoMeterPlace::AfterOutput);
    declare(kStatusRows);
    if (init_.stereoEnhancerAvailable) DeclareGrids();
}

// Each grid has a cell for some groups and one for all others.
void CGlisseoNfMeters::DeclareGrids() {
    const auto add = [this](CNfMeterLayoutGrid grid, int firstGroup, int lastGroup) {
        grid.cells[0].colour = 0xff0000;
        grid.cells[1].colour = 0x00ff00;
        grid.cells[1].inverted = 1;
        for (CNfMeterLayoutCell& cell : grid.cells) cell.AddGroupRange(firstGroup, lastGroup);
        meters_->AddLayoutGrid(grid);
    };
    for (const auto& [minHeight, rows] : {std::pair(90, 5), std::pair(60, 4)})
        add({.minWidth = 50,
             .minHeight = minHeight,
             .maxRatio = init_.meterScaleA,
             .cells = {{0, 0, 1, 1}, {0, 1, 1, rows}}},
            kEnhancerGroup, kEnhancerGroup);
    const auto split = static_cast<int>(init_.meterScaleC * 100);
    add({.minRatio = init_.meterScaleB, .cells = {{0, 0, split - 1, 14}, {split, 0, 100, 15}}}, kInputGroup, kAgcGroup);
}

// --- Vis thread ---

void CGlisseoNfMeters::OnMeterRefresh(CNfVisMeters* meters, int phase) {
    Record& record = shown_.record;
    if (phase != 0) return EmptyBars();
    owner_.ReadMeters(*this, record, readDelay_);
    if (record.blocks == 0) {  // no audio yet: the usual meters, at rest
        record.channelCount = static_cast<uint8_t>(init_.processedChannels);
        record.bandCount = static_cast<uint8_t>(std::min(init_.maxBands, 4));
        record.inputRange = record.bandRange = kNoRangeWord;
    }
    DeriveWords();
    RefreshTitle();
    const Layout layout = {record.channelCount,          record.bandCount,    record.stereoEnhancerMask,
                           record.wb[1].enable,          record.wb[2].enable, record.limitersPresent,
                           record.loudnessLimiterPresent};
    if (std::exchange(layout_, layout) != layout) meters->PublishMeterData(this);
}

// Which stages there are, and their scales, stay as they were.
void CGlisseoNfMeters::EmptyBars() {
    GlisseoMeterBars<uint16_t>& bars = shown_.record;
    bars = {.inputRange = bars.inputRange, .bandRange = bars.bandRange};
    for (WidebandCompStatus& stage : shown_.record.wb) stage.reductionWord = 0;
    shown_.record.loudnessLimiter = 0;
    shown_.widths.fill(32768);
    shown_.inputAgc.background = shown_.multiband.background = NfMeterColour::Black;
    for (GlisseoShownMeters::Stage& stage : shown_.wideband) stage.background = NfMeterColour::Black;
}

void CGlisseoNfMeters::DeriveWords() {
    const Record& record = shown_.record;
    shown_.inputAgc = {RangeOf(record.inputRange), BackgroundOf(record.inputAgcGate)};
    shown_.multiband = {RangeOf(record.bandRange), BackgroundOf(record.multibandGate, record.speech)};
    for (int i = 0; i < kWidebandStages; ++i)
        shown_.wideband[i] = {RangeOf(record.wb[i].maximumGainWord), BackgroundOf(record.wb[i].gateMode)};
    for (int band = 0; band < kCoreBands; ++band) {
        const auto offCentre = static_cast<int>(record.stereoEnhancer[band] * 32.768);
        shown_.widths[band] = CCommonCoreFunctions::ClampU16(32768 + offCentre);
        shown_.widthColours[band] = (offCentre < 0 ? NfMeterColour::RedFromCentre : NfMeterColour::YellowFromCentre) |
                                    (record.bypassed ? kNfMeterGrey : 0);
    }
}

void CGlisseoNfMeters::RefreshTitle() {
    if (!init_.meterFlag) return;
    const std::string name = owner_.GetPresetName();
    if (std::exchange(presetName_, name) == name) return;
    title_ = setTitle_;
    if (!name.empty()) title_.AppendToAll(" - " + name);
}

void CGlisseoNfMeters::OnMeterItem(CNfMeterDataItemSource* item) {
    item->SetGrey(IsGrey(item->link));
}

bool CGlisseoNfMeters::IsGrey(int link) const {
    const Record& record = shown_.record;
    if (link == kLimiterLink) return record.bypassed && !init_.bypassPathOption;
    return record.bypassed || (link != 0 && record.wb[link - kWb1Link].bypass);
}

void CGlisseoNfMeters::OnMeterVisibility(std::vector<CNfMeterVisibility>& list) {
    for (CNfMeterVisibility& meter : list) meter.shown = IsShown(meter.desc->groupId, meter.desc->id);
}

bool CGlisseoNfMeters::IsShown(int group, int i) const {
    const Record& record = shown_.record;
    switch (group) {
        case kInputGroup:
        case kOutputGroup:
            return i < record.channelCount;
        case kEnhancerGroup:
            return record.stereoEnhancerMask >> i & 1;
        case kWb1Group:  // declared like the others, but before the bands the compressor is part of the AGC's bar
            return false;
        case kWb2Group:
        case kWb3Group:
            return FollowsTheBands(record.wb[i]);
        case kBandGroup:
            return i < record.bandCount;
        case kLimiterGroup:
            return record.limitersPresent && i < record.channelCount;
        case kLoudnessGroup:
            return record.loudnessLimiterPresent;
        default:
            return true;
    }
}
