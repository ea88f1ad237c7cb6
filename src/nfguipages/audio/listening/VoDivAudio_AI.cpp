#include "nfguipages/audio/listening/VoDivAudio_AI.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/audio/NfRoutingLock.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/threads/Clock.h"
#include "speakercomp/SpeakerCompNf.h"

namespace nfgui {
namespace {

constexpr int kStatusMs = 300, kMeterMs = 150;
constexpr uint32_t kRetryMs = 1000;
constexpr int kLowLatencyBelowMs = 150;  // of the link's buffer
constexpr int kCompositeRateHz = 192000;
constexpr int kLeastRateHz = 8000, kMostRateHz = 768000;
constexpr int kMostChannels = CPlainMonitorLevel::kMostChannels;
constexpr int kDisabledDevice = -2;

// Every new figure makes the analysers start afresh, so small changes are not passed on.
constexpr double kLatencySmoothing = 0.1, kLatencyStepMs = 8;

enum Conversion : int { kConversionOff = 0, kConversionOn = 1, kTo44100 = 44, kTo48000 = 48 };
constexpr NfChoiceRow kConversions[] = {
    {"Off", kConversionOff}, {"On", kConversionOn}, {"44100|44", kTo44100}, {"48000|48", kTo48000}};
constexpr NfRow kConversionRow = {.key = "nfguiaudio_src",
                                  .title = "Sample Rate Conversion|SRC",
                                  .control = nfmultistring,
                                  .type = nfu8,
                                  .value = kConversionOn,
                                  .choices = kConversions,
                                  .set = NfFlag::Display13 | NfFlag::Display23};
constexpr NfRow kDeviceRow = {.key = "nfguiaudio_device",
                              .title = "Device|Dev",
                              .control = nfmultistring,
                              .min = kDisabledDevice,
                              .set = NfFlag::StoreByIdentifier};
constexpr NfRow kVolumeRow = {
    .key = "nfguiaudio_volume",
    .title =
        "Client Volume: %.01f dB|Client Volume:\n%.01f dB|Client Vol: %.01f dB|Client Vol:\n%.01f dB|Cl Vol: %.01f dB|"
        "Cl Vol:\n%.01f dB|C Vol: %.01f|C Vol:\n%.01f|Vol: %.01f",
    .curve = 36,
    .value = 100};
constexpr char kOneLineVolumeTitles[] =
    "Client Volume: %.01f dB|Client Vol: %.01f dB|Cl Vol: %.01f dB|C Vol: %.01f|Vol: %.01f";

// 0 for a kind of set that is not for listening.
int CountPlayedChannels(int type, int playback) {
    switch (type) {
        case eNfAudioSet_Mono:
        case eNfAudioSet_NRSC:
            return 1;
        case eNfAudioSet_Stereo:
        case eNfAudioSet_MPX:
        case eNfAudioSet_PreEmph:
        case eNfAudioSet_NRSC_Stereo:
            return 2;
        case eNfAudioSet_5_1:
        case eNfAudioSet_7_1:
            return playback > kPlay51 ? 2 : type == eNfAudioSet_7_1 && playback == kPlay71 ? 8 : 6;
        default:
            return 0;
    }
}

void Follow(double nowMs, double& smoothedMs, int& publishedMs) {
    smoothedMs += (nowMs - smoothedMs) * (smoothedMs == 0 ? 1 : kLatencySmoothing);
    if (std::abs(smoothedMs - publishedMs) > kLatencyStepMs) publishedMs = static_cast<int>(std::lround(smoothedMs));
}

}  // namespace

CVoDivAudio_AI::CVoDivAudio_AI() : downmixed_(kMostChannels, CNfAudioSet::kMaxBlockFrames) {}

CVoDivAudio_AI::~CVoDivAudio_AI() {
    Release();
}

// --- Set-up and end ---

void CVoDivAudio_AI::Init(const CVoDivAudioOutputSettings& settings) {
    settings_ = settings;
    if (settings.isMpx) group = kNfAudioGroupComposite;
    device_.SetCallback(this);
    device_.Create(false, settings.deviceKind);
    level_.Init(settings.hasVolume, settings.hasChannelProcessing);
    CVoDivAudio::Init(settings);
    if (volumes_[1]) AttachTitleDisplay(*volumes_[1]);
    if (settings.audioBuffer) settings.audioBuffer->AddCallback(this);

    statusTimer_.SetName("CVoDivAudio_AI::timerStatus");
    meterTimer_.SetName("CVoDivAudio_AI::timerLimMeter");
    if (status_) statusTimer_.Start(this, kStatusMs);
    if (settings.hasVolume && settings.hasChannelProcessing && !settings.master) meterTimer_.Start(this, kMeterMs);
}

void CVoDivAudio_AI::InitSubclassParameters() {
    if (!settings_.isMpx) conversion_ = AddOwnParameter(MakeParameter(kConversionRow));
    if (settings_.hasStatus) status_ = AddUnstored(MakeParameter(NfLabel("nfguiaudio_status", "Idle")));
    if (status_) status_->helpId = "nfguiaudio_status";
    if (settings_.hasDeviceParameter) DeclareDeviceChoice();
    DeclareVolumes();
}

CNfParameter* CVoDivAudio_AI::AddUnstored(std::unique_ptr<CNfParameter> parameter) {
    if (!settings_.section && settings_.builder) return settings_.builder->AddParameter(std::move(parameter));
    parameter->Finalize();
    return unstored_.emplace_back(std::move(parameter)).get();
}

void CVoDivAudio_AI::DeclareDeviceChoice() {
    std::unique_ptr<CNfParameter> choice = MakeParameter(kDeviceRow);
    if (settings_.offersDisable) choice->AddMultistringItem(MakeTitle("Disable"), kDisabledDevice, "disable");
    const std::vector<audiointerface::CAudioDeviceEntry> devices = device_.GetDevices();
    for (int i = 0; i < std::ssize(devices); ++i) {
        CStringAbbr title;
        title.Add(devices[i].name);
        choice->AddMultistringItem(title, i, devices[i].driver.c_str());
    }
    choice->SetQuiet(settings_.startsDisabled ? kDisabledDevice : 0);
    deviceChoice_ = AddOwnParameter(std::move(choice));
}

void CVoDivAudio_AI::DeclareVolumes() {
    const auto titleOr = [this](const char* titles) {
        return settings_.volumeCaption.IsEmpty() ? MakeTitle(titles) : settings_.volumeCaption;
    };
    if (CNfParameter* const master = settings_.master ? settings_.master->GetVolumeParameter() : nullptr) {
        for (size_t i = 0; i < volumes_.size(); ++i) {
            volumes_[i] = AddUnstored(CNfParameter::ConstructLinked(nullptr, master));
            volumes_[i]->SetTitle(nullptr, titleOr(i == 0 ? kVolumeRow.title : kOneLineVolumeTitles));
        }
    } else if (settings_.hasVolume) {
        std::unique_ptr<CNfParameter> volume = MakeParameter(kVolumeRow);
        volume->title = titleOr(kVolumeRow.title);
        volumes_[0] = AddOwnParameter(std::move(volume));
    }
}

CNfParameter* CVoDivAudio_AI::GetMuteParameter() {
    return settings_.master ? settings_.master->GetMuteParameter() : nullptr;
}

void CVoDivAudio_AI::Stop() {
    if (settings_.audioBuffer) settings_.audioBuffer->RemoveCallback(this);
    const CNfRoutingGuard guard("CVoDivAudio_AI::Stop");
    settings_.audioBuffer = nullptr;  // which a stream that changes its format reads under this lock
    isStopped_ = true;
    Play(nullptr);
}

void CVoDivAudio_AI::Release() {
    statusTimer_.Stop();
    meterTimer_.Stop();
    Stop();
    Shutdown();
    conversion_ = deviceChoice_ = status_ = nullptr;
    volumes_ = {};
    unstored_.clear();
}

// --- What is played, and where ---

void CVoDivAudio_AI::Play(CNfAudioSet* set) {
    const CNfRoutingGuard guard("CVoDivAudio_AI::Play");
    wantedSet_ = isStopped_ ? nullptr : set;
    Apply();
}

// An output that is switched off lets go of its set, so that the link does not carry it.
void CVoDivAudio_AI::Apply() {
    const CNfRoutingGuard guard("CVoDivAudio_AI::Apply");
    const bool hasDevice = !HasDeviceList() || GetDeviceList().GetSelected();
    idleReason_ = !IsEnabled() || !wantedSet_ ? "Idle" : !hasDevice ? "No Output Device Selected" : nullptr;
    CNfAudioSet* const set = idleReason_ ? nullptr : wantedSet_;
    if (set != GetAudioSet()) {
        SetAudioSet(set);
        if (set) return;  // attaching has applied
    }
    CVoDivAudio::Apply();
}

bool CVoDivAudio_AI::IsEnabled() const {
    return GetEnableParameter() && GetEnableParameter()->GetValue() != 0;
}

void CVoDivAudio_AI::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) {
    if (!parameter) return;
    if (parameter != settings_.audioBuffer && parameter != status_) {
        CVoDivAudio::NfParameterCallback(source, parameter, kind, data);
    }
    const bool isChange = kind == NfKind::Changed || kind == NfKind::ClientChanged;
    if (isChange && parameter == volumes_[0])
        return level_.SetVolumeDb(static_cast<float>(parameter->GetDisplayValue()));
    if (isChange || kind == NfKind::Command) Apply();
}

