#include "corvexlib/processor/basic/GlisseoNfBasic.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "corvexlib/processor/parameters/CoreRows.h"
#include "newframeworklib/groups/NfProxyParameter.h"
#include "newframeworklib/tree/NfBuilder.h"

namespace {

using namespace CoreCurve;
using Hooks = CGlisseoNfCallback;

constexpr uint32_t kOnlyBasic = ~1U;  // the adjustment levels at which these pages are not shown

constexpr NfRow Control(BasicGroup group, const char* id, int value, NfRow row) {
    row.id = group;
    row.shortId = id;
    row.value = value;
    return row;
}

// A hidden number. As the source of a grey condition its title is the reason that the operator is given.
constexpr NfRow Hidden(const char* key, const char* id, const char* title, int value = 0) {
    return {.key = key,
            .shortId = id,
            .title = title,
            .control = nftext,
            .max = std::numeric_limits<int>::max(),
            .value = value,
            .clear = NfFlag::Visible};
}

constexpr NfRow ToneControl(BasicGroup group, const char* id, const char* key, const char* title, const char* maskKey,
                            CNfFlagSet flags = {}) {
    return Control(group, id, 50, {.key = key, .title = title, .set = flags, .gray = {WhileOff(maskKey)}});
}

constexpr const char* kPower = "Power: %s|Pwr: %s";
constexpr const char* kSpeed = "Speed: %.0f|Spd: %.0f";

constexpr NfRow kNoiseReductionRows[] = {
    NfGroup("in_cond", "Input Conditioning|Input\nConditioning|Input Cond|Input\nCond|In Cond|In\nCond"),
    Hidden("basic_version", "vv", "Basic Version", 1),
    Control(kBasicNoiseReduction, "na", 20,
            {.key = "basic_ng_range",
             .title = "Noise Reduction Amount: %.0f dB|NR Amount: %.0f dB|NR: %.0f dB",
             .curve = UpTo48Db}),
    Control(kBasicNoiseReduction, "nb", -50,
            {.key = "basic_ng_thresh",
             .title = "Noise Reduction Threshold: %.0f dB|NR Threshold: %.0f dB|NR Thresh: %.0f dB|NR Thr: %.0f dB",
             .min = -90,
             .max = 0,
             .gray = {WhileOff("basic_ng_range")}}),
};

constexpr NfRow kToneRows[] = {
    NfGroup("enhance", "Enhance|Enh"),
    Hidden("basic_deep_bass_peq_mask", "ea", "This preset does not support deep bass adjustment"),
    ToneControl(kBasicDeepBass, "eb", "basic_deep_bass", "Deep Bass: %.0f", "basic_deep_bass_peq_mask", kRowStart),
    Hidden("basic_mid_bass_peq_mask", "ec", "This preset does not support warmth adjustment"),
    ToneControl(kBasicWarmth, "ed", "basic_mid_bass", "Warmth: %.0f", "basic_mid_bass_peq_mask"),
    Hidden("basic_presence_peq_mask", "eg", "This preset does not support presence adjustment"),
    ToneControl(kBasicPresence, "eh", "basic_presence", "Presence: %.0f", "basic_presence_peq_mask"),
    Hidden("basic_high_peq_mask", "en", "This preset does not support brilliance adjustment"),
    ToneControl(kBasicBrilliance, "eo", "basic_high", "Brilliance: %.0f", "basic_high_peq_mask"),
};

constexpr NfRow kStereoRows[] = {
    Control(kBasicStereoAmount, "et", 50,
            {.key = "basic_stereo_amount",
             .title = "Stereo Amount: %.0f|Stereo Amt: %.0f|St Amt: %.0f",
             .gray = {WhileOff("stereo_enhancer_enable_proxy")}}),
};

constexpr NfRow kGainRidingRows[] = {
    Control(kBasicGainRiding, "aa", 20,
            {.key = "basic_agc_range", .title = "Range: %.0f dB|Range: %.0f|Rng: %.0f dB", .curve = UpTo36Db}),
    Control(kBasicGainRiding, "ab", 50, {.key = "basic_agc_ratio", .title = kPower, .curve = Ratio}),
    Control(kBasicGainRiding, "ac", 20, {.key = "basic_agc_speed", .title = kSpeed}),
};

constexpr NfRow kMultibandRows[] = {
    NfGroup("multiband", "Multiband|Multi-\nband|MB"),
    Control(kBasicMultiband, "ad", 20,
            {.key = "basic_mb_range", .title = "Range: %.0f dB|Range: %.0f|Rng: %.0f", .curve = UpTo24Db}),
    Control(kBasicMultiband, "ae", 50, {.key = "basic_mb_ratio", .title = kPower, .curve = Ratio}),
    Control(kBasicMultiband, "af", 20, {.key = "basic_mb_speed", .title = kSpeed, .set = kRowEnd}),
};

constexpr NfRow kCompressorRows[] = {
    Control(
        kBasicMultiband, "ah", 20,
        {.key = "basic_mbcomp_range",
         .title = "Multiband Compression Drive: %.0f|MB Compression Drive: %.0f|MB Comp Drive: %.0f|MB Comp Drv: %.0f",
         .max = 25}),
    Control(kBasicMultiband, "ai", 20,
            {.key = "basic_mbcomp_thresh",
             .title = "Multiband Compression Threshold: %.0f|MB Compression Thresh: %.0f|MB Comp Thresh: %.0f|"
                      "MB Comp Thr: %.0f",
             .set = kRowEnd}),
};

constexpr NfRow kBassCompressionRows[] = {
    Hidden("basic_bass_comp_mask", "fa", "This preset does not use bass compression"),
    Control(kBasicBassCompression, "fb", 100,
            {.key = "basic_bass_comp",
             .title = "Bass Compression Threshold: %.02f dB|Bass Compression\nThreshold: %.02f dB|"
                      "Bass Compression Thresh: %.02f dB|Bass Comp Thresh: %.02f dB|Bass Comp\nThresh: %.02f dB|"
                      "Bass Comp Thr: %.02f dB|B Comp Thr: %.02f dB|BC Thr: %.02f dB|BC Thr: %.01f dB|BC Thr: %.01f",
             .curve = From24DbBelow,
             .gray = {WhileOff("basic_bass_comp_mask")}}),
};

}  // namespace

