#include "serialcommdev/cards/VentrixQM424.h"

#include <cmath>
#include <cstdlib>
#include <utility>

#include "newframeworklib/params/NfCopyBound.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace serialcommdev {
namespace {

constexpr uint16_t kVersionRegister = 0x8110, kAesRegister = 0x8111, kFrontPanelRegister = 0x8112,
                   kMetadataRegister = 0x8114;

bool IsDue(platform::TickMs& last, platform::TickMs now, uint32_t intervalMs) {
    if (now - last < intervalMs) return false;
    last = now;
    return true;
}

}  // namespace

std::optional<bool> ReadPowerAnswer(const CardEvent& event) {
    const CQM424_Query* const query = event.cardQuery;
    if (!query || query->tag != QueryTag::Power || query->result.empty()) return std::nullopt;
    return std::atoi(query->result.c_str()) != 0;
}

bool CVentrixQM424::Start(const Configuration& configuration, std::string& errorText) {
    configuration_ = configuration;
    if (configuration.qm468) configuration_.link.pollsGpio = true;
    if (configuration.logsQueries) log_.SetLogMgr(GetLogMgr(), kCardLog);
    qm424_.SetUp(configuration.registerConstant, configuration.isVariant);
    qm468_.SetUp();
    const platform::TickMs now = platform::TickCount();
    schedule_ = {now, now, now, now};
    if (handler_.Start(configuration_.link)) return true;
    errorText = "Couldn't init QM424";
    return false;
}

CardStatus CVentrixQM424::GetStatus() const {
    const std::scoped_lock lock(statusLock_);
    return status_;
}

void CVentrixQM424::SetFpgaLine(const std::string& text) {
    const std::scoped_lock lock(statusLock_);
    status_.fpgaLine = text;
}

// --- What is sent ---

void CVentrixQM424::Maintain(platform::TickMs now) {
    if (!IsRunning()) return;
    if (configuration_.qm424) MaintainProcessorCard(now);
    if (configuration_.qm468) MaintainManagementCard(now);
}

void CVentrixQM424::MaintainProcessorCard(platform::TickMs now) {
    constexpr int kBusyQueueLength = 3;
    const bool isReady = IsFpgaReady();
    const bool pollsFast = configuration_.pollsButtons || configuration_.pollsVolume;
    if (IsDue(schedule_.power, now, 2000) && isReady) {
        if (configuration_.pollsPower) Ask('a', QueryTag::Power);
        if (configuration_.pollsDevice12) Read(kFrontPanelRegister, QueryTag::Device12, kQm432Device);
    }
    if (IsDue(schedule_.aesInputs, now, 1000) && isReady) {
        if (configuration_.pollsAesInputs) Read(kAesRegister, QueryTag::AesInputs);
        if (!pollsFast) Read(kFrontPanelRegister, QueryTag::FrontPanel);
    }
    if (IsDue(schedule_.metadata, now, 600) && isReady) {
        if (pollsFast) Read(kFrontPanelRegister, QueryTag::FrontPanel);
        Read(kMetadataRegister, QueryTag::Metadata);
    }
    if (IsDue(schedule_.propagation, now, 240) && GetQueueLength() < kBusyQueueLength) PropagateProcessorCard();
    WatchClockSource(now);
}

void CVentrixQM424::PropagateProcessorCard() {
    const CGrabSimpleMutex guard(&propagateLock_, "PropagateProcessorCard");
    if (configuration_.qm432 && handler_.IsQm432Ready()) Enqueue(qm432_.Propagate(NfCopyBound(*configuration_.qm432)));
    if (IsFpgaReady()) Enqueue(qm424_.Propagate(NfCopyBound(*configuration_.qm424)));
}

// The SIMM starts anew once the operator has settled on another clock.
void CVentrixQM424::WatchClockSource(platform::TickMs now) {
    constexpr uint32_t kSettleMs = 2000;
    const uint8_t source = NfCopyBound(configuration_.qm424->clockSource);
    if (std::exchange(clockSource_, source) != source) clockChangeTime_ = now;
    if (!clockChangeTime_ || now - *clockChangeTime_ <= kSettleMs) return;
    clockChangeTime_.reset();
    handler_.RequestSimmReset();
}

void CVentrixQM424::MaintainManagementCard(platform::TickMs now) {
    PropagateQM468();
    if (!IsDue(schedule_.power, now, 1000) || !IsFpgaReady()) return;
    Ask('a', QueryTag::Power);
    if (configuration_.pollsAesInputs) Read(kAesRegister, QueryTag::AesInputs);
}

void CVentrixQM424::PropagateQM468(const std::function<void()>& change) {
    const CGrabSimpleMutex guard(&propagateLock_, "PropagateQM468");
    if (change) change();
    if (configuration_.qm468 && IsFpgaReady()) Enqueue(qm468_.Propagate(*configuration_.qm468));
}

void CVentrixQM424::SendEverythingAgain() {
    const CGrabSimpleMutex guard(&propagateLock_, "SendEverythingAgain");
    qm424_.Forget();
    qm432_.Forget();
    qm468_.Forget();
}

