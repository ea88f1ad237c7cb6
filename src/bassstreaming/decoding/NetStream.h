#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <span>
#include <string>

#include "bassstreaming/decoding/StreamFormat.h"
#include "bassstreaming/net/StreamDownload.h"
#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"

namespace bassstreaming {

// One connection to a stream. Its own thread downloads and decodes into a buffer of some seconds, so nothing here
// waits, whatever the server does; the destructor ends it at once. Time limits are the owner's, who is one thread.
class CNetStream : private CSimpleThreadHandler {
public:
    enum class State { Resolving, Connecting, Probing, Open, Failed };

    explicit CNetStream(StreamRequest request);
    ~CNetStream() override { thread_.Stop(); }

    State GetState() const { return state_; }                       // once open it stays so
    platform::TickMs GetStateStart() const { return stateStart_; }  // until it is open

    // These two once it is open.
    const StreamFormat& GetFormat() const { return format_; }
    const StreamHeaders& GetHeaders() const { return headers_; }

    // Left and right in turn. Returns the frames, which may be none; -1 when the stream has ended and all was taken.
    int GetData(std::span<float> stereo);
    int GetRateHz() const { return takenRateHz_; }  // of the frames to come; changes only when GetData gave none

    int TakeDownloadedBytes() { return downloadedBytes_.exchange(0); }
    std::string GetTitle() const;
    std::string GetError() const;  // why it has failed or ended

private:
    void ThreadProc(CSimpleThread& thread) override;
    std::string Receive();  // returns why it has ended
    void SetState(State state);
    bool Put(std::span<const float> stereo, int rateHz);
    void SetText(std::string& text, const std::string& value);

    const StreamRequest request_;
    StreamFormat format_;
    StreamHeaders headers_;
    CFifo decoded_;
    std::atomic<int> putRateHz_{0}, takenRateHz_{0};  // they differ until all that has the old rate was taken
    std::atomic<platform::TickMs> stateStart_{platform::TickCount()};
    std::atomic<State> state_{State::Resolving};
    std::atomic<bool> hasEnded_{false};
    std::atomic<int> downloadedBytes_{0};
    mutable std::mutex textMutex_;
    std::string title_, error_;
    CSimpleThread thread_{"CNetStream::thread", this};
};

}  // namespace bassstreaming