void CVoDivAudio_AI::GetDeviceInfo(int index, std::string& title, std::string& name) {
    const audiointerface::CAudioDeviceEntry entry = device_.GetDevices().at(index);
    title = entry.name;
    name = entry.driver;
}

std::string CVoDivAudio_AI::TranslateDeviceName(const std::string& /*name*/) {
    const CNfMultistringItemPtr chosen = deviceChoice_->GetCurrentMultistringItem();
    return chosen ? chosen->Identifier : "";
}

std::optional<CMonitorPath::Format> CVoDivAudio_AI::ChooseFormat(const CNfAudioSet& set) const {
    const int channels = settings_.isMpx ? 1 : CountPlayedChannels(set.type, GetDownmixParameter()->GetValue());
    const int inputRate = GetSourceRate();
    if (channels == 0 || inputRate < kLeastRateHz || inputRate > kMostRateHz) return std::nullopt;

    const int conversion = conversion_ ? conversion_->GetValue() : kConversionOn;
    const int rate = settings_.isMpx          ? kCompositeRateHz
                     : conversion == kTo44100 ? 44100
                     : conversion == kTo48000 ? 48000
                                              : inputRate;
    const bool isLowLatency = settings_.audioBuffer && settings_.audioBuffer->GetDisplayValue() < kLowLatencyBelowMs;
    return CMonitorPath::Format{.inputRate = inputRate,
                                .outputRate = rate,
                                .channels = channels,
                                .bufferFrames = isLowLatency ? std::max(441, rate / 100) : std::max(512, rate / 50),
                                .bufferCount = isLowLatency ? 4 : 8,
                                .followsClock = conversion != kConversionOff,
                                .isComposite = settings_.isMpx};
}

