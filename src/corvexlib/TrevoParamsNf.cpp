#include "corvexlib/TrevoParamsNf.h"

#include "corvexlib/Corvex_Trevo.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"

namespace {

constexpr NfChoiceRow kStereoModes[] = {{"Stereo", 0}, {"Mono", 1}, {"Auto", 2}};
constexpr NfChoiceRow kEmphases[] = {{"Off", 0}, {"50 \xB5s", 50}, {"75 \xB5s", 75}};
constexpr NfChoiceRow kHighPasses[] = {{"Off", 0}, {"30 Hz", 3}};
constexpr NfChoiceRow kOutputModes[] = {{"Reduced", 0}, {"Full", 1}};

}  // namespace

void CTrevoParamsNf::Declare(CNfBuilder& builder) {
    static constexpr NfRow kRows[] = {
        NfGroup("fm", "FM"),
        {.key = "stereo_mode",
         .title = "Stereo Mode|Stereo",
         .control = nfmultistring,
         .field = NfField<&Values::stereoMode>,
         .choices = kStereoModes},
        {.key = "pilot_level",
         .title = "Pilot Level: %.01f %%|Pilot: %.01f %%",
         .max = 120,
         .scale = 10,
         .field = NfField<&Values::pilotLevel>,
         .atValue = {"Pilot: Off", 0}},
        {.key = "allow_quadrature",
         .title = "Allow Quadrature: %.0f %%|Quad: %.0f",
         .max = 150,
         .field = NfField<&Values::allowQuadrature>},
        {.key = "phase_correction",
         .title = "Phase Correction: %.0f|Phase Corr: %.0f",
         .field = NfField<&Values::phaseCorrection>},
        {.key = "rf_mask_on",
         .title = "RF Bandwidth Control|RF BW Ctrl",
         .control = nftoggle,
         .field = NfField<&Values::rfBandwidthControl>,
         .set = NfFlag::BreakBefore},
        {.key = "clip_demodulated_peaks",
         .title = "Clip Demodulated Peaks|Clip Demod",
         .control = nfmultistring,
         .field = NfField<&Values::preEmphasis>,
         .choices = kEmphases},
        {.key = "hpf",
         .title = "High-pass Filter|HPF",
         .control = nfmultistring,
         .field = NfField<&Values::highPassFilter>,
         .choices = kHighPasses},
        {.key = "fm_out_test_mode",
         .title = "FM Output Mode|FM Out",
         .control = nfmultistring,
         .field = NfField<&Values::fullClipper>,
         .choices = kOutputModes},
        {.key = "mpx_power_limit_on",
         .title = "MPX Power Limiter|MPX Pwr Lim",
         .control = nftoggle,
         .field = NfField<&Values::powerLimitOn>,
         .set = NfFlag::BreakBefore},
        {.key = "mpx_power_limit",
         .title = "MPX Power Limit: %.01f dBr|Pwr Lim: %.01f dBr|Lim: %.01f dBr",
         .min = -30,
         .max = 120,
         .scale = 10,
         .field = NfField<&Values::powerLimit>,
         .gray = {{NfGray::Equal, "mpx_power_limit_on", 0}}},
    };
    builder_ = &builder;
    values_.Declarer(builder).Declare(kRows);
    main_.Declare({.callback = this, .builder = &builder, .readsOldPresets = true, .hasStatusLabels = true});
}

void CTrevoParamsNf::DeclareLocal(CNfBuilder& builder) {
    local_.Declare({.callback = this, .builder = &builder, .hidesBassAtLevel0 = true});
}

// The core of the local processor has controls of its own for these.
void CTrevoParamsNf::OnBeforeHighs(CTrevoClipParamsNf* set) {
    if (set != &main_) return;
    static constexpr NfRow kRows[] = {
        {.key = "clipper_drive",
         .title = "Clipper Drive: %+.01f dB|Clip Drv: %+.01f",
         .min = -120,
         .max = 120,
         .scale = 10,
         .field = NfField<&Values::clipperDrive>},
    };
    values_.Declarer(*builder_).Declare(kRows);
}

void CTrevoParamsNf::OnLows(CTrevoClipParamsNf* set) {
    if (set != &main_) return;
    static constexpr NfRow kRows[] = {
        NfLabel("bass_clip_title", "Bass Clipper"),
        {.key = "bass_clip_threshold",
         .title = "Bass Clip Threshold: %.01f dB|Bass Clip: %.01f dB|Bass Clip: %.01f",
         .min = -120,
         .max = 0,
         .scale = 10,
         .field = NfField<&Values::bassClipThreshold>,
         .atValue = {"Bass Clipper: Off|Bass Clip: Off", 0}},
    };
    values_.Declarer(*builder_).Declare(kRows);
}

void CTrevoParamsNf::Apply(const Values& values) {
    generator_.SetQuadratureShare(static_cast<float>(values.allowQuadrature) / 100);
    generator_.SetPhaseCorrection(static_cast<float>(values.phaseCorrection));
    generator_.SetRfBandwidthControl(values.rfBandwidthControl != 0);
    generator_.SetLevelB(values.pilotLevel);
    generator_.SetDemodClip(values.preEmphasis);
    generator_.SetHighPass(values.highPassFilter);
    generator_.SetTestMode(values.fullClipper != 0);

    programme_.driveDb = values.clipperDrive;
    programme_.bassClipDb = values.bassClipThreshold;
    programme_.stereoMode = values.stereoMode;
    programme_.pilotOn = values.pilotLevel > 0;
    programme_.preEmphasisUs = values.preEmphasis;
    programme_.powerLimitOn = values.powerLimitOn != 0;
    programme_.powerLimitDbr = values.powerLimit;
}

void CTrevoParamsNf::OnValuesChanged(CTrevoClipParamsNf* set) {
    if (set == (isLocalInUse_ ? &local_ : &main_)) ApplyClipSet();
}

void CTrevoParamsNf::ApplyClipSet() {
    const CGrabSimpleCritSec guard(&applyMutex_, "ApplyClipSet");
    const TrevoClipValues values = (isLocalInUse_ ? local_ : main_).GetValues();
    generator_.EditSettings([&](StGenSettings& settings) { CTrevoClipParamsNf::ApplyTo(values, settings.chain.clip); });
}

void CTrevoParamsNf::UpdateStatus(bool localProcessorInUse, platform::TickMs now) {
    main_.SetSuppressBlink(!localProcessorInUse);
    local_.SetSuppressBlink(localProcessorInUse);
    main_.UpdateBlink(now);
    local_.UpdateBlink(now);
    main_.SetStatus(localProcessorInUse);
    if (isLocalInUse_.exchange(localProcessorInUse) != localProcessorInUse) ApplyClipSet();
}
