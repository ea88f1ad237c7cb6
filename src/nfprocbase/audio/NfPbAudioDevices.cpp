#include "nfprocbase/audio/NfPbAudioDevices.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"

namespace {

constexpr uint32_t kSleepGapMs = 2000;  // between two ticks of the second: the computer has slept
constexpr int kStallsBeforeEnd = 5;

template <class Condition>
bool HasDevice(const std::vector<std::unique_ptr<CNfPbAudioList>>& lists, Condition condition) {
    return std::any_of(lists.begin(), lists.end(), [&](const auto& list) {
        const CNfPbAudioObjectList& devices = list->GetDevices();
        return std::any_of(devices.begin(), devices.end(), condition);
    });
}

}  // namespace

CNfPbAudioDevices::CNfPbAudioDevices(const CNfPbProcess& process) : process_(process) {}

CNfPbAudioDevices::~CNfPbAudioDevices() = default;

void CNfPbAudioDevices::CreateAudioLists(CVirtualPreset_file& options) {
    stalls_ = 0;
    for (int i = 0; i < process_.setup->instanceCount; ++i) lists_.push_back(std::make_unique<CNfPbAudioList>(i));
    for (const auto& list : lists_) {
        process_.hooks->OnAudioListCreated(*list, list->GetNumber());
        const std::string section = "AudioList" + std::to_string(list->GetNumber());
        list->ConfigureDevices(*options.FindOrAddSection(section.c_str()));
    }
}

void CNfPbAudioDevices::DestroyAudioLists() {
    process_.hooks->OnBeforeDestroyAudioLists();
    choiceGroups_.clear();
    lists_.clear();
    process_.hooks->OnAfterDestroyAudioLists();
}

std::vector<CNfPbAudioList*> CNfPbAudioDevices::GetAudioLists() {
    std::vector<CNfPbAudioList*> out;
    for (const auto& list : lists_) out.push_back(list.get());
    return out;
}

void CNfPbAudioDevices::DeclareMasterDeviceSelectors(CNfBuilder& config, CNfParameterCallback& owner) {
    for (CNfPbDeviceChoiceGroup& group : choiceGroups_) group.DeclareMasterDeviceSelector(config, owner);
}

void CNfPbAudioDevices::DetachDeviceClients() {
    for (const auto& list : lists_) {
        for (int i = 0; i < list->GetSetCount(); ++i) list->GetSet(i)->routingSet = nullptr;
    }
}

void CNfPbAudioDevices::StartAudio() {
    const CGrabSimpleMutex guard(&mutex_, "StartAudio");
    process_.hooks->OnBeforeStartAudio();
    CLogMgrClient& log = *process_.log;
    const bool isLogged = startRation_.Admit(platform::MonotonicUs());
    std::vector<CNfPbAudio*> watched;
    for (const auto& list : lists_) {
        for (CNfPbAudio* const device : list->GetDevices()) {
            if (isLogged) {
                log.Log(kLogDebug, "StartAudio: %s (%s)", device->GetKeyPrefix().c_str(),
                        device->GetTitle().GetLongestText().c_str());
            }
            watched.push_back(device);
            if (!device->StartDevice() && isLogged) {
                log.Log(kLogError, "%s: %s", device->GetTitle().GetLongestText().c_str(),
                        device->GetStartStatus().GetLongestText().c_str());
            }
        }
    }
    process_.hooks->OnAfterStartAudio();
    watchdog_.SetDevices(watched);
}

void CNfPbAudioDevices::StopAudio() {
    const CGrabSimpleMutex guard(&mutex_, "StopAudio");
    watchdog_.Stop();
    for (const auto& list : lists_) {
        for (CNfPbAudio* const device : list->GetDevices()) device->StopDevice();
    }
}

bool CNfPbAudioDevices::IsAnyEnabled() const {
    return HasDevice(lists_, [](const CNfPbAudio* device) { return device->IsEnabled(); });
}

bool CNfPbAudioDevices::IsAnyRunning() const {
    return HasDevice(lists_, [](const CNfPbAudio* device) { return device->IsEnabled() && device->IsRunning(); });
}

void CNfPbAudioDevices::OnTimer500() {
    for (const auto& list : lists_) list->OnTimer500();
}

void CNfPbAudioDevices::OnTimer1000() {
    for (const auto& list : lists_) list->OnTimer1000();
    if (!choiceGroups_.empty()) choiceGroups_.back().TraceMasterDeviceSelector();
}

bool CNfPbAudioDevices::CheckAudioWatchdog(uint32_t nowTick) {
    if (nowTick - std::exchange(lastCheckTick_, nowTick) >= kSleepGapMs) return false;
    const bool isStalled = watchdog_.IsStalled(static_cast<uint32_t>(process_.setup->audioWatchdogStallMs));
    stalls_ = isStalled ? stalls_ + 1 : 0;
    return stalls_ > kStallsBeforeEnd;
}
