#include "corvexlib/TrevoClipParamsNf.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/params/NfCopyBound.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/texts/NfValueCurves.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/data/numbers/Decibels.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "stereogen/settings/GeneratorClipSettings.h"

namespace {

using Values = TrevoClipValues;

constexpr int kOff = -1;                  // of a toggle, in grey conditions
constexpr int kFrequencyCurve = 92;       // also of durations
constexpr int kMinDb = -60, kMaxDb = 30;  // tenths

constexpr uint32_t kStatusColour = 0xFFFF80, kBlinkColour = 0xFF4040;
constexpr platform::TickMs kBlinkMs = 5000, kBlinkHalfPeriodMs = 250;
constexpr const char* kNotInEffect =
    "These settings are not in effect while the Local Processor is active|"
    "Settings not in effect while Local Processor in use|Settings not in effect while Local Proc in use|"
    "Not in effect while Local Proc in use|Not in effect while Local in use|Not in effect, Local in use|"
    "Not in effect, Local used|Not in effect";

constexpr NfRow kHighRows[] = {
    {.key = "sparkling_highs",
     .title = "Sparkling Highs|Sp. Highs",
     .control = nftoggle,
     .field = NfField<&Values::sparklingHighs>,
     .set = NfFlag::ShowSectionTitle},
    {.key = "sparkling_dirty", .title = "Phat Mids", .control = nftoggle, .field = NfField<&Values::phatMids>},
    {.key = "prioritize_mids",
     .title = "Prioritize Mids|Prio Mids",
     .control = nftoggle,
     .field = NfField<&Values::prioritizeMids>},
    {.key = "trevo_hf_edge",
     .title = "High Frequency Edge: %.0f|HF Edge: %.0f",
     .field = NfField<&Values::highFrequencyEdge>},
};

constexpr NfGrayRows kWithoutProtection = {{NfGray::Equal, "adbp_on", kOff}};

constexpr NfRow kLowRows[] = {
    NfLabel("bass_im_prot_title",
            "Bass Intermodulation Protection|Bass Intermod Protection|Bass Intermod Prot|Bass IM Prot|IM Prot",
            NfFlag::BreakBefore),
    {.key = "adbp_on", .title = "Enabled", .control = nftoggle, .field = NfField<&Values::bassProtectionOn>},
    {.key = "bass_protect_thresh",
     .title = "Protection Threshold: %.01f dB|Protection Thresh: %.01f dB|Prot Thresh: %.01f dB|Prot Thr: %.01f dB|"
              "Prot: %.01f dB|Prot: %.01f",
     .min = kMinDb,
     .max = kMaxDb,
     .scale = 10,
     .field = NfField<&Values::protectionThreshold>,
     .gray = kWithoutProtection},
    {.key = "bass_clip_thresh",
     .title = "Clip Threshold: %.01f dB|Clip Thresh: %.01f dB|Clip Thr: %.01f dB|Clip: %.01f dB|Clip: %.01f",
     .min = kMinDb,
     .max = kMaxDb,
     .scale = 10,
     .field = NfField<&Values::clipThreshold>,
     .gray = kWithoutProtection},
    {.key = "bass_punch_thresh",
     .title = "Punch Threshold: %.01f dB|Punch Thresh: %.01f dB|Punch Thr: %.01f dB|Punch Thr: %.01f|P-thr: %.01f",
     .min = kMinDb,
     .max = kMaxDb,
     .scale = 10,
     .field = NfField<&Values::punchThreshold>,
     .gray = kWithoutProtection},
    {.key = "bass_punch_duration",
     .title = "Punch Duration: %.0f ms|Punch Dur: %.0f ms|Punch Dur: %.0f|P-dur: %.0f",
     .min = 36,
     .max = 115,
     .curve = kFrequencyCurve,
     .field = NfField<&Values::punchDuration>,
     .gray = kWithoutProtection},
    NfLabel("bass_shape_title", "Bass Shape|Bass", NfFlag::GroupBreak),
    {.key = "bass_shape_strength_new",
     .title = "Strength: %.0f|Str: %.0f",
     .field = NfField<&Values::bassShapeStrength>},
    {.key = "bass_shape_freq_code",
     .title = "Frequency: %.0f Hz|Freq: %.0f Hz|F: %.0f Hz|F: %.0f",
     .min = 65,
     .max = 135,
     .curve = kFrequencyCurve,
     .field = NfField<&Values::bassShapeFrequency>},
};

double DbOfFactor(float factor) {
    return GainToDb(static_cast<double>(factor) + 1e-9);
}
float ValueOfCode(int32_t code) {
    return static_cast<float>(ParameterCurveToDisplay(code, kFrequencyCurve));
}
int32_t CodeOfValue(float value) {
    return ParameterCurveToRaw(static_cast<double>(value), kFrequencyCurve);
}

// More distortion allowed from some 2.7 kHz up, in dB over the grid of the curve. The grid's version tells which edge
// it holds. Edges count from far above what clearing a curve reaches, so that no other grid passes for one.
void DrawHighFrequencyEdge(int edge, EqCurve& curve) {
    constexpr int kVersionOfEdge0 = 453905834, kPoints = 64, kLastFlatPoint = 45;
    constexpr float kDbPerPoint = 0.018F, kMaxEdgeDb = 10;
    if (curve.grid_version == kVersionOfEdge0 + edge) return;
    float db = 0;
    for (int i = 0; i < kPoints; ++i) {
        if (i > kLastFlatPoint) db = std::min(db + static_cast<float>(edge) * kDbPerPoint, kMaxEdgeDb);
        curve.grid[i] = db;
    }
    curve.grid_version = kVersionOfEdge0 + edge;
}

}  // namespace

