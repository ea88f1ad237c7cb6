#pragma once

#include <memory>
#include <vector>

#include "nfcommonlib/data/lists/SortedLookup.h"
#include "nfprocbase/audio/NfPbAudioSet.h"

class CNfPbAudio;
class CVirtualPreset_SectionContainer;

// Devices in an order, with a look-up by key prefix that ignores case. Does not own them.
class CNfPbAudioObjectList : private CBinarySearchManagerCallback<CNfPbAudio*> {
public:
    CNfPbAudioObjectList();

    void Add(CNfPbAudio* device);
    void Clear();
    CNfPbAudio* Find(const char* keyPrefix) { return index_.FindNoCase(keyPrefix); }  // null when there is none

    int GetCount() override { return static_cast<int>(devices_.size()); }
    CNfPbAudio* GetItem(int i) override { return devices_[static_cast<size_t>(i)]; }
    auto begin() const { return devices_.begin(); }
    auto end() const { return devices_.end(); }

private:
    std::vector<CNfPbAudio*> devices_;
    CBinarySearchManager<CNfPbAudio*> index_;
};

// The sound devices of a processing instance, and the channels that its blocks have. Owns them all.
//
// The application fills the list at start: first the sets, inputs before outputs, then the devices, which take all
// channels that are there. Afterwards the list does not change, and any thread may read it.
class CNfPbAudioList {
public:
    explicit CNfPbAudioList(int number);
    ~CNfPbAudioList();
    CNfPbAudioList(const CNfPbAudioList&) = delete;
    CNfPbAudioList& operator=(const CNfPbAudioList&) = delete;

    CNfPbAudioSet& AddSet(CNfPbAudioSet set);
    CNfPbAudioCh& AddChannel(CNfPbAudioSet& set, CNfPbAudioCh channel);
    CNfPbAudio& AddDevice(std::unique_ptr<CNfPbAudio> device);

    // Lets every device make its parameters, which it keeps in a section of its own inside this one.
    void ConfigureDevices(CVirtualPreset_SectionContainer& settings);
    void Clear();  // devices first

    int GetNumber() const { return number_; }
    CNfPbAudioObjectList& GetDevices() { return devices_; }
    CNfPbAudio* GetDevice(int i) { return devices_.GetItem(i); }  // in range only
    CNfPbAudio* FindMaster() const;                               // null when there is none
    int GetDeviceCount() { return devices_.GetCount(); }

    // Null out of range.
    CNfPbAudioCh* GetChannel(int i) const;
    CNfPbAudioCh* GetDirChannel(bool isInput, int i) const;
    CNfPbAudioSet* GetSet(int i) const;
    int GetChannelCount() const { return static_cast<int>(channels_.size()); }
    int GetDirChannelCount(bool isInput) const { return static_cast<int>(Direction(isInput).size()); }
    int GetSetCount() const { return static_cast<int>(sets_.size()); }

    // The host's maintenance timer.
    void OnTimer1000();
    void OnTimer500();

private:
    std::vector<CNfPbAudioCh*>& Direction(bool isInput) { return isInput ? inputs_ : outputs_; }
    const std::vector<CNfPbAudioCh*>& Direction(bool isInput) const { return isInput ? inputs_ : outputs_; }

    const int number_;
    CNfPbAudioObjectList devices_;
    std::vector<std::unique_ptr<CNfPbAudioSet>> sets_;
    std::vector<std::unique_ptr<CNfPbAudioCh>> channels_;
    std::vector<CNfPbAudioCh*> inputs_, outputs_;
    std::vector<std::unique_ptr<CNfPbAudio>> ownedDevices_;  // the last member: they refer to the channels
};