void CVoDivAudio_AI::OpenDevice(const std::string& name, CNfAudioSet& set) {
    takesTimedPath_ = !settings_.audioBuffer || settings_.audioBuffer->GetValue() != 0;
    const std::optional<CMonitorPath::Format> format = ChooseFormat(set);
    if (format == openFormat_ && name == openName_ && device_.IsRunning()) {
        if (std::exchange(openSet_, &set) != &set) path_.Configure(*format);
        return;
    }
    CloseDevice();
    if (!format) {
        idleReason_ = "This patch point cannot be played";
        return;
    }

    if (settings_.master) settings_.master->GetCore()->SetFormat({0, format->channels, format->outputRate});
    if (volumes_[0]) level_.SetVolumeDb(static_cast<float>(volumes_[0]->GetDisplayValue()));
    path_.Configure(*format);
    DebugPrintf("VoDivAudio Opening output as %i\n", format->outputRate);
    openFormat_ = *format;
    if (device_.Open({.device = name,
                      .sampleRate = format->outputRate,
                      .channels = settings_.isMpx ? 2 : format->channels,
                      .bufferFrames = format->bufferFrames,
                      .bufferCount = format->bufferCount,
                      .samples24 = !settings_.isMpx}) != audiointerface::kOpened) {
        return CloseDevice();
    }
    openName_ = name;
    openSet_ = &set;
    isOpen_ = true;
}

