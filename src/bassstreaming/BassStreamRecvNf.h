#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

#include "bassstreaming/block/StreamHealth.h"
#include "bassstreaming/block/StreamInputConfig.h"
#include "bassstreaming/block/StreamParameters.h"
#include "bassstreaming/block/StreamPresets.h"
#include "bassstreaming/net/UrlRanking.h"
#include "bassstreaming/receiver/BassStreamRecv.h"
#include "glisseo/mixing/ChannelRows.h"
#include "glisseo/mixing/SeamlessMixer.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "nfcommonlib/timers/UtilityTimer.h"

namespace bassstreaming {

// An internet stream as an input of the engine: a receiver with its parameters and status lines, which fades itself in
// over the programme while it has audio. In a standby mode it connects only for a while after each GetReady.
class CBassStreamRecvNf : public CNfParameterCallback, private CUtilityTimerCallback, private CBassStreamRecv_Callback {
public:
    ~CBassStreamRecvNf() override { Stop(); }

    void BuildParameters(const StreamInputConfig& config);  // in the builder's open group; once
    void RequestStop();
    void Stop();

    // The audio thread; left and right at 24-bit scale. True while the stream is on the air.
    bool ProcessBlock(int32_t* const* channels, int frames);

    // --- Any other thread ---
    void GetReady(bool hurry);
    void SetMonitored(bool on) { isMonitored_ = on; }  // whether it watches its own health
    bool IsSwitchedOn() const { return GetMode() != kModeOff; }
    bool IsInTrouble() const { return health_.IsInTrouble(); }
    bool IsPanicking() const { return health_.IsPanicking(); }
    bool IsStandbyMode() const { return GetMode() == kModeStandby || GetMode() == kModeStandbyOrPrimary; }
    CNfParameter* GetModeParameter() const { return parameters_.mode; }  // of the tree; null when there is no receiver

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CBassStreamRecvNf"; }

    // --- Idle: no program switches these on ---
    bool IsStandbyOrPrimaryMode() const { return GetMode() == kModeStandbyOrPrimary; }
    bool IsSilentTooLong() const;  // never, without the parameter that sets the time

private:
    static constexpr int kNoStream = 0x40000000;  // as silent frames

    int GetMode() const { return ValueOf(parameters_.mode); }
    void FollowParameters();
    void RunCommand(const CNfParameter* command);
    void ResetUrlTest();

    void OnTimer(CUtilityTimer* timer) override;
    void GiveUpIfSlow();
    void UpdateUrlList();
    void CheckHealth(StreamStatus status);
    void ShowStatusLines(StreamStatus status);

    void OnConnectFailed(CBassStreamRecv& /*receiver*/) override { health_.SetTrouble(); }
    void OnDisconnected(CBassStreamRecv& /*receiver*/) override { health_.SetTrouble(); }

    StreamInputConfig config_;
    StreamParameters parameters_;
    CStreamHealth health_;
    CDraggedTimestamp lastGetReady_, lastBlock_, switchedOn_, stateLineShown_;
    std::atomic<bool> isMonitored_{false};
    std::atomic<int> silentFrames_{kNoStream}, silenceLimitFrames_{0};

    std::mutex mutex_;  // of following the parameters, and of the tasks

    // Of the audio thread.
    std::optional<CChannelRows> rows_;
    CSeamlessMixer fader_;
    bool wasPlaying_ = false, isDraining_ = false;

    CBassStreamRecv receiver_;
    CUrlRanking ranking_;
    CUtilityTimer timer_;

    // --- Idle: no program switches these on ---
    void TakeOverOldBuffer() const;
    void UsePreset(const CNfParameter* command);
    void OnFlowStarted(CBassStreamRecv& receiver) override;
    void RunPlayTask();
    void RunTask(const std::string& name) const;
    void ShowStatusValues(StreamStatus status);

    CStreamPresets presets_{parameters_};
    std::string armedTask_, dueTask_;  // of a recalled preset: until its stream flows, and until the timer runs it
};

}  // namespace bassstreaming
