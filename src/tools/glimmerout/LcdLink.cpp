#include "glimmerout/LcdLink.h"

#include <algorithm>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace glimmerout {
namespace {

constexpr platform::SerialMode kMode = {.baud = 9600};
constexpr int kMostSends = 6;
constexpr uint32_t kWriteGraceMs = 5000;  // beyond the time that the bytes need on the line
constexpr uint32_t kPacketGapMs = 100;    // a longer silence inside a packet means that a byte was lost

uint32_t GetLineMs(const CCrystalFontzCommand& command) {
    constexpr uint32_t kBitsPerByte = 10;
    return static_cast<uint32_t>(command.data.size() + command.trailer.size()) * kBitsPerByte * 1000 / kMode.baud;
}

}  // namespace

bool CLcdLink::Open() {
    Close();
    return port_.Open(setup_.portName, kMode) == platform::SerialOpenResult::Opened;
}

bool CLcdLink::Write(const CCrystalFontzCommand& command) {
    if (IsOpen() && port_.Write(command.Encode(), kWriteGraceMs) && port_.Drain(kWriteGraceMs)) return true;
    Close();
    return false;
}

std::optional<Bytes> CLcdLink::Send(const CCrystalFontzCommand& command) {
    for (int sends = 0; sends < (command.retry ? kMostSends : 1) && !setup_.isStopping(); ++sends) {
        while (Receive(0)) continue;  // late answers to earlier commands
        const platform::TickMs sentTick = platform::TickCount();
        if (!Write(command)) break;
        // An adapter with a buffer of its own reports bytes as sent that have yet to cross the line.
        const uint32_t lineMs = std::max(GetLineMs(command), platform::TickCount() - sentTick);
        const std::optional<Packet> answer = AwaitAnswer(command.type, sentTick, lineMs);
        if (answer && answer->type == (command.type | kAnswerBits)) return answer->payload;
        if (answer) DebugPrintf("NAK\n");
        if (!answer && command.retry) DebugPrintf("\nRETRY SEND\n");
    }
    return std::nullopt;
}

// Waits on behind a stray packet: a second send would bring a second answer, which the next command takes for its own.
std::optional<Packet> CLcdLink::AwaitAnswer(uint8_t type, platform::TickMs sentTick, uint32_t lineMs) {
    const uint32_t limitMs = lineMs + setup_.answerLimitMs * (type == kStoreBootState ? 2 : 1);
    for (uint32_t elapsedMs = 0; elapsedMs < limitMs && IsOpen() && !setup_.isStopping();
         elapsedMs = platform::TickCount() - sentTick) {
        std::optional<Packet> packet = Receive(std::min(limitMs - elapsedMs, kPacketGapMs));
        if (!packet) continue;
        if (packet->type == (type | kAnswerBits) || packet->type == (type | kErrorBits)) return packet;
        DebugPrintf("INVALID RESPONSE: Command type was %02x, ack type %02x\n", type, packet->type);
    }
    return std::nullopt;
}

// The limit is that for a packet's first byte. None also for a damaged packet.
std::optional<Packet> CLcdLink::Receive(uint32_t limitMs) {
    CPacketParser parser;
    do {
        uint8_t byte = 0;
        const std::optional<size_t> count = port_.Read({&byte, 1}, parser.IsInsidePacket() ? kPacketGapMs : limitMs);
        if (!count) Close();
        if (count != 1) break;
        if (std::optional<Packet> packet = parser.Add(byte)) {
            setup_.onPacket(*packet);
            return packet;
        }
    } while (parser.IsInsidePacket());
    return std::nullopt;
}

}  // namespace glimmerout
