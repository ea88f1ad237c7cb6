#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "newframeworklib/choices/NfMultistring.h"
#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfprocbase/audio/BlockTiming.h"
#include "nfprocbase/audio/NfPbAudioCallback.h"
#include "nfprocbase/audio/NfPbAudioParameters.h"
#include "nfprocbase/audio/NfPbAudioReport.h"

class CNfPbAudioList;
class CNfPbAudioWatchdog;

// What the application says about a device when it makes it.
struct CNfPbAudioSetup {
    CStringAbbr title;      // "ASIO"
    std::string keyPrefix;  // begins the keys of its parameters: "asio"
    // A device that is chosen anew, and runs at this rate or a higher one by itself, keeps it; a slower one is set to
    // the operator's. 0: the operator decides.
    int lowestOwnRate = 0;
    bool isMaster = false;  // drives the processing
    bool is24Bit = false;   // full scale of the channel buffers is 2^23, else 2^15
    bool offersClockSource = false;

    // --- Idle: no program sets these, so their defaults hold ---
    int lowestRate = 44100, highestRate = 48000;  // Hz, of those that the operator may choose
    bool allows44100Family = true;
    bool offersDisabled = true;  // the operator may do without a device
    bool offersThreadPriority = false;
};

// What the owner may change before each start, in OnDeviceRestart.
struct CNfPbAudioTuning {
    int dryRunSamples = 0;     // run through the processing before the device is heard
    bool jitterLog = true;     // warnings in the log
    bool jitterStatus = true;  // jitter is shown to the operator
    int jitterWarningPercent = 40, jitterHighPercent = 70;
};

// A sound device of the process host: its parameters, its start and stop, and the figures of its stream.
//
// Starts, stops and changes of parameters may come from any thread but an audio thread; the device does one after
// another. Queries never wait for that.
class CNfPbAudio : public CNfParameterCallback {
public:
    CNfPbAudio(CNfPbAudioCallback& owner, const CNfPbAudioSetup& setup);
    CNfPbAudio(const CNfPbAudio&) = delete;
    CNfPbAudio& operator=(const CNfPbAudio&) = delete;

    const CStringAbbr& GetTitle() const { return setup_.title; }
    const std::string& GetKeyPrefix() const { return setup_.keyPrefix; }
    bool IsMaster() const { return setup_.isMaster; }
    bool Is24Bit() const { return setup_.is24Bit; }
    CNfPbAudioList* GetList() const { return list_; }
    int GetListIndex() const { return listIndex_; }

    // --- For the host ----------------------------------------------------------------------------------------------
    bool StartDevice();                  // false when it does not run though it should
    CStringAbbr GetStartStatus() const;  // and why; "OK"
    void StopDevice();
    CNfPbAudioReport GetReport() const;

    virtual bool IsEnabled() const = 0;              // the operator has chosen a device, present or not
    virtual bool IsRunning() const = 0;              // its blocks come
    bool HasStarted() const { return hasStarted_; }  // the last start succeeded; the first block may still be to come

    virtual int GetSampleRate() const = 0;  // Hz, as the operator has chosen it
    virtual int GetBufferSize() const = 0;  // frames at the device's own rate, 0 without a device
    virtual int GetRateShift() const = 0;   // of that rate; blocks for the owner have size >> shift frames
    int GetOwnerRate() const { return GetDeviceRate() >> GetRateShift(); }  // Hz, of those frames
    virtual bool IsFreeRunning() const { return false; }  // a block may take its time; in OnDeviceRestart only
    virtual double GetLatencyMs() const { return 0; }     // the card's own, from its input to its output
    virtual int GetInputCount() const = 0;                // channels of the device
    virtual int GetOutputCount() const = 0;
    bool HasInputs() const { return GetInputCount() > 0; }
    bool HasOutputs() const { return GetOutputCount() > 0; }
    virtual CNfParameterMultistringItem GetInputItem(int channel) const = 0;  // empty when there is none
    virtual CNfParameterMultistringItem GetCurrentDeviceItem() const = 0;     // likewise
    virtual CNfParameter* GetDeviceParameter() const = 0;

    virtual void OnTimer1000() {}
    virtual void OnTimer500() {}

    // --- Parameters ------------------------------------------------------------------------------------------------
    void Configure(CVirtualPreset_SectionContainer& settings);  // makes them, for a device that is in its list
    const CNfParameterList& GetParameters() const { return parameters_.GetList(); }
    void AddParametersTo(CNfBuilder& builder) { parameters_.AddTo(builder); }      // the configuration tree
    virtual void DeclareRuntimeStatus(CNfBuilder& builder, bool startsGroup) = 0;  // in the engine's tree

    // --- Restarts --------------------------------------------------------------------------------------------------
    void RequestRestart();  // at once, from any thread; until then the owner gets no more blocks
    bool IsRestartRequested() const { return restartRequested_; }
    virtual bool Restart() = 0;  // for the watchdog
    void SetWatchdog(CNfPbAudioWatchdog* watchdog) { watchdog_ = watchdog; }

    CNfPbAudioTuning tuning;

    // --- Idle: no program switches these on ------------------------------------------------------------------------
    double GetLoad() const { return timing_.GetLoad(); }  // share of the time that blocks take, 0 to 1
    // The host's runtime routing notes here which of its entries belong to the device.
    struct Routing {
        bool isOn = true;
        int input = -1, destination = -1;
    } routing;

protected:
    // Under the control lock.
    virtual void BuildParameters() = 0;
    virtual bool OnStartAudio(CStringAbbr& status) = 0;
    virtual void OnStopAudio() = 0;

    virtual int GetDeviceRate() const = 0;  // Hz, as it really is
    CStringAbbr GetUpTimeText() const;
    void SetReport(CNfPbAudioReport report);  // at the end of every start
    void CountDropout() { ++dropouts_; }      // any thread

    // Around each block, on the audio thread.
    void BeginBlock();
    void EndBlock(int frames);

    CNfPbAudioCallback& owner_;
    const CNfPbAudioSetup setup_;
    CNfPbAudioParameters parameters_;
    mutable CSimpleMutex control_{"CNfPbAudio::mutexControl"};
    CMeasureSampleRate rateMeter_;
    CBlockTiming timing_;
    std::atomic<int64_t> totalSamples_{0};  // since the last start
    std::atomic<bool> restartRequested_{false};

private:
    friend class CNfPbAudioList;

    CNfPbAudioList* list_ = nullptr;
    int listIndex_ = -1;
    CStringAbbr startStatus_;
    mutable std::mutex reportLock_;
    CNfPbAudioReport report_;
    std::atomic<int> dropouts_{0};
    std::atomic<bool> hasStarted_{false};
    std::atomic<CNfPbAudioWatchdog*> watchdog_{nullptr};
};

// "Up time: 0 years, 1 days, 01:01.01" and shorter forms.
CStringAbbr UpTimeText(int64_t seconds);
