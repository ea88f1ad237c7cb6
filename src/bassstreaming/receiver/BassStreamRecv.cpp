#include "bassstreaming/receiver/BassStreamRecv.h"

#include <algorithm>
#include <utility>

#include "bassstreaming/decoding/NetStream.h"
#include "bassstreaming/net/StreamUrls.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/MaskLogins.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace bassstreaming {
namespace {

using platform::TickCount;
using platform::TickMs;

constexpr int kHighestPriority = 2;
constexpr uint32_t kIdleWaitMs = 10000, kReadWaitMs = 250, kOpenPollMs = 20, kHoldWaitMs = 100;
constexpr uint32_t kAnswerLimitMs = 5000, kImpatientLimitMs = 3000, kOpenLimitMs = 15000, kShortestDataLimitMs = 3000;
constexpr uint32_t kRetryPauseMs = 2750, kTooSlowMs = 10000;
constexpr int kLoggedAttempts = 5;
constexpr int kWakeFrames = 4096, kAudioHoldFrames = 8192, kDetectorWindowFrames = 1024;

std::string FormatSince(std::optional<int64_t> startUs) {
    const auto s = static_cast<unsigned>(startUs ? (platform::MonotonicUs() - *startUs) / 1000000 : 0);
    return FormatString("%ud %uh %um %us", s / 86400, s / 3600 % 24, s / 60 % 60, s % 60);
}

}  // namespace

CBassStreamRecv::CBassStreamRecv() = default;

CBassStreamRecv::~CBassStreamRecv() {
    Stop();
}

bool CBassStreamRecv::Start(const StreamRecvSettings& settings) {
    settings_ = settings;
    SetLogMgr(GetLogMgr(), "StreamRecv");
    detector_.SetWindow(kDetectorWindowFrames);
    detector_.samples24 = true;
    gain_.SetDither(CDitheredVolumeControl::Dither::Random);
    gain_.SetHighPrecision(true);
    playout_.Create({.rateHz = settings.rateHz,
                     .maxFillFrames = settings.maxFillFrames,
                     .minFifoFrames = settings.minFifoS * settings.rateHz,
                     .feedFrames = settings.blockFrames});
    Log(kLogInfo, "FIFO size initial: %.02f seconds", static_cast<double>(playout_.GetFifoLimit()) / settings.rateHz);
    thread_.SetPriority(kHighestPriority);
    return thread_.Start() == 0;
}

// --- Orders and status ---

void CBassStreamRecv::SetUrlList(const std::string& text) {
    const std::string list = TrimmedCopy(text);
    const std::lock_guard guard(mutex_);
    if (std::exchange(urlList_, list) == list) return;
    hasUrlList_ = !list.empty();
    hasNewOrders_ = true;
    thread_.Wake();
}

void CBassStreamRecv::SetBindAddress(const std::string& text) {
    const std::lock_guard guard(mutex_);
    if (std::exchange(bindText_, text) == text) return;
    hasNewOrders_ = true;
    thread_.Wake();
}

void CBassStreamRecv::SetDesiredFill(int frames) {
    const int before = playout_.GetTarget();
    playout_.SetTarget(frames);
    if (playout_.GetTarget() == before) return;
    const double rateHz = settings_.rateHz;
    if (settings_.debug) DebugPrintf("desired: %i ms\n", static_cast<int>(playout_.GetTarget() * 1000.0 / rateHz));
    Log(kLogInfo, "FIFO size realloc: %.02f seconds", playout_.GetFifoLimit() / rateHz);
}

CBassStreamRecv::Connection CBassStreamRecv::GetConnection() const {
    const std::lock_guard guard(mutex_);
    return connection_;
}

int64_t CBassStreamRecv::GetUpTime() const {
    const std::optional<int64_t> startUs = GetConnection().flowStartUs;
    return startUs ? (platform::MonotonicUs() - *startUs) * 10 : 0;
}

StreamStatus CBassStreamRecv::GetRawStatus() const {
    const StreamStatus state = state_;
    if (state != StreamStatus::Playing || playout_.IsFlowing()) return state;
    if (playout_.GetBufferedSamples() < 0.995 * playout_.GetTarget()) return StreamStatus::Buffering;
    return playout_.intake.isBursting ? StreamStatus::Bursting : StreamStatus::Stabilizing;
}

