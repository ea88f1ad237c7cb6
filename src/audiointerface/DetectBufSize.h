#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

#include "audiointerface/AudioInterface.h"
#include "audiointerface/BufSizeChoice.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace audiointerface {

struct DetectBufSizeSettings {
    bool isCapture = false;
    int kind = kKernelStreaming;
    std::string device;
    int sampleRate = 48000;  // Hz; a neighbour is taken when the device refuses it
    int channels = 2;
    std::function<void(const DetectBufSizeResult&)> onProgress;  // on the test's thread; the last one is done
};

// Runs a device with one buffer size after another, playing silence, and recommends those with which it calls back
// steadily. That takes up to half a minute.
class CDetectBufSize : private CSimpleThreadHandler, private CAudioInterface_Callback {
public:
    CDetectBufSize();
    ~CDetectBufSize() override;  // ends the test early, with the result of what was measured

    void Start(const DetectBufSizeSettings& settings);
    bool IsDone() const { return isDone_; }

private:
    struct Run;

    void ThreadProc(CSimpleThread& thread) override;
    bool FindRate();
    std::vector<BufSizeMeasurement> MeasureSizes();
    std::optional<BufSizeMeasurement> Measure(int size, uint32_t limitMs);  // none: it does not open so
    bool Open(int size, int bufferCount);
    void Report(std::string status);

    void OnRawInput(CAudioInterface& device, std::span<const uint8_t> data) override;
    void OnRawOutput(CAudioInterface& device, std::span<uint8_t> data) override;

    DetectBufSizeSettings settings_;
    DetectBufSizeResult result_;
    std::unique_ptr<Run> run_;  // changes only while the device is closed
    std::atomic<bool> isDone_{false};
    CAudioInterface device_;
    CSimpleThread thread_{"CDetectBufSize::thread", this};
};

// The test as a program of its own, for the option "NfPbAudioAI_DBS"; false without that. It writes into the shared
// memory that "ipc" names; "capture", "aitype", "device", "sr" and "nc" are its settings. A test that is not done after
// 30 s ends the process with status 1. Idle: none of our programs starts one with this option.
bool RunBufferSizeProbe(const std::string& commandLine);

}  // namespace audiointerface
