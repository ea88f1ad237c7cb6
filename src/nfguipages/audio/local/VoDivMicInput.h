#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "audiointerface/AudioInterface.h"
#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfcommonlib/timers/UtilityTimer.h"

class CNfBuilder;

namespace nfgui {

class CVoDivLocalAudioCore;

// Captures this computer's microphone into the set of its core, while somebody takes that set.
//
// An engine can make a display take it, so what permits the capture is the choice of a device. That starts as "Off" in
// every window, and no setting, web page or link can make it.
//
// The owner's thread calls the operations; the device is opened and closed on a timer's.
class CVoDivMicInput final : private audiointerface::CAudioInterface_Callback,
                             private CNfAudioSetCallback,
                             private CNfParameterCallback,
                             private CUtilityTimerCallback {
public:
    ~CVoDivMicInput() override { Close(); }

    void Init(CVoDivLocalAudioCore& core, CNfBuilder& tree);  // declares its page, before the core's
    void Start();                                             // when the core has its set
    void Close();                                             // before core and tree go

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CVoDivMicInput - nfguipages/audio/local/VoDivMicInput"; }
    void OnClientsChanged(CNfAudioSet*) override { timer_.Trigger(); }
    void OnInput(audiointerface::CAudioInterface&, int32_t* const* channels, int frames) override;

    void OnTimer(CUtilityTimer*) override;
    void RefreshDeviceList(bool isFirstTime);
    void Open(int choice);
    void CloseDevice();
    void ShowStatus(bool isWanted);

    CVoDivLocalAudioCore* core_ = nullptr;
    CNfAudioSet* set_ = nullptr;  // from Start to Close
    CNfParameter *status_ = nullptr, *choice_ = nullptr, *refresh_ = nullptr;
    std::atomic<bool> refreshWanted_{false};

    // Every device that was ever listed. The values of the choice are places here, so they keep their meaning when
    // devices come and go.
    std::vector<audiointerface::CAudioDeviceEntry> known_;
    std::optional<int> triedChoice_;
    platform::TickMs triedTick_ = 0;
    bool wasInUse_ = false;
    CMeasureSampleRate rate_;
    audiointerface::CAudioInterface device_;
    CUtilityTimer timer_;
};

}  // namespace nfgui
