#include "nfaudioout/calibration/GlInstProcFMCalMPX.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/audio/samples/SampleBuffers.h"

namespace {

using Settings = CGlInstProcFMCalMPX::Settings;
using Band = CGlInstProcFMCalMPX::Band;
using enum CTestToneGenerator::Mode;

constexpr int kSineCurve = 60, kSineDecimals = 3, kFrequencyCurve = 79, kWidthCurve = 47;
constexpr int32_t kToneLevel = 32000;  // of 16 bits
constexpr int kTimerMs = 250;
constexpr uint32_t kOverloadColour = 0xFF8080;

constexpr CFftParametricEq_AutoSize::Size kEqualiserSizes[] = {{INT32_MAX, 8}, {3000, 9}, {1500, 10}, {750, 11},
                                                               {375, 12},      {187, 13}, {93, 14},   {46, 15}};

constexpr NfChoiceRow kTestModes[] = {
    {"Off", kOff},
    {"Combo", kCombo},
    {"Combo Phase", kComboInverting},
    {"Square|Sqr", kSquare},
    {"QuickSweep|QSweep|QSW", kQuickSweep},
    {"Sweep (MPX)|SWP", kSweep},
    {"Log Sweep (MPX)|LSWP", kLogSweep},
    {"400 Hz|400", kSine400Hz},
    {"0.5 - 5.0 Sweep|0.5 - 5.0", kSubsonicSweep5Hz},
    {"0.5 - 30.0 Sweep|0.5 - 30.0", kSubsonicSweep30Hz},
    {"30 Hz", kSine30Hz},
    {"30 Hz Phase Invert|30 Hz\nPhase Invert|30 Hz Phase Inv|30 Hz\nPhase Inv|30 Hz Phs Inv", kSine30HzInverting},
    {"Bessel Null 31187.3 Hz|Bessel Null\n31187.3 Hz|Bessel 31187.3 Hz|31187.3 Hz", kBesselNull1},
    {"Bessel Null 13586.8 Hz|Bessel Null\n13586.8 Hz|Bessel 13586.8 Hz|13586.8 Hz", kBesselNull2},
    {"Bessel Null 8666.8 Hz|Bessel Null\n8666.8 Hz|Bessel 8666.8 Hz|8666.8 Hz", kBesselNull3},
    {"Bessel Sweep", kBesselSweep},
    {"Sine", kSine},
    {"Silence", kSilence},
};
constexpr NfChoiceRow kBandKinds[] = {
    {"PEQ", kEqPeaking}, {"Low Shelf|LSH", kEqLowShelf}, {"High Shelf|HSH", kEqHighShelf}};

constexpr NfRow kInputLevel = {.key = "mpx_input_level",
                               .title = "Input Gain: %.02f dB|In Gain: %.02f dB|Gain: %.02f dB",
                               .min = -300,
                               .max = 3600,
                               .scale = 100,
                               .field = NfField<&Settings::levelDb>};
constexpr NfRow kOutputLevel = {.key = "mpx_output_level",
                                .title = "Output Level: %.02f dB|Out Level: %.02f dB|Out Lvl: %.02f dB|Lvl: %.02f dB",
                                .min = -3600,
                                .max = 0,
                                .scale = 100,
                                .field = NfField<&Settings::levelDb>};
// Not kept, or the next window would put the tone on the air again.
constexpr NfRow kTestMode = {.key = "mpx_test_mode",
                             .title = "Test Generator|Test Gen|Test",
                             .control = nfmultistring,
                             .field = NfField<&Settings::testMode>,
                             .choices = kTestModes,
                             .set = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset};
constexpr NfRow kSineFrequency = {.key = "fm_out_sine_freq_adj",
                                  .title = "Sine Frequency: %f Hz|Sine Freq: %f Hz|Sine: %f Hz|%f Hz",
                                  .min = -1254,
                                  .max = 5000,
                                  .curve = kSineCurve,
                                  .field = NfField<&Settings::sineRaw>};
constexpr NfRow kTiltAmount = {
    .key = "mpx_out_tilt_amount",
    .title =
        "Tilt Compensation: %+.0f|Tilt Compensation:\n%+.0f|Tilt Comp: %+.0f|Tilt Comp:\n%+.0f|Tilt: %+.0f|"
        "Tilt:\n%+.0f|Tilt: %+.0f",
    .min = -100,
    .max = 200,
    .field = NfField<&Settings::tiltAmount>,
    .set = NfFlag::BreakBefore,
    .atValue = {"Tilt Compensation: Off|Tilt Compensation:\nOff|Tilt Comp: Off|Tilt Comp:\nOff|Tilt: Off|Tilt:\nOff|"
                "Tilt: Off",
                0}};
constexpr NfRow kTiltSafety = {.key = "mpx_out_tilt_safety",
                               .title = "Tilt Safety (RTZ): %.0f|Tilt Safety: %.0f|Safety: %.0f",
                               .field = NfField<&Settings::tiltSafety>};
constexpr NfRow kEqualiserOn = {.key = "mpx_peq_enable",
                                .title = "Corrective PEQ|PEQ",
                                .control = nftoggle,
                                .max = 1,
                                .field = NfField<&Settings::equaliserOn>};

constexpr NfRow kBandKind = {.key = "peqtype{i}",
                             .title = "Mode",
                             .control = nfmultistring,
                             .field = NfField<&Settings::bands, &Band::kind>,
                             .choices = kBandKinds};
constexpr NfRow kBandGain = {.key = "peqgain{i}",
                             .title = "Gain: %+.02f dB|Gain:\n%+.02f dB|Gain: %+.02f",
                             .min = -1200,
                             .max = 1200,
                             .scale = 100,
                             .field = NfField<&Settings::bands, &Band::gainDb>};
constexpr NfRow kBandFrequency = {.key = "peqfreq{i}",
                                  .title = "Freq: %.0f Hz|Freq:\n%.0f Hz|Freq: %.0f",
                                  .curve = kFrequencyCurve,
                                  .field = NfField<&Settings::bands, &Band::frequencyRaw>};
constexpr NfRow kBandWidth = {.key = "peqwidth{i}",
                              .title = "Width: %.02f Oct|Width:\n%.02f Oct|Width: %.02f",
                              .min = 30,
                              .max = 197,
                              .curve = kWidthCurve,
                              .field = NfField<&Settings::bands, &Band::widthRaw>};
constexpr NfRow kBandPhase = {.key = "peqphase{i}",
                              .title = "Phase Linear|Phase Lin|Phs Lin",
                              .control = nftoggle,
                              .max = 1,
                              .field = NfField<&Settings::bands, &Band::phaseLinear>};

FftEqBand ToEqualiserBand(const Band& band) {
    return {.gainDb = band.gainDb,
            .frequency = static_cast<float>(ParameterCurveToDisplay(band.frequencyRaw, kFrequencyCurve)),
            .bandwidth = static_cast<float>(ParameterCurveToDisplay(band.widthRaw, kWidthCurve)),
            .kind = band.kind == kEqLowShelf || band.kind == kEqHighShelf ? band.kind : kEqPeaking,
            .direction = band.phaseLinear ? FftEqBand::kZeroPhase : FftEqBand::kForward};
}

}  // namespace

