// The sound devices of all processing instances, started and stopped together.

#include <algorithm>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"

namespace {

template <class Condition>
bool HasDevice(const std::vector<std::unique_ptr<CNfPbAudioList>>& lists, Condition condition) {
    return std::any_of(lists.begin(), lists.end(), [&](const auto& list) {
        const CNfPbAudioObjectList& devices = list->GetDevices();
        return std::any_of(devices.begin(), devices.end(), condition);
    });
}

}  // namespace

void CNfProcBase::CreateAudioLists(CVirtualPreset_file& options) {
    for (int i = 0; i < setup_.instanceCount; ++i) audioLists_.push_back(std::make_unique<CNfPbAudioList>(i));
    for (const auto& list : audioLists_) {
        OnAudioListCreated(*list, list->GetNumber());
        const std::string section = "AudioList" + std::to_string(list->GetNumber());
        list->ConfigureDevices(*options.FindOrAddSection(section.c_str()));
    }
}

void CNfProcBase::DestroyAudioLists() {
    OnBeforeDestroyAudioLists();
    audioLists_.clear();
    OnAfterDestroyAudioLists();
}

std::vector<CNfPbAudioList*> CNfProcBase::GetAudioLists() {
    std::vector<CNfPbAudioList*> out;
    for (const auto& list : audioLists_) out.push_back(list.get());
    return out;
}

bool CNfProcBase::IsAudioExpected() {
    return !isAsleep_ && HasDevice(audioLists_, [](const CNfPbAudio* device) { return device->IsEnabled(); });
}

bool CNfProcBase::IsAudioRunning() {
    return HasDevice(audioLists_, [](const CNfPbAudio* device) { return device->IsEnabled() && device->IsRunning(); });
}

void CNfProcBase::StartAudio() {
    const CGrabSimpleMutex guard(&audioMutex_, "StartAudio");
    OnBeforeStartAudio();
    const bool isTold = audioStartRation_.Admit(platform::MonotonicUs());
    std::vector<CNfPbAudio*> watched;
    for (const auto& list : audioLists_) {
        for (CNfPbAudio* const device : list->GetDevices()) {
            if (isTold) {
                log_.Log(kLogDebug, "StartAudio: %s (%s)", device->GetKeyPrefix().c_str(),
                         device->GetTitle().GetLongestText().c_str());
            }
            watched.push_back(device);
            if (!device->StartDevice() && isTold) {
                log_.Log(kLogError, "%s: %s", device->GetTitle().GetLongestText().c_str(),
                         device->GetStartStatus().GetLongestText().c_str());
            }
        }
    }
    OnAfterStartAudio();
    audioWatchdog_.SetDevices(watched);
}

void CNfProcBase::StopAudio() {
    const CGrabSimpleMutex guard(&audioMutex_, "StopAudio");
    audioWatchdog_.Stop();
    for (const auto& list : audioLists_) {
        for (CNfPbAudio* const device : list->GetDevices()) device->StopDevice();
    }
}