void CVoDivAudio_AI::CloseDevice() {
    isOpen_ = false;
    device_.Close();
    path_.Reset();
    level_.Clear();
    if (settings_.master) settings_.master->GetCore()->EmptyMeters();
    openName_.clear();
    openSet_ = nullptr;
    openFormat_ = {};
}

// --- Looking after the device ---

void CVoDivAudio_AI::LookAfterDevice() {
    if (!IsEnabled()) return;
    const CNfRoutingGuard guard("CVoDivAudio_AI::LookAfterDevice");
    if (device_.IsRunning()) return MeasureLatency();
    const uint32_t now = platform::TickCount();
    if (!wantedSet_ || now - lastRetryTick_ < kRetryMs) return;
    lastRetryTick_ = now;
    if (HasDeviceList() && !GetDeviceList().GetSelected()) FindStoredDevice();
    Apply();
}

void CVoDivAudio_AI::MeasureLatency() {
    const double deviceMs = device_.GetDriver()->GetDelayFrames() * 1000.0 / openFormat_.outputRate;
    Follow(deviceMs, measuredDeviceMs_, deviceLatencyMs_);
    Follow(deviceMs + path_.GetDelayMs(), measuredMs_, monitorLatencyMs_);
}

CStringAbbr CVoDivAudio_AI::MakeStatusText() {
    const char* const idleReason = idleReason_;
    if (device_.IsOpening()) return MakeTitle("The sound system of this computer does not answer|No answer");
    if (!idleReason && device_.IsOpen()) return path_.GetStatusText();
    CStringAbbr text;
    text.Add(idleReason ? idleReason : device_.GetStatusText());
    return text;
}

void CVoDivAudio_AI::OnTimer(CUtilityTimer* timer) {
    if (timer == &statusTimer_) return status_->SetTitle(this, MakeStatusText());
    const CPlainMonitorLevel::Reductions reductions = level_.TakeReductions();
    static_cast<void>(volumes_[0]->SetAuxBytes(this, reductions.data(), isOpen_ ? kMostChannels : 0));
}

// --- Audio threads ---

void CVoDivAudio_AI::PushAudio(const int32_t* const* buffers, int channels, int frames) {
    if (!isOpen_) return;
    if (!IsDownmixActive()) return path_.Put(buffers, channels, frames, Is24Bit());
    channels = std::min(channels, kMostChannels);
    CopyRows(buffers, downmixed_.Get(), channels, frames);
    ApplyChannelConfiguration(downmixed_.Get(), frames);
    path_.Put(downmixed_.Get(), channels, frames, Is24Bit());
}

void CVoDivAudio_AI::OnOutput(audiointerface::CAudioInterface& /*device*/, int32_t* const* channels, int frames) {
    path_.Get(channels, openFormat_.channels, frames);
    if (settings_.isMpx) {
        if (settings_.calibration) settings_.calibration(channels[0], frames);
        std::copy_n(channels[0], frames, channels[1]);
    } else if (settings_.master) {
        settings_.master->GetCore()->Process(channels, channels, frames);
    } else {
        level_.Process(channels, openFormat_.channels, frames);
    }
}

}  // namespace nfgui
