#include "corvexlib/processor/basic/BasicMapping.h"

#include <bit>

#include "glisseo/math/ControlCurves.h"

namespace {

constexpr int kNoIndex = CGlisseoNfAdjCmn::kNoIndex;
constexpr int kMiddle = 50;
constexpr int kNoBand = -1;
constexpr int kUsesBand = 1 << 30;  // in a tone control's mask; the low bits are its equaliser sections

// The stereo amount is 70 % target width and 30 % maximum gain, and reaches 156 when both are at their ends.
constexpr double kFullStereoAmount = 156, kWidthShare = 0.7, kGainShare = 0.3;

// Which stage compresses the bass: the value of that control's mask.
constexpr const char* kBassThresholds[] = {nullptr, "wb2.threshold", "wb3.threshold"};

int Rounded(double value) {
    return static_cast<int>(value + 0.5);
}

}  // namespace

// Frequencies and bandwidths are positions of the equaliser's controls.
struct CBasicMapping::Tone {
    const char *key, *maskKey;
    int lowest, highest, home;
    int shelf;                                 // the kind of shelf that serves too; peaking where none does
    int bands[kCoreBands - kFewestBands + 1];  // that it moves as well, with 2 bands and more

    int GetBand(int bandCount) const { return bands[bandCount - kFewestBands]; }
    bool IsServedBy(int kind, int frequency, int width) const {
        if (frequency < lowest || frequency > highest) return false;
        return kind == kEqPeaking ? width >= 8 && width <= 40 : kind == shelf;
    }
};

// In the order of their groups.
const CBasicMapping::Tone CBasicMapping::kTones[] = {
    {"basic_deep_bass", "basic_deep_bass_peq_mask", 0, 15, 6, kEqLowShelf, {kNoBand, kNoBand, 0, 0, 0, 0}},
    {"basic_mid_bass", "basic_mid_bass_peq_mask", 16, 32, 26, kEqPeaking, {kNoBand, kNoBand, 1, 1, 1, 1}},
    {"basic_presence", "basic_presence_peq_mask", 68, 76, 71, kEqPeaking, {kNoBand, kNoBand, kNoBand, 3, 4, 4}},
    {"basic_high", "basic_high_peq_mask", 88, 100, 96, kEqHighShelf, {kNoBand, kNoBand, 3, 4, 5, 6}},
};

// --- From the controls to the core ---

void CBasicMapping::Apply(int group) const {
    switch (group) {
        case kBasicNoiseReduction:
            values_.SetLive("ng_range", kNoIndex, values_.ControlValue("basic_ng_range"));
            return ApplyToBands("ng_threshold", values_.ControlDelta("basic_ng_thresh"));
        case kBasicGainRiding:
            return ApplyGainRiding();
        case kBasicMultiband:
            return ApplyMultiband();
        case kBasicDeepBass:
        case kBasicWarmth:
        case kBasicPresence:
        case kBasicBrilliance:
            return ApplyTone(kTones[group - kBasicDeepBass]);
        case kBasicStereoAmount:
            return ApplyStereoAmount();
        case kBasicBassCompression:
            if (const int stage = values_.ControlValue("basic_bass_comp_mask"); stage == 1 || stage == 2)
                values_.SetFromBase(kBassThresholds[stage], kNoIndex, values_.ControlDelta("basic_bass_comp"));
    }
}

void CBasicMapping::ApplyToBands(const char* key, int delta) const {
    for (int band = 0; band < init_.maxBands; ++band) values_.SetFromBase(key, band, delta);
}

void CBasicMapping::ApplyGainRiding() const {
    values_.SetLive("inagc_range", 0, values_.ControlValue("basic_agc_range"));
    values_.SetLive("inagc_release", 0, values_.ControlValue("basic_agc_speed"));
    values_.SetLive("inagc_ratio", 0, values_.ControlValue("basic_agc_ratio"));
    for (const char* key : {"inagc_attack[0]", "wb1.atk", "wb1.rel"})
        values_.SetFromBase(key, kNoIndex, values_.ControlDelta("basic_agc_speed"));
    values_.SetFromBase("wb1.ratio", kNoIndex, values_.ControlDelta("basic_agc_ratio"));
}

