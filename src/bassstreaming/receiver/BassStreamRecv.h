#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "bassstreaming/decoding/StreamFormat.h"
#include "bassstreaming/receiver/StreamFeed.h"
#include "bassstreaming/receiver/StreamPlayout.h"
#include "glisseo/detectors/RmsDetector.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"

namespace bassstreaming {

class CBassStreamRecv;

// Called on the receiver's thread.
class CBassStreamRecv_Callback {
public:
    virtual ~CBassStreamRecv_Callback() = default;
    virtual void OnConnected(CBassStreamRecv& /*receiver*/) {}
    virtual void OnConnectFailed(CBassStreamRecv& /*receiver*/) {}
    virtual void OnDisconnected(CBassStreamRecv& /*receiver*/) {}
    virtual void OnUrlListChanged(CBassStreamRecv& /*receiver*/) {}
    virtual void OnFlowStarted(CBassStreamRecv& /*receiver*/) {}
};

struct StreamRecvSettings {
    int maxFillFrames = 720000;
    int blockFrames = 4096;  // decoded at a time
    int rateHz = 44100;      // of the engine
    int minFifoS = 3;
    std::string userAgent = "StreamRecv";
    std::string logName;  // begins each of its lines in the log "StreamRecv"
    bool debug = false;   // prints what the playout does
    CBassStreamRecv_Callback* callback = nullptr;
};

enum class StreamStatus {
    Idle = 1,
    Connecting = 2,
    Playing = 3,
    WaitingToRetry = 6,
    Buffering = 7,
    Stabilizing = 8,  // the buffer is full, the rate not yet steady
    Bursting = 9,     // the buffer is full, the server still sends its store
    TooSlow = 10      // stabilizing for more than ten seconds
};

// Plays an internet stream as stereo at the engine's rate and 24-bit scale. Its thread tries the addresses of a list in
// turn, for ever, and connects anew when a stream ends or stalls.
class CBassStreamRecv : public CLogMgrClient, private CSimpleThreadHandler {
public:
    CBassStreamRecv();
    ~CBassStreamRecv() override;

    [[nodiscard]] bool Start(const StreamRecvSettings& settings);  // once
    void RequestStop() { thread_.RequestStop(); }
    void Stop() { thread_.Stop(); }

    // --- Any thread but the audio thread ---
    void SetUrlList(const std::string& text);      // blanks between the addresses; empty disconnects
    void SetBindAddress(const std::string& text);  // see ResolveBindAddress
    void SetDesiredFill(int frames);
    void SetGain(float gainDb) { gain_.SetGainDb(gainDb); }
    void SetImpatient(bool on) { isImpatient_ = on; }  // goes on after 3 s if an address is still untried
    void SetHold(bool on) { isHeld_ = on; }            // disconnects, and waits before the next attempt
    void SetSilenceThreshold(int level) { silenceThreshold_ = level; }  // in the units of CRmsDetector
    void ResetUnderrunCount() { underruns_ = 0; }
    void ResetReconnectCount() { reconnects_ = 0; }

    // What is known of the present connection.
    struct Connection {
        std::string url;  // without its password
        std::string stationName, title;
        StreamCodec codec = StreamCodec::None;
        int bitrateKbps = 0;                      // as announced
        std::optional<int64_t> flowStartUs = {};  // monotonic
    };
    Connection GetConnection() const;
    int64_t GetUpTime() const;  // of the flow, in 100 ns
    int GetAttemptCount() const { return attempts_; }
    int GetReconnectCount() const { return reconnects_; }
    int GetUnderrunCount() const { return underruns_; }
    int GetDownloadKbps() const { return feed_.GetDownloadKbps(); }
    double GetRate1sPercent() const { return 100 * feed_.GetSpeedOfSecond(); }
    double GetRate5sPercent() const { return 100 * feed_.GetSpeedOfFiveSeconds(); }
    StreamStatus GetRawStatus() const;  // never TooSlow
    std::string FormatFlowDebug() const;

    // --- One timer thread ---
    StreamStatus GetStatus();
    int GetTooSlowMs() const;  // by the last GetStatus

    // --- Any thread ---
    CStreamPlayout& GetPlayout() { return playout_; }
    const CStreamPlayout& GetPlayout() const { return playout_; }
    bool HasUrlList() const { return hasUrlList_; }
    bool HasAudio() const { return audioFramesLeft_ > 0; }

    // --- The audio thread ---
    bool ReadBlock(int32_t* const* channels, int frames);  // false, and nothing written, when there is no audio

private:
    void ThreadProc(CSimpleThread& thread) override;
    bool Wait(uint32_t ms);  // false when the operator or a stop wants something else
    void TakeOrders();
    void TryUrl(const std::string& url);
    std::optional<std::string> AwaitOpen(const CNetStream& stream);  // what has gone wrong
    void Play(CNetStream& stream);
    void CarryUntilLost(CNetStream& stream);
    void FailAttempt(const std::string& error);
    void PauseSince(platform::TickMs start, uint32_t pauseMs);
    void Report(PlayoutEvent event);
    void LogUpDown(LogLevel level, const char* text);
    void LogFlowStart();
    void Notify(void (CBassStreamRecv_Callback::*notice)(CBassStreamRecv&));
    template <class Change>
    void ChangeConnection(Change change);
    const char* GetName() const { return settings_.logName.c_str(); }

    StreamRecvSettings settings_;
    CStreamPlayout playout_;
    CStreamFeed feed_{playout_};

    mutable std::mutex mutex_;  // of these three
    std::string urlList_, bindText_;
    Connection connection_;

    std::atomic<bool> hasUrlList_{false}, hasNewOrders_{false}, isHeld_{false}, wasRead_{false};
    std::atomic<bool> isImpatient_{false};
    std::atomic<StreamStatus> state_{StreamStatus::Idle};  // Playing stands for any open connection
    std::atomic<int> attempts_{0}, reconnects_{0}, underruns_{0};
    std::atomic<int> silenceThreshold_{32}, audioFramesLeft_{0};

    // Of the receiver's thread.
    std::string takenUrlList_;
    std::vector<std::string> urls_;
    size_t nextUrl_ = 0;
    std::string shownUrl_, flowUrl_;  // of the present attempt, and of the audio that flows
    std::optional<int64_t> downSinceUs_;
    int overruns_ = 0;

    // Of the audio thread.
    CDitheredVolumeControl gain_;
    CRmsDetector detector_;
    int framesSinceWake_ = 0;

    // Of the timer thread.
    std::optional<platform::TickMs> slowSince_;
    bool wasSlowLogged_ = false;

    CSimpleThread thread_{"CBassStreamRecv::thread", this};
};

}  // namespace bassstreaming
