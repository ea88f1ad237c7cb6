#include "serialcommdev/cards/QM424_Handler.h"

#include <utility>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace serialcommdev {
namespace {

constexpr int kAboveNormalPriority = 1;
constexpr int kFreezeLimitMs = 60000;  // a dead card costs a second for each command
constexpr uint32_t kPassMs = 50;
constexpr int kLoggedTries = 20;

// The queue rests from the second of each pair on, until the card has been served.
constexpr uint32_t kPetMs = 3000, kPetBeforeQueueMs = 2000;
constexpr uint32_t kGpioMs = 250, kGpioBeforeQueueMs = 500;

uint32_t Since(platform::TickMs time) {
    return platform::TickCount() - time;
}

// "12 ab 00" as three bytes.
std::string DecodeHexReply(std::string_view text) {
    std::string bytes;
    for (size_t at = 0; at < text.size(); at += 3) {
        const auto byte = ParseHexByte(text.substr(at));
        if (!byte || (at + 2 < text.size() && text[at + 2] != ' ')) return "Invalid Response -- not HEX";
        bytes += static_cast<char>(*byte);
    }
    return bytes;
}

}  // namespace

bool CQM424_Handler::Start(const Settings& settings) {
    settings_ = settings;
    eventLog_.SetLogMgr(GetLogMgr(), "Event");
    log_.SetLogMgr(GetLogMgr(), kCardLog);
    thread_.SetPriority(kAboveNormalPriority);
    thread_.SetFreezeLimits(kFreezeLimitMs, 0);
    isStarted_ = thread_.Start() == 0;
    return isStarted_;
}

void CQM424_Handler::Stop() {
    if (!isStarted_.exchange(false)) return thread_.Stop();  // somebody else may be at it
    log_.Log(kLogInfo, "QM424_Handler::Stopping Thread...");
    thread_.Stop();
    log_.Log(kLogInfo, "QM424_Handler::BackPanel Close...");
    link_.Close();
    log_.Log(kLogInfo, "QM424_Handler::CommandQueue Clear (%i items)", queue_.GetCount());
    queue_.Clear();
    log_.Log(kLogInfo, "QM424_Handler::Closed.");
}

void CQM424_Handler::Enqueue(CCommandQueueItem item) {
    queue_.PushItem(std::move(item));
    thread_.Wake();
}

void CQM424_Handler::BypassNow() {
    if (isStarted_ && !settings_.bypassCommand.empty()) (void)link_.WriteWithoutWaiting(settings_.bypassCommand + "\r");
}

std::optional<uint8_t> CQM424_Handler::GetInputByte() const {
    const int byte = inputByte_;
    return byte < 0 ? std::nullopt : std::optional(static_cast<uint8_t>(byte));
}

// --- The thread's life ---

void CQM424_Handler::ThreadProc(CSimpleThread& /*thread*/) {
    for (int earlierInits = 0; Initialise(earlierInits); ++earlierInits) {
        const bool isStopping = Serve();
        isFpgaReady_ = isQm432Ready_ = false;
        if (isStopping) return Shutdown();
        link_.Close();
    }
}

// False when the thread is to end before a card has answered.
bool CQM424_Handler::Initialise(int earlierInits) {
    queue_.Clear();
    batch_ = {};
    parent_.OnHandlerEvent({.kind = CardEvent::Initialising, .tryNumber = 1, .earlierInits = earlierInits});
    const auto keepGoing = [this] { return thread_.IsRunning(); };
    uint32_t pauseMs = 100;
    for (int tryNumber = 1; Pause(pauseMs); ++tryNumber) {
        if (link_.InitBoard(settings_.portName, settings_.mode, settings_.needsFpga, keepGoing) == InitResult::Ready) {
            parent_.OnHandlerEvent({.kind = CardEvent::BoardReady});
            LogToBoth(kLogInfo, settings_.displayName + " init succeeded on the " + OrdinalString(tryNumber) + " try.");
            return true;
        }
        if (!keepGoing()) break;
        LogFailedTry(tryNumber);
        parent_.OnHandlerEvent({.kind = CardEvent::Initialising, .tryNumber = tryNumber + 1});
        pauseMs = tryNumber + 1 < kLoggedTries ? 500 : 2000;
    }
    return false;
}

