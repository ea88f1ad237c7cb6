#include "speakercomp/SpeakerCompNf.h"

#include <algorithm>
#include <utility>

#include "platform/threads/Clock.h"
#include "speakercomp/SpeakerPages.h"

namespace speakercomp {
namespace {

constexpr int kReadoutMs = 125, kActivityMs = 100;
enum MeterReader : int { kBarsReader, kActivityReader };

uint16_t MaskOf(const RoutingToggles& toggles) {
    unsigned mask = 0;
    for (size_t i = 0; i < toggles.input.size(); ++i) mask |= unsigned{toggles.input[i] != 0} << i;
    return static_cast<uint16_t>(mask);
}

}  // namespace

void CSpeakerCompNf::Init(const SpeakerCompInit& init) {
    init_ = init;
    if (!init_.external) {
        core_ = std::make_unique<CSpeakerCompCore>(init_);
        core_->SetFormat({init_.inputCount, init_.GetChannelCount(), init_.sampleRate, init_.meterBlockValue});
        if (init_.callback) core_->SetHook(this, nullptr);
    }
    SetInitialValues();
    preset_.SetListener(this);
    controls_.SetListener(this);
    parameters_ = DeclareSpeakerPages({init_, preset_, controls_, autoMute_, [this](auto notice) { Notify(notice); }});
    if (parameters_.volume) parameters_.volume->AddCallback(this);
    if (init_.meters) meters_.Declare(init_, [this] { return ReadMeters(kBarsReader); });
    preset_.ApplyNow();
    controls_.ApplyNow();

    isRunning_ = true;
    readoutTimer_.SetName("CSpeakerCompNf::readouts");
    autoMuteTimer_.SetName("CSpeakerCompNf::autoMute");
    activityTimer_.SetName("CSpeakerCompNf::activity");
    keyTimer_.SetName("CSpeakerCompNf::keys");
    if (init_.options.loudness) readoutTimer_.Start(this, kReadoutMs);
    if (autoMute_.IsInUse()) autoMuteTimer_.Start(this, CAutoMuteNf::kTickMs);
    activityTimer_.Start(this, kActivityMs);
}

void CSpeakerCompNf::SetInitialValues() {
    SpeakerCompSettings& settings = preset_.GetFields().settings;
    SpeakerCompLive& live = controls_.GetFields().live;
    if (init_.external) {
        const std::lock_guard guard(init_.external->lock);
        settings = init_.external->settings;
        live = init_.external->live;
    }
    if (init_.options.coupleCenterSubEq) settings.commonEq[kCenter / 2] = 1;
    live.showLimiters = init_.options.alwaysShowLimiters && !init_.options.neverShowLimiters;
    startUpTime_.offset = 0;
}

void CSpeakerCompNf::Shutdown() {
    if (!std::exchange(isRunning_, false)) return;
    // The activity timer first, since it starts the one for the keys.
    for (CUtilityTimer* timer : {&activityTimer_, &keyTimer_, &readoutTimer_, &autoMuteTimer_}) timer->Stop();
    keys_.End();
    autoMute_.Detach();
    if (parameters_.volume) parameters_.volume->RemoveCallback(this);
}

bool CSpeakerCompNf::IsTestSignalActive() const {
    return core_ ? core_->IsTestSignalActive() : controls_.GetCopy().live.HasTestSignal();
}

int CSpeakerCompNf::GetVolume() const {
    return parameters_.volume ? std::clamp(parameters_.volume->GetValue(), 0, kFullVolume) : kFullVolume;
}

void CSpeakerCompNf::Notify(SpeakerNotice notice, SpeakerCompHook* hook) {
    if (init_.callback) init_.callback->OnSpeakerCompNotice(*this, notice, hook);
}

// --- From the parameters to the core ---

void CSpeakerCompNf::ApplyPreset(PresetValues values) {
    for (size_t c = 0; init_.routingInputCount > 0 && c < kMaxChannels; ++c) {
        values.settings.routing[c] = MaskOf(values.routing[c]);
    }
    if (core_) return core_->ApplySettings(values.settings);
    const std::lock_guard guard(init_.external->lock);
    init_.external->settings = values.settings;
}

void CSpeakerCompNf::ApplyControls(ControlValues values) {
    SpeakerCompLive& live = values.live;
    live.volume = static_cast<uint8_t>(GetVolume());
    live.toneHz = static_cast<float>(ParameterCurveToDisplay(values.toneCode, kToneCurve));
    live.channelTest = !values.channelTestOn     ? kChannelTestOff
                       : values.channelTestUsesB ? kChannelTestB
                                                 : kChannelTestA;
    if (core_) return core_->ApplyLive(live);
    const std::lock_guard guard(init_.external->lock);
    init_.external->live = live;
}

void CSpeakerCompNf::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (kind == NfKind::Command && parameter->callbackId == kPingCommand && core_) {
        core_->StartPing(static_cast<float>(controls_.GetCopy().pingDb));
    }
    if (kind != NfKind::Changed && kind != NfKind::ClientChanged && kind != NfKind::Loaded) return;
    if (!parameter) {
        if (kind == NfKind::Loaded && !hasStartedUp_.exchange(true)) StartUp();
        Notify(SpeakerNotice::SettingsChanged);
    } else if (parameter == parameters_.volume) {
        controls_.ApplyNow();
        Notify(SpeakerNotice::VolumeChanged);
    } else if (parameter == parameters_.mute) {
        Notify(SpeakerNotice::VolumeChanged);
    } else if (parameter->callbackId == kChannelTestSwitch) {
        Notify(SpeakerNotice::ChannelTestChanged);
    }
}