CGlisseoNfBasic::CGlisseoNfBasic(const GlisseoNfInit& init, const CNfParameterList& live,
                                 const CParameterSnapshot& base, std::function<void()> beforeMove)
    : init_(init), beforeMove_(std::move(beforeMove)), values_(live, base, *this), mapping_(init, values_) {}

void CGlisseoNfBasic::Declare(const CCoreDeclarer::CallHook& hook) {
    CNfBuilder& tree = *init_.builder;
    tree.SetFlagWord(kOnlyBasic);
    if (!init_.voiceOver) DeclareControls(kNoiseReductionRows);
    hook(&Hooks::HookBasicAfterNoiseReduction);
    DeclareEnhance(hook);

    tree.SetGroupTitle(MakeTitle("Gain Riding|Gain\nRiding|Gain Ride|Gain\nRide|G. Ride"), "gain_riding");
    hook(&Hooks::HookBasicBeforeGainRiding);
    DeclareControls(kGainRidingRows);
    hook(&Hooks::HookBasicAfterGainRiding);

    DeclareControls(kMultibandRows);
    DeclareMirror("mbcomp_enable", "ag", "Multiband Compression|MB Compression|MB Comp", kRowStart);
    if (init_.multibandCompressors) DeclareControls(kCompressorRows);
    DeclareFinal(hook);

    tree.SetGroupTitle(MakeTitle("Bypass|B/P"), "basic_bypass");
    DeclareMirror("bypass", "ba", nullptr, kRowStart);
    DeclareMirror("no_bypass_processing", "bb");

    tree.ClearParameterFlagBits();
    values_.Bind(*tree.AddParameter(MakeSnapshotParameter(this, "hl_base_preset", "High Level Start Preset")));
}

void CGlisseoNfBasic::DeclareEnhance(const CCoreDeclarer::CallHook& hook) {
    DeclareControls(kToneRows);
    hook(&Hooks::HookBasicAfterTone);
    DeclareMirror("stereo_enhancer_enable", "es",
                  "Stereo Enhancer|Stereo\nEnhancer|Stereo Enh|Stereo\nEnh|St\nEnh|St Enh|St", kRowStart);
    if (init_.HasStereoEnhancer()) DeclareControls(kStereoRows);
    hook(&Hooks::HookBasicAfterStereo);
}

void CGlisseoNfBasic::DeclareFinal(const CCoreDeclarer::CallHook& hook) {
    init_.builder->SetGroupTitle(MakeTitle("Final"), "basic_final");
    hook(&Hooks::HookBasicBeforeFinal);
    if (init_.wb2 || init_.wb3) DeclareControls(kBassCompressionRows);
    if (init_.basicBassClipper) DeclareMirror("bass_clipper_threshold", "");
    hook(&Hooks::HookBasicAfterBassClipper);
    DeclareMirror(init_.finalDriveTitles.Identifier.c_str(), "");
    hook(&Hooks::HookBasicAfterFinalDrive);
    DeclareMirror("low_latency", "");
    hook(&Hooks::HookBasicAfterLatency);
}

void CGlisseoNfBasic::DeclareControls(std::span<const NfRow> rows) {
    const auto finish = [this](CNfParameter& control, const NfRow&, int) {
        control.helpId = "gl_" + control.key;
        control.grayList.AppendConditionsFrom(init_.commonGrayConditions);
        values_.AddControl(control);
    };
    CNfTableDeclarer(*init_.builder, this).BeforeAdd(finish).Declare(rows);
}

// Declares nothing when the product has no such parameter.
void CGlisseoNfBasic::DeclareMirror(const char* key, const char* shortId, const char* titles, CNfFlagSet flags) {
    CNfParameter* const source = init_.builder->FindParameterInCurrentCore(key);
    if (!source) return;
    mirrored_.push_back(source);
    auto mirror = std::make_unique<CNfProxyParameter>(nullptr, source);
    mirror->shortId = shortId;
    mirror->title = titles ? MakeTitle(titles) : source->title;
    mirror->helpId = source->helpId;
    mirror->Set(flags | NfFlag::FromProxy);
    mirror->grayList.AppendConditionsFrom(init_.commonGrayConditions);
    init_.builder->AddParameter(std::move(mirror));
    if (!init_.basicOnly) return;
    source->Set(NfFlag::Visible);
    source->Set(NfFlag::WebHidden, false);
}

bool CGlisseoNfBasic::Shows(const CNfParameter& parameter) const {
    return std::ranges::find(mirrored_, &parameter) != mirrored_.end();
}

void CGlisseoNfBasic::Derive() {
    mapping_.Derive();
    values_.StoreStart();
}

void CGlisseoNfBasic::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || parameter->controlType != nfslider) return;
    if (kind == NfKind::BeforeClientChange) beforeMove_();
    if (kind == NfKind::ClientChanged) mapping_.Apply(parameter->callbackId);
}
