#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>

#include "nfaudioout/monitor/AudioTransfer.h"
#include "nfaudioout/monitor/NfAudioOutInit.h"
#include "nfaudioout/monitor/NfAudioOutSelector.h"
#include "nfaudioout/monitor/NfAudioOutStatus.h"
#include "nfaudioout/monitor/VoDivAudio.h"
#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfcommonlib/timers/UtilityTimer.h"

// A monitor output: plays the audio set that the operator has chosen on some channels of a sound device.
//
//     producer's thread    set -> down-mix -> transfer
//     device's thread                         transfer -> source set -> loudspeaker management -> output set -> device
//
// It outlives the threads of the tree in which it is declared.
class CNfAudioOut : public CVoDivAudio, private CUtilityTimerCallback, private speakercomp::CSpeakerCompNfCallback {
public:
    CNfAudioOut();
    ~CNfAudioOut() override;

    // --- While the tree is built ---
    void Init(const CVoDivAudioInitStruct& config);
    void CreateStatusItems(CNfBuilder& tree, const CNfAudioOutStatusOptions& options);

    // --- Any thread but audio threads ---
    void RefreshSources();  // sets have come, or have new titles
    // An output whose channels lead nowhere, or that is turned down, rests, unless somebody watches its monitor sets.
    // To be repeated often.
    void SetConnected(bool isConnected);
    void Stop();  // silence from now on; waits for nothing
    void Shutdown();

    int GetChannelCount() const { return config_.channelGroups * config_.channelCount; }

    // --- The device's thread ---
    void GetBlock(int32_t* const* buffers, int bufferCount, int frames);

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfAudioOut - nfprocbase\\..\\NfAudioOut\\NfAudioOut"; }

    // --- Idle: no program switches these on ---
    CNfParameter* GetVolumeParameter() const;

private:
    static constexpr int kMaxChannels = 8;

    void DeriveTitles();
    bool CreateMonitorSets();  // true when there are surround sources
    void DeclareEnable();
    void PublishDownmix();
    void DeclareSpeakers();
    void ApplySelection();
    void ChooseRest();
    void ApplyFixedLevel();
    void RunSpeakers(int32_t* const* buffers, int frames);

    void OnAttached() override;
    void TellExternalSource();
    void OpenDevice(const std::string& name, CNfAudioSet& set) override;
    bool Supports51() override { return config_.channelCount > 5; }
    bool Supports71() override { return config_.channelCount > 7; }
    void PushAudio(const int32_t* const* buffers, int channels, int frames) override;
    void OnTimer(CUtilityTimer* timer) override;
    void OnSpeakerCompNotice(speakercomp::CSpeakerCompNf& block, speakercomp::SpeakerNotice notice,
                             speakercomp::SpeakerCompHook* hook) override;

    CVoDivAudioInitStruct config_;
    CStringAbbr title_;
    CNfAudioOutSelector selector_{config_};
    CNfParameter* enable_ = nullptr;  // these three are the tree's
    CNfAudioSet *sourceSet_ = nullptr, *outputSet_ = nullptr;
    std::unique_ptr<speakercomp::CSpeakerCompNf> speakers_;

    std::atomic<bool> isRunning_{false}, isEnabled_{true}, isConnected_{true}, isResting_{false}, hasFixedLevel_{false};
    std::optional<CChannelRows> gathered_;  // of the producer's thread
    CAudioTransfer transfer_;
    CMeasureSampleRate rateMeter_;
    CNfAudioOutStatus status_;
    CUtilityTimer statusTimer_;
};
