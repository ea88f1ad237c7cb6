#include "nfaudioout/monitor/VoDivAudio.h"

#include <algorithm>
#include <optional>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/audio/NfRoutingLock.h"
#include "newframeworklib/settings/NfSavedValue.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfaudioout/monitor/VoDivAudioTitleDisplay.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

constexpr char kDeviceItem[] = "sssDevice", kDefaultDevice[] = "WAVE_MAPPER";
constexpr CNfFlagSet kNotStored = NfFlag::NoLoad | NfFlag::NoSave | NfFlag::xPreset;

constexpr NfChoiceRow kSourceKinds[] = {{"Patch Point is not Multi-channel", 0}, {"Patch Point is Multi-channel", 1}};
constexpr NfChoiceRow kPlaybackChannels[] = {
    {"7.1", kPlay71},
    {"5.1", kPlay51},
    {"Lt/Rt II Downmix|Lt/Rt II\nDownmix|Lt/Rt II Dmx|Lt/Rt II|LtRtII", kPlayLtRt2},
    {"Lo/Ro Downmix|Lo/Ro\nDownmix|Lo/Ro Dmx|Lo/Ro|LoRo", kPlayLoRo},
    {"Lt/Rt Downmix|Lt/Rt\nDownmix|Lt/Rt Dmx|Lt/Rt|LtRt", kPlayLtRt},
    {"Lo/Ro 90\xB0 Downmix|Lo/Ro 90\xB0\nDownmix|Lo/Ro 90\xB0 Dmx|Lo/Ro 90\xB0|LoRo90", kPlayLoRo90}};

bool IsSurround(const CNfAudioSet* set) {
    return set && (set->type == eNfAudioSet_5_1 || set->type == eNfAudioSet_7_1);
}

}  // namespace

CVoDivAudio::CVoDivAudio() {
    group = kNfAudioGroupListening;
}

CVoDivAudio::~CVoDivAudio() {
    Disconnect();
}

// --- Set-up and end ---

void CVoDivAudio::Init(const CVoDivAudioSetup& setup) {
    setup_ = setup;
    ListSources();
    if (HasDeviceList()) {
        devices_.prompt = MakeTitle("Select an audio device|Select audio device|Select audio dev|Select dev");
        RefreshDeviceList();
        devices_.SelectByName(GetStoredDeviceName());
        const NfRow row{
            .key = "guiaudio_refresh_device_list", .title = "Refresh List|Refresh\nList|Refresh", .control = nfcommand};
        refresh_ = Keep(NfMakeParameter(row, this));
    }
    if (HasEnableParameter()) {
        auto enable = MakeParameter({.key = "nfguiaudio_enable", .control = nftoggle, .type = nfu8, .curve = 36});
        enable->title = setup.enableTitle;
        enable_ = AddOwnParameter(std::move(enable));
    }
    InitSubclassParametersFirst();
    InitSubclassParameters();
    DeclareDownmix();
    isInitialised_ = true;
}

void CVoDivAudio::ListSources() {
    sourceLists_ = {};
    for (int i = 0; setup_.sources && i < setup_.sources->GetAudioListCount(); ++i) {
        CNfAudioList* const list = setup_.sources->GetAudioList(i);
        if (!list->excluded) sourceLists_.entries.push_back({list->GetTitle(), "", i, list});
    }
}

void CVoDivAudio::DeclareDownmix() {
    auto allow = MakeParameter({.key = "nfguiaudio_allow_downmix",
                                .control = nfmultistring,
                                .choices = kSourceKinds,
                                .set = kNotStored,
                                .clear = NfFlag::Visible});
    allowDownmix_ = setup_.builder ? setup_.builder->AddParameter(std::move(allow)) : Keep(std::move(allow));

    const bool has71 = Supports71() && setup_.sources && setup_.sources->HasAudioSetOfKind(eNfAudioSet_7_1);
    const auto choices = std::span(kPlaybackChannels).subspan(has71 ? 0 : Supports51() ? 1 : 2);
    auto downmix =
        MakeParameter({.key = "nfguiaudio_downmix",
                       .title = "Playback Channel Configuration|Playback Channel Cfg|Playback Ch Cfg|Pb Ch Cfg",
                       .control = nfmultistring,
                       .type = nfi8,
                       .min = kPlay71,
                       .value = setup_.isMultichannelDefault ? choices.front().value : kPlayLtRt2,
                       .choices = choices,
                       .set = setup_.section ? kNotStored : CNfFlagSet()});
    downmix->AddAutoGrayCondition(NfGray::Equal, allowDownmix_, 0);
    downmix_ = AddOwnParameter(std::move(downmix));
    playback_ = downmix_->GetValue();
}