void CGlInstProcFMCalMPX::Init(const CGlInstProcFMCalMPXSetup& setup) {
    setup_ = setup;
    setup_.bandCount = std::min(setup.bandCount, kMaxBands);
    DeclareHead();
    if (setup.hasTestGenerator) DeclareGenerator();
    Declare(kTiltAmount);
    Declare(kTiltSafety);
    equaliserOn_ = Declare(kEqualiserOn);
    for (int band = 0; band < setup_.bandCount; ++band) DeclareBand(band);

    level_.SetHighPrecision(setup.samples24);
    level_.SetDither(CDitheredVolumeControl::Dither::Random);
    equaliser_.Init(
        {.sampleRate = setup.sampleRate, .channels = 1, .bandCount = kMaxBands, .maximumBlock = 3 * kMaxBlockFrames},
        kEqualiserSizes, nullptr, this);
    timer_.SetName("CGlInstProcCalMPX::timer");
    timer_.Start(this, kTimerMs);
}

void CGlInstProcFMCalMPX::Close() {
    Stop();
    generator_.reset();
    equaliser_.Uninit();
}

// --- Parameters ------------------------------------------------------------------------------------------------------

CNfParameter* CGlInstProcFMCalMPX::Declare(const NfRow& row,
                                           std::initializer_list<CNfParameterAutoGrayList::Condition> grayWhen,
                                           int band) {
    CNfParameter* declared = nullptr;
    const auto finish = [&](CNfParameter& parameter, const NfRow&, int) {
        declared = &parameter;
        parameter.key += setup_.keySuffix;
        if (row.curve == kSineCurve) parameter.curveArg = kSineDecimals;
        if (row.control != nftext) parameter.grayList.AppendConditionsFrom(setup_.grayConditions);
        for (const auto& gray : grayWhen) parameter.AddAutoGrayCondition(gray.op, gray.source, gray.value);
    };
    record_.Declarer(*setup_.builder).BeforeAdd(finish).DeclareItem(std::span(&row, 1), band);
    return declared;
}

void CGlInstProcFMCalMPX::DeclareHead() {
    const auto declareTitle = [this] {
        title_ = Declare(NfLabel("mpx_out_title", "", setup_.titleBreaks ? NfFlag::BreakBefore : CNfFlagSet{}));
        title_->title = setup_.title;
    };
    const NfRow& level = setup_.isInput ? kInputLevel : kOutputLevel;
    if (setup_.isInput) record_.GetFields().levelDb = 3;

    if (!setup_.sharedTitle) declareTitle();
    if (setup_.callback) setup_.callback->OnAfterTitle(*this);
    if (!setup_.levelAfterHeading) Declare(level);
    if (setup_.callback) setup_.callback->OnAfterLevel(*this);
    if (setup_.sharedTitle) {
        declareTitle();
    } else {
        Declare(NfLabel("mpx_cal_title", "Calibration Options|Cal Options|Cal Opts"));
    }
    if (setup_.levelAfterHeading) Declare(level);
}