void CQM424_Handler::LogFailedTry(int tryNumber) {
    const std::string &name = settings_.displayName, &error = link_.GetError();
    if (tryNumber < kLoggedTries) {
        LogToBoth(kLogCritical, name + " init failed - " + error + " - " + OrdinalString(tryNumber) + " try.");
    } else if (tryNumber == kLoggedTries) {
        LogToBoth(kLogCritical, "Unable to initialize " + name + " - " + error + " - will retry indefinitely.");
    }
}

// Items that are queued meanwhile do not shorten it. False when the thread is to end.
bool CQM424_Handler::Pause(uint32_t ms) {
    const platform::TickMs start = platform::TickCount();
    for (uint32_t passed = 0; passed < ms; passed = Since(start)) {
        if (!thread_.WaitForStop(ms - passed)) return false;
    }
    return true;
}

// True when the thread is to end, false when the card is lost.
bool CQM424_Handler::Serve() {
    if (!SendBacklight(true)) LogLinkError(kLogInfo, "LCD unmute error:");
    const platform::TickMs now = platform::TickCount();
    session_ = {.start = now, .lastPet = now, .lastGpio = now, .lastPing = now};
    while (thread_.WaitForStop(kPassMs)) {
        if (!PetWatchdog() || !ExchangeGpio()) return false;
        if (const bool on = isLcdOn_; std::exchange(session_.isLcdOn, on) != on) SendBacklight(on);
        if (wantsSimmReset_.exchange(false)) ResetSIMM();
        SuperviseQm432();
        if (!session_.isSetUp && !SetUpDevices()) return false;
        if (!WorkQueue()) return false;
    }
    return true;
}

void CQM424_Handler::Shutdown() {
    log_.Log(kLogInfo, "Thread Shutdown Initiated");
    if (!settings_.bypassCommand.empty() && !link_.Send(settings_.bypassCommand + "\r")) {
        LogLinkError(kLogError, "Set Motherboard Bypass:");
    }
    if (!link_.Send("w\r")) LogLinkError(kLogError, "Kill Watchdog:");
    if (!SendBacklight(keepsLcdOn_)) LogLinkError(kLogError, "LCD mute error:");
    log_.Log(kLogInfo, "Thread Shutdown Completed");
    LogToBoth(kLogInfo, "CQM424_Handler thread ending");
}

// --- A pass ---

// Early where the queue would otherwise have to wait for it.
bool CQM424_Handler::PetWatchdog() {
    if (Since(session_.lastPet) < (queue_.GetCount() > 0 ? kPetBeforeQueueMs : kPetMs)) return true;
    session_.lastPet = platform::TickCount();
    if (link_.Send("p\r")) return true;
    LogLinkError(kLogError, "Pet Watchdog : ");
    return GiveUp("Pet failed.");
}

bool CQM424_Handler::ExchangeGpio() {
    constexpr size_t kInputResponseBytes = 10, kInputDigitsAt = 2;
    if (!settings_.pollsGpio || Since(session_.lastGpio) < kGpioMs) return true;
    session_.lastGpio = platform::TickCount();
    const uint8_t outputs = outputByte_;
    if (std::exchange(session_.sentOutputs, outputs) != outputs && !link_.Send(FormatString("g %02x\r", outputs))) {
        LogLinkError(kLogError, "GPO failed: ");
        return GiveUp("GPO failed.");
    }
    CBackPanelMessage inputs{.command = "g\r"};
    if (!link_.SendMessage(inputs)) {
        LogLinkError(kLogError, "GPI failed: ");
        return GiveUp("GPI failed.");
    }
    if (inputs.response.size() != kInputResponseBytes) return true;
    if (const auto byte = ParseHexByte(inputs.response.substr(kInputDigitsAt))) inputByte_ = *byte;
    return true;
}

