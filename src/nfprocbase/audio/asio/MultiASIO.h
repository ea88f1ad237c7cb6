#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <vector>

#include "nfcommonlib/logs/EventWarnings.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogRation.h"
#include "nfprocbase/audio/asio/Asio.h"
#include "nfprocbase/audio/asio/MultiASIOHost.h"

// Hosts one sound driver: reads what the device can do, makes buffers for the channels in use, starts and stops it and
// passes its blocks to the derived class. Any number of these may run side by side.
//
// PreInitASIO reads the device's data, InitASIO starts it (with or without PreInitASIO before), and UninitASIO is the
// only way back, also after a failure. These run on one control thread at a time; the queries on any thread.
class CMultiASIO_V2 : public CAsio, protected platform::ISoundDriverCallback {
public:
    CMultiASIO_V2();
    ~CMultiASIO_V2() override;  // derived classes call UninitASIO in their own: blocks would find them half gone

    // What the next init uses.
    void SetDriverName(const std::string& name);
    void SetSampleRate(int rateHz) { requestedRate_ = rateHz; }  // 0: leave the driver's
    void SetClockSourceName(const std::string& name) { clockSourceName_ = name; }
    void SetHostInfo(CMultiASIO_V2_host* channels) { channels_ = channels; }
    void SetDryRunSamples(int samples) { dryRunSamples_ = samples; }  // for one start
    void SetLogging(bool on);                                         // off while restarts repeat, to spare the log

    [[nodiscard]] bool PreInitASIO();
    [[nodiscard]] bool InitASIO();
    void UninitASIO();
    void Stop();  // keeps buffers and driver

    // Writes what the driver's thread had to tell since the last call, as it must not log itself. To be called about
    // every half second; UninitASIO does it too.
    void ReportNotices();

    bool IsStaticDataReady() const { return staticDataReady_; }
    bool IsStarted() const { return started_; }
    bool NeedsReinit() const { return needsReinit_; }
    bool IsDryRun() const { return dryRun_; }
    int GetDryRunSamples() const { return dryRunSamples_; }
    int GetCurrentBufferSize() const { return currentBufferSize_; }  // frames, 0 when there is no device
    int GetNumInputs() const { return inputCount_; }                 // of the device
    int GetNumOutputs() const { return outputCount_; }
    int GetCurrentSampleRate() const;  // Hz; 48000 when there is no device
    int GetInputLatency() const { return inputLatency_; }
    int GetOutputLatency() const { return outputLatency_; }
    const std::string& GetErrorText() const { return errorText_; }  // control thread

    // --- Idle: no program switches this on ---
    void SetBufferSize(int frames);  // after PreInitASIO

protected:
    // One block: inputs are in half `index` of the driver's buffers, outputs are taken from there. Runs on the driver's
    // thread, and on the control thread for the dry run before the driver starts.
    virtual void OnBlock(const platform::SoundTimeInfo& time, int index) = 0;

    // Before the first block of every start; false when there is no memory.
    [[nodiscard]] virtual bool AllocBuffers(int maxFrames, int channels) = 0;

    // The driver's notices, which may come on its thread. An override calls these too.
    void OnSampleRateChanged(double rate) override;
    void OnResetRequest() override;
    void OnResyncRequest() override;
    // The last two once more, from ReportNotices, for the log.
    virtual void OnResetNotice() {}
    virtual void OnResyncNotice() {}

    virtual void OnDryRunBegin() {}
    virtual void OnDryRunEnd() {}

    int GetPreferredSize() const { return bufferSizes_.preferred; }
    CMultiASIO_V2_host* GetHostInfo() const { return channels_; }
    const std::vector<platform::SoundBuffer>& GetBuffers() const { return buffers_; }  // of the channels in use

private:
    void OnBufferSwitch(int index, const platform::SoundTimeInfo& time) override;
    void OnLatenciesChanged() override;
    void SetNeedsReinit() { needsReinit_ = true; }

    std::string GetDriverName() const;
    bool InitDriver(const char* caller);
    bool ReadStaticData();
    void LogChannelNames(bool isInput, int count);
    void SetClockSourceByName();
    void ConnectChannels();
    bool CreateBuffers();
    void ReadLatencies();
    void DryRun();
    bool Fail(const char* format);  // for the log, with the driver's name in place of %s

    CLogMgrClient log_;
    CLogRation noticeRation_;
    CEventWarnings latencyWarnings_;
    CMultiASIO_V2_host* channels_ = nullptr;
    mutable std::mutex nameMutex_;
    std::string driverName_;  // guarded by nameMutex_
    std::string clockSourceName_;
    std::string errorText_;
    int requestedRate_ = 0;

    platform::SoundBufferSizes bufferSizes_;
    std::vector<platform::SoundBuffer> buffers_;
    std::atomic<double> sampleRate_{0};
    std::atomic<int> inputCount_{0}, outputCount_{0};
    std::atomic<int> inputLatency_{0}, outputLatency_{0};
    std::atomic<int> currentBufferSize_{0};
    std::atomic<int> dryRunSamples_{0};

    bool initialised_ = false;  // there is something for UninitASIO to undo
    bool buffersCreated_ = false;
    std::atomic<bool> staticDataReady_{false};
    std::atomic<bool> started_{false};
    std::atomic<bool> needsReinit_{false};
    std::atomic<bool> dryRun_{false};

    std::atomic<bool> callbacksEnabled_{false};
    std::atomic<int> callbacksInFlight_{0};
    std::atomic<int> resetRequests_{0}, resyncRequests_{0}, latencyChanges_{0};  // not reported yet
};
