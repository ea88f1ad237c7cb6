#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <span>

#include "glisseo/mixing/ChannelRows.h"
#include "glisseo/noise/PinkNoiseGenerator.h"
#include "glisseo/noise/SweepableToneGenerator.h"
#include "nfcommonlib/audio/MeterDelayManager.h"
#include "nfcommonlib/threads/Handover.h"
#include "speakercomp/core/Ping.h"
#include "speakercomp/core/SpeakerChannel.h"

namespace speakercomp {

class CSpeakerCompCore;

struct SpeakerCoreInit {
    int maxBlockFrames = 2048;  // longer blocks are processed in pieces
    int channelCount = 2;
    int meterRingLength = 500;
    bool wideSamples = false;  // full scale is 2^23, not 2^15
    bool hasProtectionLimiter = true;
    bool silenceAtZeroVolume = false;  // after a second at volume 0, or muted, nothing is processed
    int meterBlockValue = 0;
};

struct SpeakerCompHook {
    enum Event : int { kAfterRouting = 1000, kAfterGains = 1002 };

    CSpeakerCompCore* core;
    Event event;
    void* user;
    int channelCount, sampleRate, frames;
    int32_t* const* buffers;  // may be changed
};

class ISpeakerCompCoreCallback {
public:
    virtual void OnSpeakerCompHook(SpeakerCompHook& hook) = 0;  // audio thread

protected:
    ~ISpeakerCompCoreCallback() = default;
};

// The signal path to as many as eight loudspeakers:
//
//     routing -> channel test -> mute, solo -> test signal -> width -> volume -> ping -> band limits, bass redirection
//         -> parametric bands -> loudness -> delay -> bass limiter -> protection limiter -> polarity
//
// The protection limiter delays by 25 samples, the bass limiter, once a threshold is set, by 192 more.
class CSpeakerCompCore : private CMeterDelayManager<speakercompMeterData> {
public:
    explicit CSpeakerCompCore(const SpeakerCoreInit& init);

    // --- Any thread but an audio thread. Each change acts whole, from the next block on. ---
    void SetFormat(SpeakerCompFormat format);  // at most as many channels as it was created for
    void ApplySettings(const SpeakerCompSettings& settings);
    void ApplyLive(const SpeakerCompLive& live);
    void SetVolumeOverride(bool on, int value);                    // in place of the volume; 4096 is unity
    void SetHook(ISpeakerCompCoreCallback* callback, void* user);  // before audio runs

    // --- Any thread. ---
    void StartPing(float levelDb) { ping_.Start(levelDb); }
    bool IsTestSignalActive() const { return hasTestSignal_ || ping_.IsActive(); }
    // It has fallen silent, and will be until a setting changes: it needs no blocks meanwhile.
    bool IsAtRest() const { return framesUntilRest_ == 0 && !isAudible_ && !IsTestSignalActive(); }
    void GetMeterData(speakercompMeterData& out, int delay, int reader) { Read(out, delay, reader); }
    void EmptyMeters() { PushMeters(true); }  // in place of the audio thread, when that has ended

    // --- The audio thread. Inputs and outputs may be the same buffers. ---
    void Process(const int32_t* const* inputs, int32_t* const* outputs, int frames);

private:
    enum Row : int { kScratch, kSubwooferBus, kFrontBus, kRowCount };

    template <class Change>
    void Replan(Change change);

    void ProcessPiece(const int32_t* const* inputs, int32_t* const* outputs, int offset, int frames);
    bool MayRest(int frames);
    void Route(const int32_t* const* inputs, int offset, int frames);
    void PlayTestSignal(int frames);
    void Widen(int frames);
    void LimitBands(int frames);
    void CallHook(SpeakerCompHook::Event event, int frames);
    void PushMeters(bool isSilent);
    const SpeakerPlan& Plan() const { return plans_.Front(); }
    std::span<int32_t> Work(int channel, int frames) const { return {work_[channel], static_cast<size_t>(frames)}; }

    void Merge(const speakercompMeterData& record, speakercompMeterData& into) override;
    void Finish(speakercompMeterData& record) override;

    const SpeakerCoreInit init_;
    const int32_t fullScale_;

    std::mutex sourcesLock_;
    SpeakerPlan::Sources sources_;
    CHandover<SpeakerPlan> plans_;
    std::atomic<bool> hasTestSignal_{false}, isAudible_{true};
    std::atomic<int> framesUntilRest_{1};
    ISpeakerCompCoreCallback* hook_ = nullptr;
    void* hookUser_ = nullptr;
    CPing ping_;

    // Of the audio thread.
    std::deque<CSpeakerChannel> channels_;
    CChannelRows work_, rows_;
    PinkNoiseGenerator noise_;
    CSweepableToneGenerator tone_;
    CSectionBank sideFilter_;
};

}  // namespace speakercomp
