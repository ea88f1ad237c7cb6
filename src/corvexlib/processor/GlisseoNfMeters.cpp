#include "corvexlib/processor/GlisseoNfMeters.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/vis/NfVisMeters.h"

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

// Channels and bands count on from the first of them.
enum Id : int {
    kFirstInput = 544501,
    kFirstEnhancer = kFirstInput + kCoreChannels,
    kAgcScale = kFirstEnhancer + kCoreBands,
    kAgc,
    kBandScale,
    kFirstBand,
    kLimiterScale = kFirstBand + kCoreBands,
    kFirstLimiter,
    kLoudnessScale = kFirstLimiter + kCoreChannels,
    kLoudness,
    kOutputScale,
    kFirstOutput,
    kWb1 = kFirstOutput + kCoreChannels,
    kWb2,
    kWb3,
};

// Whose bypass, besides the core's, greys a bar.
enum Link : int { kWb1InAgcLink = 90325, kWb1Link, kWb2InAgcLink, kWb2Link, kWb3Link, kLimiterLink };

// The skin's gradients.
enum Gradient : int {
    kFirstStage = 0,
    kSecondStage = 1,
    kThirdStage = 2,
    kLimiting = 3,
    kBeforeStage = 4,
    kOpenBackground = 5,
    kNarrowing = 6,
    kWidening = 7,
    kGatedBackground = 19,
    kFrozenBackground = 20,
    kGatedSpeechBackground = 21,
    kSpeechBackground = 22,
};

// One of the bars that are drawn over each other.
CNfMeterDataItemSource& AddBar(CNfMeterSourceDesc& meter, int layer, CNfMeterDataItemSource::Variable level,
                               Gradient gradient, int link = 0) {
    CNfMeterDataItemSource& bar = *meter.AddDataItemSource(kNfMeterLevel + layer, level);
    meter.AddConstant(kNfMeterGradient + layer, gradient)->link = link;
    return bar;
}

int16_t RangeOf(uint16_t word) {
    return static_cast<int16_t>((kNoRangeWord - word) * 0.07325);
}

uint16_t BackgroundOf(int gateMode, bool isSpeech = false) {
    if (gateMode == CAgc::kGateFrozen) return kFrozenBackground;
    if (gateMode == CAgc::kGateSlow) return isSpeech ? kGatedSpeechBackground : kGatedBackground;
    return isSpeech ? kSpeechBackground : kOpenBackground;
}

bool FollowsTheBands(const WidebandCompStatus& status) {
    return status.enable == kPostMultiband || status.enable == kBassOnly || status.enable == kBassWideband;
}

}  // namespace

// Hundredths of a dB.
struct CGlisseoNfMeters::Scale {
    int top, bottom, span;
};

// --- Declaring ---

void CGlisseoNfMeters::Init(CNfVisMeters& meters, const CStringAbbr& title) {
    meters_ = &meters;
    title_ = setTitle_ = title;
    const auto isCustom = [&](GlisseoMeterPlace place) { return owner_.AddCustomMeters(*this, place, meters); };
    if (!title.IsEmpty()) Add(kNfMeterStatusText, "", -1, 0, title).AddDataItemSource(kNfMeterText, &title_);
    if (!isCustom(GlisseoMeterPlace::Input))
        DeclareLevels("input", kInputGroup, 0, kFirstInput, MakeTitle("Input|In|I"), record_.inputLevel);
    if (init_.stereoEnhancerAvailable) DeclareStereoEnhancer();
    DeclareInputAgc();
    DeclareWideband(0, kWb1Group);
    DeclareMultiband();
    DeclareWideband(1, kWb2Group);
    DeclareWideband(2, kWb3Group);
    if (!init_.finalLimitersExternal) {
        if (!isCustom(GlisseoMeterPlace::Limiters)) DeclareLimiters();
        isCustom(GlisseoMeterPlace::AfterLimiters);
    }
    DeclareLoudnessLimiter();
    if (!isCustom(GlisseoMeterPlace::Output))
        DeclareLevels("output", kOutputGroup, kOutputScale, kFirstOutput, init_.outputTitle, record_.outputLevel);
    isCustom(GlisseoMeterPlace::AfterOutput);
    DeclareStatus();
    if (init_.stereoEnhancerAvailable) DeclareGrids();
}

CNfMeterSourceDesc& CGlisseoNfMeters::Add(int type, const std::string& name, int group, int id,
                                          const CStringAbbr& title) {
    CNfMeterSourceDesc& meter = meters_->AddMeter(this, type, name, group, id);
    meter.title = title;
    return meter;
}

