#include "corvexlib/processor/parameters/CorePages.h"
#include "corvexlib/processor/parameters/CoreRows.h"

namespace {

using S = GlisseoSettings;
using namespace CoreCurve;

constexpr CNfFlagSet kNoPreset = NfFlag::xPreset;
constexpr NfGrayRow kBassClipperOff = WhileOff("bass_clipper_enable");

constexpr NfRow kBassClipperSlope = {.key = "bass_clipper_slope",
                                     .shortId = "bcs",
                                     .title = "Bass Clipper Slope: %.0f|Bass Clip Slope: %.0f|Slope: %.0f",
                                     .min = 1,
                                     .max = 3,
                                     .field = CoreSetting<&S::bassClipperSlope>,
                                     .gray = {kBassClipperOff},
                                     .atValue = {"Bass Clipper Slope: 1+2|Bass Clip Slope: 1+2|Slope: 1+2", 3}};

constexpr NfChoiceRow kIntegrationTimes[] = {{"1 second|1 sec|1s", 0},
                                             {"3 seconds|3 secs|3s", 1},
                                             {"10 seconds|10 secs|10s", 2},
                                             {"30 seconds|30 secs|30s", 3},
                                             {"60 seconds|60 secs|60s", 4}};

constexpr NfRow kLoudnessRows[] = {
    Toggle("loudness_limiter_enable", "le", "Loudness Limiter|Loudness\nLimiter|Loudness Limit|Loudness Lim|Ld Lim",
           CoreSetting<&S::loudnessLimiterEnable>),
    Choice("loudness_limiter_integr", "li", "Integration Time|Integr Time|Integ",
           CoreSetting<&S::loudnessLimiterIntegr>, kIntegrationTimes),
    Slider("loudness_limiter_thresh", "lt", "Threshold: %.01f LKFS|Thr: %.01f LKFS",
           CoreSetting<&S::loudnessLimiterThresh>, Tenths, {}, {-310, -100}),
};

constexpr NfRow kChannelCount = {.key = "numchannels_info",
                                 .title = "Number of Channels: %.0f|Channels: %.0f|NC: %.0f",
                                 .control = nftext,
                                 .type = nfi16,
                                 .set = kNoPreset | NfFlag::NoLoad | NfFlag::NoSave | NfFlag::ReadOnly};

constexpr NfChoiceRow kLimiterStates[] = {{"Disabled|Off", 0}, {"Enabled|On", 1}};

void DeclareBassClipper(CCoreDeclarer& declarer) {
    declarer.Hook(&CGlisseoNfCallback::HookBeforeBassClipper);
    if (!declarer.init.bassClipperAlwaysOn)
        declarer.Declare(Toggle("bass_clipper_enable", "bce", "Bass Clipper|Bass\nClipper|Bass Clip|Bass\nClip|Bs Clp",
                                CoreSetting<&S::bassClipperEnable>, kRowStart));
    declarer.scope.advanced = true;
    if (declarer.init.bassClipperSlope) declarer.Declare(kBassClipperSlope);
    declarer.scope.advanced = false;
    declarer.Declare(Slider("bass_clipper_threshold", "bct",
                            "Bass Clipper Threshold: %.01f dBFS|Bass Clip Thresh: %.01f dBFS|Bass Clip: %.01f",
                            CoreSetting<&S::bassClipperThreshold>, From6DbBelow, {}, {}, kBassClipperOff));
}

void DeclareLevels(CCoreDeclarer& declarer) {
    const GlisseoNfInit& init = declarer.init;
    if (init.voiceOver) {
        declarer.Declare(Slider("voiceover_mix_gain", "", "Voice Mix: %+.01f dB|Voice: %+.01f dB",
                                CoreSetting<&S::voiceoverMixGain>, PlusMinus12Db, kRowStart));
        declarer.Hook(&CGlisseoNfCallback::HookAfterVoiceOverMix);
    }
    declarer.Hook(&CGlisseoNfCallback::HookBeforeFinalDrive);
    const NfRow drive = Slider(init.finalDriveTitles.Identifier.c_str(), "fld", "", CoreSetting<&S::finalDrive>,
                               PlusMinus6Db, kRowStart);
    declarer.DeclareItem(WithHelp("gl_final_drive", drive), 0).title = init.finalDriveTitles;
    declarer.Hook(&CGlisseoNfCallback::HookAfterFinalDrive);
    if (init.outputLevelSection)
        declarer.Declare(Slider("output_level", "Ol", "Output Level: %.02f dBFS|Output: %.02f",
                                CoreSetting<&S::outputLevel>, From36DbBelow,
                                init.loudnessLimiter ? kRowStart : CNfFlagSet(), {0, init.outputLevelMax}));
    if (init.loudnessLimiter) declarer.Declare(kLoudnessRows);
}

void DeclareBypass(CCoreDeclarer& declarer) {
    const GlisseoNfInit& init = declarer.init;
    declarer.Page("gnf_bypass", "Bypass|B/P");
    declarer.Declare(Toggle("bypass", "bp", "Bypass Processing|Bypass\nProcessing|Bypass Proc|Bypass\nProc|Bypass|B/p",
                            CoreMode<&GlisseoMode::bypass>));
    if (init.noBypassProcessingParam)
        declarer.Declare(Toggle("no_bypass_processing", "", "Bypass Power Off|B/P Power Off|B/P Pwr Off",
                                CoreMode<&GlisseoMode::noBypassProcessing>, kNoPreset));
    if (init.bypassKeepsProcessing || init.noBypassProcessingParam)
        declarer.Declare(Slider("bypass_gain", "bg", "Bypass Gain: %.01f dB|Gain: %.01f dB",
                                CoreMode<&GlisseoMode::bypassGain>, PlusMinus18Db));
}

void DeclareLatencyMode(CCoreDeclarer& declarer) {
    const GlisseoNfInit& init = declarer.init;
    CNfParameter& mode = declarer.DeclareItem(Choice("low_latency", "", "", CoreMode<&GlisseoMode::latencyMode>, {},
                                                     NfFlag::Display13 | NfFlag::Display28 | kNoPreset),
                                              0);
    mode.title = init.latencyModeTitle;
    mode.minValue = init.latencyPhaseLinearItem ? kPhaseLinear : kLowLatency;
    mode.maxValue = kExtraLowLatency;
    if (init.latencyPhaseLinearItem) mode.AddMultistringItem(init.phaseLinearTitle, kPhaseLinear);
    mode.AddMultistringItem(MakeTitle("Low Latency|Low Lat|Low|LL"), kLowLatency);
    mode.AddMultistringItem(
        MakeTitle("Extra Low Latency|Extra Low\nLatency|Extra Low Lat|X Low Lat|Extra Low|X Low|XLL"),
        kExtraLowLatency);
}

}  // namespace