std::unique_ptr<CNfParameter> CVoDivAudio::MakeParameter(const NfRow& row) {
    std::unique_ptr<CNfParameter> parameter = NfMakeParameter(row, this);
    parameter->key += setup_.keySuffix;
    return parameter;
}

CNfParameter* CVoDivAudio::AddOwnParameter(std::unique_ptr<CNfParameter> parameter) {
    if (!setup_.section && setup_.builder) return setup_.builder->AddParameter(std::move(parameter));
    CNfParameter* const kept = Keep(std::move(parameter));
    if (setup_.section) ExchangeParameterWithPresetSection(false, *setup_.section, *kept);
    return kept;
}

CNfParameter* CVoDivAudio::Keep(std::unique_ptr<CNfParameter> parameter) {
    parameter->Finalize();
    return ownParameters_.emplace_back(std::move(parameter)).get();
}

std::unique_ptr<CNfParameter> CVoDivAudio::TakeOwnParameter(CNfParameter* parameter) {
    const auto found = std::ranges::find(ownParameters_, parameter, &std::unique_ptr<CNfParameter>::get);
    if (found == ownParameters_.end()) return nullptr;
    std::unique_ptr<CNfParameter> taken = std::move(*found);
    ownParameters_.erase(found);
    return taken;
}

void CVoDivAudio::Shutdown() {
    std::vector<std::unique_ptr<CVoDivAudio_VCTD>> displays;  // they wait for other threads, so they go without a lock
    {
        const CNfRoutingGuard routingGuard("CVoDivAudio::Shutdown");
        Disconnect();
        const CGrabSimpleCritSec guard(&shutdownLock_, "Shutdown");
        if (!isInitialised_.exchange(false)) return;
        CloseDevice();
        displays.swap(titleDisplays_);
    }
    displays.clear();
    enable_ = refresh_ = allowDownmix_ = downmix_ = nullptr;
    while (!ownParameters_.empty()) ownParameters_.pop_back();
}

// --- Device and source ---

void CVoDivAudio::SetAudioSet(CNfAudioSet* set) {
    const CNfRoutingGuard guard("CVoDivAudio::SetAudioSet");
    ConnectToAudioSet(set);
    UpdateTitles();
}

void CVoDivAudio::Apply() {
    const CNfRoutingGuard guard("CVoDivAudio::Apply");
    if (!isInitialised_) return;
    const CVoDivAudioDevice* const device = devices_.GetSelected();
    if (device && setup_.section)
        CVirtualPreset_item::SetValue(setup_.section->FindOrAddItem(kDeviceItem), device->name);

    const bool isEnabled = !enable_ || enable_->GetValue() != 0;
    CNfAudioSet* const set = isEnabled ? GetAudioSet() : nullptr;
    allowDownmix_->SetValue(this, IsSurround(set));
    if (!set || (HasDeviceList() && !device)) {
        CloseDevice();
        Disconnect();
        UpdateTitles();
        return;
    }
    const std::string name = device ? device->name : "";
    OpenDevice(TranslatesDeviceName() ? TranslateDeviceName(name) : name, *set);
}

void CVoDivAudio::RefreshDeviceList() {
    devices_.entries.clear();
    for (int i = 0, count = GetDeviceCount(); i < count; ++i) {
        CVoDivAudioDevice& device = devices_.entries.emplace_back();
        device.index = i;
        GetDeviceInfo(i, *device.title.SinglePtr(), device.name);
    }
}

void CVoDivAudio::SelectDevice(int index) {
    const CNfRoutingGuard guard("CVoDivAudio::SelectDevice");
    devices_.selected = index;
    Apply();
}

