#include "corvexlib/processor/parameters/CorePages.h"
#include "corvexlib/processor/parameters/CoreRows.h"
#include "newframeworklib/tree/NfBuilder.h"

// The expanders, the main equaliser and the stereo enhancer.

namespace {

using S = GlisseoSettings;
using Widener = VantorWidenerSettings;
using namespace CoreCurve;

constexpr NfGrayRow kExpandersOff = WhileOff("ng_range");

constexpr NfRow kExpanderLevelRows[] = {
    NfSection("gnf_exp_levels", "Exp Levels|Levels"),
    Slider("ng_range", "ny", "Maximum Gain Reduction: %.0f dB|Max Gain Reduction: %.0f dB|Max G/R: %.0f dB",
           CoreSetting<&S::ngRange>, UpTo48Db, kRowEnd),
    Coupler("ngthresh_coupler", kTargetCoupled, "ng_threshold", kRowEnd),
    PerBand(Slider("ng_threshold[{i}]", "nt{i}", "B{n} Threshold: %.0f dBFS|B{n} Thr: %.0f dBFS",
                   CoreSetting<&S::ngThreshold>, 0, kRowEnd, kGateRange, kExpandersOff)),
};

constexpr NfRow kExpanderSpeedRows[] = {
    NfSection("gnf_exp_spd", "Exp Speed|Speed"),
    Coupler("ngattack_coupler", kAttackCoupled, "ng_atk", kBreak),
    Coupler("ngrelease_coupler", kReleaseCoupled, "ng_rel"),
    Coupler("ngspeed_coupler", kSpeedCoupled, "ng_atk ng_rel", kRowEnd),
    PerBand(
        Slider("ng_atk[{i}]", "na{i}", "B{n} Attack: %.0f", CoreSetting<&S::ngAtk>, 0, kRowStart, {}, kExpandersOff)),
    PerBand(
        Slider("ng_rel[{i}]", "nr{i}", "B{n} Release: %.0f", CoreSetting<&S::ngRel>, 0, kRowStart, {}, kExpandersOff)),
};

constexpr NfRow kEqBypass =
    Toggle("peq_bypass", "eb", "Bypass PEQ|Bypass\nPEQ|B/p PEQ", CoreSetting<&S::peqBypass>, kRowEnd);
constexpr NfRow kEqKind = Choice("peq_mode[{i}]", "em{i}", "Type {n}", CoreSetting<&S::peqMode>, kEqKinds);

constexpr NfRow kEqShapeRows[] = {
    {.key = "peq_freq[{i}]",
     .shortId = "ef{i}",
     .title = "PEQ {n} Center Frequency: %.0f Hz|PEQ {n} Frequency: %.0f Hz|Freq {n}: %.0f Hz",
     .max = 5000,
     .curve = Hertz,
     .scale = 50,
     .field = CoreSetting<&S::peqFreq>},
    {.key = "peq_q[{i}]",
     .shortId = "eq{i}",
     .title = "PEQ {n} Bandwidth: %.02f oct|BW {n}: %.02f oct",
     .min = 2,
     .max = 1000,
     .curve = Octaves,
     .scale = 10,
     .field = CoreSetting<&S::peqQ>,
     .gray = {ForShelves("peq_mode[{i}]")}},
    Slider("peq_level[{i}]", "el{i}", "PEQ {n} Gain: %+.02f dB|Gain {n}: %+.02f", CoreSetting<&S::peqLevel>,
           PlusMinus12Db, kRowEnd, {}, ForPassFilters("peq_mode[{i}]")),
};

template <auto Member>
constexpr NfRow WidenerRow(const char* key, const char* id, const char* title, SliderRange range = {}, int curve = 0) {
    return PerBand(Slider(key, id, title, CoreSetting<&S::stereoEnhancer, Member>, curve, {}, range));
}

constexpr NfRow kWidthRows[] = {
    Coupler("vantor_targetwidth_coupler", "Target Width (coupled): %+.0f|Width: %+.0f", "stereo_enhancer_target_width",
            kRowStart, 100),
    WidenerRow<&Widener::targetWidth>("stereo_enhancer_target_width[{i}]", "sz{i}",
                                      "B{n} Target Width: %.0f%%|B{n} Width: %.0f%%", {-100, 100}, WidthPercent),
    Coupler("vantor_maxgain_coupler", "Max Gain (coupled): %+.0f|Max Gain: %+.0f", "stereo_enhancer_max_gain",
            kRowStart, 9),
    WidenerRow<&Widener::maxGain>("stereo_enhancer_max_gain[{i}]", "sy{i}", "B{n} Max Gain: %.0f dB|B{n} Max: %.0f dB",
                                  {0, 18}),
    Coupler("vantor_maxgr_coupler", "Max Gain Reduction (coupled): %+.0f|Max G/R: %+.0f",
            "stereo_enhancer_max_attenuation", kRowStart, 9),
    WidenerRow<&Widener::maxAttenuation>("stereo_enhancer_max_attenuation[{i}]", "sv{i}",
                                         "B{n} Max Gain Reduction: %.0f dB|B{n} Max G/R: %.0f dB|B{n} G/R: %.0f dB",
                                         {0, 18}),
};

constexpr NfRow kWidthSpeedRows[] = {
    NfSection("stenh_speed", "Speed|Spd"),
    Coupler("vantor_attack_coupler", kAttackCoupled, "stereo_enhancer_attack", kRowStart | kBreak),
    WidenerRow<&Widener::attack>("stereo_enhancer_attack[{i}]", "sa{i}", "B{n} Attack: %.0f"),
    Coupler("vantor_release_coupler", kReleaseCoupled, "stereo_enhancer_release", kRowStart),
    WidenerRow<&Widener::release>("stereo_enhancer_release[{i}]", "sr{i}", "B{n} Release: %.0f"),
};

}  // namespace

