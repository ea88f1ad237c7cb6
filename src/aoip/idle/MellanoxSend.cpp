#include "aoip/idle/MellanoxSend.h"

#include <utility>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace aoip {

CMellanoxSend::CMellanoxSend(CRivermaxManager& manager, std::function<std::string()> getSdp)
    : manager_(manager), getSdp_(std::move(getSdp)) {
    constructed_.Set(platform::TickCount());
    packetRate_.Start(1000, 10, 2);
}

bool CMellanoxSend::OpenSockets(uint32_t interfaceIp, std::string& /*errorText*/) {
    const CGrabSimpleCritSec grab(&mutex_, "OpenSockets");
    interfaceIp_ = interfaceIp;
    return true;
}

void CMellanoxSend::Stop() {
    constexpr int kTries = 40, kPauseMs = 50;
    const CGrabSimpleCritSec grab(&mutex_, "Stop");
    for (int i = 0; i < kTries && !DestroyStream(); ++i) platform::SleepMs(kPauseMs);
}

// --- The stream ---

void CMellanoxSend::ReopenSocket(bool /*force*/) {
    constexpr int kRetryIntervalMs = 10000;
    const CGrabSimpleCritSec grab(&mutex_, "ReopenSocket");
    const TickMs now = platform::TickCount();
    if (!isOverrun_ || lastRetry_.IsYoungerThan(now, kRetryIntervalMs)) return;
    lastRetry_.Set(now);
    wantsRetry_ = true;
    DebugPrintf("%s SendErrorInducedRetry\n", setup_.name.c_str());
}

void CMellanoxSend::Maintenance() {
    constexpr int kPatienceMs = 30000;  // for the adapter to come up, and after a failure
    const TickMs now = platform::TickCount();
    if (constructed_.IsYoungerThan(now, kPatienceMs) || !manager_.IsReady()) return;
    const std::string sdp = getSdp_();  // it takes the channel's lock, which comes before ours
    const CGrabSimpleCritSec grab(&mutex_, "Maintenance");
    const Wish wish{interfaceIp_, isEnabled_ ? destination_ : Endpoint{}, packetSamples_};
    wantsRetry_ |= failure_.IsSet() && !failure_.IsYoungerThan(now, kPatienceMs);
    if ((wish == current_ && !wantsRetry_) || !DestroyStream()) return;
    DebugPrintf("%s needs reopen. bDoRetry=%i\n", setup_.name.c_str(), wantsRetry_);
    current_ = wish;
    wantsRetry_ = isOverrun_ = false;
    failure_.Clear();
    errorText_.clear();
    if (wish.IsComplete()) CreateStream(sdp);
}

void CMellanoxSend::CreateStream(const std::string& sdp) {
    const char* const name = setup_.name.c_str();
    ResetSocketCounters();
    geometry_ = RivermaxGeometry::Of(setup_.kind, packetSamples_);
    log_.Log(kLogInfo, "%s trying to create new stream at block size %i: %s @ %s", name, packetSamples_,
             FormatIpAddress(destination_.ip).c_str(), FormatIpAddress(interfaceIp_).c_str());
    int id = 0;
    if (const int status = manager_.CreateStream(sdp, geometry_, id); status != CRivermaxManager::kOk) {
        errorText_ = RivermaxStatusName(status);
        failure_.Set(platform::TickCount());
        return log_.Log(kLogError, "%s failed creating stream: %s", name, errorText_.c_str());
    }
    streamId_ = id;
    chunk_.clear();
    chunk_.reserve(static_cast<size_t>(geometry_.stridesPerChunk) * geometry_.packetBytes);
    log_.Log(
        kLogInfo,
        "%s stream sid %u created, each mem_block using %i chunks, each chunk has %i strides, sending %i packets per "
        "frame, frame duration %i.\n",
        name, id, geometry_.chunks, geometry_.stridesPerChunk, geometry_.packetsPerSecond,
        geometry_.packetsPerSecond * geometry_.packetUs * 1000);
}

// False while the adapter is busy with it.
bool CMellanoxSend::DestroyStream() {
    if (streamId_ && manager_.DestroyStream(*streamId_) == CRivermaxManager::kBusy) return false;
    streamId_.reset();
    return true;
}

void CMellanoxSend::SendPacket(std::span<uint8_t> datagram, uint16_t /*sequence*/) {
    const Bytes packet = datagram.subspan(kRawHeaderBytes);
    if (isOverrun_ || !manager_.IsPtpLocked() || std::ssize(packet) != geometry_.packetBytes) return;
    chunk_.insert(chunk_.end(), packet.begin(), packet.end());
    if (std::ssize(chunk_) < geometry_.stridesPerChunk * geometry_.packetBytes) return;
    const int status = manager_.CommitChunk(*streamId_, chunk_);
    chunk_.clear();
    isOverrun_ = status != CRivermaxManager::kOk;
    (isOverrun_ ? lastOverrun_ : lastChunk_).Set(platform::TickCount());
    if (!isOverrun_) return packetRate_.AddSamples(geometry_.stridesPerChunk);
    ++overruns_;
    errorText_ = RivermaxStatusName(status);
    log_.Log(kLogDebug, "%s ERROR packet buffer overrun\n", setup_.name.c_str());
}

// --- Status ---

void CMellanoxSend::GetSocketStatus(SxSendStatus& status) const {
    constexpr int kStoppedAfterMs = 1500;
    const TickMs now = platform::TickCount();
    status.isSending = isEnabled_ && lastChunk_.IsYoungerThan(now, kStoppedAfterMs);
    status.isAwaitingSync = !manager_.IsPtpLocked();
    status.hasSendError = lastOverrun_.IsYoungerThan(now, kProblemShownMs);
    status.sendErrors = overruns_;
    status.packetRate = status.isSending ? packetRate_.GetRate() : 0;
    status.errorText = status.isSending ? "" : errorText_;
}

void CMellanoxSend::ResetSocketCounters() {
    packetRate_.Reset();
    overruns_ = 0;
}

void UseRivermax(SxSendChannelSettings& settings) {
    if (!IsRivermaxAvailable()) return;
    settings.makeFastSender = [](CSxSendChannelNf& channel) {
        return std::make_unique<CMellanoxSend>(*GetRivermaxManager(), [&channel] { return channel.GetSdp(); });
    };
}

}  // namespace aoip
