#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "newframeworklib/media/NfRemovableMedia.h"
#include "nfaudioout/recorder/RecorderParameters.h"
#include "nfaudioout/recorder/RecordingFiles.h"
#include "nfcommonlib/threads/SimpleThread.h"

class CNfAudioRecCommon;

// One recorder: its controls, and the thread that starts, splits and ends its files. The thread runs from when the
// tree's settings are loaded. While "Record" is on, a recording that has broken off is begun again.
class CNfAudioRecInstance final : public CNfParameterCallback, private CSimpleThreadHandler {
public:
    explicit CNfAudioRecInstance(const CNfAudioRecInstanceSettings& settings);  // declares the parameters
    ~CNfAudioRecInstance() override;

    void RequestStop() { thread_.RequestStop(); }
    void Shutdown();  // returns when the file is complete

    const RecorderParameters& GetParameters() const { return parameters_; }

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfAudioRecInstance - nfaudioout/recorder/NfAudioRecInstance"; }

private:
    std::string GetFolder() const;

    // The thread.
    void ThreadProc(CSimpleThread& thread) override;
    void FollowOperator();
    void Record();
    void StartRecording();
    [[nodiscard]] bool ChooseSource(CNfAudioRecStartParams& params);
    void StopRecording();
    void PlanRetry();
    std::string PrepareNextFile() const;
    void UpdateStatus();
    CStringAbbr GetIdleText() const;

    const CNfAudioRecInstanceSettings settings_;
    std::optional<CNfRemovableMedia> ownWatcher_;
    CNfRemovableMedia& watcher_;
    RecorderParameters parameters_;
    std::atomic<bool> folderChanged_{true}, switchedOff_{false};
    bool threadStarted_ = false;

    std::unique_ptr<CNfAudioRecCommon> writer_;
    CSplitSchedule schedule_;
    platform::TickMs startTick_ = 0, failureTick_ = 0;
    uint32_t retryPauseMs_ = 0;  // 0: nothing has failed
    CStringAbbr failureText_;
    CSimpleThread thread_{"NfAudioRecInstance::thread", this};
};
