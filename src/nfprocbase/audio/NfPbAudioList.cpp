#include "nfprocbase/audio/NfPbAudioList.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioSet.h"
#include "nfprocbase/audio/NfPbAudio.h"

namespace {

template <class T>
T* ItemOrNull(const std::vector<T*>& items, int i) {
    return i >= 0 && i < static_cast<int>(items.size()) ? items[static_cast<size_t>(i)] : nullptr;
}
template <class T>
T* ItemOrNull(const std::vector<std::unique_ptr<T>>& items, int i) {
    return i >= 0 && i < static_cast<int>(items.size()) ? items[static_cast<size_t>(i)].get() : nullptr;
}

}  // namespace

CNfPbAudioObjectList::CNfPbAudioObjectList()
    : index_(*this, [](CNfPbAudio* device) { return device->GetKeyPrefix().c_str(); }) {}

void CNfPbAudioObjectList::Add(CNfPbAudio* device) {
    devices_.push_back(device);
    index_.Invalidate();
}

void CNfPbAudioObjectList::Clear() {
    devices_.clear();
    index_.Invalidate();
}

CNfPbAudioList::CNfPbAudioList(int number) : number_(number) {}
CNfPbAudioList::~CNfPbAudioList() {
    Clear();
}

CNfPbAudioSet& CNfPbAudioList::AddSet(CNfPbAudioSet set) {
    set.listIndex = GetSetCount();
    return *sets_.emplace_back(std::make_unique<CNfPbAudioSet>(std::move(set)));
}

CNfPbAudioCh& CNfPbAudioList::AddChannel(CNfPbAudioSet& set, CNfPbAudioCh channel) {
    std::vector<CNfPbAudioCh*>& direction = Direction(channel.isInput);
    channel.listIndex = GetChannelCount();
    channel.directionIndex = static_cast<int>(direction.size());
    channel.setIndex = set.GetChannelCount();
    channel.set = &set;
    CNfPbAudioCh& added = *channels_.emplace_back(std::make_unique<CNfPbAudioCh>(std::move(channel)));
    direction.push_back(&added);
    set.channels.push_back(&added);
    return added;
}

CNfPbAudio& CNfPbAudioList::AddDevice(std::unique_ptr<CNfPbAudio> device) {
    CNfPbAudio& added = *ownedDevices_.emplace_back(std::move(device));
    added.list_ = this;
    added.listIndex_ = GetDeviceCount();
    devices_.Add(&added);
    return added;
}

void CNfPbAudioList::ConfigureDevices(CVirtualPreset_SectionContainer& settings) {
    for (CNfPbAudio* const device : devices_) device->Configure(settings);
}

void CNfPbAudioList::Clear() {
    devices_.Clear();
    ownedDevices_.clear();
    inputs_.clear();
    outputs_.clear();
    channels_.clear();
    sets_.clear();
}

CNfPbAudioCh* CNfPbAudioList::GetChannel(int i) const {
    return ItemOrNull(channels_, i);
}
CNfPbAudioCh* CNfPbAudioList::GetDirChannel(bool isInput, int i) const {
    return ItemOrNull(Direction(isInput), i);
}
CNfPbAudioSet* CNfPbAudioList::GetSet(int i) const {
    return ItemOrNull(sets_, i);
}

CNfPbAudio* CNfPbAudioList::FindMaster() const {
    const auto found = std::ranges::find_if(devices_, &CNfPbAudio::IsMaster);
    return found != devices_.end() ? *found : nullptr;
}

void CNfPbAudioList::OnTimer1000() {
    for (CNfPbAudio* const device : devices_) device->OnTimer1000();
    const CNfPbAudio* const master = FindMaster();
    if (!master || !master->IsRunning()) return;
    for (const auto& set : sets_) {
        if (set->routingSet) set->routingSet->SetSampleRate(master->GetOwnerRate() << set->channels[0]->rateShift);
    }
}

void CNfPbAudioList::OnTimer500() {
    for (CNfPbAudio* const device : devices_) device->OnTimer500();
}
