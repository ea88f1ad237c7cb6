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
    jitter_.toleratesDoubleWrite = setup.hasSecondary;
    for (CMeasureSamplerate* const meter : {&packetRate_, &mismatchRate_}) meter->Start(250, 10, 1);
    for (const Stream stream : {kPrimary, kSecondary}) {
        sockets_[stream].Configure({setup.name + (stream == kPrimary ? "_sock" : "_sock2"), setup.kind, stream,
                                    setup.maxPacketSamples, setup.readEvent});
    }
}

void CSxRecv::RestartMeters() {
    packetRate_.ResetTimer();
    mismatchRate_.ResetTimer();
    for (CSxRecvSocket& socket : sockets_) socket.RestartMeter();
}

// --- Subscription ---

SxStreamAddress CSxRecv::FillAddressDefaults(SxStreamAddress address) const {
    if (address.port == 0) address.port = kDefaultRtpPort;
    if (address.channels == 0) address.channels = StreamKindChannels(setup_.kind);
    if (address.sampleRate == 0) address.sampleRate = StreamKindSampleRate(setup_.kind);
    if (address.bits == 0) address.bits = static_cast<uint8_t>(StreamKindSampleBits(setup_.kind));
    return address;
}

void CSxRecv::SetInterfaces(uint32_t primaryIp, uint32_t secondaryIp) {
    const CGrabSimpleCritSec grab(&mutex_, "SetInterfaces");
    if (!setup_.hasSecondary) secondaryIp = 0;
    if (sockets_[kPrimary].GetInterface() == primaryIp && sockets_[kSecondary].GetInterface() == secondaryIp) return;
    sockets_[kPrimary].SetInterface(primaryIp);
    sockets_[kSecondary].SetInterface(secondaryIp);
    std::string errorText;
    OpenRecv(requested_[kPrimary], requested_[kSecondary], errorText);
}

void CSxRecv::SetStreams(const SxStreamAddress& primary, const SxStreamAddress& secondary) {
    const CGrabSimpleCritSec grab(&mutex_, "SetStreams");
    if (isOpen_ &&
        requested_ == PerStream<SxStreamAddress>{FillAddressDefaults(primary), FillAddressDefaults(secondary)})
        return;
    std::string errorText;
    OpenRecv(primary, secondary, errorText);
}

bool CSxRecv::OpenRecv(const SxStreamAddress& primary, const SxStreamAddress& secondary, std::string& errorText) {
    const CGrabSimpleCritSec grab(&mutex_, "OpenRecv");
    errorText.clear();
    CloseRecv();
    ResetStats();
    requested_ = {FillAddressDefaults(primary), FillAddressDefaults(secondary)};
    if (requested_[kPrimary].group == 0 || sockets_[kPrimary].GetInterface() == 0) return false;
    LogOpening();
    for (const Stream stream : {kPrimary, kSecondary}) sockets_[stream].OpenRecv(requested_[stream], errorText);
    resampler_.RequestRestart();
    isOpen_ = true;
    return true;
}

void CSxRecv::LogOpening() {
    const auto describe = [this](Stream stream) {
        const SxStreamAddress& address = requested_[stream];
        const std::string channel = FormatSxStreamAddress(address.GetEndpoint(), setup_.kind);
        return FormatString("%s PT=%i @%s", channel.empty() ? "None" : channel.c_str(), address.payloadType,
                            FormatIpAddress(sockets_[stream].GetInterface()).c_str());
    };
    const std::string second = sockets_[kSecondary].GetInterface() != 0 ? ",  " + describe(kSecondary) : "";
    log_.Log(kLogInfo, "%s OpenRecv Channel %s%s", setup_.name.c_str(), describe(kPrimary).c_str(), second.c_str());
}

void CSxRecv::CloseRecv() {
    const CGrabSimpleCritSec grab(&mutex_, "CloseRecv");
    for (CSxRecvSocket& socket : sockets_) socket.CloseRecv();
    isOpen_ = false;
    payloadTypes_ = {};
    jitter_.samplesPerPacket = 0;  // the next packet starts it anew
}

void CSxRecv::DoMaintenance(bool force, Stream stream) {
    const CGrabSimpleCritSec grab(&mutex_, "DoMaintenance");
    sockets_[stream].Maintain(force);
}

void CSxRecv::SetPacketBuffers(int packets) {
    const CGrabSimpleCritSec grab(&mutex_, "SetPacketBuffers");
    if (std::exchange(jitter_.depth, packets) == packets) return;
    for (CSxRecvSocket& socket : sockets_) socket.GetLogic().depth = packets;
    if (jitter_.samplesPerPacket > 0) StartJitterBuffer();
}

void CSxRecv::SetIgnoreRtpTimestamps(bool on) {
    const CGrabSimpleCritSec grab(&mutex_, "SetIgnoreRtpTimestamps");
    jitter_.checkTimestamps = !on;
    for (CSxRecvSocket& socket : sockets_) socket.GetLogic().checkTimestamps = !on;
}

// --- Receive thread ---