void CBasicMapping::ApplyMultiband() const {
    values_.SetLive("mbagc_range", kNoIndex, values_.ControlValue("basic_mb_range"));
    values_.SetLive("mbagc_ratio", kNoIndex, values_.ControlValue("basic_mb_ratio"));
    ApplyToBands("mbagc_atk", values_.ControlDelta("basic_mb_speed"));
    ApplyToBands("mbagc_rel", values_.ControlDelta("basic_mb_speed"));
    ApplyToBands("mbcomp_range", values_.ControlDelta("basic_mbcomp_range"));
    ApplyToBands("mbcomp_threshold", values_.ControlDelta("basic_mbcomp_thresh"));
}

// A band's AGC would take back much of what the equaliser gives, so its target and its mix level move along.
void CBasicMapping::ApplyTone(const Tone& tone) const {
    const unsigned sections = values_.ControlValue(tone.maskKey) & ((1U << init_.peqBands) - 1);
    const int delta = values_.ControlDelta(tone.key), band = tone.GetBand(values_.Live("num_bands"));
    // Just below one and a half, and a half: steps that come out even are rounded towards the base.
    const double equaliserSteps = band == kNoBand ? delta : Rounded(delta * 1.49999986F);
    const double bandSteps = sections == 0 ? delta * 0.5 : Rounded(delta * 0.49999995F);
    for (int i = 0; i < init_.peqBands; ++i) {
        if ((sections >> i & 1) == 0) continue;
        if (IsFlat(i) && !IsServedBy(tone, i)) MoveSection(i, tone);
        values_.SetLive("peq_level", i,
                        Rounded(values_.Base("peq_level", i) + equaliserSteps / std::popcount(sections)));
    }
    if (band == kNoBand) return;
    values_.SetLive("mbagc_threshold", band, Rounded(values_.Base("mbagc_threshold", band) - bandSteps));
    values_.SetLive("outmix", band, Rounded(values_.Base("outmix", band) + bandSteps));
}

void CBasicMapping::ApplyStereoAmount() const {
    constexpr double kWidthSteps = 344.82758, kGainSteps = 31.034483;
    const double moved = values_.ControlDelta("basic_stereo_amount") / kFullStereoAmount;
    const auto move = [this](const char* key, int band, double steps) {
        values_.SetLive(key, band, static_cast<int>(values_.Base(key, band) + steps));
    };
    for (int band = 1; band < init_.maxBands; ++band) {
        move("stereo_enhancer_target_width", band, moved * kWidthShare * kWidthSteps);
        move("stereo_enhancer_max_gain", band, moved * kGainShare * kGainSteps);
    }
}

// --- From the core to the controls ---

void CBasicMapping::Derive() const {
    DeriveDynamics();
    unsigned claimedSections = 0;
    for (const Tone& tone : kTones) {
        const unsigned sections = FindSections(tone, claimedSections);
        DeriveTone(tone, sections);
        claimedSections |= sections;
    }
    DeriveStereoAmount();
    DeriveBassCompression();
}

int CBasicMapping::MeanOfBands(const char* key) const {
    const int bands = values_.Live("num_bands");
    int sum = 0;
    for (int band = 0; band < bands; ++band) sum += values_.Live(key, band);
    return sum / bands;
}

