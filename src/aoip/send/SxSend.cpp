#include "aoip/send/SxSend.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/net/AddressTexts.h"

namespace aoip {

void CSxSend::Setup(const SxSendSetup& setup) {
    setup_ = setup;
    resampler_.Setup(setup.name, setup.kind, setup.engineRate, GetStreamRate());
    SetResampler(true);
    pacer_.Configure({StreamKindRateFactor(setup.kind), setup.maxClockJump, setup.rateRatio});
    if (setup.detectsSilence) silence_.Setup(StreamKindChannels(setup.kind));
    if (setup.makeSocket) socket_ = setup.makeSocket();
    socket_->Configure({setup.name + ".sock", setup.kind, setup.prefersRaw});
}

void CSxSend::RestartMeters() {
    socket_->RestartMeter();
}

// --- Sockets ---

bool CSxSend::OpenSockets(uint32_t interfaceIp, std::string& errorText) {
    constexpr int kBufferBytesPerChannel = 32768;
    const CGrabSimpleCritSec grab(&mutex_, "OpenSockets");
    interfaceIp_ = interfaceIp;
    return socket_->OpenSocket(interfaceIp, errorText, kBufferBytesPerChannel * StreamKindChannels(setup_.kind));
}

void CSxSend::CloseSockets() {
    const CGrabSimpleCritSec grab(&mutex_, "CloseSockets");
    interfaceIp_ = 0;
    socket_->Close();
}

void CSxSend::ReopenSocket(bool force) {
    const CGrabSimpleCritSec grab(&mutex_, "ReopenSocket");
    socket_->Reopen(force && destination_.ip != 0);
}

void CSxSend::SendPacket(std::span<uint8_t> datagram, uint16_t sequence) {
    socket_->Send(datagram, sequence);
}

void CSxSend::ResetSocketCounters() {
    socket_->ResetCounters();
}

// --- Settings ---

void CSxSend::SetDestination(const EndpointPair& destination) {
    const CGrabSimpleCritSec grab(&mutex_, "SetDestination");
    destination_ = {destination.ip, destination.port == 0 ? kDefaultRtpPort : destination.port};
    socket_->SetDestination(destination);
}

void CSxSend::SetEnabled(bool on) {
    const CGrabSimpleCritSec grab(&mutex_, "SetEnabled");
    if (std::exchange(isEnabled_, on) != on) ResetStatistics();
}

void CSxSend::SetPacketSize(int samples) {
    const CGrabSimpleCritSec grab(&mutex_, "SetPacketSize");
    packetSamples_ = std::clamp(samples, 0, kMaxPayloadBytes / 2);
}

// A late send thread makes up for as much as the FIFO holds. Time that it skips is gone from the reserve of every
// receiver, and their resamplers take minutes to win it back.
void CSxSend::SetLatency(int samples) {
    const CGrabSimpleCritSec grab(&mutex_, "SetLatency");
    resampler_.SetLatency(samples);
    pacer_.Configure({StreamKindRateFactor(setup_.kind), std::max(setup_.maxClockJump, samples), setup_.rateRatio});
}

void CSxSend::SetPreRtpDrop(int packets) {
    const CGrabSimpleCritSec grab(&mutex_, "SetPreRtpDrop");
    if (packets <= packetsToDrop_) return;
    packetsToDrop_ = packets;
    log_.Log(kLogInfo, "%s %s Pre RTP drop of %i packets by user request", setup_.name.c_str(),
             DescribeChannel().c_str(), packets);
}

// --- Audio thread ---

void CSxSend::FeedAudio(const int32_t* const* rows, int frames) {
    if (!isFlowing_) return;
    isSilent_ = silence_.IsSilent(rows, frames);
    if (!isSilent_) resampler_.PutSamples(rows, frames);
}

// --- Send thread ---

int CSxSend::OnClockTick(const SxClockTick& tick) {
    constexpr uint32_t kFrozenTimestamp = 0xFFFFFFFC;
    const CGrabSimpleCritSec grab(&mutex_, "OnClockTick");
    if (!isEnabled_ || !CanSend()) {
        pacer_.Rest();
        SetFlowing(false);
        return kIdleSamples;
    }
    const std::optional<uint32_t> timestamp = pacer_.TakeDue(tick, packetSamples_);
    SetFlowing(!pacer_.IsHeld());
    if (!timestamp) return pacer_.GetSamplesToNext(tick, packetSamples_);
    if (TakeSamples()) BuildAndSend(freezesTimestamps_ ? kFrozenTimestamp : *timestamp);
    return 0;
}

// What is left in the resampler from before a pause is not sent.
void CSxSend::SetFlowing(bool on) {
    if (on && !isFlowing_) resampler_.RequestRestart();
    isFlowing_ = on;
}

// False while the stream pauses for silence. None does so far: no program sets detectsSilence.
bool CSxSend::TakeSamples() {
    constexpr int kSequenceJump = 1000;  // which makes receivers synchronise anew
    if (isPaused_) {
        if (isSilent_) return false;
        isPaused_ = false;
        sequence_ += kSequenceJump;
        ResetSocketCounters();
    }
    resampler_.GetSamples(rows_.Get(), packetSamples_);
    if (isSilent_ && !resampler_.IsPrimed()) {
        isPaused_ = true;
        resampler_.ResetStatistics();
    } else if (resampler_.HasNewProblem()) {
        resampler_.ReportProblem(DescribeChannel());
    }
    return true;
}

void CSxSend::BuildAndSend(uint32_t timestamp) {
    const RtpHeader header{static_cast<uint8_t>(GetPayloadType()), sequence_, timestamp};
    const PcmFormat format{StreamKindChannels(setup_.kind), StreamKindSampleBits(setup_.kind)};
    const size_t length =
        WriteRtpPacket(std::span(datagram_).subspan(kRawHeaderBytes), header, format, rows_.Get(), packetSamples_);
    if (length == 0 || header.payloadType == 0) return;
    if (packetsToDrop_ > 0) {
        --packetsToDrop_;
    } else {
        SendPacket(std::span(datagram_).first(kRawHeaderBytes + length), sequence_++);
    }
}

// --- Status ---

SxSendStatus CSxSend::GetStatus() {
    const CGrabSimpleCritSec grab(&mutex_, "GetStatus");
    SxSendStatus status{.isEnabled = isEnabled_,
                        .isSilent = isSilent_,
                        .isAwaitingSync = pacer_.IsHeld(),
                        .destination = destination_,
                        .interfaceIp = interfaceIp_,
                        .packetSamples = packetSamples_,
                        .buffer = resampler_.GetStatus()};
    if (!isFlowing_) status.buffer.marginIn = status.buffer.marginOut = 0;
    GetSocketStatus(status);
    return status;
}

void CSxSend::GetSocketStatus(SxSendStatus& status) const {
    const CSxSendSocket::Status socket = socket_->GetStatus();
    status.isSending = socket.isSending;
    status.hasSendError = socket.hasRecentError;
    status.sendErrors = socket.errors;
    if (socket.isSending) status.packetRate = socket.packetRate;
    if (!socket.isSending && socket.lastError != 0) status.errorText = WsaErrorName(socket.lastError);
}

void CSxSend::RestartStream() {
    const CGrabSimpleCritSec grab(&mutex_, "RestartStream");
    ResetStatistics();
}

void CSxSend::ResetStatistics() {
    ResetSocketCounters();
    resampler_.ResetStatistics();
}

int CSxSend::GetPayloadType() const {
    const int configured = payloadType_;
    return configured != 0 ? configured : StreamKindPayloadType(setup_.kind, emphasisUs_);
}

Endpoint CSxSend::GetDestination() const {
    const CGrabSimpleCritSec grab(&mutex_, "GetDestination");
    return destination_;
}

std::string CSxSend::GetChannelText() const {
    const CGrabSimpleCritSec grab(&mutex_, "GetChannelText");
    return DescribeChannel();
}

std::string CSxSend::DescribeChannel() const {
    return FormatChannelText(isEnabled_ ? destination_ : Endpoint{}, setup_.kind);
}

std::string CSxSend::GetAddressText() const {
    const CGrabSimpleCritSec grab(&mutex_, "GetAddressText");
    return FormatAddressText(destination_, interfaceIp_);
}

}  // namespace aoip