void DeclareFinal(CCoreDeclarer& declarer) {
    const GlisseoNfInit& init = declarer.init;
    declarer.Page("gnf_final", "Final|Fin");
    if (init.bassClipperSection) DeclareBassClipper(declarer);
    DeclareLevels(declarer);
    if (!init.multibandLimitersFixed)
        declarer.Declare(Toggle("multiband_limiters", "mbl",
                                "Multiband Limiters|Multiband\nLimiters|MB Limiters|MB Lim",
                                CoreMode<&GlisseoMode::multibandLimiters>));
    if (init.monoBassOption && init.processedChannels == 2)
        declarer.Declare(Toggle("mono_mix_bass", "", "Mono Bass", CoreMode<&GlisseoMode::monoMixBass>, kNoPreset));
    declarer.DeclareItem(kChannelCount, 0).SetQuiet(init.processedChannels);
    if (init.bypassSection) DeclareBypass(declarer);

    declarer.scope.advanced = true;
    if (init.HasFinalLimitersSwitch())
        declarer.Declare(Choice("final_limiters", "", "Final Limiters|Final\nLimiters|Final Lim",
                                CoreMode<&GlisseoMode::finalLimiters>, kLimiterStates, kChoiceDisplay | kNoPreset));
    if (init.HasLatencyChoice()) DeclareLatencyMode(declarer);
}
