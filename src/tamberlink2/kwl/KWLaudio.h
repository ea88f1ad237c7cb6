#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <string>

#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/data/lists/ClientListMgr.h"
#include "platform/threads/Clock.h"
#include "tamberlink2/kwl/KwlMessages.h"
#include "tamberlink2/kwl/KwlMultichannel.h"

namespace tamberlink2 {

// The audio of one KWL connection: the FIFO between its receive thread and the audio thread, what the sender has
// ordered, and what it is told. Nothing is resampled. The sender follows our clock, either by the FIFO's status or
// because TCP holds it back while the FIFO is full.
class CKWLaudio : public CClientListClient {
public:
    class Connection {
    public:
        virtual void Report(SimpleComm::CPackage message) = 0;  // never waits; lost when the sender reads nothing
        virtual bool WaitForRoom() = 0;  // a while, on the receive thread; false when the connection is to end

    protected:
        ~Connection() = default;
    };

    static constexpr int kMaxChannels = 6;
    static constexpr int32_t kUnityGain = 4096;

    CKWLaudio(Connection& connection, const KwlDescription& host, int fifoBytes);

    // --- The receive thread. Payloads are as they came. ---
    void InitializeBuffers_TimeCriticalApp();  // takes now the memory that would else be taken when it is needed
    void OnAudio(std::span<const uint8_t> payload);
    void OnName(std::span<const uint8_t> payload);
    void OnMultichannelBlock(std::span<const uint8_t> payload);
    void HandleControl(const KwlControl& control);
    const std::string& GetName() const { return name_; }

    // --- The audio thread ---
    int GetChannelMode() const { return channelMode_; }  // samples in a frame: 1, 2 or 6
    int32_t GetGain(int side) const { return gains_[side]; }
    // Whole frames; silence for what is missing. False when it has nothing to play.
    bool ReadAudio(std::span<int16_t> samples, int channelMode);
    bool IsFifoStatusDue() const { return isStatusDue_; }  // somebody who may wait should call SendDueFifoStatus

    // --- Other threads ---
    void SendDueFifoStatus();
    void OnTimer();  // every 500 ms

private:
    void RunCommand(int32_t command, int32_t first, int32_t second);
    bool AwaitRoom(int bytes);
    void SendFifoStatus();
    void Play(std::span<int16_t> samples, int frameBytes);

    Connection& connection_;
    const KwlBuffers bufferLimits_;
    const int inputChannels_;
    CFifo fifo_;

    // Places in the stream, in bytes since the connection began. Only the audio thread takes from the FIFO, so the
    // receive thread clears it by saying up to where it is to be skipped.
    std::atomic<uint64_t> putEnd_{0}, takenEnd_{0}, clearedEnd_{0};
    std::atomic<uint64_t> countedFrom_{0};  // the sender's count of played bytes begins here
    std::atomic<uint64_t> flushEnd_{0};     // that count begins anew when this is played; 0 for never

    std::atomic<bool> isStreamActive_{false}, isPaused_{false}, isStatusDue_{false};
    std::atomic<int> channelMode_{2}, reportIntervalFrames_{0}, startThresholdBytes_{0};
    std::array<std::atomic<int32_t>, 2> gains_{kUnityGain, kUnityGain};
    std::atomic<int32_t> rejectedBlocks_{0}, underruns_{0}, droppedMessages_{0};
    std::atomic<platform::TickMs> askedAt_{platform::TickCount()};  // by the audio thread

    // Of the receive thread.
    std::string name_;
    CKwlMultichannel multichannel_;
    bool isTimeCritical_ = false;

    // Of the audio thread.
    bool isStarted_ = false;
    int64_t framesSinceReport_ = 0;
    CAverager fillPercent_;

    // Of the timer.
    platform::TickMs keptAliveAt_ = platform::TickCount(), reportedAt_ = keptAliveAt_;
    KwlStatistics reported_;
};

}  // namespace tamberlink2