void DeclareExpanders(CCoreDeclarer& declarer) {
    declarer.Page("gnf_exp", "Downward Expanders|Downward\nExpanders|Expanders|DExp");
    declarer.scope.helpId = "gl_dwnexp";
    declarer.Declare(kExpanderLevelRows);
    declarer.scope.advanced = true;
    declarer.Declare(kExpanderSpeedRows);
}

void DeclareMainEqualiser(CCoreDeclarer& declarer, CNfParameterCopyPasteMgr& agcClipboard) {
    constexpr int kHalf = kMainEqSections / 2;
    const bool isSplit = declarer.init.peqBands == kMainEqSections;
    declarer.Page("gnf_peq", "Parametric Equalizer|Parametric\nEqualizer|Parametric EQ|Parametric\nEQ|PEQ");
    if (isSplit) declarer.Section("peq_1to3", "PEQ 1-3|1-3");
    declarer.scope.clipboards = {&agcClipboard};
    declarer.Declare(kEqBypass);
    for (int section = 0; section < declarer.init.peqBands; ++section) {
        const bool startsHalf = isSplit && section == kHalf;
        if (startsHalf) declarer.Section("peq_4to6", "PEQ 4-6|4-6");
        if (startsHalf) declarer.tree.MarkNextParameter();
        declarer.scope.clipboards = {&agcClipboard};
        declarer.DeclareItem(kEqKind, section);
        declarer.scope.clipboards = {};
        for (const NfRow& row : kEqShapeRows) declarer.DeclareItem(row, section);
    }
}

// The lowest band is never widened, the second one only while it is no bass band.
void DeclareStereoEnhancer(CCoreDeclarer& declarer) {
    declarer.Page("gnf_stenh",
                  "Stereo Enhancer|Stereo\nEnhancer|Stereo Enhance|Stereo\nEnhance|Stereo Enh|Stereo\nEnh|Stereo|St "
                  "Enh|St\nEnh|St");
    declarer.Declare(kMainSection);
    declarer.Declare(Toggle("stereo_enhancer_enable", "se", "Enable", CoreSetting<&S::stereoEnhancerEnable>, kRowEnd));
    declarer.scope.gray = {WhileOff("stereo_enhancer_enable")};
    declarer.scope.firstBand = 1;
    declarer.scope.firstBandGray = {NfGray::Greater, "num_bands", 3};
    declarer.Declare(kWidthRows);
    declarer.scope.advanced = true;
    declarer.Declare(kWidthSpeedRows);
}