// The scale of a stage that can add gain begins at that gain.
void CGlisseoNfMeters::AddScale(const char* name, int group, int id, const Scale& scale, const Stage* stage) {
    CNfMeterSourceDesc& meter = Add(kNfMeterScale, name, group, id);
    meter.plusSign = stage != nullptr;
    if (stage)
        meter.AddDataItemSource(kNfMeterScaleOffset, &stage->range);
    else
        meter.AddConstant(kNfMeterScaleOffset, scale.top);
    meter.AddConstant(kNfMeterScaleTop, scale.top);
    meter.AddConstant(kNfMeterScaleBottom, scale.bottom);
    meter.AddConstant(kNfMeterScaleSpan, scale.span);
}

void CGlisseoNfMeters::DeclareLevels(const char* name, int group, int scaleId, int firstId, const CStringAbbr& title,
                                     const glisseoMeterDataTag::Channels& levels) {
    AddScale((name + std::string("_range")).c_str(), group, scaleId, {1200, -6800, 7800});
    for (int c = 0; c < init_.channels; ++c) {
        CNfMeterSourceDesc& meter = Add(kNfMeterBar, name + std::to_string(c), group, firstId + c, title);
        meter.groupName = name;
        AddBar(meter, 0, &levels[c], kFirstStage);
    }
}

void CGlisseoNfMeters::DeclareStereoEnhancer() {
    for (int band = 0; band < init_.maxBands; ++band) {
        CNfMeterSourceDesc& meter = Add(kNfMeterSymmetric, "stereo_enh" + std::to_string(band), kEnhancerGroup,
                                        kFirstEnhancer + band, MakeTitle("Stereo Enhancer|Stereo Enh|St Enh|St"));
        meter.groupName = "stereo_enh";
        meter.sizeShare = 50;
        meter.AddDataItemSource(kNfMeterLevel, &widths_[band]);
        meter.AddDataItemSource(kNfMeterGradient, &widthGradients_[band]);
    }
}

void CGlisseoNfMeters::DeclareInputAgc() {
    AddScale("inagc_range", kAgcGroup, kAgcScale, {3600, -3600, 3600}, &inputAgc_);
    CNfMeterSourceDesc& meter = Add(kNfMeterInvertedBar, "inagc", kAgcGroup, kAgc, MakeTitle("AGC|AG|A"));
    AddBar(meter, 0, &record_.inputAgc, kFirstStage);
    AddBar(meter, 1, &record_.inputWithWb1, kSecondStage, kWb1InAgcLink);
    AddBar(meter, 2, &record_.inputTotal, kThirdStage, kWb2InAgcLink);
    AddBar(meter, 3, &record_.preAgc, kBeforeStage);
    meter.AddDataItemSource(kNfMeterBackground, &inputAgc_.background);
}

void CGlisseoNfMeters::DeclareWideband(int stage, int group) {
    static constexpr const char* kTitles[] = {"WB AGC 1|WB1|W1", "WB AGC 2|WB2|W2", "WB AGC 3|WB3|W3"};
    static constexpr Link kLinks[] = {kWb1Link, kWb2Link, kWb3Link};
    const std::string name = "wb" + std::to_string(stage + 1);
    AddScale((name + "_range").c_str(), group, kWb1 + stage, {3600, -4100, 4200}, &wideband_[stage]);
    CNfMeterSourceDesc& meter = Add(kNfMeterInvertedBar, name, group, kWb1 + stage,
                                    MakeTitle(stage == 0 && !init_.wb2 ? "WB AGC|WB" : kTitles[stage]));
    AddBar(meter, 0, &record_.wb[stage].reductionWord, kFirstStage, kLinks[stage]);
    meter.AddDataItemSource(kNfMeterBackground, &wideband_[stage].background);
}

void CGlisseoNfMeters::DeclareMultiband() {
    AddScale("mb_range", kBandGroup, kBandScale, {3600, -3600, 3600}, &multiband_);
    for (int band = 0; band < init_.maxBands; ++band) {
        CNfMeterSourceDesc& meter = Add(kNfMeterInvertedBar, "mb" + std::to_string(band), kBandGroup, kFirstBand + band,
                                        MakeTitle("Multiband|MB"));
        meter.groupName = "mb";
        AddBar(meter, 0, &record_.expander[band], kBeforeStage);
        AddBar(meter, 1, &record_.bandAgc[band], kFirstStage);
        AddBar(meter, 2, &record_.bandWithCompressor[band], kSecondStage);
        AddBar(meter, 3, &record_.bandTotal[band], kLimiting);
        meter.AddDataItemSource(kNfMeterBackground, &multiband_.background);
    }
}

void CGlisseoNfMeters::DeclareLimiters() {
    constexpr float kDecay = 0.975F;
    AddScale("lim_range", kLimiterGroup, kLimiterScale, {0, -1240, 1240});
    for (int c = 0; c < init_.channels; ++c) {
        CNfMeterSourceDesc& meter = Add(kNfMeterInvertedBar, "lim" + std::to_string(c), kLimiterGroup,
                                        kFirstLimiter + c, init_.finalLimitersMeterTitle);
        meter.groupName = "lim";
        AddBar(meter, 0, &record_.limiterLast[c], kFirstStage, kLimiterLink).decay = kDecay;
        AddBar(meter, 1, &record_.limiterTotal[c], kLimiting, kLimiterLink).decay = kDecay;
    }
}

