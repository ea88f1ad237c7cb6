#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <utility>

#include "glimmerout/LcdCommands.h"
#include "platform/serial/SerialPort.h"
#include "platform/threads/Clock.h"

namespace glimmerout {

// The serial line to the module: one command at a time, and its answer. It belongs to one thread.
class CLcdLink {
public:
    struct Setup {
        std::string portName = "COM6";
        uint32_t answerLimitMs = 500;  // beyond the time that a command needs on the line
        std::function<bool()> isStopping = [] { return false; };
        std::function<void(const Packet&)> onPacket = [](const Packet&) {};  // all, asked for or not
    };

    explicit CLcdLink(Setup setup) : setup_(std::move(setup)) {}

    [[nodiscard]] bool Open();
    void Close() { port_.Close(); }
    bool IsOpen() const { return port_.IsOpen(); }  // a port that vanishes closes itself

    // The answer's payload. A command with `retry` is sent up to six times.
    std::optional<Bytes> Send(const CCrystalFontzCommand& command);

    // Waits for no answer. Never cut short, since the module would take what comes next as the rest of a picture.
    bool Write(const CCrystalFontzCommand& command);

private:
    std::optional<Packet> AwaitAnswer(uint8_t type, platform::TickMs sentTick, uint32_t lineMs);
    std::optional<Packet> Receive(uint32_t limitMs);

    const Setup setup_;
    platform::CSerialPort port_;
};

}  // namespace glimmerout
