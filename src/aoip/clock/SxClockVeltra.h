#pragma once

#include "aoip/clock/SxClockReceiver.h"

namespace aoip {

// Listens to the Sonaplex network's own clock, on the first network only.
class CSxClockVeltra final : public CSxClockReceiver {
public:
    static constexpr Endpoint kGroup{0xEFC0FF02, 7000};

    explicit CSxClockVeltra(CSxClockListener& listener) : listener_(listener) {}

    bool Open(std::string& errorText, const SxClockNetworks& networks, platform::CEvent* wake) override;
    void Close() override { socket_.Close(); }
    void Poll() override;
    std::vector<SxClockLine> GetStatusLines() const override;
    bool IsReceiving() const override;
    void Retake(bool force) override { socket_.Heal(force); }

    void HandleDatagram(Bytes datagram, uint32_t sourceIp);
    int GetPriority() const { return priority_; }

private:
    CSxClockListener& listener_;
    CSxClockSocket socket_;
    CSxSequenceLog sequenceLog_{"Synchronized", "Resynchronizing"};
    CEventStamp lastPacket_;
    uint32_t sourceIp_ = 0;
    int priority_ = 0;
};

}  // namespace aoip