void CGlisseoNfMeters::DeclareLoudnessLimiter() {
    AddScale("ld_lim_scale", kLoudnessGroup, kLoudnessScale, {0, -640, 640});
    CNfMeterSourceDesc& meter =
        Add(kNfMeterInvertedBar, "ld_lim", kLoudnessGroup, kLoudness, init_.loudnessLimitersMeterTitle);
    AddBar(meter, 0, &record_.loudnessLimiter, kLimiting).SetScaling(640, -102.4F, 65536);
}

void CGlisseoNfMeters::DeclareStatus() {
    Add(kNfMeterStatusValues, "numbands", kStatusGroup, 0).AddDataItemSource(kNfMeterStatus, &record_.bandCount);
    Add(kNfMeterStatusValues, "numchannels", kStatusGroup, 0).AddDataItemSource(kNfMeterStatus, &record_.channelCount);
    Add(kNfMeterStatusValues, "bypassed", kStatusGroup, 0).AddDataItemSource(kNfMeterStatus, &record_.bypassed);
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
    if (phase != 0) return;
    owner_.ReadMeters(*this, record_, readDelay_);
    if (record_.blocks == 0) {  // no audio yet: the usual meters, at rest
        record_.channelCount = static_cast<uint8_t>(init_.processedChannels);
        record_.bandCount = static_cast<uint8_t>(std::min(init_.maxBands, 4));
        record_.inputRange = record_.bandRange = kNoRangeWord;
    }
    DeriveWords();
    RefreshTitle();
    const Layout layout = {record_.channelCount,          record_.bandCount,    record_.stereoEnhancerMask,
                           record_.wb[1].enable,          record_.wb[2].enable, record_.limitersPresent,
                           record_.loudnessLimiterPresent};
    if (std::exchange(layout_, layout) != layout) meters->PublishMeterData(this);
}

void CGlisseoNfMeters::DeriveWords() {
    inputAgc_ = {RangeOf(record_.inputRange), BackgroundOf(record_.inputAgcGate)};
    multiband_ = {RangeOf(record_.bandRange), BackgroundOf(record_.multibandGate, record_.speech)};
    for (int i = 0; i < kWidebandStages; ++i)
        wideband_[i] = {RangeOf(record_.wb[i].maximumGainWord), BackgroundOf(record_.wb[i].gateMode)};
    for (int band = 0; band < kCoreBands; ++band) {
        const auto offCentre = static_cast<int>(record_.stereoEnhancer[band] * 32.768);
        widths_[band] = CCommonCoreFunctions::ClampU16(32768 + offCentre);
        widthGradients_[band] = (offCentre < 0 ? kNarrowing : kWidening) | (record_.bypassed ? kNfMeterGrey : 0);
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
    constexpr int kLayers = 4;
    if (item->kind < kNfMeterGradient || item->kind >= kNfMeterGradient + kLayers) return;
    item->value = IsGrey(item->link) ? item->value | kNfMeterGrey : item->value & ~kNfMeterGrey;
}

bool CGlisseoNfMeters::IsGrey(int link) const {
    if (link == kLimiterLink && init_.bypassPathOption) return false;
    if (link == kWb1InAgcLink || link == kWb1Link) return record_.bypassed || record_.wb[0].bypass;
    if (link == kWb2InAgcLink || link == kWb2Link) return record_.bypassed || record_.wb[1].bypass;
    return record_.bypassed || (link == kWb3Link && record_.wb[2].bypass);
}

void CGlisseoNfMeters::OnMeterVisibility(std::vector<CNfMeterVisibility>& list) {
    for (CNfMeterVisibility& meter : list) meter.shown = IsShown(meter.desc->id);
}

// Compressors before the bands are part of the AGC's bar.
bool CGlisseoNfMeters::IsShown(int id) const {
    if (id >= kWb1) return id != kWb1 && FollowsTheBands(record_.wb[id - kWb1]);
    if (id >= kOutputScale) return id - kFirstOutput < record_.channelCount;
    if (id >= kLoudnessScale) return record_.loudnessLimiterPresent;
    if (id >= kLimiterScale) return record_.limitersPresent && id - kFirstLimiter < record_.channelCount;
    if (id >= kBandScale) return id - kFirstBand < record_.bandCount;
    if (id >= kAgcScale) return true;
    if (id >= kFirstEnhancer) return record_.stereoEnhancerMask >> (id - kFirstEnhancer) & 1;
    return id - kFirstInput < record_.channelCount;
}
