#include "nfguipages/audio/local/VoDivMicInput.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguipages/audio/local/VoDivLocalAudioCore.h"

namespace nfgui {
namespace {

using audiointerface::CAudioDeviceEntry;

constexpr int kOff = -1;
constexpr int kRateHz = CVoDivLocalAudioCore::kRateHz, kChannels = 2, kBufferFrames = 960, kBufferCount = 8;
constexpr int kTimerMs = 250;
constexpr platform::TickMs kRetryMs = 2000;

constexpr CNfFlagSet kNotKept = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset | NfFlag::NoModified;
constexpr NfRow kRows[] = {
    NfGroup("input_device", "Input Device|Input Dev|Dev"),
    {.key = "mic_status", .title = "Idle", .control = nftext, .set = kNotKept},
    {.key = "mic_input_device",
     .title = "Device|Dev",
     .control = nfmultistring,
     .min = kOff,
     .value = kOff,
     .set = kNotKept | NfFlag::WebHidden | NfFlag::BreakBefore},
    {.key = "mic_refresh_device_list",
     .title = "Refresh List|Refresh\nList|Refresh",
     .control = nfcommand,
     .set = kNotKept},
    NfLabel("page_placeholder_preset", "", NfFlag::WebHidden),
};

}  // namespace

void CVoDivMicInput::Init(CVoDivLocalAudioCore& core, CNfBuilder& tree) {
    core_ = &core;
    CNfTableDeclarer(tree, this).Declare(kRows);
    status_ = tree.FindParameterInCurrentCore("mic_status");
    choice_ = tree.FindParameterInCurrentCore("mic_input_device");
    refresh_ = tree.FindParameterInCurrentCore("mic_refresh_device_list");
    choice_->userMask = 0;
}

void CVoDivMicInput::Start() {
    device_.SetCallback(this);
    device_.Create(true, audiointerface::kDirectSound);
    RefreshDeviceList(true);
    timer_.SetName("CVoDivMicInput::timer");
    timer_.SetSingleton(GetUtilityTimerSingleton(UtilityTimerGroup::SlowInit));  // a device may take long to open
    set_ = core_->GetOutputSet();
    set_->RegisterCallback(this);
}

void CVoDivMicInput::Close() {
    if (!set_) return;
    set_->UnregisterCallback(this);
    timer_.Stop();
    CloseDevice();
    device_.Destroy();
    set_ = nullptr;
}

void CVoDivMicInput::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter && kind == NfKind::Loaded) timer_.Start(this, kTimerMs);
    if (parameter == refresh_ && kind == NfKind::Command) refreshWanted_ = true;
    if (kind == NfKind::Command || kind == NfKind::Changed || kind == NfKind::ClientChanged) timer_.Trigger();
}

void CVoDivMicInput::OnInput(audiointerface::CAudioInterface&, int32_t* const* channels, int frames) {
    rate_.AddSamples(frames);
    core_->ProcessMic(channels, frames);
}

// --- The timer's thread ---

void CVoDivMicInput::OnTimer(CUtilityTimer*) {
    const bool isInUse = set_->IsInUse();
    if (std::exchange(wasInUse_, isInUse) != isInUse)
        DebugPrintf(isInUse ? "Mic input IN USE\n" : "Mic input CLOSED\n");

    const int choice = choice_->GetValue();
    const bool isWanted = isInUse && choice >= 0 && choice < std::ssize(known_);
    const bool isRetryDue = isWanted && !device_.IsRunning() && platform::TickCount() - triedTick_ >= kRetryMs;
    const bool refreshes = refreshWanted_.exchange(false) || (isRetryDue && triedChoice_);
    if (!isWanted || refreshes || triedChoice_ != choice) CloseDevice();
    if (refreshes) RefreshDeviceList(false);
    if (isWanted && !triedChoice_) Open(choice);
    ShowStatus(isWanted);
}

// The chosen device stays in the list while it is away: no other one is to take its place.
void CVoDivMicInput::RefreshDeviceList(bool isFirstTime) {
    device_.RefreshDeviceList(!isFirstTime);
    const std::vector<CAudioDeviceEntry> present = device_.GetDevices();
    for (const CAudioDeviceEntry& entry : present) {
        if (std::ranges::count(known_, entry.driver, &CAudioDeviceEntry::driver) == 0) known_.push_back(entry);
    }
    std::vector<CNfParameterMultistringItem> items = {{MakeTitle("Off"), kOff}};
    for (int i = 0; i < std::ssize(known_); ++i) {
        const bool isPresent = std::ranges::count(present, known_[i].driver, &CAudioDeviceEntry::driver) > 0;
        if (isPresent || i == choice_->GetValue()) items.emplace_back(CStringAbbr(), i).Add(known_[i].name);
    }
    if (isFirstTime || items != *choice_->GetMultistringList()) choice_->UpdateMultiStringListTo(&items, this);
}

void CVoDivMicInput::Open(int choice) {
    triedChoice_ = choice;
    triedTick_ = platform::TickCount();
    rate_.Start(kRateHz, kRateHz);
    core_->GetProcessor().GetCore()->SetFormat({.channelCount = kChannels, .sampleRate = kRateHz});
    // A failure shows in the status.
    (void)device_.Open({.device = known_[choice].driver,
                        .sampleRate = kRateHz,
                        .channels = kChannels,
                        .bufferFrames = kBufferFrames,
                        .bufferCount = kBufferCount});
}

void CVoDivMicInput::CloseDevice() {
    triedChoice_.reset();
    if (!device_.IsOpen()) return;
    device_.Close();
    core_->GetProcessor().GetCore()->EmptyMeters();
    rate_.Stop();
    set_->NotifyReset();
}

void CVoDivMicInput::ShowStatus(bool isWanted) {
    CStringAbbr text = MakeTitle("Idle");
    if (device_.IsRunning()) {
        text = FormatString("Running: %.02f Hz", rate_.GetRate());
    } else if (isWanted && !device_.IsOpen()) {
        text = device_.GetStatusText();
    }
    status_->SetTitle(this, text);
}

}  // namespace nfgui