StreamStatus CBassStreamRecv::GetStatus() {
    const StreamStatus status = GetRawStatus();
    const bool isPlayed = wasRead_.exchange(false);  // a sound device that stands still is not the stream's fault
    if (status != StreamStatus::Stabilizing || !isPlayed || GetRate5sPercent() > 105) {
        slowSince_.reset();
        if (status == StreamStatus::Stabilizing || status == StreamStatus::Playing) wasSlowLogged_ = false;
        return status;
    }
    if (!slowSince_) slowSince_ = TickCount();
    if (TickCount() - *slowSince_ <= kTooSlowMs) return status;
    if (!std::exchange(wasSlowLogged_, true)) {
        Log(kLogWarning, "%s receiving data too slowly to play realtime - %.0f%%", GetName(), GetRate5sPercent());
    }
    return StreamStatus::TooSlow;
}

int CBassStreamRecv::GetTooSlowMs() const {
    const uint32_t slowMs = slowSince_ ? TickCount() - *slowSince_ : 0;
    return slowMs > kTooSlowMs ? static_cast<int>(slowMs) : 0;
}

std::string CBassStreamRecv::FormatFlowDebug() const {
    return FormatString("FR=%i PR=%i FLOW=%i\n", playout_.GetFeedIndex(), playout_.GetPlayIndex(),
                        playout_.IsFlowing());
}

// --- The audio thread ---

bool CBassStreamRecv::ReadBlock(int32_t* const* channels, int frames) {
    const bool isDelivered = playout_.ReadBlock(channels, frames);
    wasRead_ = true;
    framesSinceWake_ += frames;
    if (framesSinceWake_ >= kWakeFrames) {
        framesSinceWake_ -= kWakeFrames;
        if (playout_.intake.isConnected || playout_.HasEvent()) thread_.Wake();
    }
    int audioFramesLeft = std::max(audioFramesLeft_ - frames, 0);
    if (isDelivered) {
        gain_.Process(channels, 2, frames);
        detector_.ProcessStereo(channels[0], channels[1], frames);
        const int level = std::max(detector_.GetFirstLevel(), detector_.GetSecondLevel());
        if (level > silenceThreshold_) audioFramesLeft = kAudioHoldFrames;
    } else {
        detector_.Reset();
    }
    audioFramesLeft_ = audioFramesLeft;
    return isDelivered;
}

// --- The receiver's thread ---

template <class Change>
void CBassStreamRecv::ChangeConnection(Change change) {
    const std::lock_guard guard(mutex_);
    change(connection_);
}

void CBassStreamRecv::Notify(void (CBassStreamRecv_Callback::*notice)(CBassStreamRecv&)) {
    if (settings_.callback) (settings_.callback->*notice)(*this);
}

void CBassStreamRecv::ThreadProc(CSimpleThread& thread) {
    while (thread.IsRunning()) {
        TakeOrders();
        if (urls_.empty()) {
            state_ = StreamStatus::Idle;
            feed_.StopMeters();
            ChangeConnection(
                [](Connection& connection) { connection.url = connection.stationName = connection.title = ""; });
            Wait(kIdleWaitMs);
        } else if (isHeld_) {
            state_ = StreamStatus::Connecting;
            Wait(kHoldWaitMs);
        } else {
            TryUrl(urls_[nextUrl_]);
            nextUrl_ = (nextUrl_ + 1) % urls_.size();
        }
    }
    feed_.StopMeters();
}

bool CBassStreamRecv::Wait(uint32_t ms) {
    const bool isRunning = hasNewOrders_ ? thread_.IsRunning() : thread_.WaitForStop(ms);
    while (const auto event = playout_.TakeEvent()) Report(*event);
    return isRunning && !hasNewOrders_;
}

void CBassStreamRecv::TakeOrders() {
    {
        const std::lock_guard guard(mutex_);
        hasNewOrders_ = false;
        if (urlList_ == takenUrlList_) return;
        takenUrlList_ = urlList_;
    }
    urls_ = SplitUrlList(takenUrlList_);
    nextUrl_ = 0;
    attempts_ = 0;
    reconnects_ = urls_.empty() ? 0 : -1;
    if (urls_.empty()) downSinceUs_.reset();
    Notify(&CBassStreamRecv_Callback::OnUrlListChanged);
}