// The command sets a line that mutes the display.
bool CQM424_Handler::SendBacklight(bool on) {
    return link_.Send(on != settings_.reversesBacklight ? "l 0\r" : "l 1\r");
}

void CQM424_Handler::SuperviseQm432() {
    constexpr uint32_t kResetLimitMs = 15000, kPingMs = 1000;
    if (!settings_.hasQm432 || isQm432Ready_ || !session_.isSetUp) return;
    if (session_.qm432ResetTime && Since(*session_.qm432ResetTime) > kResetLimitMs) {
        DebugPrintf("************** 432 RESET TIMEOUT. Retrying. **************\n");
        ResetQM432();
    }
    if (Since(session_.lastPing) >= kPingMs && PingQm432()) DebugPrintf("QM432 PONG received!\n");
}

bool CQM424_Handler::PingQm432() {
    constexpr uint8_t kPing = 0xF0, kPong = 0xF1;
    constexpr size_t kMaxResponseBytes = 512;
    session_.lastPing = platform::TickCount();
    CDolbySPIMessage ping{.type = kPing, .timeoutMs = 500};
    if (link_.SendDolbySPIMessage(ping, kMaxResponseBytes) != DolbyResult::Ok || ping.response != Bytes{kPong}) {
        return false;
    }
    parent_.OnHandlerEvent({.kind = CardEvent::Qm432Answered});
    isQm432Ready_ = true;
    return true;
}

void CQM424_Handler::ResetQM432() {
    session_.qm432ResetTime = platform::TickCount();
    if (!link_.Send("r 5f\r")) LogLinkError(kLogError, "Reset the 432:");
}

void CQM424_Handler::ResetSIMM() {
    if (!link_.Send("r 3f\r")) LogLinkError(kLogError, "Reset the SIMM:");
}

bool CQM424_Handler::SetUpDevices() {
    constexpr uint16_t kControlRead = 0x8101, kControlWrite = 0x8001;
    constexpr uint32_t kClearedBit = 0x20, kSetBit = 0x40;
    if (link_.HasFpga()) {
        const auto control = GetFPGA_Parameter(kControlRead);
        if (!control) {
            LogLinkError(kLogError, "Init stage 0, GetFPGA 0x8101: ");
            return GiveUp("FPGA failed.");
        }
        if (!SetFPGA_Parameter(kControlWrite, (*control & ~kClearedBit) | kSetBit)) {
            log_.Log(kLogInfo, "Clear DC_CPE: SetFPGA_Parameter(%x) error: %s", kControlWrite,
                     link_.GetError().c_str());
        }
    }
    if (settings_.hasQm432) {
        if (PingQm432()) {
            DebugPrintf("QM432 PONG received! We don't need to reset it.\n");
        } else if (Pause(500)) {
            ResetQM432();
        }
    }
    isFpgaReady_ = link_.HasFpga();
    session_.isSetUp = true;
    return true;
}

// --- The queue ---

bool CQM424_Handler::WorkQueue() {
    constexpr int kBatchSize = 5;
    while (queue_.GetCount() > 0 && !MustYield()) {
        if (IsQueueTooLong()) return GiveUp("FPGA command queue length too long.");
        std::optional<CCommandQueueItem> item = queue_.PopItem();
        if (item && !std::visit([this](auto& content) { return Execute(content); }, *item)) {
            return GiveUp("FPGA command error.");
        }
        if (batch_.GetCount() >= kBatchSize) SendBatch();
    }
    if (batch_.GetCount() > 0) SendBatch();
    return true;
}

bool CQM424_Handler::MustYield() {
    return Since(session_.lastPet) >= kPetBeforeQueueMs ||
           (settings_.pollsGpio && Since(session_.lastGpio) >= kGpioBeforeQueueMs) || !thread_.IsRunning();
}

