#pragma once

#include <array>
#include <optional>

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
};

// Idle: of a stream that has a twin.
struct SxTwinStatus {
    struct Single {
        int packetRate = 0, warnings = 0;
        bool isPoor = false;  // lately
    };
    Single main, twin;
    Endpoint endpoint;      // the twin's
    bool isUnlike = false;  // it has another format and is of no use

    bool IsOnePoor() const { return main.isPoor || twin.isPoor; }
};

// Lets through what fits the subscription, and keeps the statistics of what comes. The receiver serialises all calls
// but IsReceiving. What is virtual, idle/SecondNetwork.h does for two sockets at once.
class CSxRecvSocket : private CRtpBufferLogic_Callback {
public:
    struct Setup {
        std::string name;
        int kind = kStreamStandard;
        int maxPacketSamples = 0;
        platform::CEvent* readEvent = nullptr;
    };
    struct Status {
        uint32_t interfaceIp = 0;
        int packetRate = 0, warnings = 0;  // gaps in the sequence
    };

    virtual ~CSxRecvSocket() = default;

    virtual void Configure(const Setup& setup);
    void SetInterface(uint32_t address) { interfaceIp_ = address; }
    uint32_t GetInterface() const { return interfaceIp_; }
    virtual void SetPacketBuffers(int packets) { logic_.depth = packets; }
    virtual void SetIgnoreRtpTimestamps(bool on) { logic_.checkTimestamps = !on; }

    // No field of the address is 0 but the payload type.
    virtual bool OpenRecv(const SxStreamPair& address, std::string& errorText);
    virtual void CloseRecv();
    virtual void Maintain(bool force);                         // opens it again when it has failed
    virtual void RestartMeter() { packetRate_.ResetTimer(); }  // which ends its measurement

    // The next packet that waits, valid until the next call.
    virtual std::optional<SxPacketInfo> DoRecv(TickMs now);
    std::optional<SxPacketInfo> HandleDatagram(Bytes datagram, uint32_t senderIp, TickMs now);

    virtual bool IsReceiving(int withinMs) const {
        return lastDatagram_.IsYoungerThan(platform::TickCount(), withinMs);
    }
    virtual bool HasMalformedPackets() const {
        return malformed_.IsYoungerThan(platform::TickCount(), kProblemShownMs);
    }
    Status GetStatus() const { return {interfaceIp_, packetRate_.GetRate(), warnings_}; }
    virtual void ClearWarnings();

    // --- Idle: no program switches these on ---
    virtual std::optional<SxTwinStatus> GetTwinStatus() { return std::nullopt; }
    bool HasGap(int withinMs) const { return gap_.IsYoungerThan(platform::TickCount(), withinMs); }

private:
    struct RecentPacket {
        RtpHeader header;
        size_t payloadBytes = 0;
    };

    void OnPacketEvent(const RtpPacketEvent& event) override;
    void OnGapEvent(const RtpGapEvent& /*gap*/) override {}
    bool Accepts(int payloadType) const;
    std::optional<PcmFormat> FindFormat(const RtpPacket& packet);

    Setup setup_;
    SxStreamAddress address_;
    std::optional<PcmFormat> format_;     // of an address without SDP
    std::array<RecentPacket, 2> recent_;  // newest first; two senders to one group may take turns
    uint32_t interfaceIp_ = 0;
    CSxMulticastSocket socket_;
    CRtpBufferLogic logic_;
    int warnings_ = 0;
    CEventStamp lastDatagram_, malformed_, gap_;
    CMeasureSamplerate packetRate_;
    CSxLog log_;
    std::string loggedError_;
};

}  // namespace aoip
