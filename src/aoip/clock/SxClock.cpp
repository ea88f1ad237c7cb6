#include "aoip/clock/SxClock.h"

#include <algorithm>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/threads/InheritPriority.h"

namespace aoip {

CSxClock::CSxClock() {
    constexpr int kSamplesPerClockPacket = 1600;
    checker_.samplesPerPacket = kSamplesPerClockPacket;
    platform::InheritPriority(tickMutex_);
}

void CSxClock::Start(const CSxClockSettings& settings) {
    const CGrabSimpleCritSec grab(&mutex_, "Start");
    settings_ = settings;
    media_.Configure(settings.media);
    nextTickNs_ = platform::MonotonicNs();
    isStarted_ = true;
    OpenReceiver();
}

void CSxClock::Stop() {
    const CGrabSimpleCritSec grab(&mutex_, "Stop");
    isStarted_ = false;
    OpenReceiver();
}

// --- Ticks ---

uint32_t CSxClock::GetSampleTime() {
    const std::lock_guard lock(tickMutex_);
    return CountTicks();
}

uint32_t CSxClock::CountTicks() {
    constexpr int64_t kLongestCatchUpNs = 1'000'000'000;  // beyond it the process has been suspended
    const int64_t nowNs = platform::MonotonicNs();
    if (nowNs - nextTickNs_ > kLongestCatchUpNs) nextTickNs_ = nowNs;
    for (; nextTickNs_ <= nowNs; nextTickNs_ += settings_.media.GetTickNs()) media_.Tick();
    return media_.GetSampleTime();
}

void CSxClock::SleepUntil(uint32_t sampleTime) {
    constexpr int kSteeredSamples = 1;  // by which a clock that is sped up may be ahead of its nominal rate
    int64_t wakeNs = 0;
    {
        const std::lock_guard lock(tickMutex_);
        const int samples = static_cast<int32_t>(sampleTime - CountTicks()) - kSteeredSamples;
        const int ticksBetween = std::max(samples - 1, 0) / (settings_.media.tickMs * kMediaSamplesPerMs);
        wakeNs = nextTickNs_ + ticksBetween * settings_.media.GetTickNs();
    }
    platform::SleepUntilNs(wakeNs);
}

// --- Settings ---

void CSxClock::SetClockMode(int mode) {
    const CGrabSimpleCritSec grab(&mutex_, "SetClockMode");
    mode_ = mode;
    OpenReceiver();
}

void CSxClock::SetRecvAddress(uint32_t address, int network) {
    const CGrabSimpleCritSec grab(&mutex_, "SetRecvAddress");
    networks_[network] = address;
    OpenReceiver();
    DebugPrintf("CSxClock NEW IP: %s\n", FormatIpAddress(address).c_str());
}

void CSxClock::SetDelayReqMulticast(bool on) {
    const CGrabSimpleCritSec grab(&mutex_, "SetDelayReqMulticast");
    ptp_.SetDelayReqMulticast(on);
}

void CSxClock::SetPtpDomain(int domain) {
    const CGrabSimpleCritSec grab(&mutex_, "SetPtpDomain");
    ptp_.SetDomain(domain);
}

void CSxClock::OpenReceiver() {
    if (receiver_) receiver_->Close();
    receiver_ = nullptr;
    media_.Restart(platform::TickCount());
    if (!isStarted_ || mode_ == kClockOff || networks_ == SxClockNetworks{}) return;

    // One that fails stays the current one, for Retake to heal.
    receiver_ = mode_ == kClockPtp ? static_cast<CSxClockReceiver*>(&ptp_) : &veltra_;
    OnNewMaster();
    if (std::string error; !receiver_->Open(error, networks_, settings_.wakeEvent))
        return log_.Log(kLogError, "%s", error.c_str());
    log_.Log(kLogInfo, "SxClock: listening for %s on %s", mode_ == kClockPtp ? "PTP" : "sonaplex clock",
             FormatIpAddress(networks_[0]).c_str());
}

// --- The master ---

uint32_t CSxClock::PollReceivers() {
    const CGrabSimpleCritSec grab(&mutex_, "PollReceivers");
    if (receiver_) receiver_->Poll();
    return ptp_.SendDelayRequest();
}

void CSxClock::Retake(bool force) {
    const CGrabSimpleCritSec grab(&mutex_, "Retake");
    if (receiver_) receiver_->Retake(force);
}

void CSxClock::OnMasterTime(const SxMasterTime& time) {
    if (!checker_.CheckPacket(time.sequence, time.timestamp, nullptr)) return;
    GetSampleTime();  // makes up for the ticks until now
    media_.Steer(time, platform::TickCount());
    masterIp_ = time.sourceIp;
}

void CSxClock::OnNewMaster() {
    constexpr int kLossWindowPackets = 50;
    checker_.Reset();
    checker_.SetLossWindow(kLossWindowPackets);
    media_.TrustNextTime();
    DebugPrintf("REINIT RTPLOGIC\n");
}

CSxClockStatus CSxClock::GetStatus() {
    const CGrabSimpleCritSec grab(&mutex_, "GetStatus");
    CSxClockStatus status{.hasCurrentPackets = media_.HasCurrentPackets(),
                          .masterIp = masterIp_,
                          .recent = media_.GetRecentEvents(platform::TickCount()),
                          .mode = mode_,
                          .averageError = media_.GetAverageError()};
    if (receiver_) {
        status.isReceiving = receiver_->IsReceiving();
        status.lines = receiver_->GetStatusLines();
    }
    if (status.mode == kClockSonaplex) status.masterPriority = veltra_.GetPriority();
    if (status.mode != kClockPtp) return status;

    status.masterPriority = status.ptpDomain = ptp_.GetDomain();
    status.ptpClockCount = static_cast<int>(ptp_.GetList().GetClocks().size());
    status.ptpVersion = ptp_.GetVersion();
    status.isTwoStep = ptp_.IsTwoStep();
    if (const CSxPtpClock* const master = ptp_.GetList().GetMaster(); master && status.hasCurrentPackets) {
        status.masterIdentity = master->key.clockIdentity;
        status.grandmasterIdentity = master->quality.grandmaster;
    }
    return status;
}

}  // namespace aoip
