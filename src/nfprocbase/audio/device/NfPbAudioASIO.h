#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogThrottle.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/asio/NfPbAudioASIOEngine.h"
#include "nfprocbase/audio/device/NfPbAudioASIOParameters.h"
#include "nfprocbase/audio/device/NfPbAudioRuntimeStatus.h"
#include "nfprocbase/audio/device/TestTones.h"
#include "nfprocbase/audio/rates/NfPbAudioChannelRates.h"

// A sound card as the engine's device. What its owner writes into the outputs is heard one block later, besides what
// the card itself takes.
class CNfPbAudioASIO final : public CNfPbAudio, private CNfPbAudioASIO_EngineCallback {
public:
    CNfPbAudioASIO(CNfPbAudioCallback& owner, const CNfPbAudioSetup& setup);
    ~CNfPbAudioASIO() override;

    // For the drivers' threads of all devices, before they start. Priority 0 and mask 0 leave a thread as it is.
    static void SetThreadTuning(int priority, uint64_t affinityMask);
    struct ThreadState {
        uint32_t id = 0;
        int priority = 0;
        uint64_t affinityMask = 0;
    };
    ThreadState GetThreadState() const { return {threadId_, threadPriority_, threadMask_}; }

    bool IsEnabled() const override { return choices_.IsEnabled(); }
    bool IsRunning() const override;
    bool Restart() override;

    int GetSampleRate() const override { return choices_.rate->GetValue(); }
    int GetBufferSize() const override { return engine_.GetCurrentBufferSize(); }
    int GetRateShift() const override;
    double GetLatencyMs() const override;
    bool IsFreeRunning() const override { return engine_.IsFreeRunning(); }
    int GetInputCount() const override { return engine_.GetNumInputs(); }
    int GetOutputCount() const override { return engine_.GetNumOutputs(); }
    CNfParameterMultistringItem GetInputItem(int channel) const override;
    CNfParameterMultistringItem GetCurrentDeviceItem() const override;
    CNfParameter* GetDeviceParameter() const override { return choices_.device; }

    void OnTimer1000() override;
    void OnTimer500() override;
    void DeclareRuntimeStatus(CNfBuilder& builder, bool startsGroup) override;

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPbAudioASIO"; }

private:
    // Control side.
    void BuildParameters() override;
    bool OnStartAudio(CStringAbbr& status) override;
    bool StartChosenDevice(CStringAbbr& status);
    CNfPbAudioReport DescribeStart(bool isStarted, const CStringAbbr& status);
    void OnStopAudio() override;
    int GetDeviceRate() const override { return engine_.GetCurrentSampleRate(); }
    bool PrepareDevice();
    void JudgeRate();
    void ReadDeviceChannels();
    bool ConnectChannels();
    bool StartEngine(CStringAbbr& status);
    void ResetStream(int rate, int blockFrames);
    void ShutDown();
    void SetLogging(bool on);
    void OnChanged(const CNfParameter& parameter);
    void RunTest(bool on);
    void ReportJitter();
    void ShowStatus();

    // CNfPbAudioASIO_EngineCallback
    void OnBlockStart() override { BeginBlock(); }
    void ProcessBlock(int32_t* const* channels, int frames) override;
    void OnBlockEnd() override { EndBlock(engine_.GetCurrentBufferSize()); }
    int GetInputGain(int channel) const override;
    int GetOutputGain(int channel) const override;
    void OnSampleRateChanged(double /*rate*/) override { RequestRestart(); }
    void OnResetRequest() override { RequestRestart(); }
    void OnResyncRequest() override { CountDropout(); }
    void OnResetNotice() override;
    void OnResyncNotice() override;
    void OnDryRunBegin(int samples) override;
    void OnDryRunEnd() override;

    // Audio thread.
    void TuneThread();
    void MeasureBlock(int frames);
    void FeedInputSets(int32_t* const* channels, int frames);

    CLogMgrClient log_;
    CLogThrottle jitterThrottle_;
    CLogRation startRation_;
    CNfPbAudioASIO_Parameters choices_;
    CNfPbAudioRuntimeStatus runtimeStatus_;
    CMultiASIO_V2_host connections_;
    CNfPbAudioChannelRates rates_;
    std::atomic<bool> settingsLoaded_{false};

    std::atomic<int> backOff_{0};
    int failedStarts_ = 0;
    CDraggedTimestamp lastRestart_, lastFailure_;
    std::atomic<int> restarts_{-1};  // the first start does not count

    std::atomic<bool> testRuns_{false};  // the engine rests meanwhile
    CTestTones testTones_;
    std::vector<const int32_t*> setRows_;

    std::atomic<bool> hasClock_{true};  // without one a block may take as long as it likes
    std::atomic<bool> isFirstBlock_{true};
    bool hasPlayed_ = false;  // a block has come since the process started
    std::atomic<uint32_t> threadId_{0};
    std::atomic<int> threadPriority_{0};
    std::atomic<uint64_t> threadMask_{0};
    int holdOff_ = 0;  // samples after a start that are left out of the jitter figures
    std::atomic<int> jitterWarnings_{0}, jitterHighs_{0};
    std::atomic<int> worstJitterPercent_{0};  // above the threshold, since it was last reported

    CNfPbAudioASIO_Engine engine_{*this};  // the last member: its driver's thread uses the others
};
