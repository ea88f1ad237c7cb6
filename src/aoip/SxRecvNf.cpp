#include "aoip/SxRecvNf.h"

#include "aoip/SxSendNf.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/threads/Thread.h"

namespace aoip {

namespace {

constexpr int kRoundMs = 5000;

bool IsSilent(CSxRecv& receiver, int forMs) {
    return receiver.IsStreamSet() && !receiver.IsReceiving(forMs);
}

}  // namespace

void CSxRecvNf::Init(const CSxRecvNfSettings& settings) {
    settings_ = settings;
    for (const auto& channel : channels_) {
        channel->takeAll = [this] { TakeAll(); };
        channel->Init(settings, thread_.GetStopEvent());
    }
}

void CSxRecvNf::CreateOverview() {
    CNfBuilder& tree = *settings_.tree;
    for (const auto& channel : channels_) channel->CreateSummary(tree);
    if (!settings_.showsClockOnOverview || !settings_.sendManager) return;
    tree.MarkNextColumn();
    for (CNfParameter* const label : settings_.sendManager->GetClockStatusParameters())
        tree.AddParameter(CNfParameter::ConstructLinked(nullptr, label));
}

void CSxRecvNf::CreateChannelControls() {
    for (const auto& channel : channels_) channel->CreateControls();
}

// --- Threads ---

void CSxRecvNf::Start() {
    constexpr int kMaintenanceMs = 3077, kShortestTurnMs = 125;
    statusTimer_.SetName("CSxRecvNf::timerGui");
    statusTimer_.Start(this, kStatusIntervalMs);
    supervisor_.Reset(platform::TickCount());
    const int turnMs = std::max(kRoundMs / std::max(GetChannelCount(), 1), kShortestTurnMs);
    maintenanceTimer_.SetName("CSxRecvNf::timerMaintenance");
    maintenanceTimer_.Start(this, settings_.retakesRoundRobin ? turnMs : kMaintenanceMs);
    thread_.SetPriority(settings_.priority);
    thread_.Start();
}

void CSxRecvNf::ShowSwitchedOff() {
    for (const auto& channel : channels_) channel->ShowSwitchedOff();
}

void CSxRecvNf::SignalStop() {
    thread_.RequestStop();
    statusTimer_.Suspend();
    maintenanceTimer_.Suspend();
    for (const auto& channel : channels_) channel->GetReceiver().RestartMeters();
}

void CSxRecvNf::StopThreads() {
    thread_.Stop();
    statusTimer_.Stop();
    maintenanceTimer_.Stop();
}

void CSxRecvNf::Stop() {
    StopThreads();
    for (const auto& channel : channels_) channel->Stop();
}

// The first packet after a silence wakes it. Those that follow wait in their sockets until the next block needs them.
void CSxRecvNf::ThreadProc(CSimpleThread& thread) {
    platform::SetFlushToZero();
    while (thread.WaitForStop(kStreamTimeoutMs)) {
        const TickMs now = platform::TickCount();
        for (const auto& channel : channels_) channel->GetReceiver().DoRecv(now);
        for (platform::CEvent* const event : settings_.wakeEvents) event->Set();
        platform::SleepUntilNs(pace_.GetNextFetchNs(platform::MonotonicNs()));
    }
}

void CSxRecvNf::OnTimer(CUtilityTimer* timer) {
    if (timer == &statusTimer_) return UpdateStatus();
    settings_.retakesRoundRobin ? SuperviseNextChannel() : Supervise();
}

// What a confirmed Take disturbs is not counted.
void CSxRecvNf::UpdateStatus() {
    constexpr int kSettlingMs = 3000;
    const bool isSettling = confirmedTake_.IsYoungerThan(platform::TickCount(), kSettlingMs);
    if (isSettling && settings_.sendManager) settings_.sendManager->ResetAllStatistics();
    for (const auto& channel : channels_) {
        if (isSettling) channel->GetReceiver().ResetStats();
        channel->UpdateStatus();
    }
}

// --- Channels ---

CSxRecvChannelNf* CSxRecvNf::GetChannel(int index) const {
    return index >= 0 && index < GetChannelCount() ? channels_[index].get() : nullptr;
}

bool CSxRecvNf::GetChannelAudio(int index, int32_t* const* rows, bool keep, int frames) {
    CSxRecvChannelNf* const channel = GetChannel(index);
    if (!channel) return false;
    // All channels are asked for each block, the first one first.
    if (index == 0)
        pace_.BeginBlock(platform::MonotonicNs(), int64_t{frames} * 1'000'000'000 / channel->GetSampleRate());
    return channel->GetAudio(rows, keep, frames);
}

void CSxRecvNf::OnNewIp(uint32_t address) {
    DebugPrintf("CSxRecvNf NEW IP: %s\n", FormatIpAddress(address).c_str());
    for (const auto& channel : channels_) channel->GetReceiver().SetInterface(address);
}

void CSxRecvNf::TakeAll() {
    for (const auto& channel : channels_) channel->ApplyEdit();
    if (settings_.sendManager) settings_.sendManager->ApplyAllEdits();
    if (settings_.confirmsTake) confirmedTake_.Set(platform::TickCount());
}

// --- Supervision ---

void CSxRecvNf::RetakeAll(bool retake) {
    for (const auto& channel : channels_) channel->GetReceiver().DoMaintenance(retake);
}

bool CSxRecvNf::HasClock() const {
    return settings_.sendManager && settings_.sendManager->GetClockStatus().isReceiving;
}

void CSxRecvNf::Supervise() {
    using Action = CSxRecvRetake::Action;
    CSxRecvRetake::Observation observation{.hasClock = HasClock()};
    for (const auto& channel : channels_) {
        observation.isAnySubscribed |= channel->GetReceiver().IsStreamSet();
        observation.isAnyReceiving |= channel->GetReceiver().IsReceiving(kStreamTimeoutMs);
    }
    const Action action = supervisor_.Tick(observation, platform::TickCount());
    RetakeAll(action == Action::RetakeAll);
    for (const auto& channel : channels_) {
        CSxRecv& receiver = channel->GetReceiver();
        if (action == Action::RetakeSilent && IsSilent(receiver, CSxRecvRetake::kFirstIntervalMs))
            receiver.DoMaintenance(true);
    }
    if (settings_.sendManager) settings_.sendManager->Maintenance(action == Action::RetakeAll);
}

// --- Idle: no program switches these on ---

// For retakesRoundRobin.
void CSxRecvNf::SuperviseNextChannel() {
    if (nextChannel_ == 0 && settings_.sendManager) settings_.sendManager->Maintenance(!HasClock());
    if (!channels_.empty()) {
        CSxRecv& receiver = channels_[nextChannel_]->GetReceiver();
        receiver.DoMaintenance(IsSilent(receiver, kRoundMs));
    }
    if (++nextChannel_ >= channels_.size()) nextChannel_ = 0;
}

}  // namespace aoip
