#pragma once

#include <map>
#include <optional>
#include <string>

#include "flashferry/link/Device.h"

namespace flashferry {

struct Node {
    uint8_t type = 0;  // its answer to a ping
    std::string name;
};
using Nodes = std::map<int, Node>;  // by number, 1 to 253

// A multi-master network on an RS-485 line, on which only the holder of the token may speak; and, as a device, the
// node of it that is to get firmware.
class CNetwork final : public CDevice {
public:
    CNetwork(CLine& line, int targetNode) : line_(line), target_(static_cast<uint8_t>(targetNode)) {}

    [[nodiscard]] bool WaitForToken();
    void PassToken(const Nodes& nodes);
    Nodes ScanNetwork();

    bool CheckDevice() override;
    bool CheckDeviceBootstrap() override;
    bool CheckInBootstrap() override;
    std::optional<DeviceId> GetDeviceId() override;
    void EnterBootstrap() override;
    int WriteBlock(uint16_t address, std::span<const uint8_t> page) override;
    bool ResetDevice() override;

private:
    struct Frame {
        uint8_t destination = 0, source = 0, command = 0;
        Bytes payload;
    };

    bool SendFrame(uint8_t node, uint8_t command, const Bytes& payload = {});
    std::optional<Frame> ReceiveFrame(uint32_t limitMs);
    // The node's answer when it acknowledges.
    std::optional<Frame> Transaction(uint8_t node, uint8_t command, uint32_t limitMs, const Bytes& payload = {});
    std::optional<Frame> Ask(const char* action, uint8_t command, uint32_t limitMs, const Bytes& payload = {});
    uint8_t GetTargetAddress() const;
    void Log(const std::string& action) { line_.progress.LogLine("(Multi-master) " + action); }

    CLine& line_;
    const uint8_t target_;
    uint8_t tokenGiver_ = 0;
};

}  // namespace flashferry
