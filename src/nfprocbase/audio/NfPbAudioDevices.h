#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "nfcommonlib/logs/LogRation.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfprocbase/audio/NfPbAudioWatchdog.h"
#include "nfprocbase/audio/NfPbConfigCallback.h"
#include "nfprocbase/audio/routing/MasterDeviceSelector.h"

struct CNfPbProcess;

// The sound devices of all processing instances, started and stopped together. They come and go with the configuration
// tree, which holds their settings.
class CNfPbAudioDevices final : public CNfPbConfigCallback {
public:
    explicit CNfPbAudioDevices(const CNfPbProcess& process);
    ~CNfPbAudioDevices() override;

    void CreateAudioLists(CVirtualPreset_file& options) override;
    void DestroyAudioLists() override;
    std::vector<CNfPbAudioList*> GetAudioLists() override;
    void AddChoiceGroup(const CNfPbDeviceChoiceGroup& group) { choiceGroups_.push_back(group); }  // with the lists
    void DeclareMasterDeviceSelectors(CNfBuilder& config, CNfParameterCallback& owner) override;
    void DetachDeviceClients();  // the devices feed no audio sets any more; when they and the timers have stopped

    // --- Any thread but audio threads --------------------------------------------------------------------------------
    void StartAudio();
    void StopAudio();
    bool IsAnyEnabled() const;
    bool IsAnyRunning() const;

    // --- On the timers' thread ---------------------------------------------------------------------------------------
    void OnTimer500();
    void OnTimer1000();
    // Every second. True when the thread that restarts devices has hung for so long that only a new process helps.
    [[nodiscard]] bool CheckAudioWatchdog(uint32_t nowTick);

private:
    const CNfPbProcess& process_;
    std::vector<std::unique_ptr<CNfPbAudioList>> lists_;
    std::vector<CNfPbDeviceChoiceGroup> choiceGroups_;
    CSimpleMutex mutex_{"CNfProcBase::mutexAudio"};  // held while devices start or stop
    CLogRation startRation_;
    CNfPbAudioWatchdog watchdog_;
    uint32_t lastCheckTick_ = 0;
    int stalls_ = 0;
};