void CSpeakerCompNf::StartUp() {
    const ControlValues values = controls_.GetCopy();
    if (values.setsStartupVolume && parameters_.volume) parameters_.volume->SetValue(nullptr, values.startupVolume);
    if (values.startupPingSeconds > 0) startUpTime_.Set(platform::TickCount());
}

// --- Timers ---

void CSpeakerCompNf::OnTimer(CUtilityTimer* timer) {
    if (!hasStartedUp_) return;
    if (timer == &readoutTimer_) UpdateReadouts();
    if (timer == &autoMuteTimer_) autoMute_.Tick();
    if (timer == &keyTimer_) keys_.Poll(*parameters_.volume);
    if (timer != &activityTimer_) return;
    UpdateLimiterActivity();
    PingWhenDue();
    FollowKeyboardSwitch();
}

void CSpeakerCompNf::UpdateReadouts() {
    const SpeakerCompSettings settings = preset_.GetCopy().settings;
    const int volume = GetVolume();
    const bool isTesting = IsTestSignalActive();
    for (size_t band = 0; band < kLoudnessBands; ++band) {
        CNfParameter* const readout = parameters_.loudnessReadouts[band];
        if (readout)
            readout->SetValueFloat(nullptr, isTesting ? 0 : 100 * BandGain(settings.loudness.bands[band], volume));
    }
    if (!parameters_.highPassReadout) return;
    const int code = GetVolumeHighPassCode(settings.volumeHighPass, volume);
    parameters_.highPassReadout->SetValueFloat(nullptr, code < 0 ? 0 : 100 * HighPassCodeToHz(code));
}

// Volume controls show which channels are being limited.
void CSpeakerCompNf::UpdateLimiterActivity() {
    const speakercompMeterData record = ReadMeters(kActivityReader);
    CNfParameter* const bearer = parameters_.volume ? parameters_.volume : parameters_.masterGain;
    static_cast<void>(
        bearer->SetAuxBytes(nullptr, record.summary.protectionPeakReduction.data(), init_.GetChannelCount()));
}

void CSpeakerCompNf::PingWhenDue() {
    if (!startUpTime_.IsSet()) return;
    const ControlValues values = controls_.GetCopy();
    if (static_cast<float>(startUpTime_.GetAge(platform::TickCount())) < values.startupPingSeconds * 1000) return;
    startUpTime_.Clear();
    if (core_) core_->StartPing(static_cast<float>(values.pingDb));
}

void CSpeakerCompNf::FollowKeyboardSwitch() {
    const bool isWanted = controls_.GetCopy().keyboardVolume != 0;
    if (std::exchange(isPollingKeys_, isWanted) == isWanted) return;
    if (isWanted) {
        keys_.Begin(init_.readVolumeKeys);
        keyTimer_.Start(this, CVolumeKeyPoller::kPollMs);
    } else {
        keyTimer_.Stop();
        keys_.End();
    }
}

speakercompMeterData CSpeakerCompNf::ReadMeters(int reader) {
    speakercompMeterData record;
    if (core_) {
        core_->GetMeterData(record, 1, reader);
    } else {
        const std::lock_guard guard(init_.external->lock);
        record = init_.external->meters;
    }
    return record;
}

}  // namespace speakercomp
