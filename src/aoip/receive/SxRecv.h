#pragma once

#include "aoip/receive/SxRecvSocket.h"
#include "aoip/wire/StreamResampler.h"
#include "nfcommonlib/audio/streams/RtpBuffer.h"

namespace aoip {

struct SxRecvSetup {
    std::string name;            // for the log
    int kind = kStreamStandard;  // kStreamMpx takes both composite rates
    int engineRate = kMediaClockRate;
    int maxPacketSamples = 99999;
    bool hasSecondary = false;
    platform::CEvent* readEvent = nullptr;  // wakes the thread that calls DoRecv
};

struct SxRecvStatus {
    bool isReceiving = false;
    int packetRate = 0, packetSamples = 0;
    SxBufferStatus buffer;
    int lost = 0, discarded = 0, late = 0, resyncs = 0;
    bool hasPacketProblem = false, isUnsupported = false, hasBackupMismatch = false;  // lately
    PerStream<SxStreamAddress> addresses;  // as opened, with the payload type and the rate that were seen last
    bool hasSecondary = false;
    PerStream<CSxRecvSocket::Status> sockets;

    EndpointPair GetEndpoints() const {
        return {addresses[kPrimary].GetEndpoint(), addresses[kSecondary].GetEndpoint()};
    }
};

// Receives one channel:
//
//     primary socket   -+-> jitter buffer -> resampler -> ReadAudio
//     secondary socket -+
//
// Both streams fill the same slots of the jitter buffer, so either alone keeps the channel running. ReadAudio belongs
// to the audio thread, which meets the others only inside the resampler; everything else may come from any other
// thread.
class CSxRecv final : private CRtpBufferCallback {
public:
    void Setup(const SxRecvSetup& setup);  // first
    void RestartMeters();
    void Shutdown() { CloseRecv(); }

    // What is as it was interrupts nothing.
    void SetInterfaces(uint32_t primaryIp, uint32_t secondaryIp);
    void SetStreams(const SxStreamAddress& primary, const SxStreamAddress& secondary);
    bool OpenRecv(const SxStreamAddress& primary, const SxStreamAddress& secondary, std::string& errorText);
    void CloseRecv();
    void DoMaintenance(bool force, Stream stream);

    void SetFifoBuffer(int samples) { resampler_.SetLatency(samples); }  // of the media clock
    void SetPacketBuffers(int packets);  // so many may overtake a packet before it counts as lost
    void SetIgnoreRtpTimestamps(bool on);
    void SetResampler(bool on) { resampler_.SetAdaptive(on); }

    void DoRecv(TickMs now);  // takes what waits in the sockets

    // True with the stream's audio. Else it writes silence; with keep only for a moment, then the rows stay as they
    // are.
    bool ReadAudio(int32_t* const* rows, bool keep, int frames);

    SxRecvStatus GetStatus();
    void ResetStats();
    bool IsReceiving(int withinMs) const;
    bool IsReceiving(Stream stream, int withinMs) const { return sockets_[stream].IsReceiving(withinMs); }
    bool IsStreamSet(Stream stream) const;
    SxStreamAddress GetPrimaryAddress() const { return GetAddress(kPrimary); }
    SxStreamAddress GetSecondaryAddress() const { return GetAddress(kSecondary); }
    std::string GetChannelText() const;
    std::string GetAddressText() const;

private:
    void OnCopySamples(const RtpPacketEvent& event, int32_t* const* channels) override;
    bool OnLatePacket(const void* data) override;
    void OnResync() override;
    void OnPacketMissing(uint16_t sequence) override;
    void OnPacketRejected(const RtpPacketEvent& event) override;

    SxStreamAddress GetAddress(Stream stream) const;
    SxStreamAddress FillAddressDefaults(SxStreamAddress address) const;
    void LogOpening();
    void OnSocketPacket(const SxPacketInfo& packet);
    bool FollowFormat(const SxPacketInfo& packet);
    void StartJitterBuffer();

    SxRecvSetup setup_;
    CSxStreamResampler resampler_;
    int holdOffFrames_ = 0;  // of the audio thread

    // Guards the rest. A status timer that holds it inherits the priority of the waiting receive thread.
    mutable CSimpleCritSec mutex_{"CSxRecv::mutexRecv"};
    PerStream<SxStreamAddress> requested_;
    bool isOpen_ = false;
    PerStream<CSxRecvSocket> sockets_;
    CRtpBuffer jitter_;
    PerStream<uint8_t> payloadTypes_{};
    RtpHeader expected_;  // for the log
    CEventStamp packetProblem_;
    CMeasureSamplerate packetRate_, mismatchRate_;
    CSxLog log_;
    CLogThrottle throttle_;
};

}  // namespace aoip
