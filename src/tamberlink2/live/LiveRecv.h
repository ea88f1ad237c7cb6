#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "nfcommonlib/audio/rates/SamplerateCounter.h"
#include "nfcommonlib/audio/streams/RtpBuffer.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/net/WhitelistGate.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/net/Socket.h"
#include "platform/threads/Clock.h"
#include "tamberlink2/live/LiveDatagram.h"

namespace tamberlink2 {

// Receives a Tamberlink stream on one UDP port from senders on the whitelist. It holds some datagrams back, so that it
// can put them in order and ask again for those that are lost; what has not come by then is silence.
//
// The getters and setters may be called from any thread. A derived class calls Stop in its destructor.
class CLiveRecv : private CSimpleThreadHandler, private CRtpBufferCallback {
public:
    static constexpr char kLogName[] = "Tamberlink";
    static constexpr int kMaxDatagramBytes = 4096;

    [[nodiscard]] bool Start(int port);  // 0 lets the system choose
    virtual void RequestStop();
    virtual void Stop();
    int GetPort() const { return port_; }

    void SetDepth(int datagrams) { depth_ = datagrams; }  // held back; a change drops those that are
    void Resynchronise() { isResyncWanted_ = true; }      // the next datagram begins a new stream

    bool IsReceiving();  // ask at least now and then, so that an old time of arrival is forgotten before ticks wrap
    int GetSamplesPerDatagram() { return IsReceiving() ? datagramFrames_.load() : 0; }
    int GetDatagramRate() const { return datagramRate_.GetRate(); }
    uint32_t GetSender() const { return sender_; }  // of the last audio; 0 for none
    int GetLateCount() const { return buffer_.GetCounts().lateRefused; }
    int GetResentCount() const { return buffer_.GetCounts().lateUsed; }
    int GetDiscardedCount() const { return buffer_.GetCounts().rejected; }
    int GetLostCount() const { return buffer_.GetCounts().missing; }
    void ResetStatistics();

protected:
    // On the receive thread: the samples of one datagram, in order.
    virtual void OnBlock(const int32_t* const* channels, const LiveFormat& format) = 0;

private:
    struct Arrival {
        LiveAudio audio;
        platform::NetAddress source;
    };

    bool OpenSocket();
    void ThreadProc(CSimpleThread& thread) override;
    void ParseDatagram(std::span<const uint8_t> datagram, platform::NetAddress source);
    void FitBuffer(const LiveFormat& format);
    void SendPresence(platform::NetAddress to);

    void OnCopySamples(const RtpPacketEvent& event, int32_t* const* channels) override;
    void OnGap(const RtpGapEvent& gap) override;
    bool OnLatePacket(const void* data) override { return static_cast<const Arrival*>(data)->audio.isResent; }

    int port_ = 0;
    CLogMgrClient log_;
    platform::CSocket socket_;
    CMeasureSamplerate datagramRate_;
    std::atomic<int> depth_{10}, datagramFrames_{0};
    std::atomic<bool> isResyncWanted_{false};
    std::atomic<platform::TickMs> heardAt_{0};  // 0 for never
    std::atomic<uint32_t> sender_{0};

    // Of the receive thread.
    CWhitelistGate gate_{kLogName};
    CRtpBuffer buffer_;
    LiveFormat format_;
    platform::TickMs presenceSentAt_ = 0;

    CSimpleThread thread_{"CLiveRecv::thread", this};
};

}  // namespace tamberlink2