std::string CVoDivAudio::GetStoredDeviceName() const {
    return setup_.section ? CVirtualPreset_item::GetValueOr(setup_.section, kDeviceItem, kDefaultDevice)
                          : kDefaultDevice;
}

void CVoDivAudio::FindStoredDevice() {
    const CNfRoutingGuard guard("CVoDivAudio::FindStoredDevice");
    BeforeDeviceRescan();
    RefreshDeviceList();
    devices_.SelectByName(GetStoredDeviceName());
}

void CVoDivAudio::RescanDevices() {
    const CNfRoutingGuard guard("CVoDivAudio::RescanDevices");
    const CVoDivAudioDevice* const device = devices_.GetSelected();
    const std::optional<std::string> chosen = device ? std::optional(device->name) : std::nullopt;
    BeforeDeviceRescan();
    RefreshDeviceList();
    devices_.selected = -1;
    if (chosen) devices_.SelectByName(*chosen);
    for (const CVoDivAudioDevice& entry : devices_.entries) {
        DebugPrintf("%i%s: %s (%s)\n", entry.index, entry.index == devices_.selected ? "*" : "",
                    entry.title.Get(0).c_str(), entry.name.c_str());
    }
}

void CVoDivAudio::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || !isInitialised_) return;
    if (parameter == refresh_) {
        if (kind == NfKind::Command) RescanDevices();
        return;
    }
    if (setup_.section) ExchangeParameterWithPresetSection(true, *setup_.section, *parameter);
    if (parameter == downmix_) playback_ = downmix_->GetValue();
    if (kind == NfKind::ClientChanged && (!enable_ || parameter == enable_ || parameter == downmix_)) Apply();
}

// --- Titles ---

void CVoDivAudio::AttachTitleDisplay(CNfParameter& parameter) {
    const CNfRoutingGuard guard("CVoDivAudio::AttachTitleDisplay");
    titleDisplays_.push_back(std::make_unique<CVoDivAudio_VCTD>(parameter, GetMuteParameter()));
    UpdateTitles();
}

CStringAbbr CVoDivAudio::GetSourceTitle() const {
    const CNfAudioSet* const set = GetAudioSet();
    if (!set) return {};
    const CStringAbbr title = set->GetTitle().first;
    const bool hasSeveralLists = setup_.sources && setup_.sources->GetAudioListCount() > 1;
    const CNfAudioList* const list = hasSeveralLists ? setup_.sources->GetAudioList(set->listNumber) : nullptr;
    return list ? CStringAbbr::StringAbbrCat(list->GetTitle(), &title, " - ") : title;
}

void CVoDivAudio::UpdateTitles() {
    const CNfRoutingGuard guard("CVoDivAudio::UpdateTitles");
    const CStringAbbr source = GetSourceTitle();
    for (const auto& display : titleDisplays_) display->Show(source);
}

// --- Audio threads ---

void CVoDivAudio::OnAudio(const int32_t* const* buffers, int channels, int frames) {
    if (!takesTimedPath_) DeliverAudio(buffers, channels, frames);
}

void CVoDivAudio::OnAudio2(const int32_t* const* buffers, int channels, int frames) {
    if (takesTimedPath_) DeliverAudio(buffers, channels, frames);
}

void CVoDivAudio::DeliverAudio(const int32_t* const* buffers, int channels, int frames) {
    if (!audioLock_.TryLock("DeliverAudio")) return;
    PushAudio(buffers, channels, frames);
    audioLock_.Unlock();
}

bool CVoDivAudio::IsDownmixActive() const {
    return isInitialised_ && CPlaybackDownmix::IsNeeded(GetAudioSet(), playback_);
}

void CVoDivAudio::ApplyChannelConfiguration(int32_t* const* block, int frames) {
    if (!shutdownLock_.TryLock("ApplyChannelConfiguration")) return;
    const CNfAudioSet* const set = GetAudioSet();
    const int playback = playback_;
    if (isInitialised_ && CPlaybackDownmix::IsNeeded(set, playback)) downmixer_.Process(*set, playback, block, frames);
    shutdownLock_.Unlock();
}
