#include "flashferry/link/Device.h"

#include <algorithm>
#include <numeric>

#include "platform/threads/Clock.h"

namespace flashferry {
namespace {

constexpr uint8_t kAckByte = 0x06;
constexpr uint32_t kQuickMs = 100, kSlowMs = 1000, kWriteGraceMs = 250, kBreakMs = 250;
constexpr uint32_t kQuietMs = 2, kLookForCancelMs = 50;

Bytes LowByteFirst(unsigned word) {
    return {static_cast<uint8_t>(word), static_cast<uint8_t>(word >> 8)};
}

}  // namespace

// --- The line ---

void CLine::FlushInput() {
    const platform::TickMs start = platform::TickCount();
    while (!Read(1, kQuietMs).empty() && platform::TickCount() - start < kQuickMs) port.DiscardInput();
}

bool CLine::Write(std::span<const uint8_t> bytes) {
    return port.Write(bytes, kWriteGraceMs) && port.Drain(kWriteGraceMs);
}

Bytes CLine::Read(size_t count, uint32_t limitMs) {
    return Collect(count, limitMs, false);
}

Bytes CLine::ReadUnlessCancelled(size_t count, uint32_t limitMs) {
    return Collect(count, limitMs, true);
}

Bytes CLine::Collect(size_t count, uint32_t limitMs, bool heedsCancel) {
    Bytes bytes(count);
    size_t got = 0;
    const platform::TickMs start = platform::TickCount();
    for (uint32_t passedMs = 0;
         got < count && passedMs < limitMs && !isLost && !(heedsCancel && progress.IsCancelled());
         passedMs = platform::TickCount() - start) {
        const auto more = port.Read(std::span(bytes).subspan(got), std::min(limitMs - passedMs, kLookForCancelMs));
        isLost = !more;
        got += more.value_or(0);
    }
    bytesHeard += static_cast<int64_t>(got);
    bytes.resize(got);
    return bytes;
}

void CLine::SendBreak() {
    progress.LogLine("Sending break.");
    port.SetBreak(true);
    platform::SleepMs(kBreakMs);
    port.SetBreak(false);
}

// --- A device alone on it ---

bool CDirectDevice::Send(const char* action, const std::string& command) {
    line_.FlushInput();
    line_.progress.LogLine(action);
    if (line_.Write(Bytes(command.begin(), command.end()))) return true;
    line_.progress.LogAppend(" Critically Failed: Unable to write to com port.");
    return false;
}

bool CDirectDevice::AwaitAck(uint32_t limitMs) {
    const Bytes answer = line_.Read(1, limitMs);
    if (answer.empty()) return Conclude(false, " Failed: Timeout.");
    return answer[0] == kAckByte ? Conclude(true, " Success.") : Conclude(false, " Failed: Recieved byte, not an ACK.");
}

int CDirectDevice::Conclude(int code, const char* outcome) {
    line_.progress.LogAppend(outcome);
    return code;
}

bool CDirectDevice::CheckDevice() {
    return Send("Checking for device...", profile_.prefix + profile_.checkDevice) && AwaitAck(kQuickMs);
}

bool CDirectDevice::CheckDeviceBootstrap() {
    return Send("Checking for device (bootstrap)...", profile_.prefix + profile_.checkInBootLoader) &&
           AwaitAck(kQuickMs);
}

bool CDirectDevice::CheckInBootstrap() {
    if (!Send("Checking if we are in bootstrap...", profile_.prefix + profile_.askBootLoader)) return false;
    const Bytes answer = line_.Read(1, kQuickMs);
    isInBootLoader = answer == (profile_.isBootLoaderSilent ? Bytes() : Bytes{kAckByte});
    return Conclude(isInBootLoader, isInBootLoader ? " In bootstrap." : " Not in bootstrap.");
}

std::optional<DeviceId> CDirectDevice::GetDeviceId() {
    if (!Send("Getting device ID...", profile_.prefix + profile_.getId)) return {};
    const Bytes id = line_.Read(std::tuple_size_v<DeviceId>, kQuickMs);
    const bool isWhole = id.size() == std::tuple_size_v<DeviceId>;
    line_.progress.LogAppend(isWhole ? " Success." : " Failed: Timeout.");
    return isWhole ? std::optional(DeviceId{id[0], id[1], id[2], id[3]}) : std::nullopt;
}

void CDirectDevice::EnterBootstrap() {
    if (!Send("Entering bootstrap (there is no response for this).", profile_.prefix + profile_.enterBootLoader))
        return;
    isInBootLoader = true;
    if (hasBootLoaderBaud_ || profile_.bootLoaderBaud == profile_.mode.baud) return;
    platform::SleepMs(kQuickMs);
    platform::SerialMode mode = profile_.mode;
    mode.baud = profile_.bootLoaderBaud;
    hasBootLoaderBaud_ = line_.port.SetMode(mode);
}

int CDirectDevice::WriteBlock(uint16_t address, std::span<const uint8_t> page) {
    constexpr char kCutShort[] = " Critically Failed: Wrong number of bytes written to com port!";
    constexpr size_t kAnswerBytes = 3;
    if (!Send("Writing to device...", profile_.prefix + profile_.writeBlock)) return -1;
    if (!line_.Write(LowByteFirst(address))) return Conclude(-2, " Critically Failed: Unable to write to com port!");
    const Bytes invitation = line_.Read(1, kSlowMs);
    if (invitation.empty()) return Conclude(4, " Failed: Timeout waiting for ACK to send.");
    if (invitation[0] != kAckByte) return Conclude(1, " Failed: Recieved byte, not an ACK (before data sent).");

    if (!line_.Write(page)) return Conclude(-3, kCutShort);
    if (!line_.Write(LowByteFirst(std::accumulate(page.begin(), page.end(), 0U)))) return Conclude(-4, kCutShort);
    const Bytes answer = line_.Read(kAnswerBytes, kSlowMs);
    if (answer.size() < kAnswerBytes) return Conclude(2, " Failed: Timeout after data sent.");
    return answer[0] == kAckByte ? Conclude(0, " Success.")
                                 : Conclude(3, " Failed: Recieved byte, not an ACK. (after data sent)");
}

bool CDirectDevice::ResetDevice() {
    return Send("Resetting device...", profile_.prefix + profile_.leaveBootLoader) && AwaitAck(kSlowMs);
}

bool CDirectDevice::EnterPassThru() {
    return Send("Entering pass-thru mode...", ">P") && AwaitAck(kQuickMs);
}

void CDirectDevice::LeavePassThru() {
    Send("Leaving pass-thru mode (there is no response to this).", "leave passthru mode");
}

}  // namespace flashferry