void CBasicMapping::DeriveDynamics() const {
    static constexpr struct {
        const char *control, *parameter;
    } kSame[] = {{"basic_ng_range", "ng_range"},        {"basic_agc_range", "inagc_range[0]"},
                 {"basic_agc_ratio", "inagc_ratio[0]"}, {"basic_agc_speed", "inagc_release[0]"},
                 {"basic_mb_range", "mbagc_range"},     {"basic_mb_ratio", "mbagc_ratio"}};
    for (const auto& pair : kSame) values_.SetControl(pair.control, values_.Live(pair.parameter));
    values_.SetControl("basic_ng_thresh", MeanOfBands("ng_threshold"));
    values_.SetControl("basic_mbcomp_thresh", MeanOfBands("mbcomp_threshold"));
    values_.SetControl("basic_mbcomp_range", MeanOfBands("mbcomp_range"));

    const int bands = values_.Live("num_bands");
    int speeds = 0;  // attacks count more than releases
    for (int band = 0; band < bands; ++band)
        speeds += values_.Live("mbagc_atk", band) * 6 / 5 + values_.Live("mbagc_rel", band) * 4 / 5;
    values_.SetControl("basic_mb_speed", speeds / (2 * bands));
}

bool CBasicMapping::IsServedBy(const Tone& tone, int section) const {
    const auto position = [&](const char* key) {
        return static_cast<int>(values_.FindLive(key, section)->GetFloatValue());
    };
    return tone.IsServedBy(values_.Live("peq_mode", section), position("peq_freq"), position("peq_q"));
}

bool CBasicMapping::IsFlat(int section) const {
    return values_.Live("peq_mode", section) >= kEqPeaking && values_.Live("peq_level", section) == kFlatEqLevel;
}

// The sections that lie in the tone's range. When there are none, the last flat one.
unsigned CBasicMapping::FindSections(const Tone& tone, unsigned claimedSections) const {
    unsigned sections = 0;
    int spare = kNoIndex;
    for (int i = 0; values_.FindLive("peq_mode", i); ++i) {
        if (claimedSections >> i & 1) continue;
        if (IsServedBy(tone, i)) {
            sections |= 1U << i;
        } else if (IsFlat(i)) {
            spare = i;
        }
    }
    return sections != 0 || spare == kNoIndex ? sections : 1U << spare;
}

void CBasicMapping::MoveSection(int section, const Tone& tone) const {
    constexpr int kHomeWidth = 30;
    values_.SetLive("peq_mode", section, kEqPeaking);
    values_.FindLive("peq_freq", section)->SetValueFloat(nullptr, tone.home);
    values_.FindLive("peq_q", section)->SetValueFloat(nullptr, kHomeWidth);
}

void CBasicMapping::DeriveTone(const Tone& tone, unsigned sections) const {
    double position = kMiddle;
    for (int i = 0; i < init_.peqBands; ++i)
        if (sections >> i & 1) position += values_.Live("peq_level", i) - kFlatEqLevel;
    const int band = tone.GetBand(values_.Live("num_bands"));
    if (band != kNoBand) {
        const double bandPosition = (values_.Live("outmix", band) + 100 - values_.Live("mbagc_threshold", band)) / 2.0;
        position = sections == 0 ? bandPosition : 0.6 * position + 0.4 * bandPosition;
    }
    values_.SetControl(tone.maskKey, static_cast<int>(sections) | (band == kNoBand ? 0 : kUsesBand));
    values_.SetControl(tone.key, Rounded(position));
}

void CBasicMapping::DeriveStereoAmount() const {
    const int bands = values_.Live("num_bands"), first = bands < 4 ? 1 : 2;
    double sum = 0;
    for (int band = first; band < bands; ++band)
        sum += values_.Live("stereo_enhancer_max_gain", band) / 18.0 * kGainShare +
               (values_.Live("stereo_enhancer_target_width", band) + 100) / 200.0 * kWidthShare;
    values_.SetControl("basic_stereo_amount", static_cast<int>(sum * kFullStereoAmount / (bands - first)));
}

void CBasicMapping::DeriveBassCompression() const {
    const int stage = values_.Live("wb2.enable") == kBassOnly ? 1 : values_.Live("wb3.enable") == kBassOnly ? 2 : 0;
    values_.SetControl("basic_bass_comp_mask", stage);
    values_.SetControl("basic_bass_comp", stage == 0 ? 100 : values_.Live(kBassThresholds[stage]));
}
