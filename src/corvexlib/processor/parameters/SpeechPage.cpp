#include "corvexlib/processor/parameters/CorePages.h"
#include "corvexlib/processor/parameters/CoreRows.h"

namespace {

using S = GlisseoSettings;
using namespace CoreCurve;

constexpr const char* kPageTitles = "Dry Voice Detection|Dry Voice\nDetection|Dry Voice";
constexpr NfGrayRow kDetectionOff = WhileOff("speech_detection");
constexpr NfChoiceRow kModes[] = {{"Off", kSpeechOff}, {"Auto Detect|Auto", kSpeechAuto}, {"Force", kSpeechForced}};

// Speech speeds are added to those for music.
constexpr NfRow Attacks(const char* key, const char* id, NfFieldRef field) {
    return WithHelp("gl_speech_speed", PerBand(Slider(key, id, "B{n} Speech Attack: %+.0f|B{n} Attack: %+.0f", field, 0,
                                                      kRowStart, {-50, 50})));
}
constexpr NfRow Releases(const char* key, const char* id, NfFieldRef field) {
    return WithHelp("gl_speech_speed", PerBand(Slider(key, id, "B{n} Speech Release: %+.0f|B{n} Release: %+.0f", field,
                                                      0, kRowStart, {-50, 50})));
}

constexpr NfRow kMainRows[] = {
    NfSection("gnf_voice_main", "Main|Mn"),
    {.key = "mbagc_alt_initialized",
     .shortId = "di",
     .title = "AltInitializedFlag",
     .field = CoreSetting<&S::mbagcAltInitialized>,
     .clear = NfFlag::Visible},
    WithHelp("gl_speech_detection", NfLabel("dry_voice_text", kPageTitles)),
    Choice("speech_detection", "", "Speech|Spch|Sp", CoreSetting<&S::speechDetection>, kModes),
};

constexpr NfRow kSpeechAgcRows[] = {
    NfSection("gnf_voice_agc_spd", "AGC Speed"),
    Coupler("speech_agc_attack_coupler", kAttackCoupled, "mbagc_alt_atk", kBreak),
    Coupler("speech_agc_release_coupler", kReleaseCoupled, "mbagc_alt_rel"),
    Coupler("speech_agc_speed_coupler", kSpeedCoupled, "mbagc_alt_atk mbagc_alt_rel"),
    Coupler("speech_agc_peaksense_coupler", kPeakSenseCoupled, "mbagc_alt_atk -mbagc_alt_rel", kRowEnd),
    Attacks("mbagc_alt_atk[{i}]", "da{i}", CoreSetting<&S::mbagcAltAtk>),
    Releases("mbagc_alt_rel[{i}]", "dr{i}", CoreSetting<&S::mbagcAltRel>),
    NfSection("gnf_voice_agc_tgt", "AGC Target"),
    Coupler("speech_agc_target_coupler", kTargetCoupled, "mbagc_alt_threshold", kBreak | kRowEnd, -50),
    WithHelp("gl_speech_target",
             PerBand(Slider("mbagc_alt_threshold[{i}]", "dt{i}", "B{n} Speech Target: %+.02f dB|B{n} Tgt: %+.02f",
                            CoreSetting<&S::mbagcAltThreshold>, MinusPlus12Db, kRowStart, {100, 0}))),
};

constexpr NfRow kSpeechCompressorRows[] = {
    NfSection("gnf_voice_agc_spd", "Comp Speed"),
    Coupler("speech_attack_coupler", kAttackCoupled, "mbcomp_alt_atk", kBreak),
    Coupler("speech_release_coupler", kReleaseCoupled, "mbcomp_alt_rel"),
    Coupler("speech_speed_coupler", kSpeedCoupled, "mbcomp_alt_atk mbcomp_alt_rel"),
    Coupler("speech_peaksense_coupler", kPeakSenseCoupled, "mbcomp_alt_atk -mbcomp_alt_rel", kRowEnd),
    Attacks("mbcomp_alt_atk[{i}]", "db{i}", CoreSetting<&S::mbcompAltAtk>),
    Releases("mbcomp_alt_rel[{i}]", "dc{i}", CoreSetting<&S::mbcompAltRel>),
    NfSection("gnf_voice_agc_tgt", "Comp Target|Comp Tgt"),
    Coupler("speech_target_coupler", kTargetCoupled, "mbcomp_alt_threshold", kBreak | kRowEnd, -50),
    WithHelp("gl_speech_target",
             PerBand(Slider("mbcomp_alt_threshold[{i}]", "dd{i}",
                            "B{n} Speech Compression Threshold: %.02f dB|B{n} Comp: %.02f",
                            CoreSetting<&S::mbcompAltThreshold>, From18DbBelow, kRowStart, {100, 0}))),
};

constexpr NfRow kSpeechLimiterRows[] = {
    NfSection("gnf_voice_lim_tgt", "Lim Target"),
    Coupler("speech_lim_target_coupler", kTargetCoupled, "mblim_alt_threshold", kBreak),
    WithHelp("gl_speech_target", PerBand(Slider("mblim_alt_threshold[{i}]", "dl{i}",
                                                "B{n} Speech Limiter Threshold: %.02f dB|B{n} Lim: %.02f",
                                                CoreSetting<&S::mblimAltThreshold>, From18DbBelow, kRowStart))),
};

}  // namespace

void DeclareSpeech(CCoreDeclarer& declarer) {
    declarer.Page("gnf_voice", kPageTitles);
    declarer.Declare(kMainRows);
    declarer.Hook(&CGlisseoNfCallback::HookAfterSpeechDetection);
    declarer.scope.advanced = true;
    declarer.scope.gray = {kDetectionOff};
    declarer.Declare(kSpeechAgcRows);
    if (declarer.init.multibandCompressors) {
        declarer.scope.gray = {kDetectionOff, WhileOff("mbcomp_enable")};
        declarer.Declare(kSpeechCompressorRows);
        declarer.scope.gray = {kDetectionOff};
    }
    declarer.Declare(kSpeechLimiterRows);
}