void CBassStreamRecv::TryUrl(const std::string& url) {
    state_ = StreamStatus::Connecting;
    ++reconnects_;
    shownUrl_ = MaskLogins(url);
    std::string bindText;
    ChangeConnection([&](Connection& connection) {
        connection.url = shownUrl_;
        bindText = bindText_;
    });
    if (attempts_ < kLoggedAttempts) {
        Log(kLogInfo, "%s connecting to %s - attempt %i", GetName(), shownUrl_.c_str(), attempts_ + 1);
    }
    playout_.BeginConnection();

    const uint32_t bindAddress = ResolveBindAddress(bindText);
    if (bindAddress == kUnusableBindAddress) return FailAttempt("binding");
    std::optional<CNetStream> stream(std::in_place, StreamRequest{CWebAddress::FromSetting(url), settings_.userAgent,
                                                                  bindAddress, attempts_ / urls_.size()});
    const std::optional<std::string> error = AwaitOpen(*stream);
    if (!error) return Play(*stream);
    stream.reset();
    if (Wait(0)) FailAttempt(*error);
}

std::optional<std::string> CBassStreamRecv::AwaitOpen(const CNetStream& stream) {
    const bool isHurried = isImpatient_ && attempts_ + 1 < std::ssize(urls_);
    const uint32_t answerLimitMs = isHurried ? kImpatientLimitMs : kAnswerLimitMs;
    for (auto state = stream.GetState(); state != CNetStream::State::Open; state = stream.GetState()) {
        if (state == CNetStream::State::Failed) return stream.GetError();
        const TickMs start = stream.GetStateStart();
        const uint32_t limitMs = state == CNetStream::State::Probing ? kOpenLimitMs : answerLimitMs;
        if (TickCount() - start >= limitMs || !Wait(kOpenPollMs)) return "Connection timeout";
    }
    const StreamFormat& format = stream.GetFormat();
    if (IsUsableRate(format.rateHz) && (format.channels == 1 || format.channels == 2)) return std::nullopt;
    if (attempts_ < kLoggedAttempts) {
        Log(kLogWarning, "%s invalid format - FREQ %i, NC=%i", GetName(), format.rateHz, format.channels);
    }
    return "";
}

void CBassStreamRecv::FailAttempt(const std::string& error) {
    Notify(&CBassStreamRecv_Callback::OnConnectFailed);
    const int attempts = ++attempts_;
    if (attempts <= kLoggedAttempts) {
        Log(kLogWarning, "%s connection attempt %i failed. %s", GetName(), attempts, error.c_str());
    }
    if (attempts == kLoggedAttempts) {
        Log(kLogWarning, "%s further attempts will not be logged, but we will retry indefinitely.", GetName());
    }
    state_ = StreamStatus::WaitingToRetry;
    ChangeConnection([](Connection& connection) { connection.stationName = connection.title = ""; });
    PauseSince(TickCount(), kRetryPauseMs);
}

void CBassStreamRecv::PauseSince(TickMs start, uint32_t pauseMs) {
    if (nextUrl_ + 1 < urls_.size()) return;  // each of them has its turn first
    while (TickCount() - start < pauseMs && Wait(kHoldWaitMs)) {
    }
}

void CBassStreamRecv::Play(CNetStream& stream) {
    const StreamFormat& format = stream.GetFormat();
    const StreamHeaders& headers = stream.GetHeaders();
    ChangeConnection([&](Connection& connection) {
        connection.stationName = headers.stationName;
        connection.codec = format.codec;
        connection.bitrateKbps = headers.bitrateKbps;
    });
    feed_.Begin(stream, settings_.rateHz, settings_.blockFrames);
    state_ = StreamStatus::Playing;
    Notify(&CBassStreamRecv_Callback::OnConnected);
    Log(kLogInfo, "%s connected to %s on the %s attempt", GetName(), shownUrl_.c_str(),
        OrdinalString(attempts_.exchange(0) + 1).c_str());
    Log(kLogInfo, "%s %s %i kbps %i hz %ich, title \"%s\"", GetName(), CodecName(format.codec), headers.bitrateKbps,
        format.rateHz, format.channels, headers.stationName.c_str());
    underruns_ = 0;

    const TickMs start = TickCount();
    CarryUntilLost(stream);

    feed_.End();
    state_ = StreamStatus::Connecting;
    ChangeConnection([](Connection& connection) {
        connection.codec = StreamCodec::None;
        connection.bitrateKbps = 0;
    });
    const char* const prefix = thread_.IsRunning() ? "" : "shutting down, ";
    Log(kLogInfo, "%s %sdisconnecting from %s", GetName(), prefix, shownUrl_.c_str());
    Notify(&CBassStreamRecv_Callback::OnDisconnected);
    PauseSince(start, kRetryPauseMs);  // a server that hangs up at once is not hammered
}

