#pragma once

#include <functional>
#include <memory>

#include "aoip/receive/SxRecvSocket.h"
#include "aoip/wire/StreamResampler.h"
#include "nfcommonlib/audio/streams/RtpBuffer.h"

namespace aoip {

struct SxRecvSetup {
    std::string name;            // for the log
    int kind = kStreamStandard;  // kStreamMpx takes both composite rates
    int engineRate = kMediaClockRate;
    int maxPacketSamples = 99999;
    platform::CEvent* readEvent = nullptr;  // wakes the thread that calls DoRecv

    // --- Idle: no program switches these on ---
    std::function<std::unique_ptr<CSxRecvSocket>()> makeSocket;  // in place of the usual one (idle/SecondNetwork.h)
};

struct SxRecvStatus {
    bool isReceiving = false;
    int packetRate = 0, packetSamples = 0;
    SxBufferStatus buffer;
    int lost = 0, discarded = 0, late = 0, resyncs = 0;
    bool hasPacketProblem = false, isUnsupported = false;  // lately
    SxStreamAddress address;  // as opened, with the payload type and the format that were seen last
    CSxRecvSocket::Status socket;

    // --- Idle: no program switches these on ---
    std::optional<SxTwinStatus> twin;

    EndpointPair GetEndpoints() const { return {address.GetEndpoint(), twin ? twin->endpoint : Endpoint{}}; }
};

// Receives one channel:
//
//     socket -> jitter buffer -> resampler -> ReadAudio
//
// ReadAudio belongs to the audio thread, which meets the others only inside the resampler; everything else may come
// from any other thread.
class CSxRecv final : private CRtpBufferCallback {
public:
    void Setup(const SxRecvSetup& setup);  // first
    void RestartMeters();                  // which ends their measurement, until the next Setup
    void Shutdown() { CloseRecv(); }

    // What is as it was interrupts nothing.
    void SetInterface(uint32_t address);
    void SetStream(const SxStreamPair& stream);
    bool OpenRecv(const SxStreamPair& stream, std::string& errorText);
    void CloseRecv();
    void DoMaintenance(bool force);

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
    bool IsReceiving(int withinMs) const { return socket_->IsReceiving(withinMs); }
    bool IsStreamSet() const { return GetStream().group != 0; }
    SxStreamPair GetStream() const;
    std::string GetChannelText() const;

    // --- Idle: no program switches these on ---
    std::string GetAddressText() const;

private:
    void OnCopySamples(const RtpPacketEvent& event, int32_t* const* channels) override;
    bool OnLatePacket(const void* data) override;
    void OnResync() override;
    void OnPacketMissing(uint16_t sequence) override;
    void OnPacketRejected(const RtpPacketEvent& event) override;

    SxStreamAddress FillAddressDefaults(SxStreamAddress address) const;
    void OnSocketPacket(const SxPacketInfo& packet);
    void FollowFormat(const SxPacketInfo& packet);
    void StartJitterBuffer();

    SxRecvSetup setup_;
    CSxStreamResampler resampler_;
    int holdOffFrames_ = 0;  // of the audio thread

    // Guards the rest. A status timer that holds it inherits the priority of the waiting receive thread.
    mutable CSimpleCritSec mutex_{"CSxRecv::mutexRecv"};
    SxStreamPair requested_;
    bool isOpen_ = false;
    std::unique_ptr<CSxRecvSocket> socket_ = std::make_unique<CSxRecvSocket>();
    CRtpBuffer jitter_;
    uint8_t payloadType_ = 0;
    PcmFormat format_;
    RtpHeader expected_;  // for the log
    CEventStamp packetProblem_;
    CMeasureSamplerate packetRate_;
    CSxLog log_;
    CLogThrottle throttle_;
};

}  // namespace aoip
