#pragma once

#include "aoip/wire/MulticastSocket.h"
#include "aoip/wire/RtpPacket.h"
#include "aoip/wire/SxLog.h"
#include "nfcommonlib/audio/rates/SamplerateCounter.h"
#include "nfcommonlib/audio/streams/RtpBufferLogic.h"

namespace aoip {

// A packet that has passed the screening.
struct SxPacketInfo {
    RtpPacket rtp;
    PcmFormat format;
    int samples = 0;  // for each channel
    int sampleRate = 0;
    Stream stream = kPrimary;
};

// One of the two streams of a receiver: lets through what fits its subscription, and keeps that stream's own
// statistics. The receiver serialises all calls but IsReceiving.
class CSxRecvSocket final : private CRtpBufferLogic_Callback {
public:
    struct Setup {
        std::string name;
        int kind = kStreamStandard;
        Stream stream = kPrimary;
        int maxPacketSamples = 0;
        platform::CEvent* readEvent = nullptr;
    };
    struct Status {
        uint32_t interfaceIp = 0;
        int packetRate = 0, warnings = 0;  // gaps in the sequence
        bool hasProblem = false;           // lately, and only where there are two streams
    };

    void Configure(const Setup& setup);
    void SetInterface(uint32_t address) { interfaceIp_ = address; }
    uint32_t GetInterface() const { return interfaceIp_; }
    CRtpBufferLogic& GetLogic() { return logic_; }

    bool OpenRecv(const SxStreamAddress& address, std::string& errorText);  // no field of it is 0 but the payload type
    void CloseRecv();
    void Maintain(bool force);  // opens it again when it has failed
    void RestartMeter() { packetRate_.ResetTimer(); }

    // The next packet that waits, valid until the next call.
    std::optional<SxPacketInfo> DoRecv(TickMs now);
    std::optional<SxPacketInfo> HandleDatagram(Bytes datagram, uint32_t senderIp, TickMs now);

    bool IsReceiving(int withinMs) const { return lastDatagram_.IsYoungerThan(platform::TickCount(), withinMs); }
    bool HasMalformedPackets() const { return malformed_.IsYoungerThan(platform::TickCount(), kProblemShownMs); }
    Status GetStatus(bool hasTwin);
    void ClearWarnings();

private:
    void OnPacketEvent(const RtpPacketEvent& event) override;
    void OnGapEvent(const RtpGapEvent& /*gap*/) override {}
    bool Accepts(int payloadType) const;

    Setup setup_;
    SxStreamAddress address_;
    uint32_t interfaceIp_ = 0;
    CSxMulticastSocket socket_;
    CRtpBufferLogic logic_;
    int warnings_ = 0;
    CEventStamp lastDatagram_, malformed_, problem_;
    CMeasureSamplerate packetRate_;
    CSxLog log_;
    std::string loggedError_;
};

}  // namespace aoip
