#include "aoip/clock/SxClock.h"

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace aoip {

CSxClock::CSxClock() {
    constexpr int kSamplesPerClockPacket = 1600;
    checker_.samplesPerPacket = kSamplesPerClockPacket;
    delayRequestTimer_.SetName("CSxClockPTP::utDelayRequest");
}

void CSxClock::Start(const CSxClockSettings& settings) {
    constexpr int kDelayRequestTimerMs = 10;
    {
        const CGrabSimpleCritSec grab(&mutex_, "Start");
        settings_ = settings;
        media_.Configure(settings.media);
        isStarted_ = true;
        OpenReceiver();
    }
    delayRequestTimer_.Start(this, kDelayRequestTimerMs);
    thread_.SetPriority(kTimeCriticalPriority);
    thread_.Start();
}

void CSxClock::PrepareStop() {
    delayRequestTimer_.Suspend();
    thread_.RequestStop();
}

void CSxClock::Stop() {
    delayRequestTimer_.Stop();
    thread_.Stop();
    const CGrabSimpleCritSec grab(&mutex_, "Stop");
    isStarted_ = false;
    OpenReceiver();
}

// A late thread makes up for every tick, unless the process has been suspended.
void CSxClock::ThreadProc(CSimpleThread& thread) {
    constexpr int64_t kLongestCatchUpNs = 1'000'000'000;
    const int64_t tickNs = settings_.media.tickMs * int64_t{1'000'000};
    int64_t dueNs = platform::MonotonicNs();
    while (thread.IsRunning()) {
        platform::SleepUntilNs(dueNs);
        const int64_t nowNs = platform::MonotonicNs();
        if (nowNs - dueNs > kLongestCatchUpNs) dueNs = nowNs;
        for (; dueNs <= nowNs; dueNs += tickNs) media_.Tick();
        for (platform::CEvent* const event : settings_.tickEvents) event->Set();
        if (!settings_.wakeEvent) PollReceivers();
    }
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

void CSxClock::PollReceivers() {
    const CGrabSimpleCritSec grab(&mutex_, "PollReceivers");
    if (receiver_) receiver_->Poll();
}

void CSxClock::Retake(bool force) {
    const CGrabSimpleCritSec grab(&mutex_, "Retake");
    if (receiver_) receiver_->Retake(force);
}

void CSxClock::OnTimer(CUtilityTimer* /*timer*/) {
    if (mode_ != kClockPtp) return;
    const CGrabSimpleCritSec grab(&mutex_, "SendDelayRequest");
    ptp_.SendDelayRequest();
}

void CSxClock::OnMasterTime(const SxMasterTime& time) {
    if (!checker_.CheckPacket(time.sequence, time.timestamp, nullptr)) return;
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
