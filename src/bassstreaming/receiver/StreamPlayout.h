#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>

#include "bassstreaming/receiver/FillSteering.h"
#include "bassstreaming/receiver/PlayoutFifo.h"
#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/data/buffers/Fifo.h"

namespace bassstreaming {

// How the audio comes in: what the receiver's thread tells the playout.
struct StreamIntake {
    std::atomic<bool> isConnected{false};
    std::atomic<bool> isBursting{false};   // the server still sends what it had in store, faster than real time
    std::atomic<bool> wasFast{false};      // and that came at more than 1.2 times real time
    std::atomic<bool> isFile{false};       // it has no pace of its own: it waits at the server, and plays at once
    std::atomic<float> steadySpeed{0};     // of the last 5 or 20 s, whichever is nearer to real time, which is 1
    std::atomic<int> fullFramesNeeded{0};  // how long the FIFO must have been full before this stream is trusted
};

// What the audio thread has to tell; the receiver's thread logs it.
enum class PlayoutEvent : uint8_t {
    HurriedAfterFastBurst,
    Hurried,
    Started,
    Stopped,
    OutOfData,
    BackBufferBegan,
    BackBufferEnded,
    SwitchedOver,
    Overrun
};

// Between a stream's own pace and the engine's. It decides when a connection has buffered enough and runs steadily
// enough to flow, drops what would only add delay, and holds the fill from then on. Of its two FIFOs a new connection
// feeds one while the other, the back buffer, plays what the old connection left.
// It has no clock but the frames that it is asked for, and neither locks nor allocates after Create.
class CStreamPlayout {
public:
    struct Sizes {
        int rateHz = 48000;
        int maxFillFrames = 720000;
        int minFifoFrames = 144000;
        int feedFrames = 4096;  // the usual length of a Put
    };
    void Create(const Sizes& sizes);

    // --- Any thread ---
    void SetTarget(int frames);
    void SetStartWhenFull(bool on) { startsWhenFull_ = on; }      // waits for no proof of a steady rate
    void SetFillBeforeStart(bool on) { fillsBeforeStart_ = on; }  // waits the buffer's length again once it is full
    void HurryUp();                                               // for five seconds it takes what it can get
    void RequestRestart() { isRestartWanted_ = true; }            // forgets all audio

    bool IsFlowing() const { return isFlowing_; }
    bool IsPlayingBackBuffer() const { return playsBackBuffer_; }
    bool IsCatchingUp() const { return steering_.IsCatchingUp(); }
    double GetCorrection() const { return steering_.GetCorrection(); }
    int GetFlowSamples() const { return flowFrames_; }
    int GetTarget() const { return target_; }
    int GetFifoLimit() const;  // above this fill the oldest audio is dropped
    int GetBufferedSamples() const { return fifos_[feeding_].GetFill(); }
    int GetFillSamples() const { return steering_.GetFillOfTenSeconds(GetBufferedSamples()); }
    int GetPlayFillSamples() const { return fifos_[playing_].GetFill(); }
    double GetFillPercent() const { return GetFillSamples() * 100.0 / target_; }
    double GetPlayFillPercent() const { return steering_.GetFillOfSecond(GetPlayFillSamples()) * 100.0 / target_; }
    bool HasEvent() const { return events_.GetUsed() > 0; }
    int GetFeedIndex() const { return feeding_; }
    int GetPlayIndex() const { return playing_; }

    // --- The receiver's thread ---
    StreamIntake intake;
    void BeginConnection() { isConnectionNew_ = true; }  // before each attempt; what flows becomes the back buffer
    int GetRoom() const;                                 // frames that Put may bring
    void Put(const int32_t* const* channels, int frames);
    std::optional<PlayoutEvent> TakeEvent();

    // --- The audio thread ---
    // False, and nothing written, when there is no audio.
    bool ReadBlock(int32_t* const* channels, int frames);
    void StopFlow();  // since it is about to run dry

private:
    void ServeRequests();
    void WatchSpeed(int frames);
    bool ConsiderStart(int frames, int ticks);
    std::optional<PlayoutEvent> FindReasonToHurry() const;
    void StartFlow();
    void EndFlow();
    void TrimWhileWaiting(int frames);
    bool ReadBackBuffer(int32_t* const* channels, int frames);
    void Tell(PlayoutEvent event);
    CPlayoutFifo& GetFeedFifo() { return fifos_[feeding_]; }

    Sizes sizes_;
    int largestLimit_ = 0;
    std::array<CPlayoutFifo, 2> fifos_;
    CFillSteering steering_;
    CFifo events_{64};

    std::atomic<int> target_{192000}, lastPutFrames_{0}, hurryFramesLeft_{0};
    std::atomic<bool> startsWhenFull_{false}, fillsBeforeStart_{false};
    std::atomic<bool> isRestartWanted_{false}, isConnectionNew_{false}, isTargetNew_{false};

    // Written by the audio thread.
    std::atomic<int> feeding_{0}, playing_{0}, flowFrames_{0};
    std::atomic<bool> isFlowing_{false}, playsBackBuffer_{false};
    CAverager fillAtStart_;  // how much is trimmed when the flow starts
    int steadyFrames_ = 0, fullFrames_ = 0, waitedFrames_ = 0, tickFrames_ = 0;
    bool isFirstTrim_ = true;
};

}  // namespace bassstreaming
