#pragma once

#include <atomic>
#include <memory>

#include "newframeworklib/tree/NfBoundRecord.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "speakercomp/AutoMuteNf.h"
#include "speakercomp/SpeakerCompInit.h"
#include "speakercomp/SpeakerMeters.h"
#include "speakercomp/SpeakerValues.h"
#include "speakercomp/VolumeKeyPoller.h"

namespace speakercomp {

// Loudspeaker management as its owner sees it: pages of parameters, meters, and the core that they drive.
//
//     SpeakerCompInit init;
//     init.tree = &tree;
//     init.wideSamples = true;
//     init.sampleRate = 48000;
//     speakers.Init(init);                                        // while the tree is built
//     speakers.GetCore()->Process(buffers, buffers, frames);      // on the audio thread
//     speakers.Shutdown();                                        // before the tree ends
//
// The tree's threads call the block, so it must outlive them.
class CSpeakerCompNf : private CNfParameterCallback, private CUtilityTimerCallback, private ISpeakerCompCoreCallback {
public:
    ~CSpeakerCompNf() override { Shutdown(); }

    void Init(const SpeakerCompInit& init);
    void Shutdown();

    CSpeakerCompCore* GetCore() { return core_.get(); }  // null with external equipment
    CNfParameter* GetVolumeParameter() const { return parameters_.volume; }
    CNfParameter* GetMuteParameter() const { return parameters_.mute; }
    bool IsTestSignalActive() const;

private:
    void SetInitialValues();
    void ApplyPreset(PresetValues values);
    void ApplyControls(ControlValues values);
    void StartUp();
    void UpdateReadouts();
    void UpdateLimiterActivity();
    void PingWhenDue();
    void FollowKeyboardSwitch();
    speakercompMeterData ReadMeters(int reader);
    int GetVolume() const;
    void Notify(SpeakerNotice notice, SpeakerCompHook* hook = nullptr);

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CSpeakerCompNf"; }
    void OnTimer(CUtilityTimer* timer) override;
    void OnSpeakerCompHook(SpeakerCompHook& hook) override { Notify(SpeakerNotice::ProcessingHook, &hook); }

    SpeakerCompInit init_;
    std::unique_ptr<CSpeakerCompCore> core_;
    CNfBoundRecord<PresetValues> preset_{"CSpeakerCompNf::preset", [this](const auto& values) { ApplyPreset(values); },
                                         NfApply::Together};
    CNfBoundRecord<ControlValues> controls_{"CSpeakerCompNf::controls",
                                            [this](const auto& values) { ApplyControls(values); }};
    KeptParameters parameters_;
    CSpeakerMeters meters_;
    CAutoMuteNf autoMute_;
    bool isRunning_ = false;
    std::atomic<bool> hasStartedUp_{false};
    CDraggedTimestamp startUpTime_;  // set while a ping is to come

    CVolumeKeyPoller keys_;
    bool isPollingKeys_ = false;
    CUtilityTimer readoutTimer_, autoMuteTimer_, activityTimer_, keyTimer_;
};

}  // namespace speakercomp