void CBassStreamRecv::CarryUntilLost(CNetStream& stream) {
    TickMs lastData = TickCount();
    do {
        const CStreamFeed::Result result = feed_.Carry(stream);
        ChangeConnection([title = stream.GetTitle()](Connection& connection) { connection.title = title; });
        if (result == CStreamFeed::Result::Ended) {
            return Log(kLogError, "%s %s - lost connection to %s", GetName(), stream.GetError().c_str(),
                       shownUrl_.c_str());
        }
        if (result == CStreamFeed::Result::Fed) lastData = TickCount();
        // A third of the buffer, so that the rest covers the next connection.
        const auto thirdMs = static_cast<uint32_t>(int64_t{playout_.GetTarget()} * 330 / settings_.rateHz);
        const uint32_t limitMs = std::max(kShortestDataLimitMs, thirdMs);
        if (TickCount() - lastData >= limitMs) {
            return Log(kLogWarning, "%s timeout after %.01f seconds, reconnecting", GetName(), limitMs / 1000.0);
        }
    } while (Wait(kReadWaitMs) && !isHeld_);
}

void CBassStreamRecv::Report(PlayoutEvent event) {
    if (settings_.debug)
        DebugPrintf("%s playout event %i: %s", GetName(), static_cast<int>(event), FormatFlowDebug().c_str());
    switch (event) {
        case PlayoutEvent::HurriedAfterFastBurst:
            return Log(kLogInfo, "%s has been told to hurry up. Buffering happened quickly, so let's go now.",
                       GetName());
        case PlayoutEvent::Hurried:
            return Log(kLogInfo, "%s has been told to hurry up, so let's go now.", GetName());
        case PlayoutEvent::Started:
            return LogFlowStart();
        case PlayoutEvent::Stopped:
            return LogUpDown(kLogInfo, " Stopping");
        case PlayoutEvent::OutOfData:
            ++underruns_;
            return LogUpDown(kLogWarning, " - out of data from");
        case PlayoutEvent::BackBufferBegan:
            return Log(kLogInfo, "%s playing remaining back buffer", GetName());
        case PlayoutEvent::BackBufferEnded:
            return Log(kLogNotice, "%s reached end of back buffer. New connection is NOT ready, going silent.",
                       GetName());
        case PlayoutEvent::SwitchedOver:
            return Log(kLogInfo, "%s New connection is ready, switching over.", GetName());
        case PlayoutEvent::Overrun:
            return Log(kLogInfo, "%s Resampler feed overrun! Total: %i", GetName(), ++overruns_);
    }
}

void CBassStreamRecv::LogFlowStart() {
    flowUrl_ = shownUrl_;
    ChangeConnection([](Connection& connection) { connection.flowStartUs = platform::MonotonicUs(); });
    Notify(&CBassStreamRecv_Callback::OnFlowStarted);
    const std::string downText = downSinceUs_ ? ", was down for " + FormatSince(downSinceUs_) : "";
    Log(kLogInfo, "%s starting flow, playing %s%s", GetName(), flowUrl_.c_str(), downText.c_str());
}

void CBassStreamRecv::LogUpDown(LogLevel level, const char* text) {
    std::optional<int64_t> startUs;
    ChangeConnection([&](Connection& connection) { startUs.swap(connection.flowStartUs); });
    Log(level, "%s%s %s. Was up for %s", GetName(), text, flowUrl_.c_str(), FormatSince(startUs).c_str());
    downSinceUs_ = hasUrlList_ ? std::optional(platform::MonotonicUs()) : std::nullopt;
}

}  // namespace bassstreaming