// The two streams are merged by sequence number. Taken in turns, the one that has lost packets would run away from the
// other whenever this thread is late, and the packets that could fill its gaps would come too late.
void CSxRecv::DoRecv(TickMs now) {
    constexpr int kMostPacketsInPass = 256;
    const CGrabSimpleCritSec grab(&mutex_, "DoRecv");
    PerStream<std::optional<SxPacketInfo>> next{sockets_[kPrimary].DoRecv(now), sockets_[kSecondary].DoRecv(now)};
    for (int count = 0; next[kPrimary] || next[kSecondary]; ++count) {
        Stream stream = next[kPrimary] ? kPrimary : kSecondary;
        if (next[kPrimary] && next[kSecondary] &&
            static_cast<int16_t>(next[kSecondary]->rtp.header.sequence - next[kPrimary]->rtp.header.sequence) < 0) {
            stream = kSecondary;
        }
        OnSocketPacket(*next[stream]);
        next[stream] = count < kMostPacketsInPass ? sockets_[stream].DoRecv(now) : std::nullopt;
    }
}

void CSxRecv::OnSocketPacket(const SxPacketInfo& packet) {
    if (!FollowFormat(packet)) return;
    const RtpHeader& header = packet.rtp.header;
    if (jitter_.CheckPacket(header.sequence, header.timestamp, &packet) && jitter_.HasNewData())
        packetRate_.AddSamples(1);
    while (jitter_.ReadBlock()) resampler_.PutSamples(jitter_.GetReadPointers(), jitter_.blockSize);
    if (resampler_.HasNewProblem()) resampler_.ReportProblem(GetChannelText());
}

// False for a secondary stream that disagrees with the running primary one.
bool CSxRecv::FollowFormat(const SxPacketInfo& packet) {
    const bool hasOtherRate = packet.sampleRate != resampler_.GetInputRate();
    const bool hasOtherShape = packet.samples != jitter_.samplesPerPacket || hasOtherRate;
    if (hasOtherShape && packet.stream == kSecondary && IsReceiving(kPrimary, kStreamTimeoutMs)) {
        mismatchRate_.AddSamples(1);
        return false;
    }
    payloadTypes_[packet.stream] = packet.rtp.header.payloadType;
    if (!hasOtherShape) return true;  // another payload type alone, as after a change of emphasis, needs no gap
    DebugPrintf("PACKET FORMAT CHANGED\n");
    if (hasOtherRate) resampler_.SetRates(packet.sampleRate, setup_.engineRate);
    jitter_.samplesPerPacket = packet.samples;
    StartJitterBuffer();
    return true;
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
    constexpr int kMismatchesPerSecond = 50;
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
                        .isUnsupported = std::ranges::any_of(sockets_, &CSxRecvSocket::HasMalformedPackets),
                        .hasBackupMismatch = mismatchRate_.GetRate() >= kMismatchesPerSecond,
                        .hasSecondary = setup_.hasSecondary};
    for (const Stream stream : {kPrimary, kSecondary}) {
        status.sockets[stream] = sockets_[stream].GetStatus(isOpen_ && IsStreamSet(kSecondary));
        SxStreamAddress& address = status.addresses[stream];
        address = FillAddressDefaults(isOpen_ && IsStreamSet(stream) ? requested_[stream] : SxStreamAddress{});
        address.payloadType = payloadTypes_[stream];
        if (isReceiving) address.sampleRate = static_cast<int>(resampler_.GetInputRate());
    }
    return status;
}

void CSxRecv::ResetStats() {
    const CGrabSimpleCritSec grab(&mutex_, "ResetStats");
    resampler_.ResetStatistics();
    jitter_.ResetStatistics();
    for (CSxRecvSocket& socket : sockets_) socket.ClearWarnings();
    mismatchRate_.Reset();
    packetProblem_.Clear();
}

bool CSxRecv::IsReceiving(int withinMs) const {
    return IsReceiving(kPrimary, withinMs) || IsReceiving(kSecondary, withinMs);
}

bool CSxRecv::IsStreamSet(Stream stream) const {
    return (stream == kPrimary || setup_.hasSecondary) && GetAddress(stream).group != 0;
}

SxStreamAddress CSxRecv::GetAddress(Stream stream) const {
    const CGrabSimpleCritSec grab(&mutex_, "GetAddress");
    return requested_[stream];
}

std::string CSxRecv::GetChannelText() const {
    return FormatChannelText(GetAddress(kPrimary).GetEndpoint(), setup_.kind);
}

std::string CSxRecv::GetAddressText() const {
    const CGrabSimpleCritSec grab(&mutex_, "GetAddressText");
    std::string text = FormatAddressText(requested_[kPrimary].GetEndpoint(), sockets_[kPrimary].GetInterface());
    if (setup_.hasSecondary) {
        AppendFormat(text, ", Addr 2: %s:%i I/f 2: %s", FormatIpAddress(requested_[kSecondary].group).c_str(),
                     requested_[kSecondary].port, FormatIpAddress(sockets_[kSecondary].GetInterface()).c_str());
    }
    return text;
}

}  // namespace aoip
