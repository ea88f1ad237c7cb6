#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/threads/Event.h"

// Serial lines: raw bytes, no flow control, DTR and RTS on.
//
// Programs name a port "COM3". What that is on this computer stands in the machine's registry, for all programs:
//     [SOFTWARE\ZiVudidu\SerialPorts]
//     COM3=text:/dev/serial/by-id/usb-...
// The table is empty until somebody fills it, so that no program ever writes to a device that it found by itself.
namespace platform {

// The device behind a name of the table, in any case; a name that begins with "/" is the device itself. Else empty.
std::string FindSerialDevice(std::string_view name);

// The n of every "COMn" in the table whose device is present, in rising order.
std::vector<int> ListSerialPorts();

// Enters a name into the table.
[[nodiscard]] bool SetSerialDevice(std::string_view name, const std::string& device);

struct SerialMode {
    uint32_t baud = 9600;  // any rate that the adapter can make
    char parity = 'N';     // N, E, O, M or S
    int dataBits = 8;      // 5 to 8
    int stopBits = 1;      // 1 or 2

    bool operator==(const SerialMode&) const = default;
};

// Reads "115200,n,8,1". Fields that are missing at the end keep their defaults.
std::optional<SerialMode> ParseSerialMode(std::string_view text);

enum class SerialOpenResult { Opened, NoSuchPort, Unavailable /* taken, forbidden, or no serial line */, ModeRefused };

// One thread may read while another writes. Open, Close and SetMode must not run beside anything else.
class CSerialPort {
public:
    CSerialPort() = default;
    ~CSerialPort() { Close(); }
    CSerialPort(const CSerialPort&) = delete;
    CSerialPort& operator=(const CSerialPort&) = delete;

    // For this object alone, with empty buffers.
    [[nodiscard]] SerialOpenResult Open(std::string_view name, const SerialMode& mode);

    // What was written gets up to a second to leave.
    void Close();
    bool IsOpen() const { return fd_ >= 0; }

    // What was written before still leaves in the old mode.
    [[nodiscard]] bool SetMode(const SerialMode& mode);

    // Waits for the first byte and returns the number of those that are there. 0 after the time, or when `stop` was
    // signalled. No value when the port is closed or gone (an adapter unplugged): that returns at once, again and
    // again, until the port is opened anew.
    [[nodiscard]] std::optional<size_t> Read(std::span<uint8_t> bytes, uint32_t timeoutMs, CEvent* stop = nullptr);

    // True when the driver has taken all bytes. It gets the time that they need on the line, and `graceMs` more.
    [[nodiscard]] bool Write(std::span<const uint8_t> bytes, uint32_t graceMs, CEvent* stop = nullptr);
    [[nodiscard]] bool Write(std::string_view text, uint32_t graceMs, CEvent* stop = nullptr);

    // True when the driver has nothing left to send: the moment from which a slow line's answer can be expected.
    [[nodiscard]] bool Drain(uint32_t graceMs, CEvent* stop = nullptr);

    void DiscardInput();
    void DiscardOutput();
    void SetBreak(bool held);

private:
    uint32_t LineTimeMs(size_t byteCount) const;
    size_t UnsentBytes() const;

    int fd_ = -1;
    SerialMode mode_;
    CEvent readable_, writable_;
};

}  // namespace platform
