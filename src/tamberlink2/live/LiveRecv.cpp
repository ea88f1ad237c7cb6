#include "tamberlink2/live/LiveRecv.h"

#include <algorithm>
#include <array>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace tamberlink2 {
namespace {

constexpr platform::TickMs kPauseMs = 500, kForgetMs = 30000, kPresenceMs = 1000;
constexpr uint32_t kIdleWaitMs = 10'000'000;
constexpr int kHighestPriority = 2;
constexpr int kSocketBufferBytes = 1 << 20;  // a second of composite in small datagrams
constexpr int kLeastRingSamples = 8000;

}  // namespace

bool CLiveRecv::Start(int port) {
    port_ = port;
    log_.SetLogMgr(GetLogMgr(), kLogName);
    log_.Log(kLogDebug, "Tamberlink Receiver initializing (Port %i)", port);
    if (!OpenSocket()) return false;
    format_ = {};
    heardAt_ = 0;
    presenceSentAt_ = platform::TickCount() - kPresenceMs - 1;
    datagramRate_.Start(250, 10, 3);
    thread_.SetPriority(kHighestPriority);
    return thread_.Start() == 0;
}

bool CLiveRecv::OpenSocket() {
    if (!socket_.Open(platform::CSocket::Kind::Udp)) {
        log_.Log(kLogError, "%i: No Socket", port_);
        return false;
    }
    if (!socket_.Bind({0, static_cast<uint16_t>(port_)})) {
        log_.Log(kLogError, "%i: Couldn't bind address to socket", port_);
        socket_.Close();
        return false;
    }
    socket_.SetBlocking(false);
    socket_.SetBufferSizes(0, kSocketBufferBytes);
    port_ = socket_.GetLocalAddress().port;
    return true;
}

void CLiveRecv::RequestStop() {
    thread_.RequestStop();
    datagramRate_.ResetTimer();  // which ends the measurement
}

void CLiveRecv::Stop() {
    thread_.Stop();
    if (!socket_.IsOpen()) return;
    log_.Log(kLogInfo, "%i Shutting down", port_);
    thread_.GetStopEvent().Detach(socket_);
    socket_.Close();
    datagramRate_.Stop();
}

bool CLiveRecv::IsReceiving() {
    platform::TickMs heardAt = heardAt_;
    const platform::TickMs age = platform::TickCount() - heardAt;
    if (heardAt == 0) return false;
    if (age > kForgetMs) heardAt_.compare_exchange_strong(heardAt, 0);
    return age < kPauseMs;
}

void CLiveRecv::ResetStatistics() {
    buffer_.ResetStatistics();
    datagramRate_.Reset();
}

// --- Receive thread ---

void CLiveRecv::ThreadProc(CSimpleThread& thread) {
    std::array<uint8_t, kMaxDatagramBytes> datagram{};
    platform::NetAddress source;
    bool isHeard = false;  // not while the process has no descriptor left for it
    const auto hear = [&] { return isHeard = isHeard || thread.GetStopEvent().Attach(socket_, platform::kReadable); };
    while (thread.WaitForStop(hear() ? kIdleWaitMs : kPauseMs)) {
        for (int size; thread.IsRunning() && (size = socket_.ReceiveFrom(datagram, &source)) >= 0;) {
            if (gate_.Admit(source.ip)) ParseDatagram(std::span(datagram).first(size), source);
        }
    }
}

void CLiveRecv::ParseDatagram(std::span<const uint8_t> datagram, platform::NetAddress source) {
    if (IsLivePoll(datagram)) return SendPresence(source);
    const std::optional<LiveAudio> audio = LiveAudio::Read(datagram);
    if (!audio) return;
    const platform::TickMs now = platform::TickCount();
    heardAt_ = std::max<platform::TickMs>(now, 1);
    sender_ = source.ip;
    FitBuffer(audio->format);
    datagramRate_.AddSamples(1);

    const Arrival arrival{*audio, source};
    buffer_.CheckPacket(audio->sequence, audio->timestamp, &arrival);
    while (buffer_.ReadBlock()) OnBlock(buffer_.GetReadPointers(), format_);
    if (now - presenceSentAt_ > kPresenceMs) SendPresence(source);
}

void CLiveRecv::FitBuffer(const LiveFormat& format) {
    const int depth = depth_;
    if (!isResyncWanted_.exchange(false) && format == format_ && depth == buffer_.depth) return;
    format_ = format;
    datagramFrames_ = buffer_.samplesPerPacket = buffer_.blockSize = format.frames;
    buffer_.channelCount = format.channels;
    buffer_.depth = depth;
    // The longest gap that is still accepted must not lap what is held back.
    buffer_.ringLength = std::max(kLeastRingSamples, (depth + buffer_.newPacketTolerance + 4) * format.frames);
    buffer_.owner = this;
    buffer_.Start();
}

void CLiveRecv::SendPresence(platform::NetAddress to) {
    if (socket_.SendTo(MakeLivePresence(), to) > 0) presenceSentAt_ = platform::TickCount();
}

void CLiveRecv::OnCopySamples(const RtpPacketEvent& event, int32_t* const* channels) {
    const LiveAudio& audio = static_cast<const Arrival*>(event.data)->audio;
    for (int c = 0; c < audio.format.channels; ++c) audio.CopyChannel(c, channels[c]);
}

// Only while the answer can still come in time.
void CLiveRecv::OnGap(const RtpGapEvent& gap) {
    const auto missing = static_cast<uint16_t>(gap.lastMissing - gap.firstMissing + 1);
    if (missing >= buffer_.depth - 2) return;
    const platform::NetAddress to = static_cast<const Arrival*>(gap.data)->source;
    const bool isSent = socket_.SendTo(MakeLiveResendRequest(gap.firstMissing, gap.lastMissing), to) > 0;
    DebugPrintf("resend request %s for %i-%i\n", isSent ? "sent" : "FAILED", gap.firstMissing, gap.lastMissing);
}

}  // namespace tamberlink2
