#include "aoip/receive/SxRecv.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace aoip {

void CSxRecv::Setup(const SxRecvSetup& setup) {
    setup_ = setup;
    SetUpThrottle(throttle_, setup.name + " packet problem");
    resampler_.Setup(setup.name, setup.kind, StreamKindSampleRate(setup.kind), setup.engineRate);
    jitter_.owner = this;
    jitter_.channelCount = StreamKindChannels(setup.kind);
    jitter_.toleratesDoubleWrite = setup.makeSocket != nullptr;
    packetRate_.Start(250, 10, 1);
    if (setup.makeSocket) socket_ = setup.makeSocket();
    socket_->Configure({setup.name + "_sock", setup.kind, setup.maxPacketSamples, setup.readEvent});
}

void CSxRecv::RestartMeters() {
    packetRate_.ResetTimer();
    socket_->RestartMeter();
}

// --- Subscription ---

SxStreamAddress CSxRecv::FillAddressDefaults(SxStreamAddress address) const {
    if (address.port == 0) address.port = kDefaultRtpPort;
    if (address.channels == 0) address.channels = StreamKindChannels(setup_.kind);
    if (address.sampleRate == 0) address.sampleRate = StreamKindSampleRate(setup_.kind);
    if (address.bits == 0) address.bits = static_cast<uint8_t>(StreamKindSampleBits(setup_.kind));
    return address;
}

void CSxRecv::SetInterface(uint32_t address) {
    const CGrabSimpleCritSec grab(&mutex_, "SetInterface");
    if (socket_->GetInterface() == address) return;
    socket_->SetInterface(address);
    std::string errorText;
    OpenRecv(requested_, errorText);
}

void CSxRecv::SetStream(const SxStreamPair& stream) {
    const CGrabSimpleCritSec grab(&mutex_, "SetStream");
    if (isOpen_ && requested_ == SxStreamPair{FillAddressDefaults(stream), FillAddressDefaults(stream.twin)}) return;
    std::string errorText;
    OpenRecv(stream, errorText);
}

bool CSxRecv::OpenRecv(const SxStreamPair& stream, std::string& errorText) {
    const CGrabSimpleCritSec grab(&mutex_, "OpenRecv");
    errorText.clear();
    CloseRecv();
    ResetStats();
    requested_ = {FillAddressDefaults(stream), FillAddressDefaults(stream.twin)};
    if (requested_.group == 0 || socket_->GetInterface() == 0) return false;
    log_.Log(kLogInfo, "%s OpenRecv Channel %s PT=%i @%s", setup_.name.c_str(),
             FormatSxStreamAddress(requested_.GetEndpoint(), setup_.kind).c_str(), requested_.payloadType,
             FormatIpAddress(socket_->GetInterface()).c_str());
    socket_->OpenRecv(requested_, errorText);
    resampler_.RequestRestart();
    isOpen_ = true;
    return true;
}

void CSxRecv::CloseRecv() {
    const CGrabSimpleCritSec grab(&mutex_, "CloseRecv");
    socket_->CloseRecv();
    isOpen_ = false;
    payloadType_ = 0;
    jitter_.samplesPerPacket = 0;  // the next packet starts it anew
}

void CSxRecv::DoMaintenance(bool force) {
    const CGrabSimpleCritSec grab(&mutex_, "DoMaintenance");
    socket_->Maintain(force);
}

void CSxRecv::SetPacketBuffers(int packets) {
    const CGrabSimpleCritSec grab(&mutex_, "SetPacketBuffers");
    if (std::exchange(jitter_.depth, packets) == packets) return;
    socket_->SetPacketBuffers(packets);
    if (jitter_.samplesPerPacket > 0) StartJitterBuffer();
}

void CSxRecv::SetIgnoreRtpTimestamps(bool on) {
    const CGrabSimpleCritSec grab(&mutex_, "SetIgnoreRtpTimestamps");
    jitter_.checkTimestamps = !on;
    socket_->SetIgnoreRtpTimestamps(on);
}

// --- Receive thread ---

void CSxRecv::DoRecv(TickMs now) {
    constexpr int kMostPacketsInPass = 1024;  // a block of 2048 frames brings 342 of 6 samples
    const CGrabSimpleCritSec grab(&mutex_, "DoRecv");
    for (int count = 0; count <= kMostPacketsInPass; ++count) {
        const std::optional<SxPacketInfo> packet = socket_->DoRecv(now);
        if (!packet) return;
        OnSocketPacket(*packet);
    }
}

void CSxRecv::OnSocketPacket(const SxPacketInfo& packet) {
    FollowFormat(packet);
    const RtpHeader& header = packet.rtp.header;
    if (jitter_.CheckPacket(header.sequence, header.timestamp, &packet) && jitter_.HasNewData())
        packetRate_.AddSamples(1);
    while (jitter_.ReadBlock()) resampler_.PutSamples(jitter_.GetReadPointers(), jitter_.blockSize);
    if (resampler_.HasNewProblem()) resampler_.ReportProblem(GetChannelText());
}

