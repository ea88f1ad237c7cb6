#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "flashferry/firmware/Profile.h"
#include "flashferry/link/Progress.h"
#include "platform/serial/SerialPort.h"

namespace flashferry {

using Bytes = std::vector<uint8_t>;

// The serial port with what both ways of speaking need of it.
class CLine {
public:
    explicit CLine(CProgress& progress) : progress(progress) {}

    void FlushInput();
    [[nodiscard]] bool Write(std::span<const uint8_t> bytes);  // returns when they have left
    // Fewer bytes after the time. It waits on when the operator cancels: a boot loader that is left in the middle of a
    // block would take the commands of the next upload for data.
    Bytes Read(size_t count, uint32_t limitMs);
    Bytes ReadUnlessCancelled(size_t count, uint32_t limitMs);
    void SendBreak();

    CProgress& progress;
    platform::CSerialPort port;
    int64_t bytesHeard = 0;
    bool isLost = false;  // the adapter is gone

private:
    Bytes Collect(size_t count, uint32_t limitMs, bool heedsCancel);
};

// A device with a boot loader. Every operation logs what it does and how it went.
class CDevice {
public:
    virtual ~CDevice() = default;

    virtual bool CheckDevice() = 0;
    virtual bool CheckDeviceBootstrap() = 0;  // the same, between blocks
    virtual bool CheckInBootstrap() = 0;
    virtual std::optional<DeviceId> GetDeviceId() = 0;
    virtual void EnterBootstrap() = 0;
    virtual int WriteBlock(uint16_t address, std::span<const uint8_t> page) = 0;  // 0, or a code for the operator
    virtual bool ResetDevice() = 0;

    bool isInBootLoader = false;  // as far as we know
};

// Alone on its line.
class CDirectDevice final : public CDevice {
public:
    CDirectDevice(CLine& line, const Profile& profile) : line_(line), profile_(profile) {}

    bool CheckDevice() override;
    bool CheckDeviceBootstrap() override;
    bool CheckInBootstrap() override;
    std::optional<DeviceId> GetDeviceId() override;
    void EnterBootstrap() override;
    int WriteBlock(uint16_t address, std::span<const uint8_t> page) override;
    bool ResetDevice() override;

    // For a node that connects the line to a network.
    bool EnterPassThru();
    void LeavePassThru();

private:
    bool Send(const char* action, const std::string& command);
    bool AwaitAck(uint32_t limitMs);
    int Conclude(int code, const char* outcome);

    CLine& line_;
    const Profile& profile_;
    bool hasBootLoaderBaud_ = false;
};

}  // namespace flashferry
