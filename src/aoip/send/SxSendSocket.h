#pragma once

#include <atomic>
#include <optional>

#include "aoip/wire/NetworkOrder.h"
#include "aoip/wire/Sdp.h"
#include "aoip/wire/StreamAddress.h"
#include "aoip/wire/SxLog.h"
#include "nfcommonlib/audio/rates/SamplerateCounter.h"
#include "nfcommonlib/net/QwaveFlow.h"

namespace aoip {

inline constexpr size_t kRawHeaderBytes = 28;  // IPv4 and UDP

// Fills the first bytes of a datagram whose RTP packet stands behind them.
void WriteRawHeaders(std::span<uint8_t> datagram, uint32_t sourceIp, Endpoint destination, uint16_t sequence);

// A switch of the installation, for service staff.
int ReadRegistrySwitch(const char* name, int whenMissing);

struct SxSendSocketSetup {
    std::string name;
    int kind = kStreamStandard;
    bool prefersRaw = true;  // our own headers carry the sequence number as the IP id; it needs a right
};

// Sends one stream, marked for priority. The sender serialises all calls but the two that ask for an impairment. What
// is virtual, idle/SecondNetwork.h does for two sockets at once.
class CSxSendSocket {
public:
    struct Status {
        int errors = 0, lastError = 0, packetRate = 0;
        bool hasRecentError = false, isSending = false;
    };

    virtual ~CSxSendSocket() = default;

    virtual void Configure(const SxSendSocketSetup& setup);
    virtual bool OpenSocket(uint32_t interfaceIp, std::string& errorText, int bufferBytes);
    virtual void Reopen(bool force);  // else only when the last try has failed
    virtual void Close();             // until OpenSocket
    virtual void SetDestination(const EndpointPair& destination);

    // The packet stands behind kRawHeaderBytes of room.
    virtual bool Send(std::span<uint8_t> datagram, uint16_t sequence);

    bool IsOpen() const { return socket_.IsOpen() && destination_.ip != 0; }
    virtual Status GetStatus() const;
    virtual void ResetCounters();

    // --- Idle: no program switches these on ---
    void SetDropPacketCount(int packets) { packetsToDrop_ = packets; }  // these two are for testing receivers
    void SetDelayPacket(int byPackets) { delayRequest_ = byPackets; }
    virtual void RestartMeter() { packetRate_.ResetTimer(); }
    virtual void SetTwinPayloadType(int /*type*/) {}  // 0: that of the stream
    virtual std::optional<SxSdpOffer::Media> GetTwinMedia(int /*payloadType*/) const { return std::nullopt; }

private:
    void LogOutcome(int level, const std::string& line);
    void JoinOwnGroup();
    void MarkPriority(size_t rtpBytes);
    void ReleaseDelayedPacket(uint16_t sequence);
    bool Impair(Bytes datagram, uint16_t sequence);
    bool Transmit(Bytes datagram);
    std::string GetLogName() const;

    SxSendSocketSetup setup_;
    Endpoint destination_{0, kDefaultRtpPort};
    uint32_t interfaceIp_ = 0;
    int bufferBytes_ = 0;
    platform::CSocket socket_;
    platform::CSocket returnSocket_;  // never read: some switches flood a group that has no member
    CQwaveFlow flow_;
    bool isRaw_ = false;
    int markedDscp_ = -1;

    std::atomic<int> packetsToDrop_{0}, delayRequest_{0};
    int delayLeft_ = 0;
    std::vector<uint8_t> delayed_;
    uint16_t delayedSequence_ = 0;

    int errors_ = 0, lastError_ = 0;
    bool hasSent_ = false;
    CEventStamp lastSend_, lastErrorTime_;
    CMeasureSamplerate packetRate_;
    std::string loggedOutcome_;  // of opening, on the present interface
    CSxLog log_;
    CLogThrottle throttle_;
};

}  // namespace aoip