// Another payload type alone, as after a change of emphasis, needs no gap.
void CSxRecv::FollowFormat(const SxPacketInfo& packet) {
    payloadType_ = packet.rtp.header.payloadType;
    format_ = packet.format;
    const bool hasOtherRate = packet.sampleRate != resampler_.GetInputRate();
    if (packet.samples == jitter_.samplesPerPacket && !hasOtherRate) return;
    DebugPrintf("PACKET FORMAT CHANGED\n");
    if (hasOtherRate) resampler_.SetRates(packet.sampleRate, setup_.engineRate);
    jitter_.samplesPerPacket = packet.samples;
    StartJitterBuffer();
}

void CSxRecv::StartJitterBuffer() {
    constexpr int kCapacity = 8000;  // samples of the media clock
    jitter_.blockSize = jitter_.samplesPerPacket;
    jitter_.ringLength = kCapacity * StreamKindRateFactor(setup_.kind);
    jitter_.Start();
}

void CSxRecv::OnCopySamples(const RtpPacketEvent& event, int32_t* const* channels) {
    const auto& packet = *static_cast<const SxPacketInfo*>(event.data);
    UnpackSamples(packet.rtp.payload, packet.format, std::span(channels, jitter_.channelCount));
    if (!event.late) expected_ = {0, static_cast<uint16_t>(event.sequence + 1), event.timestamp + packet.samples};
}

bool CSxRecv::OnLatePacket(const void* /*data*/) {
    packetProblem_.Set(platform::TickCount());
    return true;
}

void CSxRecv::OnResync() {
    resampler_.ResetCounters();
}

void CSxRecv::OnPacketMissing(uint16_t sequence) {
    packetProblem_.Set(platform::TickCount());
    log_.LogThrottled(throttle_, kLogWarning, "%s %s Packet Seq %i lost", setup_.name.c_str(), GetChannelText().c_str(),
                      sequence);
}

void CSxRecv::OnPacketRejected(const RtpPacketEvent& event) {
    using Verdict = CRtpBufferLogic::Verdict;
    const Verdict verdict = jitter_.GetLastVerdict();
    const std::string detail = verdict == Verdict::TimeTooOld || verdict == Verdict::TimeTooNew
                                   ? FormatString("Time %08x, Expected %08x", event.timestamp, expected_.timestamp)
                                   : FormatString("Expected seq %i. Pkt bufs: %i", expected_.sequence, jitter_.depth);
    log_.LogThrottled(throttle_, kLogWarning, "%s %s Seq %i rej - %s. %s", setup_.name.c_str(),
                      GetChannelText().c_str(), event.sequence, CRtpBufferLogic::VerdictName(verdict), detail.c_str());
}

// --- Audio thread ---

bool CSxRecv::ReadAudio(int32_t* const* rows, bool keep, int frames) {
    if (IsReceiving(kStreamTimeoutMs)) {
        holdOffFrames_ = std::max(setup_.engineRate / 16, 2 * frames);
        resampler_.GetSamples(rows, frames);
        return true;
    }
    if (keep && holdOffFrames_ == 0) return false;
    holdOffFrames_ = std::max(holdOffFrames_ - frames, 0);
    for (int c = 0; c < StreamKindChannels(setup_.kind); ++c) std::fill_n(rows[c], frames, 0);
    return false;
}

// --- Status ---

SxRecvStatus CSxRecv::GetStatus() {
    const CGrabSimpleCritSec grab(&mutex_, "GetStatus");
    if (isOpen_ && resampler_.HasNewProblem()) resampler_.ReportProblem(GetChannelText());
    const CRtpBuffer::Counts& counts = jitter_.GetCounts();
    const bool isReceiving = IsReceiving(kStreamTimeoutMs);
    SxRecvStatus status{.isReceiving = isReceiving,
                        .packetRate = isReceiving ? packetRate_.GetRate() : 0,
                        .packetSamples = jitter_.samplesPerPacket,
                        .buffer = resampler_.GetStatus(),
                        .lost = counts.missing,
                        .discarded = counts.rejected,
                        .late = counts.lateUsed + counts.lateRefused,
                        .resyncs = std::max(jitter_.GetResyncs(), 0),
                        .hasPacketProblem = packetProblem_.IsYoungerThan(platform::TickCount(), kProblemShownMs),
                        .isUnsupported = socket_->HasMalformedPackets(),
                        .address = FillAddressDefaults(isOpen_ ? requested_ : SxStreamAddress{}),
                        .socket = socket_->GetStatus(),
                        .twin = socket_->GetTwinStatus()};
    status.address.payloadType = payloadType_;
    if (!isReceiving) return status;
    status.address.sampleRate = static_cast<int>(resampler_.GetInputRate());
    status.address.channels = format_.channels;
    status.address.bits = static_cast<uint8_t>(format_.bits);
    return status;
}

void CSxRecv::ResetStats() {
    const CGrabSimpleCritSec grab(&mutex_, "ResetStats");
    resampler_.ResetStatistics();
    jitter_.ResetStatistics();
    socket_->ClearWarnings();
    packetProblem_.Clear();
}

SxStreamPair CSxRecv::GetStream() const {
    const CGrabSimpleCritSec grab(&mutex_, "GetStream");
    return requested_;
}

std::string CSxRecv::GetChannelText() const {
    return FormatChannelText(GetStream().GetEndpoint(), setup_.kind);
}

std::string CSxRecv::GetAddressText() const {
    const CGrabSimpleCritSec grab(&mutex_, "GetAddressText");
    return FormatAddressText(requested_.GetEndpoint(), socket_->GetInterface());
}

}  // namespace aoip