void CTrevoClipParamsNf::Declare(const Context& context) {
    context_ = context;
    values_.SetListener(this);
    CNfBuilder& builder = *context.builder;
    const auto addCommonConditions = [this](CNfParameter& parameter, const NfRow&, int) {
        parameter.grayList.AppendConditionsFrom(context_.grayList);
    };
    const auto declare = [&](std::span<const NfRow> rows) {
        values_.Declarer(builder).BeforeAdd(addCommonConditions).Declare(rows);
    };

    builder.SetGroupTitle(MakeTitle("Clipper|Clip|Clp"), "trevoClipper");
    if (context.readsOldPresets) {
        constexpr auto old = [](const char* key, const char* title, NfFieldRef field, float scale, int max) {
            return NfRow{.key = key,
                         .title = title,
                         .max = max,
                         .scale = scale,
                         .field = field,
                         .set = NfFlag::NoSave,
                         .clear = NfFlag::Visible};
        };
        static constexpr NfRow rows[] = {
            {.key = "clip_preset_version",
             .title = "clip_preset_version %.0f",
             .field = NfField<&OldValues::version>,
             .clear = NfFlag::Visible},
            old("bass_shape_frequency", "bass_shape_frequency %.02f", NfField<&OldValues::shapeFrequency>, 1, 500),
            old("bass_shape_strength", "bass_shape_strength %.02f", NfField<&OldValues::shapeStrength>, 100, 100),
            old("bass_clip_at", "bass_clip_at %.02f", NfField<&OldValues::bassClipAt>, 100, 100),
            old("bass_never_raise_above", "bass_never_raise_above %.02f", NfField<&OldValues::neverRaiseAbove>, 100,
                100),
            old("bass_delay", "bass_delay %.03f", NfField<&OldValues::bassDelay>, 1000, 200),
            old("bass_delay_max_level", "bass_delay_max_level %.02f", NfField<&OldValues::bassDelayMaxLevel>, 100, 200),
        };
        CNfTableDeclarer(builder, &values_, old_).BeforeAdd(addCommonConditions).Declare(rows);
    }
    context.callback->OnBeforeHighs(this);

    builder.SetSectionTitle(MakeTitle("Highs|Hi"), "clipper_highs");
    declare(kHighRows);
    if (context.hasStatusLabels) DeclareStatusLabel(0);
    if (context.hidesBassAtLevel0) builder.SetParameterFlagBit(0, 0);

    builder.SetSectionTitle(MakeTitle("Lows|Lo"), "clipper_lows");
    builder.MarkNextParameter();
    context.callback->OnLows(this);
    declare(kLowRows);
    if (context.hasStatusLabels) DeclareStatusLabel(1);
    if (context.hidesBassAtLevel0) builder.ClearParameterFlagBits();

    const CNfParameter* const first = builder.FindParameterInCurrentCore(kHighRows[0].key);
    instance_ = first->instance;
    core_ = first->core;
}

