#include "flashferry/link/Network.h"

#include <algorithm>
#include <numeric>

#include "nfcommonlib/data/numbers/LittleEndian.h"
#include "platform/threads/Clock.h"

// A frame: ">", destination, length of the payload (16 bits), source, command, payload, and the 16-bit sum of all that
// but the first byte.
namespace flashferry {
namespace {

enum Address : uint8_t { kOurself = 0, kLastNode = 253, kBootLoader = 254, kEverybody = 255 };
enum Command : uint8_t {
    kAck = 1,
    kAckOfBootLoader = 3,
    kToken = '!',
    kEnterBootLoader = 'B',
    kGetId = 'I',
    kPing = 'P',
    kGetName = 'V',
    kWrite = 'W',
};

constexpr uint8_t kStart = '>';
constexpr size_t kHeadBytes = 5, kSumBytes = 2, kLongestPayload = 2040, kNameBytes = 32;
constexpr uint32_t kNetworkQuickMs = 100, kNetworkSlowMs = 1000, kSilenceMs = 3000, kScanMs = 5000, kTokenMs = 30000;

uint16_t Sum(std::span<const uint8_t> bytes) {
    return static_cast<uint16_t>(std::accumulate(bytes.begin(), bytes.end(), 0U));
}

class CStopwatch {
public:
    uint32_t LeftOf(uint32_t limitMs) const { return limitMs - std::min(limitMs, platform::TickCount() - start_); }

private:
    const platform::TickMs start_ = platform::TickCount();
};

}  // namespace

// --- Frames ---

bool CNetwork::SendFrame(uint8_t node, uint8_t command, const Bytes& payload) {
    Bytes frame(1 + kHeadBytes + payload.size() + kSumBytes);
    std::ranges::copy(std::array<uint8_t, 1 + kHeadBytes>{kStart, node, 0, 0, kOurself, command}, frame.begin());
    WriteLittleEndian(frame, 2, static_cast<uint16_t>(payload.size()));
    std::ranges::copy(payload, frame.begin() + 1 + kHeadBytes);
    WriteLittleEndian(frame, frame.size() - kSumBytes, Sum(std::span(frame).subspan(1)));
    line_.FlushInput();
    return line_.Write(frame);
}

// The next sound one, whomever it is for.
std::optional<CNetwork::Frame> CNetwork::ReceiveFrame(uint32_t limitMs) {
    const CStopwatch watch;
    const auto read = [&](size_t count) { return line_.ReadUnlessCancelled(count, watch.LeftOf(limitMs)); };
    for (Bytes start; !(start = read(1)).empty();) {
        if (start[0] != kStart) continue;
        const Bytes head = read(kHeadBytes);
        if (head.size() < kHeadBytes) break;
        const size_t length = ReadLittleEndian<uint16_t>(head, 1);
        if (length > kLongestPayload) continue;
        Bytes payload = read(length);
        const Bytes sum = read(kSumBytes);
        if (sum.size() < kSumBytes) break;
        if (ReadLittleEndian<uint16_t>(sum, 0) != static_cast<uint16_t>(Sum(head) + Sum(payload))) continue;
        return Frame{head[0], head[3], head[4], std::move(payload)};
    }
    return {};
}

std::optional<CNetwork::Frame> CNetwork::Transaction(uint8_t node, uint8_t command, uint32_t limitMs,
                                                     const Bytes& payload) {
    if (!SendFrame(node, command, payload)) return {};
    const CStopwatch watch;
    while (std::optional<Frame> answer = ReceiveFrame(watch.LeftOf(limitMs))) {
        if (answer->source != node || answer->destination != kOurself) continue;
        return answer->command == kAck || answer->command == kAckOfBootLoader ? answer : std::nullopt;
    }
    return {};
}

// --- The token and the nodes ---

bool CNetwork::WaitForToken() {
    Log("Waiting for token...");
    line_.bytesHeard = 0;
    for (const CStopwatch watch; watch.LeftOf(kTokenMs) > 0;) {
        if (line_.progress.IsCancelled() || line_.isLost) return false;
        if (line_.bytesHeard == 0 && watch.LeftOf(kSilenceMs) == 0) {
            line_.progress.LogAppend(" No network traffic, I'm picking token up off the ground.");
            return true;
        }
        const std::optional<Frame> frame = ReceiveFrame(kNetworkSlowMs);
        if (!frame || (frame->destination != kOurself && frame->destination != kEverybody)) continue;
        if (frame->command == kToken || frame->command == kPing) SendFrame(frame->source, kAck);
        if (frame->command != kToken) continue;
        tokenGiver_ = frame->source;
        line_.progress.LogAppend(" Got the token!");
        return true;
    }
    line_.progress.LogAppend(" Never received the token, I was ignored!");
    return false;
}

// To the first node that runs its application; the one that was just programmed does not.
void CNetwork::PassToken(const Nodes& nodes) {
    const auto next = std::ranges::find_if(nodes, [this](const auto& node) {
        return node.second.type == kAck && !(isInBootLoader && node.first == target_);
    });
    Log("Passing the token...");
    const bool isPassed =
        Transaction(next == nodes.end() ? tokenGiver_ : next->first, kToken, kNetworkSlowMs).has_value();
    line_.progress.LogAppend(isPassed ? " Token passed." : " Failed to pass token.");
}

Nodes CNetwork::ScanNetwork() {
    Log("Scanning network nodes.");
    Nodes nodes;
    SendFrame(kEverybody, kPing);
    const CStopwatch watch;
    while (const std::optional<Frame> frame = ReceiveFrame(watch.LeftOf(kScanMs))) {
        const bool isOfNode = frame->source != kOurself && frame->source <= kLastNode;
        if (isOfNode && frame->destination == kOurself) nodes[frame->source].type = frame->command;
    }
    for (auto& [number, node] : nodes) {
        const std::optional<Frame> answer = Transaction(number, kGetName, kNetworkSlowMs);
        if (!answer) continue;
        const auto name = std::span(answer->payload).first(std::min(answer->payload.size(), kNameBytes));
        node.name.assign(name.begin(), std::ranges::find(name, 0));
    }
    return nodes;
}

// --- The node that is programmed ---

uint8_t CNetwork::GetTargetAddress() const {
    return isInBootLoader ? uint8_t{kBootLoader} : target_;
}

std::optional<CNetwork::Frame> CNetwork::Ask(const char* action, uint8_t command, uint32_t limitMs,
                                             const Bytes& payload) {
    Log(action);
    std::optional<Frame> answer = Transaction(GetTargetAddress(), command, limitMs, payload);
    line_.progress.LogAppend(answer ? " Success." : " Failed.");
    return answer;
}

bool CNetwork::CheckDevice() {
    return Ask("Checking for device...", kPing, kNetworkQuickMs).has_value();
}

bool CNetwork::CheckDeviceBootstrap() {
    return Ask("Checking for device (bootstrap)...", kPing, kNetworkQuickMs).has_value();
}

bool CNetwork::CheckInBootstrap() {
    Log("Checking if we are in bootstrap...");
    const std::optional<Frame> answer = Transaction(GetTargetAddress(), kPing, kNetworkSlowMs);
    isInBootLoader = answer && answer->command == kAckOfBootLoader;
    line_.progress.LogAppend(isInBootLoader ? " In bootstrap." : " Not in bootstrap.");
    return isInBootLoader;
}

std::optional<DeviceId> CNetwork::GetDeviceId() {
    const std::optional<Frame> answer = Ask("Getting device ID...", kGetId, kNetworkSlowMs);
    if (!answer || answer->payload.size() < std::tuple_size_v<DeviceId>) return {};
    return DeviceId{answer->payload[0], answer->payload[1], answer->payload[2], answer->payload[3]};
}

void CNetwork::EnterBootstrap() {
    Log("Entering bootstrap (there is no response for this).");
    SendFrame(GetTargetAddress(), kEnterBootLoader);
    isInBootLoader = true;
}

int CNetwork::WriteBlock(uint16_t address, std::span<const uint8_t> page) {
    Bytes payload(sizeof address + page.size());
    WriteLittleEndian(payload, 0, address);
    std::ranges::copy(page, payload.begin() + sizeof address);
    return Ask("Writing to device...", kWrite, kNetworkSlowMs, payload) ? 0 : 1;
}

// The network has no command that ends a boot loader, so the node waits there until somebody cycles its power.
bool CNetwork::ResetDevice() {
    Log("Resetting device... done. (there is no reset code written)");
    return false;
}

}  // namespace flashferry
