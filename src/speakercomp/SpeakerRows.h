#pragma once

#include "newframeworklib/tree/NfParameterTable.h"
#include "speakercomp/SpeakerValues.h"

// The block's parameters, by page. Besides {i} and {n}, keys know {ch}, the number of the channel that a row is
// declared for, and titles {name}, the name of that channel or pair.
namespace speakercomp::rows {

using Settings = SpeakerCompSettings;
using Live = SpeakerCompLive;

template <auto... Members>
inline constexpr NfFieldRef Setting = NfField<&PresetValues::settings, Members...>;
template <auto Member>
inline constexpr NfFieldRef LiveControl = NfField<&ControlValues::live, Member>;
template <auto... Members>
inline constexpr NfFieldRef Loudness = Setting<&Settings::loudness, &LoudnessSettings::bands, Members...>;

enum Curve : int {
    kPlusMinus12Db = 1,
    kWidthDb = 8,
    kMinus24Db = 27,
    kBypassDb = 30,
    kVolumeDb = 36,
    kPlusMinus18Db = 37,
    kBandHz = 44,
    kOctaves = 47,
    kHundredths = 58,
    kLowPassHz = 86,
    kHighPassHz = 87
};

constexpr CNfFlagSet kNoPreset = NfFlag::xPreset;
constexpr CNfFlagSet kNewColumn = NfFlag::BreakBefore;

constexpr NfRow Toggle(const char* key, const char* title, NfFieldRef field, CNfFlagSet flags = {}) {
    return {.key = key, .title = title, .control = nftoggle, .max = 1, .field = field, .set = flags};
}
constexpr NfRow Slider(const char* key, const char* title, NfFieldRef field, int curve, int min = 0, int max = 100) {
    return {.key = key, .title = title, .min = min, .max = max, .curve = curve, .field = field};
}
constexpr NfRow Choice(const char* key, const char* title, NfFieldRef field, std::span<const NfChoiceRow> choices) {
    return {.key = key, .title = title, .control = nfmultistring, .field = field, .choices = choices};
}
constexpr NfRow Coupler(const char* key, const char* title) {
    return {.key = key, .title = title, .control = nfcoupler, .max = 50, .set = kNewColumn};
}
constexpr NfRow Readout(const char* key, const char* title, int limit) {
    return {.key = key,
            .title = title,
            .control = nftext,
            .type = nffloat,
            .min = -limit,
            .max = limit,
            .curve = kHundredths,
            .set = NfFlag::ReadOnly | NfFlag::NoSave | NfFlag::NoLoad | NfFlag::NoModified | kNoPreset};
}
constexpr NfRow With(CNfFlagSet flags, NfRow row) {
    row.set = row.set | flags;
    return row;
}
constexpr NfRow Tagged(int id, NfRow row) {
    row.id = id;
    return row;
}
constexpr NfRow OffAt(int value, const char* titles, NfRow row) {
    row.atValue = {titles, value};
    return row;
}

// --- Main ---

constexpr NfRow kLock = Toggle("lock_settings", "Lock", {}, kNoPreset);
constexpr NfRow kVolume = {.key = "volume", .helpId = "spk_volume"};
constexpr NfRow kKeyboardVolume = Toggle("keyboard_volume_ctrl", "Keyboard Volume Control|KB Volume|KB Vol",
                                         NfField<&ControlValues::keyboardVolume>, kNoPreset);
constexpr NfRow kMute = Toggle("mute", "Mute", LiveControl<&Live::masterMute>, kNoPreset);
constexpr NfRow kBypass = Toggle("bypass", "Bypass", LiveControl<&Live::bypass>, kNoPreset);

// --- Signal generator ---

constexpr NfRow kTestSignal = Toggle("noise_channel[{i}]", "Signal Generator {name}|Pink Noise {name}|Signal {name}",
                                     LiveControl<&Live::testSignal>, kNoPreset);
constexpr NfChoiceRow kSignalTypes[] = {{"Pink Noise|Pink", kPinkNoise}, {"Tone", kTone}};
constexpr NfRow kSignalType =
    With(kNewColumn, Choice("signal_gen_type", "Signal Type|Sig Type", LiveControl<&Live::signalType>, kSignalTypes));
constexpr NfRow kToneFrequency =
    Slider("testtone_freq", "Frequency: %.01f|Freq: %.01f", NfField<&ControlValues::toneCode>, kToneCurve, 222, 4144);

// --- Levels, bypass, mute ---

constexpr NfRow kMasterGain = Slider("master_gain", "Master Gain: %.02f dB|Master: %.02f dB|Master: %.01f",
                                     Setting<&Settings::masterGain>, kMinus24Db, 0, 150);
constexpr NfRow kStereoWidth =
    Slider("stereo_width", "Stereo Width: %+.01f|Width: %+.01f", Setting<&Settings::stereoWidth>, kWidthDb);
constexpr NfRow kLevel =
    Slider("volume_level[{i}]", "{name} level: %.01f dB|{name}: %.01f dB", Setting<&Settings::level>, kPlusMinus12Db);
constexpr NfRow kMasterBypassGain = Slider("bypass_gain_master", "Bypass Gain: %.01f dB|Bypass: %.01f dB",
                                           Setting<&Settings::masterBypassGain>, kBypassDb);
constexpr NfRow kBypassGain = Slider("bypass_gain_ch[{i}]", "{name} Bypass: %.01f dB|{name}: %.01f dB",
                                     Setting<&Settings::bypassGain>, kPlusMinus12Db);
constexpr NfRow kChannelMute = Toggle("mute_channel[{i}]", "Mute {name}", LiveControl<&Live::mute>, kNoPreset);
constexpr NfRow kChannelSolo = Toggle("solo_channel[{i}]", "Solo {name}", LiveControl<&Live::solo>, kNoPreset);

// --- Bass redirection and band limits ---

constexpr NfChoiceRow kRedirections[] = {{"Off", kBassStays}, {"To Sub", kBassToSubwoofer}, {"To LF/RF", kBassToFront}};
constexpr NfRow kRedirection =
    Choice("bass_redir[{i}]", "{name} Bass|Bass", Setting<&Settings::bassRedirection>, kRedirections);
constexpr NfRow kRedirectLowPass =
    OffAt(255, "{name} Redirect LPF: Off|{name} LPF: Off",
          Slider("eq[{i}].redir_lowpass", "{name} Redirect LPF: %.0f Hz|{name} LPF: %.0f Hz",
                 Setting<&Settings::filters, &FilterBlock::redirectLowPass>, kLowPassHz, 40, 255));
constexpr NfRow kVolumeHighPass = Toggle("volume_based_hpf", "Volume-based High Pass Filter|VB HPF",
                                         Setting<&Settings::volumeHighPass, &VolumeHighPass::enable>);
constexpr NfRow kVolumeHighPassReadout =
    OffAt(0, "Current: Off", Readout("loudness.vbhpf.current_level", "Current: %.0f Hz", 10000000));
constexpr NfRow kVolumeHighPassPoint[] = {
    With(kNewColumn, Slider("volume_based_hpf_vol[{i}]", "@ Volume %.0f dB|@ %.0f dB",
                            Setting<&Settings::volumeHighPass, &VolumeHighPass::volumeDb>, 0, -90, 0)),
    Slider("volume_based_hpf_freq1[{i}]", "High pass filter: %.0f Hz|HPF: %.0f Hz",
           Setting<&Settings::volumeHighPass, &VolumeHighPass::code>, kHighPassHz, 1, 155),
};
constexpr NfRow kHighPass = OffAt(0, "{name} High pass filter: Off|{name} HPF: Off",
                                  Slider("eq[{i}].highpass", "{name} High pass filter: %.0f Hz|{name} HPF: %.0f Hz",
                                         Setting<&Settings::filters, &FilterBlock::highPass>, kHighPassHz, 0, 155));
constexpr NfRow kLowPass = OffAt(255, "{name} Low pass filter: Off|{name} LPF: Off",
                                 Slider("eq[{i}].lowpass", "{name} Low pass filter: %.0f Hz|{name} LPF: %.0f Hz",
                                        Setting<&Settings::filters, &FilterBlock::lowPass>, kLowPassHz, 40, 255));

// --- Delay, channel test, phase, coupling ---

constexpr NfRow kDefeatDelay =
    Toggle("bypass_delay", "Defeat Delay|Defeat Dly|Defeat", Setting<&Settings::defeatDelay>);
constexpr NfRow kAllDelay = Slider("delay_samples_all_ch", "Delay All Channels: %s|Delay All: %s|All: %s",
                                   Setting<&Settings::allDelaySamples>, NfCurve::SamplesAsMs);
constexpr NfRow kDelay =
    Slider("delay_samples[{i}]", "Delay {name}: %s|{name}: %s", Setting<&Settings::delaySamples>, NfCurve::SamplesAsMs);
constexpr NfChoiceRow kChannelTestModes[] = {{"Mode A", 0}, {"Mode B", 1}};
constexpr NfChoiceRow kChannelTestRoutings[] = {
    {"Normal", 0},        {"Mix -> LF", 22},    {"Mix -> RF", 23},    {"Mix -> CC", 24},    {"Mix -> LS", 25},
    {"Mix -> RS", 26},    {"Mix -> LF+RF", 27}, {"Mix -> LF+CC", 28}, {"Mix -> CC+RF", 29}, {"Mix -> LS+RS", 30},
    {"Mix -> LS+LF", 31}, {"Mix -> RF+RS", 32}, {"Mix -> LF+RS", 33}, {"Mix -> LS+RF", 34}};
constexpr NfRow kChannelTest[] = {
    Tagged(kChannelTestSwitch, Toggle("channel_test_mode_enable", "Channel Test Mode|Test",
                                      NfField<&ControlValues::channelTestOn>, kNoPreset | kNewColumn)),
    Tagged(kChannelTestSwitch, With(kNoPreset, Choice("channel_test_mode_select", "Channel Test Mode Select|Test Mode",
                                                      NfField<&ControlValues::channelTestUsesB>, kChannelTestModes))),
    With(kNoPreset, Choice("channel_test_mode_a", "Channel Test Mode A|Test Mode A", LiveControl<&Live::channelTestA>,
                           kChannelTestRoutings)),
    With(kNoPreset, Choice("channel_test_mode_b", "Channel Test Mode B|Test Mode B", LiveControl<&Live::channelTestB>,
                           kChannelTestRoutings)),
};
constexpr NfRow kInvert = Toggle("phase_invert[{i}]", "Invert {name}", Setting<&Settings::invert>);
constexpr NfRow kCommonEq = Toggle("common_{pair}_eq", "Common {name} EQ|{name} EQ", Setting<&Settings::commonEq>);
constexpr NfRow kCommonDelay =
    Toggle("common_{pair}_delay", "Common {name} Delay|{name} Delay", Setting<&Settings::commonDelay>);
constexpr const char* kPairKeys[kMaxPairs] = {"front", "center_sub", "rear", "back"};

// --- Protection ---

constexpr NfRow kShowLimiters =
    Toggle("show_limiters", "Show Protection Limiters|Show Limiters", LiveControl<&Live::showLimiters>, kNoPreset);
constexpr NfRow kBassThresholds =
    Coupler("basslimthresh_coupler", "Bass Limiter Threshold (coupled): %+.0f|Bass Lim: %+.0f");
constexpr NfRow kBassThreshold = Slider(
    "bass_clip_threshold[{i}]", "Bass Limiter Threshold {name}: %.02f dBFS|Bass {name}: %.02f dBFS|Bass {name}: %.01f",
    Setting<&Settings::bassThreshold>, kMinus24Db);
constexpr NfRow kThresholds = Coupler("limthresh_coupler", "Limiter Threshold (coupled): %+.0f|Limiter: %+.0f");
constexpr NfRow kThreshold =
    Slider("lim_threshold[{i}]", "Limiter Threshold {name}: %.02f dBFS|Lim {name}: %.02f dBFS|Lim {name}: %.01f",
           Setting<&Settings::protectionThreshold>, kMinus24Db);
constexpr NfRow kVolumeLimits = Coupler("volumelimit_coupler", "Volume Limit (coupled): %+.0f|Vol Limit: %+.0f");
constexpr NfRow kVolumeLimit = Slider("volume_limit_{i}", "{name} Volume Limit: %.01f dB|{name} Limit: %.01f",
                                      Setting<&Settings::volumeLimit>, kVolumeDb);

// --- Zone control and routing ---

constexpr NfRow kStartupVolume[] = {
    Toggle("startup_volume", "Startup Volume", NfField<&ControlValues::setsStartupVolume>, kNoPreset | kNewColumn),
    {.key = "startup_volume_level",
     .title = "Volume: %.01f dB",
     .curve = kVolumeDb,
     .field = NfField<&ControlValues::startupVolume>,
     .set = kNoPreset,
     .gray = {{NfGray::Equal, "startup_volume", 0}}},
};
constexpr NfRow kPing[] = {
    With(kNoPreset | kNewColumn,
         Slider("speaker_ping_level", "Ping Level: %.0f dB|Ping: %.0f dB", NfField<&ControlValues::pingDb>, 0, -90, 0)),
    {.key = "speaker_ping",
     .title = "Ping",
     .control = nfcommand,
     .type = nfnodata,
     .set = NfFlag::NoSave | NfFlag::NoLoad | kNoPreset,
     .id = kPingCommand},
    {.key = "speaker_ping_on_startup",
     .title = "Ping on startup: %.01f secs|Startup: %.01f s",
     .scale = 10,
     .field = NfField<&ControlValues::startupPingSeconds>,
     .set = kNoPreset,
     .atValue = {"Ping on startup: Off|Startup: Off", 0}},
};
constexpr NfRow kRoute = Toggle("route_out{ch}_in{i}", "{name} <- In {n}", NfField<&RoutingToggles::input>);

// --- Loudness, parametric bands, all-passes ---

constexpr NfRow kLoudnessOn =
    Toggle("loudness.enable", "Loudness|Loud", Setting<&Settings::loudness, &LoudnessSettings::enable>);
constexpr NfRow kLoudnessBand[] = {
    With(kNewColumn, Slider("loudness.band[{i}].db_min", "Band {n} Minimum @ %.0f dB|B{n} Min @ %.0f dB",
                            Loudness<&LoudnessBand::minimumDb>, 0, -90, 18)),
    Slider("loudness.band[{i}].db_max", "Band {n} Maximum @ %.0f dB|B{n} Max @ %.0f dB",
           Loudness<&LoudnessBand::maximumDb>, 0, -90, 18),
    Slider("loudness.band[{i}].peq.frequency", "Band {n} Frequency: %.0f Hz|B{n}: %.0f Hz",
           Loudness<&LoudnessBand::peak, &PeakingBand::frequency>, kBandHz, 0, 255),
    Slider("loudness.band[{i}].peq.bandwidth", "Band {n} Width: %.02f oct|B{n}: %.02f oct",
           Loudness<&LoudnessBand::peak, &PeakingBand::bandwidth>, kOctaves, 0, 255),
    Slider("loudness.band[{i}].peq.level", "Band {n} Level: %+.01f dB|B{n}: %+.01f dB",
           Loudness<&LoudnessBand::peak, &PeakingBand::level>, kPlusMinus18Db),
};
constexpr NfRow kLoudnessReadout =
    Readout("loudness.band[{i}].peq.current_level", "Current: %+.01f dB|Now: %+.01f dB", 100000);
constexpr NfRow kEqBand[] = {
    With(kNewColumn, Slider("eq[{ch}].peq[{i}].frequency",
                            "{name} PEQ Center Frequency {n}: %.0f Hz|{name} PEQ Frequency {n}: %.0f Hz|"
                            "Frequency {n}: %.0f Hz|F{n}: %.0f Hz",
                            NfField<&FilterBlock::bands, &PeakingBand::frequency>, kBandHz, 0, 255)),
    Slider("eq[{ch}].peq[{i}].bandwidth",
           "{name} PEQ Bandwidth {n}: %.02f oct|Bandwidth {n}: %.02f oct|W{n}: %.02f oct",
           NfField<&FilterBlock::bands, &PeakingBand::bandwidth>, kOctaves, 0, 255),
    Slider("eq[{ch}].peq[{i}].level", "{name} PEQ Level {n}: %+.01f dB|Level {n}: %+.01f dB|L{n}: %+.01f dB",
           NfField<&FilterBlock::bands, &PeakingBand::level>, kPlusMinus18Db),
};
constexpr NfRow kAllPass[] = {
    With(kNewColumn,
         Slider("allpass[{ch}].peq[{i}].coeff", "{name} Allpass Center Frequency {n}: %.0f|Center {n}: %.0f",
                NfField<&FilterBlock::allPasses, &AllPass::coefficient>, 0, 0, 4095)),
    Slider("allpass[{ch}].peq[{i}].poles", "{name} Allpass Poles {n}: %.0f|Poles {n}: %.0f",
           NfField<&FilterBlock::allPasses, &AllPass::poles>, 0, 0, 32),
};

}  // namespace speakercomp::rows
