#include "corvexlib/processor/parameters/CorePages.h"
#include "corvexlib/processor/parameters/CoreRows.h"

namespace {

using S = GlisseoSettings;
using namespace CoreCurve;

constexpr int kReversed = -50;  // steps of a coupler whose members' positions rise as their levels fall
constexpr const char* kAgcTargetCoupled = "AGC Target (coupled): %+.0f|AGC Target: %+.0f";
constexpr const char* kBandMixCoupled = "Band Mix (coupled): %+.0f|Band Mix: %+.0f";
constexpr NfGrayRow kCompressorsOff = WhileOff("mbcomp_enable");

// These two are shown side by side among the AGC's levels, too.
constexpr NfRow kAgcTarget = PerBand(Slider("mbagc_threshold[{i}]", "mt{i}",
                                            "B{n} AGC Target: %+.02f dB|B{n} Target: %+.02f dB|B{n} Tgt: %+.02f",
                                            CoreSetting<&S::mbagcThreshold>, MinusPlus12Db, {}, {100, 0}));
constexpr NfRow kMixLevel =
    PerBand(Slider("outmix[{i}]", "o{i}", "B{n} Mix Level: %+.02f dB|B{n} Mix: %+.02f dB|B{n} Mix: %+.02f",
                   CoreSetting<&S::outmix>, PlusMinus12Db));

constexpr NfRow kAgcMainRows[] = {
    NfSection("gnf_mbagc_main", "MB AGC Main|Main"),
    Slider("mbagc_range", "my", "Maximum Gain: %.02f dB|Max Gain: %.02f dB|Max: %.01f dB", CoreSetting<&S::mbagcRange>,
           UpTo24Db),
    Slider("mbagc_ratio", "mx", kRatio, CoreSetting<&S::mbagcRatio>, Ratio),
    Slider("mbagc_progressive", "mp", "Progressive Release: %.0f|Prog Rel: %.0f", CoreSetting<&S::mbagcProgressive>),
};

constexpr NfRow kAgcDriveAndSpeedRows[] = {
    WithHelp("gl_mbagc_drive",
             Coupler("mbagc_drv_cpl", "Drive (coupled): %+.0f|Drive: %+.0f", "mbagc_threshold outmix", kRowStart)),
    WithHelp("gl_mbagc_drive", PerBand(Coupler("mbagc_drv_cpl_b{n}", "B{n} Drive (coupled): %+.0f|B{n} Drive: %+.0f",
                                               "mbagc_threshold[{i}] outmix[{i}]"))),
    NfSection("gnf_mbagc_speed", "MB AGC Speed|Speed"),
    Coupler("mbattack_coupler", kAttackCoupled, "mbagc_atk", kBreak),
    Coupler("mbrelease_coupler", kReleaseCoupled, "mbagc_rel"),
    Coupler("mbspeed_coupler", kSpeedCoupled, "mbagc_atk mbagc_rel"),
    Coupler("mbpeaksense_coupler", kPeakSenseCoupled, "mbagc_atk -mbagc_rel", kRowEnd),
    PerBand(Slider("mbagc_atk[{i}]", "ma{i}", "B{n} AGC Attack: %.0f|B{n} Attack: %.0f", CoreSetting<&S::mbagcAtk>, 0,
                   kRowStart)),
    PerBand(Slider("mbagc_rel[{i}]", "mr{i}", "B{n} AGC Release: %.0f|B{n} Release: %.0f", CoreSetting<&S::mbagcRel>, 0,
                   kRowStart)),
};

constexpr NfRow kRatioOverrideRows[] = {
    NfSection("gnf_mbagc_ratio_override", "Ratio Override|Override"),
    PerBand(Toggle("inf_ratio_above_thresh[{i}]", "mi{i}",
                   "B{n} Gain Reduction Ratio Override|B{n} G/R Override|B{n} Override",
                   CoreSetting<&S::infRatioAboveThresh>, kBreak | kRowStart)),
    PerBand(Slider("ratio_above_thresh[{i}]", "mx{i}", "B{n} Gain Reduction Ratio: %s|B{n} G/R Ratio: %s|B{n}: %s",
                   CoreSetting<&S::ratioAboveThresh>, Ratio, kRowStart, {},
                   {NfGray::Less, "inf_ratio_above_thresh[{i}]", 1})),
};

constexpr NfRow kCompressorRows[] = {
    Coupler("mbcomp_maxgain_coupler", "Maximum Gain (coupled): %+.0f|Max Gain: %+.0f", "mbcomp_range", kRowStart),
    PerBand(Slider("mbcomp_range[{i}]", "ce{n}", "B{n} Maximum Gain: %.02f dB|B{n} Max: %.02f dB",
                   CoreSetting<&S::mbcompRange>, UpTo24Db, {}, {0, 25})),
    Coupler("mbcomp_ratio_coupler", "Ratio (coupled): %+.0f|Ratio: %+.0f", "mbcomp_ratio", kRowStart),
    PerBand(Slider("mbcomp_ratio[{i}]", "cd{n}", "B{n} Ratio: %s|B{n}: %s", CoreSetting<&S::mbcompRatio>, Ratio)),
    NfSection("gnf_mbcomp_speed", "MB Comp Speed|Speed"),
    Coupler("mbcomp_attack_coupler", kAttackCoupled, "mbcomp_atk", kBreak),
    Coupler("mbcomp_release_coupler", kReleaseCoupled, "mbcomp_rel"),
    Coupler("mbcomp_speed_coupler", kSpeedCoupled, "mbcomp_atk mbcomp_rel"),
    Coupler("mbcomp_peaksense_coupler", kPeakSenseCoupled, "mbcomp_atk -mbcomp_rel"),
};

constexpr NfRow kCompressorSpeedRows[] = {
    PerBand(Slider("mbcomp_atk[{i}]", "ca{i}", "B{n} Comp Attack: %.0f|B{n} Attack: %.0f", CoreSetting<&S::mbcompAtk>,
                   0, kRowStart)),
    PerBand(Slider("mbcomp_rel[{i}]", "cb{i}", "B{n} Comp Release: %.0f|B{n} Release: %.0f", CoreSetting<&S::mbcompRel>,
                   0, kRowStart)),
};

constexpr NfRow kCompressorExpertRows[] = {
    PerBand(Slider("mbcomp_progressive[{i}]", "cf{i}", "B{n} Progressive Release: %.0f|B{n} Prog Rel: %.0f",
                   CoreSetting<&S::mbcompProgressive>, 0, kRowStart)),
    NfSection("gnf_mbcomp_delay", "MB Comp Delay|Delay"),
    Coupler("mbcomp_sc_dly_coupler", "Sidechain Delay (coupled): %+.0f|SC Delay: %+.0f", "mbcomp_sidechain_delay",
            kBreak | kRowEnd),
    PerBand(Slider("mbcomp_sidechain_delay[{i}]", "cg{i}", "B{n} Sidechain Delay: %.0f ms|B{n} Delay: %.0f ms",
                   CoreSetting<&S::mbcompSidechainDelay>, 0, kRowStart, {0, 40})),
};

constexpr NfRow kSoftClipThreshold = Slider(
    "mbclip_threshold[{i}]", "mc{i}", "B{n} Soft Clip Threshold: %+.02f dB|B{n} Soft Clip: %+.02f dB|B{n} Clip: %+.02f",
    CoreSetting<&S::mbclipThreshold>, From18DbAbove, {}, {}, {NfGray::Equal, "bass_clipper_enable", 1});

constexpr NfRow kCompressorTargetRows[] = {
    Coupler("mbcomptarget_coupler", "Comp Target (coupled): %+.0f|Comp Target: %+.0f",
            "mbcomptarget_coupler mbcomp_threshold", kRowStart, kReversed),
    PerBand(Slider("mbcomp_threshold[{i}]", "mz{i}", "B{n} Comp Target: %+.02f dB|B{n} Comp: %+.02f",
                   CoreSetting<&S::mbcompThreshold>, From18DbAbove, {}, {133, 0})),
};

constexpr NfRow kLimiterRows[] = {
    Coupler("mblimthresh_coupler", "Limiter Threshold (coupled): %+.0f|Lim Thresh: %+.0f",
            "mblimthresh_coupler mblim_threshold speech_agc_target_coupler speech_target_coupler "
            "speech_lim_target_coupler",
            kRowStart, kReversed),
    PerBand(Slider("mblim_threshold[{i}]", "ml{i}",
                   "B{n} Limiter Threshold: %+.02f dB|B{n} Lim Thresh: %+.02f dB|B{n} Lim: %+.02f",
                   CoreSetting<&S::mblimThreshold>, From18DbAbove, {}, {100, -33}, WhileOff("multiband_limiters"))),
};

void DeclareSetup(CCoreDeclarer& declarer) {
    declarer.Page("gnf_mbsetup", "Multiband Setup|Multiband\nSetup|MB Setup|MB\nSetup|MbS");
    declarer.Declare(kMainSection);
    declarer.Declare(Slider("num_bands", "B", "Bands: %.0f", CoreSetting<&S::numBands>, 0, {},
                            {kFewestBands, declarer.init.maxBands}));
    declarer.Declare(
        Slider("mb_gating_threshold", "mgt", kGateThreshold, CoreSetting<&S::mbGatingThreshold>, 0, {}, kGateRange));
    declarer.DeclareLink("freeze_threshold");
    declarer.Declare(Slider("gating_persistence", "mgp", "Gate Delay: %.0f ms|Delay: %.0f ms",
                            CoreSetting<&S::gatingPersistence>, Milliseconds));
}

void DeclareAgc(CCoreDeclarer& declarer) {
    declarer.Page("gnf_mbagc", "Multiband AGC|Multiband\nAGC|MB AGC|MB\nAGC|MBA");
    declarer.Declare(kAgcMainRows);
    declarer.Section("gnf_mbagc_levels", "MB AGC Levels|Levels");
    declarer.Declare(Coupler("mbagc_target_cpl", kAgcTargetCoupled, "mbagc_threshold", kRowStart | kBreak, kReversed));
    declarer.DeclareBandLinks(kAgcTarget);
    declarer.Declare(Coupler("mbagc_outmix_coupler", kBandMixCoupled, "outmix", kRowStart));
    declarer.DeclareBandLinks(kMixLevel);
    declarer.Declare(kAgcDriveAndSpeedRows);
    declarer.scope.advanced = true;
    if (declarer.init.ratioOverride) declarer.Declare(kRatioOverrideRows);
}

void DeclareCompressors(CCoreDeclarer& declarer) {
    declarer.Page("gnf_mbcomp", "Multiband Compression|Multiband\nCompression|MB Comp|MB\nComp|MBC");
    declarer.Section("gnf_mbcomp_main", "MB Comp Main|Main");
    declarer.Declare(Toggle("mbcomp_enable", "ch", "Multiband Compressors|MB Compressors|MB Comp",
                            CoreSetting<&S::mbcompEnable>, kRowEnd));
    declarer.scope.gray = {kCompressorsOff};
    declarer.Declare(kCompressorRows);
    declarer.scope.advanced = true;
    declarer.Declare(Coupler("mbcomp_prog_coupler", "Progressive (coupled): %+.0f|Progressive: %+.0f",
                             "mbcomp_progressive", kRowEnd));
    declarer.scope.advanced = false;
    declarer.Declare(kCompressorSpeedRows);
    declarer.scope.advanced = true;
    declarer.Declare(kCompressorExpertRows);
}

void DeclareThresholds(CCoreDeclarer& declarer) {
    declarer.Page("gnf_thr", "MB Thresholds|MB Thresh|MB Thr|MB\nThr");
    if (!declarer.init.bassClipperAlwaysOn)
        for (int band = 0; band < kSoftClippedBands; ++band)
            declarer.DeclareItem(kSoftClipThreshold, band).Set(kRowStart, band == 0);
    declarer.Declare(
        Coupler("mbtarget_coupler", kAgcTargetCoupled, "mbtarget_coupler mbagc_threshold", kRowStart, kReversed));
    declarer.Declare(kAgcTarget);
    if (declarer.init.multibandCompressors) {
        declarer.scope.gray = {kCompressorsOff};
        declarer.Declare(kCompressorTargetRows);
        declarer.scope.gray = {};
    }
    declarer.Declare(kLimiterRows);
}

}  // namespace

void DeclareMultiband(CCoreDeclarer& declarer) {
    DeclareSetup(declarer);
    DeclareAgc(declarer);
    if (declarer.init.multibandCompressors) DeclareCompressors(declarer);
    DeclareThresholds(declarer);
}

void DeclareBandMix(CCoreDeclarer& declarer) {
    declarer.Page("gnf_bmix", "Band Mix|Band\nMix|Mix");
    declarer.Declare(Coupler("outmix_coupler", kBandMixCoupled, "outmix_coupler outmix", kRowStart));
    declarer.Declare(kMixLevel);
}
