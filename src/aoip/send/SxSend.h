#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "aoip/send/PacketPacer.h"
#include "aoip/send/SilenceDetector.h"
#include "aoip/send/SxSendSocket.h"
#include "aoip/wire/RtpPacket.h"
#include "aoip/wire/StreamResampler.h"
#include "glisseo/mixing/ChannelRows.h"

namespace aoip {

struct SxSendSetup {
    std::string name;  // for the log
    int kind = kStreamStandard;
    int engineRate = kMediaClockRate;
    int maxClockJump = 1024;     // samples of the media clock
    bool isSynchronous = false;  // the engine runs on the network's clock: its samples are sent as they are
    bool prefersRaw = true;

    // --- Idle: no program switches these on ---
    bool detectsSilence = false;                                 // and pauses the stream, as SetSilenceLimit says
    float rateRatio = 1.0f;                                      // of the stream's clock to the network's
    std::function<std::unique_ptr<CSxSendSocket>()> makeSocket;  // in place of the usual one (idle/SecondNetwork.h)
};

struct SxSendStatus {
    bool isEnabled = false, isSending = false, isSilent = false, isAwaitingSync = false;
    Endpoint destination;
    uint32_t interfaceIp = 0;
    bool hasSendError = false;  // lately
    int sendErrors = 0;
    std::string errorText;  // while it is not sending
    int packetRate = 0, packetSamples = 0;
    SxBufferStatus buffer;
};

// Sends one channel:
//
//     FeedAudio -> resampler -> OnClockTick: one packet for each packet's worth of the media clock -> socket
//
// FeedAudio belongs to the audio thread, which meets the others only inside the resampler. Everything else may come
// from any other thread.
class CSxSend {
public:
    virtual ~CSxSend() = default;

    void Setup(const SxSendSetup& setup);  // first
    virtual void Stop() { CloseSockets(); }

    virtual bool OpenSockets(uint32_t interfaceIp, std::string& errorText);
    void CloseSockets();
    virtual void ReopenSocket(bool force);
    virtual void Maintenance() {}  // before each status

    void SetDestination(const EndpointPair& destination);
    void SetEnabled(bool on);
    void SetPacketSize(int samples);  // at the stream's rate
    void SetLatency(int samples);     // of the media clock
    void SetResampler(bool on) { resampler_.SetAdaptive(on && !setup_.isSynchronous); }
    void SetEmphasis(int microseconds) { emphasisUs_ = microseconds; }
    void SetPayloadType(int type) { payloadType_ = type; }  // 0: that of the kind

    void FeedAudio(const int32_t* const* rows, int frames);
    // Sends the packet that is due. Returns how soon to call again, in samples of the media clock: 0 after a packet,
    // kIdleSamples while there is nothing to send.
    static constexpr int kIdleSamples = 100 * kMediaSamplesPerMs;
    int OnClockTick(const SxClockTick& tick);

    SxSendStatus GetStatus();
    void RestartStream();  // its statistics
    int GetPayloadType() const;
    Endpoint GetDestination() const;
    double GetStreamRate() const { return StreamKindSampleRate(setup_.kind) * double{setup_.rateRatio}; }
    std::string GetChannelText() const;
    CSxSendSocket& GetSocket() { return *socket_; }

    // --- Idle: no program switches these on ---
    void SetSilenceLimit(int frames) { silence_.SetLimit(frames); }  // then packets stop until there is audio again
    void SetFreezeTimestamps(bool on) { freezesTimestamps_ = on; }   // these two are for testing receivers
    void SetPreRtpDrop(int packets);                                 // audio is lost, but no sequence number
    void RestartMeters();
    std::string GetAddressText() const;

protected:
    // The way out, for senders that have another one. All are called with the lock held.
    virtual bool CanSend() const { return socket_->IsOpen(); }
    virtual void SendPacket(std::span<uint8_t> datagram, uint16_t sequence);  // behind kRawHeaderBytes of room
    virtual void GetSocketStatus(SxSendStatus& status) const;
    virtual void ResetSocketCounters();

    SxSendSetup setup_;
    // Guards all that is not atomic. A status timer that holds it inherits the priority of the waiting send thread.
    mutable CSimpleCritSec mutex_{"CSxSend::mutexOutBufferAlloc"};
    Endpoint destination_{0, kDefaultRtpPort};
    uint32_t interfaceIp_ = 0;
    bool isEnabled_ = true;
    int packetSamples_ = 0;

private:
    // With the lock held.
    void SetFlowing(bool on);
    bool TakeSamples();
    void BuildAndSend(uint32_t timestamp);
    void ResetStatistics();
    std::string DescribeChannel() const;

    CSxStreamResampler resampler_;
    CSxSilenceDetector silence_;
    std::atomic<bool> isFlowing_{false};  // somebody takes what is fed
    std::atomic<bool> isSilent_{false}, freezesTimestamps_{false};
    std::atomic<int> emphasisUs_{0};
    std::atomic<int> payloadType_{0};

    CPacketPacer pacer_;
    std::unique_ptr<CSxSendSocket> socket_ = std::make_unique<CSxSendSocket>();
    CChannelRows rows_{kMaxStreamChannels, kMaxPayloadBytes / 2};
    std::array<uint8_t, kMaxDatagramBytes> datagram_{};
    uint16_t sequence_ = 0;
    int packetsToDrop_ = 0;
    bool isPaused_ = false;  // for silence
    CSxLog log_;
};

}  // namespace aoip
