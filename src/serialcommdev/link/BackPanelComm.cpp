#include "serialcommdev/link/BackPanelComm.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/threads/Clock.h"

namespace serialcommdev {
namespace {

constexpr int kConsoleBasePort = 3290;
constexpr size_t kMaxReceivedBytes = 65536, kMaxResponseBytes = 1024;
constexpr std::string_view kUnrecognized = "ERROR: Unrecognized Command\n\r";
constexpr size_t kTailBytes = kCardLineEnd.size() + kCardOk.size();
constexpr size_t kCharactersPerWord = 12;

struct Board {
    std::string_view name;
    std::string_view usualVersion;  // with which it needs no quietening
};
constexpr Board kBoards[] = {{"Brennmark QM424 Dolby Processor", "1.3"},
                             {"Brennmark QM426 Dolby Processor", "1.0"},
                             {"Brennmark QM468 Management Interface", "1.5"}};
constexpr double kOldestFirmware = 0.2;

double ReadDecimal(std::string_view text) {
    return std::atof(std::string(text).c_str());
}

// What follows the latest echo of a command. Answers that come late or twice stand before it, and are passed over.
std::string_view BehindEcho(std::string_view received, std::string_view echo) {
    const size_t at = received.rfind(echo);
    return at == std::string_view::npos ? std::string_view() : received.substr(at + echo.size());
}

// Bytes that mean nothing to the FPGA, and clock its words out.
std::string MakeReadCommand(int device, size_t words) {
    std::string command = FormatString("s %X", device & 0xFF);
    for (size_t i = 0; i < words; ++i) command += " 05 0a 05 0a";
    return command + "\r";
}

}  // namespace

std::string_view CBackPanelMessage::GetAnswer() const {
    std::string_view answer = response;
    for (const std::string_view tail : {kCardOk, kCardLineEnd}) {
        if (answer.ends_with(tail)) answer.remove_suffix(tail.size());
    }
    return answer;
}

// --- What the reader brings ---

void CBackPanelComm::OnReceive(std::string_view bytes) {
    console_.WriteRaw(bytes);
    const std::scoped_lock lock(receivedLock_);
    received_.append(bytes.substr(0, kMaxReceivedBytes - received_.size()));
    hasReceived_.notify_one();
}

void CBackPanelComm::OnLost() {
    hasReceived_.notify_one();
}

std::string CBackPanelComm::PeekReceived() {
    const std::scoped_lock lock(receivedLock_);
    return received_;
}

std::string CBackPanelComm::TakeReceived() {
    const std::scoped_lock lock(receivedLock_);
    return std::exchange(received_, {});
}

bool CBackPanelComm::AwaitReceived(uint32_t timeoutMs, const std::function<bool(std::string_view)>& isDone) {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::milliseconds kLookAgain{50};
    const Clock::time_point end = Clock::now() + std::chrono::milliseconds(timeoutMs);
    std::unique_lock lock(receivedLock_);
    while (!isDone(received_)) {
        if (Clock::now() >= end || IsLost() || IsCancelled()) return false;
        hasReceived_.wait_until(lock, std::min(end, Clock::now() + kLookAgain));
    }
    return true;
}

void CBackPanelComm::Pause(uint32_t ms) {
    AwaitReceived(ms, [](std::string_view) { return false; });
}

// --- Commands ---

bool CBackPanelComm::SendMessage(CBackPanelMessage& message) {
    const CGrabSimpleMutex guard(&messageLock_, "SendMessage");
    message.response.clear();
    TakeReceived();
    const std::string echo = message.command + std::string(kCardLineEnd);
    bool isRefused = false;
    const auto isAnswered = [&](std::string_view received) {
        const std::string_view reply = BehindEcho(received, echo);
        const size_t okAt = reply.find(kCardOk);
        if (okAt != std::string_view::npos) message.response = reply.substr(0, okAt + kCardOk.size());
        isRefused = reply.ends_with(kUnrecognized);
        return isRefused || !message.response.empty();
    };
    if (!Write(message.command) || !AwaitReceived(message.timeoutMs, isAnswered)) return Fail(false, "QM424 timeout");
    if (message.response.empty()) return Fail(false, "QM424 Unrecognized Command");
    if (message.response.size() > kMaxResponseBytes) return Fail(false, "Invalid response length");
    return true;
}

bool CBackPanelComm::Send(const std::string& command) {
    CBackPanelMessage message{.command = command};
    return SendMessage(message);
}

// --- Identification ---

InitResult CBackPanelComm::InitBoard(const std::string& portName, const std::string& mode, bool needsFpga,
                                     const KeepGoing& keepGoing) {
    keepGoing_ = keepGoing;
    firmwareVersion_ = 0;
    InitResult result = OpenAndIdentify(portName, mode);
    hasFpga_ = result == InitResult::Ready && PingFpga();
    if (result == InitResult::Ready && needsFpga && !hasFpga_) {
        result = Fail(InitResult::NoFpga, "FPGA is not responding to ping.");
    }
    if (result != InitResult::Ready) Close();
    keepGoing_ = {};
    return result;
}

InitResult CBackPanelComm::OpenAndIdentify(const std::string& portName, const std::string& mode) {
    if (console_.GetPort() == 0) {
        CTcpConsoleSettings settings{.name = "CBackPanelComm", .basePort = kConsoleBasePort};
        console_.Start(settings);
    }
    console_.Printf("BackPanelComm open: '%s'\n", mode.c_str());
    if (!Open({.portName = portName, .mode = mode})) {
        error_ = "Couldn't open serial port. \"" + portName + "\"";
        console_.Printf("%s\n", error_.c_str());
        return InitResult::NoLine;
    }
    console_.Printf("Opened\n");

    if (!RecogniseKnownBoard()) {
        if (!AwaitQuiet()) return Fail(InitResult::NoLine, "Board kept talking, couldn't start init sequence.");
        if (const InitResult result = IdentifyOtherBoard(); result != InitResult::Ready) return result;
        (void)Send("h\r");
    }
    (void)Deselect();
    (void)Send("p\r");
    (void)Write("p\r");
    (void)Send("p\r");
    return InitResult::Ready;
}

// Twice, since the first one may only end half a command that the card still holds.
void CBackPanelComm::Nudge(uint32_t betweenMs, uint32_t afterMs) {
    (void)Write("p\r");
    Pause(betweenMs);
    (void)Write("p\r");
    Pause(afterMs);
}

bool CBackPanelComm::RecogniseKnownBoard() {
    Nudge(20, 100);
    TakeReceived();
    (void)Write("i\r");
    Pause(100);
    const std::string reply = TakeReceived();
    for (const Board& board : kBoards) {
        const std::string line = std::string(board.name).append(" Version ").append(board.usualVersion);
        if (reply == "i\r\n\r " + line + "\n\rOk\n\r") firmwareVersion_ = ReadDecimal(board.usualVersion);
    }
    return firmwareVersion_ != 0;
}

// A card that is starting prints dots and is left alone; any other talk is interrupted.
bool CBackPanelComm::AwaitQuiet() {
    constexpr uint32_t kLookMs = 50, kQuietMs = 500, kLimitMs = 15000;
    constexpr std::string_view kDots = "..........";
    const platform::TickMs start = platform::TickCount();
    platform::TickMs lastHeard = start;
    size_t knownBytes = 0;
    while (platform::TickCount() - lastHeard <= kQuietMs && !IsLost() && !IsCancelled()) {
        if (platform::TickCount() - start > kLimitMs) return false;
        Pause(kLookMs);
        const std::string received = PeekReceived();
        if (received.size() > std::exchange(knownBytes, received.size())) lastHeard = platform::TickCount();
        if (received.size() < kDots.size()) continue;
        if (!received.starts_with(kDots)) Nudge(50, 200);
        TakeReceived();
        knownBytes = 0;
    }
    return true;
}

InitResult CBackPanelComm::IdentifyOtherBoard() {
    constexpr size_t kChattyBytes = 255;
    Pause(50);
    Nudge(50, 150);
    TakeReceived();
    Pause(100);
    if (!PeekReceived().empty()) return Fail(InitResult::NotABoard, "Not a QM424 board - Board too chatty (Init 1).");

    (void)Write("i\r");
    const auto hasEnded = [](std::string_view text) { return text.size() >= kChattyBytes || text.ends_with(kCardOk); };
    if (!AwaitReceived(kCardTimeoutMs, hasEnded)) {
        Pause(500);
        return Fail(InitResult::NotABoard, "Not a QM424 board - No response to 'i'.");
    }
    const std::string reply = TakeReceived();
    if (reply.size() < kChattyBytes) return ReadVersion(reply);
    return Fail(InitResult::NotABoard, "Not a QM424 board - Board too chatty (Init 2).");
}

InitResult CBackPanelComm::ReadVersion(std::string_view reply) {
    constexpr std::string_view kVersion = "Version ";
    constexpr size_t kNowhere = std::string_view::npos;
    const Board* const board =
        std::ranges::find_if(kBoards, [&](const Board& known) { return reply.find(known.name) != kNowhere; });
    if (board == std::end(kBoards)) return Fail(InitResult::NotABoard, "Not a QM424 board.");
    reply.remove_prefix(reply.find(board->name));
    const size_t okAt = reply.find(kCardOk);
    if (okAt == kNowhere) return Fail(InitResult::NotABoard, "Not a QM424 board - No 'Ok' response.");
    const size_t versionAt = reply.substr(0, okAt).find(kVersion);
    if (versionAt == kNowhere) return Fail(InitResult::NotABoard, "Not a QM424 board - No version number.");
    firmwareVersion_ = ReadDecimal(reply.substr(versionAt + kVersion.size()));
    if (firmwareVersion_ < kOldestFirmware) return Fail(InitResult::FirmwareTooOld, "QM424 firmware too old!");
    return InitResult::Ready;
}

bool CBackPanelComm::PingFpga() {
    constexpr int kTries = 5;
    for (int i = 0; i < kTries && !IsCancelled(); ++i) {
        CBackPanelSPIMessage ping{.address = kIdentityRegister};
        if (SendSPIMessage(ping, kMaxRegisterReplyWords) == SpiResult::Ok && ping.response[1] == kFpgaIdentity) {
            return true;
        }
        Pause(10);
    }
    return false;
}

// --- FPGA ---

SpiResult CBackPanelComm::SendSPIMessage(CBackPanelSPIMessage& message, size_t maxResponseWords) {
    constexpr size_t kMaxDataWords = 1022, kWordsPerLine = 8;
    message.response.clear();
    if (message.data.size() > kMaxDataWords) return Fail(SpiResult::CommandFailed, "SPI message too long.");
    (void)Deselect();

    const std::vector<uint32_t> frame = BuildSPIFrame(message.address, message.data);
    for (size_t first = 0; first < frame.size(); first += kWordsPerLine) {
        CBackPanelMessage line{.command = FormatString("s %X ", message.device), .timeoutMs = message.timeoutMs};
        for (const uint32_t word : std::span(frame).subspan(first, std::min(kWordsPerLine, frame.size() - first))) {
            AppendFormat(line.command, "%02X %02X %02X %02X ", word >> 24, word >> 16 & 0xFF, word >> 8 & 0xFF,
                         word & 0xFF);
        }
        line.command += '\r';
        if (!SendMessage(line)) return SpiResult::CommandFailed;
    }
    const SpiResult result = message.expectsResponse ? ReadSPIResponse(message, maxResponseWords) : SpiResult::Ok;
    if (result != SpiResult::Ok) return result;
    return Deselect() ? SpiResult::Ok : SpiResult::DeselectFailed;
}

SpiResult CBackPanelComm::ReadSPIResponse(CBackPanelSPIMessage& message, size_t maxResponseWords) {
    constexpr size_t kWordsPerRead = 16;
    constexpr uint32_t kIdleBus = 0xFFFFFFFF;
    CBackPanelMessage head{.command = MakeReadCommand(message.device, 2), .timeoutMs = message.timeoutMs};
    if (!SendMessage(head)) return SpiResult::CommandFailed;
    if (head.response.size() != 2 * kCharactersPerWord + kTailBytes) {
        return Fail(SpiResult::BadHeader, "QM424 returned invalid response -- wrong length");
    }
    const auto header = ParseHexWord(head.GetAnswer().substr(kCharactersPerWord));
    if (!header) return Fail(SpiResult::BadHeader, "QM424 returned invalid response -- not a hex string");
    if (*header == kIdleBus) return Fail(SpiResult::BadHeader, "No SPI device -- received 0xFFFFFFFF");

    const size_t length = *header >> 16 & 0x3FFF;
    if (length > maxResponseWords) return Fail(SpiResult::TooLong, "Response longer than max_response_length.");
    if (length < 2) return Fail(SpiResult::TooShort, "SPI device returned invalid response -- too short.");
    std::vector<uint32_t>& words = message.response;
    words.push_back(*header);
    while (words.size() < length) {
        if (ReadSPIWords(message.device, std::min(kWordsPerRead, length - words.size()), words) != SpiResult::Ok) {
            return SpiResult::ReadFailed;
        }
    }
    return SPIChecksum(words) == 0 ? SpiResult::Ok : Fail(SpiResult::BadChecksum, "SPI response CRC error");
}

SpiResult CBackPanelComm::ReadSPIWords(int device, size_t count, std::vector<uint32_t>& words) {
    CBackPanelMessage read{.command = MakeReadCommand(device, count)};
    if (!SendMessage(read)) return SpiResult::ReadFailed;
    if (read.response.size() != count * kCharactersPerWord + kTailBytes) {
        return Fail(SpiResult::BadHeader, "QM424 returned invalid response -- not the right length");
    }
    for (size_t i = 0; i < count; ++i) {
        const auto word = ParseHexWord(read.GetAnswer().substr(i * kCharactersPerWord));
        if (!word) return Fail(SpiResult::NotHex, "QM424 returned invalid response -- not a hex string");
        words.push_back(*word);
    }
    return SpiResult::Ok;
}

// --- QM432 ---

bool CBackPanelComm::ClockThroughQM432(const std::string& hexBytes, CDolbySPIParser& parser) {
    CBackPanelMessage line{.command = FormatString("s %02x ", kQm432Device) + hexBytes + "\r"};
    if (!SendMessage(line)) return false;
    parser.ParseDolbySPIBytes(line.GetAnswer());
    return true;
}

DolbyResult CBackPanelComm::SendDolbySPIMessage(CDolbySPIMessage& message, size_t maxResponseBytes) {
    constexpr size_t kSpareBytes = 512;
    constexpr int kGracePolls = 4;  // for an answer that has begun, beyond the time-out
    constexpr char kFiller[] = "FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF";
    message.response.clear();
    (void)Deselect();

    CDolbySPIParser parser(sequence_, maxResponseBytes + kSpareBytes);
    std::string packet;
    for (const uint8_t byte : BuildDolbySPIPacket(sequence_++, message.type, message.payload)) {
        AppendFormat(packet, "%02x ", byte);
    }
    if (!ClockThroughQM432(packet, parser)) return DolbyResult::CommandFailed;

    const platform::TickMs start = platform::TickCount();
    std::optional<int> gracePolls;
    while (!parser.IsComplete()) {
        if (platform::TickCount() - start >= message.timeoutMs && gracePolls.value_or(0) <= 0) {
            return Fail(DolbyResult::NoResponse, "No DolbySPI response packet -- Timeout");
        }
        if (!gracePolls && parser.IsInsidePacket()) gracePolls = kGracePolls;
        if (!ClockThroughQM432(kFiller, parser)) return DolbyResult::CommandFailed;
        if (gracePolls) --*gracePolls;
    }
    if (!parser.HasGoodCrc()) return Fail(DolbyResult::BadCrc, "DolbySPI response packet CRC error!");
    message.response = parser.GetResponse();
    if (message.response.size() <= maxResponseBytes) return DolbyResult::Ok;
    return Fail(DolbyResult::NoResponse, "DolbySPI response beyond specified max length");
}

QM432Result CBackPanelComm::SendQM432Parameters(const CQM432_SetParameterHandler& batch) {
    constexpr uint8_t kSetType = 2, kSetResponseType = 0x82;
    constexpr size_t kStatusBytes = 4, kSpareBytes = 16;
    const size_t statusBytes = static_cast<size_t>(batch.GetCount()) * kStatusBytes;
    CDolbySPIMessage message{.type = kSetType, .payload = batch.GetPayload()};
    if (SendDolbySPIMessage(message, statusBytes + kSpareBytes) != DolbyResult::Ok) return QM432Result::TransferFailed;

    const Bytes& response = message.response;
    if (response.front() != kSetResponseType) {
        return Fail(QM432Result::TransferFailed,
                    FormatString("432_SetParam: Wrong Response! 0x%X instead of 0x82.", response.front()));
    }
    if (response.size() != statusBytes + 1) {
        return Fail(QM432Result::TransferFailed,
                    FormatString("432_SetParam: Wrong number of bytes returned. numparams=%i, rl=%zu, expected=%zu",
                                 batch.GetCount(), response.size(), statusBytes + 1));
    }
    std::string refusals;
    for (size_t at = 1; at < response.size(); at += kStatusBytes) {
        if (response[at] == 0) continue;
        AppendFormat(refusals, "S:%X I:%X P:%X T:%X ", response[at], response[at + 1], response[at + 2],
                     response[at + 3]);
    }
    return refusals.empty() ? QM432Result::Ok : Fail(QM432Result::Refused, "432_SetParam error: " + refusals);
}

}  // namespace serialcommdev