bool CVentrixQM424::CheckFpgaRoundTrip(uint32_t timeoutMs, const std::function<bool()>& keepWaiting) {
    constexpr uint32_t kLookMs = 50;
    const int32_t cookie = ++lastCookieSent_;
    handler_.Enqueue(CFPGA_Query{.address = kVersionRegister, .tag = QueryTag::RoundTrip, .cookie = cookie});
    const platform::TickMs start = platform::TickCount();
    while (lastCookieBack_ < cookie) {
        if (platform::TickCount() - start >= timeoutMs || (keepWaiting && !keepWaiting())) return false;
        platform::SleepMs(kLookMs);
    }
    return true;
}

void CVentrixQM424::Enqueue(QueueItems items) {
    for (CCommandQueueItem& item : items) handler_.Enqueue(std::move(item));
}

void CVentrixQM424::Read(uint16_t address, int32_t tag, int device) {
    handler_.Enqueue(CFPGA_Query{.device = device, .address = address, .tag = tag});
}

void CVentrixQM424::Ask(char letter, int32_t tag) {
    handler_.Enqueue(CQM424_Query{.command = {letter}, .tag = tag});
}

// --- What comes back, on the card's thread ---

void CVentrixQM424::OnHandlerEvent(const CardEvent& event) {
    if (const auto* query = event.cardQuery)
        log_.Log(kLogDebug, "%c: %s", query->command.letter, query->result.c_str());
    if (const auto* query = event.fpgaQuery) log_.Log(kLogDebug, "%x: %x", query->address, query->result);
    if (configuration_.callback && configuration_.callback->OnHandlerEvent(event)) return;
    switch (event.kind) {
        case CardEvent::Qm432Answered: {
            const CGrabSimpleMutex guard(&propagateLock_, "Qm432Answered");
            qm432_.Forget();
            const std::scoped_lock lock(statusLock_);
            status_.qm432Line = "QM432: Active";
            return;
        }
        case CardEvent::QueryFinished:
            return event.cardQuery ? OnCardAnswer(*event.cardQuery) : OnFpgaAnswer(*event.fpgaQuery);
        case CardEvent::Initialising:
            return OnInitialising(event.tryNumber);
        case CardEvent::BoardReady:
            return OnBoardReady();
    }
}

void CVentrixQM424::OnInitialising(int tryNumber) {
    const std::string reinit = FormatString(": Reinit [%i]", tryNumber);
    {
        const std::scoped_lock lock(statusLock_);
        status_ = {.cardLine = configuration_.link.displayName + reinit,
                   .fpgaLine = "FPGA" + reinit,
                   .qm432Line = "QM432" + reinit,
                   .device12 = status_.device12,
                   .frontPanelBitsSeen = status_.frontPanelBitsSeen};
    }
    if (configuration_.callback) configuration_.callback->OnReinit(tryNumber);
}

void CVentrixQM424::OnBoardReady() {
    {
        const std::scoped_lock lock(statusLock_);
        status_.cardLine = configuration_.link.displayName + ": Initializing";
        status_.fpgaLine = "FPGA: Initializing";
        status_.qm432Line = configuration_.link.hasQm432 ? "QM432: Initializing" : "QM432: Absent";
    }
    Read(kVersionRegister, QueryTag::Version);
    Ask('i', QueryTag::Version);
    SendEverythingAgain();
}

void CVentrixQM424::OnCardAnswer(const CQM424_Query& query) {
    constexpr std::string_view kWord = "Version ";
    if (query.tag != QueryTag::Version) return;
    const size_t at = query.result.find(kWord);
    const std::string version = at == std::string::npos ? "" : query.result.substr(at + kWord.size());
    const std::scoped_lock lock(statusLock_);
    status_.firmwareVersion = static_cast<int>(std::lround(std::atof(version.c_str()) * 1000) / 100);
    status_.cardLine = configuration_.link.displayName + (version.empty() ? ": Unknown" : " ver: " + version);
}

void CVentrixQM424::OnFpgaAnswer(const CFPGA_Query& query) {
    const bool hasFailed = query.result == CFPGA_Query::kFailed;
    if (hasFailed && query.tag != QueryTag::Version) return;  // all ones would read as every button and input at once
    const auto bits = static_cast<uint32_t>(query.result);
    std::unique_lock lock(statusLock_);
    switch (query.tag) {
        case QueryTag::Version:
            status_.fpgaVersion = hasFailed ? 0 : query.result;
            status_.fpgaLine = hasFailed ? "FPGA: ABSENT" : FormatString("FPGA ver: 0x%x", bits);
            break;
        case QueryTag::AesInputs:
            status_.aesInputs = query.result;
            break;
        case QueryTag::FrontPanel: {
            status_.frontPanel = bits;
            const uint8_t buttons = status_.GetFrontPanelBits();
            status_.frontPanelBitsSeen |= buttons;
            lock.unlock();
            if (configuration_.callback) configuration_.callback->OnFrontPanelBits(buttons);
            break;
        }
        case QueryTag::Metadata:
            status_.metadata = bits;
            break;
        case QueryTag::Device12:
            status_.device12 = bits;
            break;
        case QueryTag::RoundTrip:
            lastCookieBack_ = query.cookie;
            break;
        default:
            break;
    }
}

}  // namespace serialcommdev