void CTrevoClipParamsNf::DeclareStatusLabel(int number) {
    auto label = CNfParameter::Create(this);
    label->InitAsLabel(number == 0 ? "bass_clip_status_1" : "bass_clip_status_2");
    label->colour = kStatusColour;
    label->Set(NfFlag::GroupBreak, number == 1);
    label->grayList.AppendConditionsFrom(context_.grayList);
    statusLabels_[number] = context_.builder->AddParameter(std::move(label));
}

void CTrevoClipParamsNf::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void* data) {
    if (parameter) return;
    if (kind == NfKind::CoreDescribed && context_.readsOldPresets) {
        static_cast<CNfCoreDescriptorCallbackList*>(data)->AddCallback(this);
    }
    if (kind == NfKind::Loaded) ConvertOldPreset();
    if (!context_.hasStatusLabels || kind != NfKind::ClientChanged || suppressBlink_) return;
    const platform::TickMs now = GetTickCountNonZero(), start = blinkStart_;
    if (start == 0) blinkStart_ = now;
    // Whole seconds later, so that the rhythm stays.
    if (start != 0 && now - start < kBlinkMs) blinkStart_ = start + (now - start) / 1000 * 1000;
}

// Here a preset is complete. Notices of changes may come while it is still being read.
void CTrevoClipParamsNf::OnCoreDescriptorEvent(CNfParameterCallback*, CNfCoreDescriptor*, int kind) {
    if (kind == PresetApplied) ConvertOldPreset();
}

void CTrevoClipParamsNf::ConvertOldPreset() {
    const OldValues old = NfCopyBound(old_);
    if (!context_.readsOldPresets || old.version >= kPresentVersion) return;
    const auto find = [this](const char* key) { return context_.builder->FindParameter(instance_, core_, key); };
    find("bass_protect_thresh")->SetValueFloat(nullptr, DbOfFactor(old.bassClipAt));
    find("bass_clip_thresh")->SetValueFloat(nullptr, DbOfFactor(old.neverRaiseAbove));
    find("bass_punch_thresh")->SetValueFloat(nullptr, DbOfFactor(old.bassDelayMaxLevel));
    find("bass_punch_duration")->SetValue(nullptr, CodeOfValue(old.bassDelay * 1000));
    find("bass_shape_strength_new")->SetValue(nullptr, static_cast<int32_t>(old.shapeStrength * 100));
    find("bass_shape_freq_code")->SetValue(nullptr, CodeOfValue(old.shapeFrequency));
    find("clip_preset_version")->SetValue(nullptr, kPresentVersion);
    values_.ApplyNow();  // before the notices of these changes
}

void CTrevoClipParamsNf::ApplyTo(const TrevoClipValues& values, GeneratorClipSettings& clip) {
    clip.sparkling_highs = values.sparklingHighs;
    clip.phat_mids = values.phatMids;
    clip.prioritize_mids = values.prioritizeMids;
    DrawHighFrequencyEdge(values.highFrequencyEdge, clip.high_frequency_edge);
    clip.bass_protection_on = values.bassProtectionOn;
    clip.protection_threshold = std::min(DbToGain(values.protectionThreshold), 1.0F);
    clip.clip_threshold = std::min(DbToGain(values.clipThreshold), 1.0F);
    clip.punch_threshold = DbToGain(values.punchThreshold);
    clip.punch_duration = ValueOfCode(values.punchDuration) / 1000;
    clip.bass_shape_strength = static_cast<float>(values.bassShapeStrength) / 100;
    clip.bass_shape_frequency = ValueOfCode(values.bassShapeFrequency);
}

void CTrevoClipParamsNf::UpdateBlink(platform::TickMs now) {
    const platform::TickMs start = blinkStart_;
    if (start == 0) return;
    const bool isOver = now - start > kBlinkMs;
    if (isOver) blinkStart_ = 0;
    const bool isOn = !isOver && (now - start) / kBlinkHalfPeriodMs % 2 != 0;
    for (CNfParameter* const label : statusLabels_) {
        if (label) label->SetColour(this, isOn ? kBlinkColour : kStatusColour);
    }
}

void CTrevoClipParamsNf::SetStatus(bool notInEffect) {
    if (shownStatus_ == notInEffect) return;
    shownStatus_ = notInEffect;
    for (CNfParameter* const label : statusLabels_) {
        if (label) label->SetTitle(this, notInEffect ? MakeTitle(kNotInEffect) : CStringAbbr());
    }
}