// At first everything is sent at once. The limit tightens when that backlog is gone.
bool CQM424_Handler::IsQueueTooLong() {
    constexpr uint32_t kBacklogMs = 15000;
    constexpr int kNoBacklog = 10, kLaterLimit = 50;
    if (session_.queueLimit == kFirstQueueLimit && Since(session_.start) <= kBacklogMs) return false;
    const int length = queue_.GetCount();
    if (length < kNoBacklog) session_.queueLimit = kLaterLimit;
    return length > session_.queueLimit;
}

bool CQM424_Handler::Execute(CQM432_SetParameter& parameter) {
    if (isQm432Ready_) batch_.Add(parameter);
    return true;
}

bool CQM424_Handler::Execute(CQM424_Command& command) {
    SendCommand(command);
    return true;
}

bool CQM424_Handler::Execute(CQM424_Query& query) {
    const std::string answer = SendCommand(query.command).value_or("");
    query.result = query.isHexReply ? DecodeHexReply(answer) : answer;
    parent_.OnHandlerEvent({.kind = CardEvent::QueryFinished, .cardQuery = &query});
    return true;
}

// A card may do without an FPGA where the settings allow it; what is meant for one is then no reason to start anew.
bool CQM424_Handler::Execute(CFPGA_Command& command) {
    if (!link_.HasFpga() || SetFPGA_Parameter(command.address, command.value)) return true;
    log_.Log(kLogError, "SetFPGA_Parameter(%x %x) error: %s", command.address, command.value, link_.GetError().c_str());
    return false;
}

bool CQM424_Handler::Execute(CFPGA_Query& query) {
    const auto value = link_.HasFpga() ? GetFPGA_Parameter(query.address, query.device) : std::nullopt;
    const bool hasFailed = link_.HasFpga() && !value;
    if (hasFailed) log_.Log(kLogError, "GetFPGA_Parameter(%x) error: %s", query.address, link_.GetError().c_str());
    query.result = value ? static_cast<int32_t>(*value) : CFPGA_Query::kFailed;
    parent_.OnHandlerEvent({.kind = CardEvent::QueryFinished, .fpgaQuery = &query});
    return !hasFailed;
}

std::optional<std::string> CQM424_Handler::SendCommand(const CQM424_Command& command) {
    constexpr size_t kMaxDataBytes = 31;
    if (command.data.size() > kMaxDataBytes) {
        DebugPrintf("ThreadInternal_SendQM424_Command: Command too long!\n");
        return std::nullopt;
    }
    CBackPanelMessage message{.command = {command.letter, ' '}};
    for (const uint8_t byte : command.data) AppendFormat(message.command, "%02x ", byte);
    message.command += '\r';
    return link_.SendMessage(message) ? std::optional<std::string>(message.GetAnswer()) : std::nullopt;
}

void CQM424_Handler::SendBatch() {
    if (link_.SendQM432Parameters(std::exchange(batch_, {})) != QM432Result::Ok) {
        LogLinkError(kLogError, "Set QM432 parameters from thread:");
    }
}

std::optional<uint32_t> CQM424_Handler::GetFPGA_Parameter(uint16_t address, int device) {
    CBackPanelSPIMessage read{.device = device, .address = address};
    if (link_.SendSPIMessage(read, CBackPanelComm::kMaxRegisterReplyWords) != SpiResult::Ok) return std::nullopt;
    return read.response[1];
}

bool CQM424_Handler::SetFPGA_Parameter(uint16_t address, uint32_t value) {
    CBackPanelSPIMessage write{.address = address, .data = {value}};
    return link_.SendSPIMessage(write, CBackPanelComm::kMaxRegisterReplyWords) == SpiResult::Ok;
}

// --- Logs ---

void CQM424_Handler::LogToBoth(int level, const std::string& text) {
    eventLog_.Log(level, "%s", text.c_str());
    log_.Log(level, "%s", text.c_str());
}

void CQM424_Handler::LogLinkError(int level, const char* what) {
    log_.Log(level, "%s %s", what, link_.GetError().c_str());
}

bool CQM424_Handler::GiveUp(const char* what) {
    log_.Log(kLogError, "%s Reinitializing board.", what);
    return false;
}

}  // namespace serialcommdev
