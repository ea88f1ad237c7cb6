#pragma once

#include "aoip/clock/PtpClockList.h"
#include "aoip/clock/PtpDelayRequests.h"
#include "aoip/clock/SxClockReceiver.h"

namespace aoip {

// A PTP version 2 slave on one or more networks. It follows the best clock that it hears, and is never master itself.
class CSxClockPTP final : public CSxClockReceiver {
public:
    struct Arrival {
        int network = 0;
        uint16_t port = 0;  // ours
        uint32_t sourceIp = 0;
        int64_t timeUs = 0;
    };

    explicit CSxClockPTP(CSxClockListener& listener) : listener_(listener) {}

    // Always true: sockets that fail are tried again by Retake, and shown in the status lines until then.
    bool Open(std::string& errorText, const SxClockNetworks& networks, platform::CEvent* wake) override;
    void Close() override;
    void Poll() override;
    std::vector<SxClockLine> GetStatusLines() const override;
    bool IsReceiving() const override;
    void Retake(bool force) override;

    void SetDomain(int domain);
    void SetDelayReqMulticast(bool on) { sendsMulticast_ = on; }
    uint32_t SendDelayRequest();  // when it is due; returns after how many ms to call again
    void HandleDatagram(Bytes datagram, const Arrival& arrival);

    const CPtpClockList& GetList() const { return list_; }
    int GetDomain() const { return domain_; }
    int GetVersion() const { return version_; }
    bool IsTwoStep() const { return pendingSync_.has_value(); }

private:
    static constexpr std::array kPorts{kPtpEventPort, kPtpGeneralPort};

    struct Network {
        uint32_t ip = 0;
        std::array<CSxClockSocket, kPorts.size()> sockets;
        platform::CSocket sender;
        CEventStamp lastDatagram;
    };
    struct PendingSync {
        uint16_t sequence;
        int64_t arrivalUs;
    };

    void OpenNetwork(int index);
    void FollowMaster();
    void HandleTime(const PtpMessage& message, const Arrival& arrival);
    std::optional<int64_t> FindAgeUs(const PtpMessage& message, const Arrival& arrival);
    SxClockLine DescribeBackup(const CSxPtpClock& clock) const;

    CSxClockListener& listener_;
    platform::CEvent* wake_ = nullptr;
    std::array<Network, std::tuple_size_v<SxClockNetworks>> networks_;
    CPtpClockList list_;
    std::optional<CSxPtpKey> master_;
    std::optional<PendingSync> pendingSync_;  // the master's last Sync, when its time follows in a second message
    CSxClockPTP_DelayReq delayRequests_;
    CSxLog log_;
    CSxSequenceLog sequenceLog_{"PTP synchronized", "PTP resynchronized"};
    int domain_ = 0, version_ = 0;
    bool sendsMulticast_ = false;
};

}  // namespace aoip
