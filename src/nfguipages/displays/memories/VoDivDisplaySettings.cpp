#include "nfguipages/displays/memories/VoDivDisplaySettings.h"

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/vis/NfVis.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/displays/VoDivDispObject.h"
#include "nfguipages/displays/VoDivDisplayCallback.h"
#include "nfguipages/displays/memories/VoDivDisplay.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"

namespace nfgui {
namespace {

std::unique_ptr<CVoDivDisplaySettings> MakeForKind(const CVoDivDisplaySettingsSetup& setup) {
    switch (setup.vis.GetKind()) {
        case eNfVis_Oscilloscope:
            return std::make_unique<CVoDivDisplaySettingsOscilloscope>(setup);
        case eNfVis_RTA:
            return std::make_unique<CVoDivDisplaySettingsRTA>(setup);
        case eNfVis_PpSpectrum:
            return std::make_unique<CVoDivDisplaySettingsSpectrum>(setup);
        default:
            return std::make_unique<CVoDivDisplaySettings>(setup);
    }
}

}  // namespace

std::unique_ptr<CVoDivDisplaySettings> CVoDivDisplaySettings::Create(const CVoDivDisplaySettingsSetup& setup) {
    std::unique_ptr<CVoDivDisplaySettings> settings = MakeForKind(setup);
    settings->Init();
    return settings;
}

CVoDivDisplaySettings::CVoDivDisplaySettings(const CVoDivDisplaySettingsSetup& setup) : setup_(setup) {}
CVoDivDisplaySettings::~CVoDivDisplaySettings() = default;

void CVoDivDisplaySettings::Init() {
    CopyParameters();
    LoadMemory();
    if (GetSourceMode() != kNoAudio) OfferAudioSources();
}

CVoDivDisplayMgr& CVoDivDisplaySettings::GetManager() const {
    return setup_.display.GetManager();
}

void CVoDivDisplaySettings::CopyParameters() {
    parameters_.Add(&GetManager().GetMeterDelay());
    for (const CNfParameter* original : *setup_.vis.GetParameters()) {
        CNfParameter& copy = *copies_.emplace_back(std::make_unique<CNfParameter>(*original));
        copy.Finalize();
        copy.AddCallback(this);
        parameters_.Add(&copy);
    }
    for (CNfParameter* parameter : parameters_) {
        if (parameter->Has(NfFlag::Visible)) pageParameters_.Add(parameter);
    }
}

std::string CVoDivDisplaySettings::ParameterKey(const std::string& key, int memory) {
    return FormatString("%s_mem%i", key.c_str(), memory);
}

std::string CVoDivDisplaySettings::CurrentKeyOf(const CNfParameter& parameter) const {
    return ParameterKey(parameter.key, GetManager().GetSetup().callback->GetCurrentMemory());
}

// What a memory does not hold goes back to its default, or it would show the value of the memory before.
void CVoDivDisplaySettings::LoadMemory() {
    for (const auto& parameter : copies_) {
        if (parameter->Has(NfFlag::NoLoad)) continue;
        const CVirtualPreset_item* const item = setup_.section.FindItem(CurrentKeyOf(*parameter).c_str());
        parameter->SetFromFile(this, item ? std::optional(CVirtualPreset_item::GetValueText(item)) : std::nullopt);
    }
}

void CVoDivDisplaySettings::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind,
                                                void*) {
    if (!parameter || kind != NfKind::ClientChanged) return;
    if (!parameter->Has(NfFlag::NoSave)) {
        CVirtualPreset_item::SetValue(setup_.section.FindOrAddItem(CurrentKeyOf(*parameter).c_str()),
                                      parameter->GetValueText());
    }
    if (displayObject_) displayObject_->OnParameter(source, *parameter, kind);
}

void CVoDivDisplaySettings::OfferAudioSources() {
    CVoDivDisplay_Callback& window = *GetManager().GetSetup().callback;
    const CNfAudioList* const list = window.GetAudioList(GetManager().GetSetup().visListNumber);
    for (int i = 0; list && i < list->GetCount(); ++i) {
        CNfAudioSet& set = *list->GetAudioSet(i);
        if (!AcceptsSet(set)) continue;
        audioSelection_.AddSet(set, false);
        OfferChannels(set);
    }
    window.RegisterSelectionSet(audioSelection_.GetCategorySet());
    for (auto& [category, sets] : audioSelection_.GetSetSets()) window.RegisterSelectionSet(sets);
    audioSelection_.ChooseDefaultSets();
    audioSelection_.BindByName(&setup_.section, window.GetSelectorUserdataMgr());
}

void CVoDivDisplaySettings::OfferChannels(CNfAudioSet& set) {
    CVoDivDisplay_Callback& window = *GetManager().GetSetup().callback;
    for (int selector = 0; selector < GetSourceMode(); ++selector) {
        CSelectorItemList& channels = channelSets_[&set].emplace_back();
        for (int i = 0; i < set.GetChannelCount(GetChannelGroup()); ++i) {
            const CNfAudioChannel& channel = *set.GetChannel(GetChannelGroup(), i);
            if (AcceptsChannel(channel)) channels.items.push_back({.text = channel.GetTitle(), .value = i});
        }
        window.RegisterSelectionSet(channels);
        window.GetSelectorUserdataMgr().Bind(channels, FormatString("pp_%s_Ch%i", set.key.c_str(), selector),
                                             &setup_.section);
    }
}

CSelectorItemList* CVoDivDisplaySettings::GetChannelSet(int selector) {
    const auto found = channelSets_.find(GetSelectedSet());
    if (found == channelSets_.end() || selector < 0 || static_cast<size_t>(selector) >= found->second.size())
        return nullptr;
    CSelectorItemList& channels = found->second[static_cast<size_t>(selector)];
    for (CSelectorItem& item : channels.items) item.disabled = !found->first->IsAvailable();
    return &channels;
}

int CVoDivDisplaySettings::GetSelectedChannel(int selector) {
    const CSelectorItemList* const channels = GetChannelSet(selector);
    return channels && channels->GetSelectedItem() ? channels->GetSelectedItem()->value : -1;
}

void CVoDivDisplaySettings::ForgetDisplayObject(const CVoDivDispObject* object) {
    if (displayObject_ == object) displayObject_ = nullptr;
}

void CVoDivDisplaySettings::ReconnectAudio() {
    if (displayObject_) displayObject_->ConnectAudio();
}

bool CVoDivDisplaySettingsOscilloscope::AcceptsSet(const CNfAudioSet& set) const {
    return (set.flags & kNfAudioNoScope) == 0;
}

bool CVoDivDisplaySettingsRTA::AcceptsSet(const CNfAudioSet& set) const {
    return (set.flags & kNfAudioNoRta) == 0;
}

bool CVoDivDisplaySettingsRTA::AcceptsChannel(const CNfAudioChannel& channel) const {
    return channel.GetRate() == 44100 || channel.GetRate() == 48000;
}

bool CVoDivDisplaySettingsSpectrum::AcceptsSet(const CNfAudioSet& set) const {
    return (set.flags & kNfAudioNoSpectrum) == 0;
}

}  // namespace nfgui