void CGlInstProcFMCalMPX::DeclareGenerator() {
    if (const CGlInstProcFMCalMPX* const peer = setup_.peer) {
        const auto link = [this](CNfParameter* master) {
            return setup_.builder->AddParameter(
                CNfParameter::ConstructLinked(nullptr, master, setup_.keySuffix.c_str()));
        };
        testMode_ = link(peer->testMode_);
        sineFrequency_ = link(peer->sineFrequency_);
        return;
    }
    generator_.emplace(setup_.subsonicSweepMs);
    generator_->sampleRate = setup_.sampleRate;
    generator_->level = generator_->secondLevel = setup_.samples24 ? kToneLevel * 256 : kToneLevel;
    testMode_ = Declare(kTestMode);
    sineFrequency_ = Declare(kSineFrequency, {{NfGray::Less, testMode_, kSine}});
}

void CGlInstProcFMCalMPX::DeclareBand(int band) {
    const CNfParameterAutoGrayList::Condition off{NfGray::Equal, equaliserOn_, 0};
    NfRow frequency = kBandFrequency;
    frequency.max = setup_.maxFrequencyRaw;

    Declare(NfLabel("peqtitle{i}", "PEQ Band {n}|PEQ {n}", NfFlag::BreakBefore), {}, band);
    CNfParameter* const kind = Declare(kBandKind, {}, band);
    Declare(kBandGain, {off}, band);
    Declare(frequency, {off}, band);
    Declare(kBandWidth, {off, {NfGray::AtLeast, kind, kEqLowShelf}}, band);
    Declare(kBandPhase, {off}, band);
}

void CGlInstProcFMCalMPX::Apply(const Settings& settings) {
    level_.SetGainDb(settings.levelDb);
    std::transform(settings.bands.begin(), settings.bands.begin() + setup_.bandCount, equaliser_.bands.begin(),
                   ToEqualiserBand);
    equaliser_.Update();
    handover_.Publish(settings);
}

void CGlInstProcFMCalMPX::OnEqualiserChanged(CFftParametricEq_AutoSize&) {
    if (setup_.callback) setup_.callback->OnEqualiserChanged(*this);
}

void CGlInstProcFMCalMPX::OnTimer(CUtilityTimer*) {
    if (!overloadHold_.UpdateChanged(overloaded_.exchange(false), platform::TickCount())) return;
    CStringAbbr title = setup_.title;
    if (overloadHold_.IsSet()) title.AppendToAll(" - OVERLOAD");
    title_->SetTitle(&record_, title);
    title_->SetColour(&record_, overloadHold_.IsSet() ? kOverloadColour : kNfNoColour);
}

// --- Audio thread ----------------------------------------------------------------------------------------------------

void CGlInstProcFMCalMPX::ProcessBlock(int32_t* in, int32_t* out, int count) {
    if (handover_.Refresh()) TakeSettings();
    if (generator_ && generator_->IsActive()) {
        if (!setup_.inPlace) in = out;
        generator_->Process(in, count);
    }
    if (handover_.Front().tiltAmount != 0) {
        tilt_.Process(in, out, count);
    } else if (in != out) {
        CopyInt32(out, in, count);
    }
    Equalise(out, count);
    level_.Process(&out, 1, count);
    if (setup_.checksOverload) CheckOverload(out, count);
}

void CGlInstProcFMCalMPX::TakeSettings() {
    const Settings& settings = handover_.Front();
    tilt_.Set(settings.tiltAmount, settings.tiltSafety, setup_.sampleRate);
    if (!generator_) return;
    generator_->SetMode(settings.testMode);
    generator_->frequencyHz = ParameterCurveToDisplay(settings.sineRaw, kSineCurve, kSineDecimals);
}

void CGlInstProcFMCalMPX::Equalise(int32_t* samples, int count) {
    CFftParametricEq* const equaliser = handover_.Front().equaliserOn ? equaliser_.GetCurrent() : nullptr;
    const bool hasRested = std::exchange(equaliserRested_, equaliser == nullptr);
    if (!equaliser) return;
    if (hasRested) equaliser->Reset();
    void* const channel = samples;
    equaliser->ProcessInPlace(&channel, count);
}

void CGlInstProcFMCalMPX::CheckOverload(int32_t* samples, int count) {
    const int32_t highest = setup_.samples24 ? 0x7FFFFF : 0x7FFF;
    if (std::none_of(samples, samples + count, [highest](int32_t x) { return x >= highest || x <= -highest; })) return;
    overloaded_ = true;
    (setup_.samples24 ? ClipToInt24 : ClipToInt16)(&samples, 1, count);
}
