#pragma once

#include "aoip/clock/SxClockReceiver.h"

namespace aoip {

// Listens to the Sonaplex network's own clock, on the primary interface only.
class CSxClockVeltra final : public CSxClockReceiver {
public:
    static constexpr Endpoint kGroup{0xEFC0FF02, 7000};

    explicit CSxClockVeltra(CSxClockListener& listener) : listener_(listener) {}

    bool Open(std::string& errorText, const PerStream<uint32_t>& interfaces, platform::CEvent* wake) override;
    void Close() override { socket_.Close(); }
    void Poll() override;
    std::vector<SxClockLine> GetStatusLines() const override;
    bool IsReceiving(Stream stream) const override;
    void Retake(bool force, Stream stream) override;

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
