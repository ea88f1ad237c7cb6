#include "aoip/SxRecvNf.h"

#include "aoip/SxSendNf.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/threads/Thread.h"

namespace aoip {

namespace {

constexpr int kRoundMs = 5000;

bool IsSilent(CSxRecv& receiver, Stream stream, int forMs) {
    return receiver.IsStreamSet(stream) && !receiver.IsReceiving(stream, forMs);
}

}  // namespace

void CSxRecvNf::Init(const CSxRecvNfSettings& settings) {
    settings_ = settings;
    for (const auto& channel : channels_) {
        channel->takeAll = [this] { TakeAll(); };
        channel->Init(settings, GetWakeEvent());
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
    for (CSxRecvRetake& supervisor : supervisors_) supervisor.Reset(platform::TickCount());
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

void CSxRecvNf::ThreadProc(CSimpleThread& thread) {
    platform::SetFlushToZero();
    while (thread.WaitForStop(kStreamTimeoutMs)) {
        if (CSxClock* const clock = clock_) clock->PollReceivers();  // first: it notes when they came
        const TickMs now = platform::TickCount();
        for (const auto& channel : channels_) channel->GetReceiver().DoRecv(now);
        for (platform::CEvent* const event : settings_.wakeEvents) event->Set();
    }
}

void CSxRecvNf::OnTimer(CUtilityTimer* timer) {
    if (timer == &statusTimer_) return UpdateStatus();
    if (settings_.retakesRoundRobin) return SuperviseNextChannel();
    for (const Stream stream : {kPrimary, kSecondary}) Supervise(stream);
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
    return channel && channel->GetAudio(rows, keep, frames);
}

void CSxRecvNf::OnNewIp(uint32_t primary, uint32_t secondary) {
    if (secondary != kKeepAddress) secondaryIp_ = secondary;
    DebugPrintf("CSxRecvNf NEW IP: %s%s\n", FormatIpAddress(primary).c_str(),
                settings_.hasSecondaryStreams ? (", " + FormatIpAddress(secondaryIp_)).c_str() : "");
    for (const auto& channel : channels_) channel->GetReceiver().SetInterfaces(primary, secondaryIp_);
}

void CSxRecvNf::TakeAll() {
    for (const auto& channel : channels_) channel->ApplyEdit();
    if (settings_.sendManager) settings_.sendManager->ApplyAllEdits();
    if (settings_.confirmsTake) confirmedTake_.Set(platform::TickCount());
}

// --- Supervision ---

void CSxRecvNf::RetakeAll(bool retake, Stream stream) {
    for (const auto& channel : channels_) channel->GetReceiver().DoMaintenance(retake, stream);
}

bool CSxRecvNf::HasClock(Stream stream) const {
    return settings_.sendManager && settings_.sendManager->GetClockStatus().isReceiving[stream];
}

void CSxRecvNf::Supervise(Stream stream) {
    using Action = CSxRecvRetake::Action;
    CSxRecvRetake::Observation observation{.hasClock = HasClock(stream)};
    for (const auto& channel : channels_) {
        observation.isAnySubscribed |= channel->GetReceiver().IsStreamSet(stream);
        observation.isAnyReceiving |= channel->GetReceiver().IsReceiving(stream, kStreamTimeoutMs);
    }
    const Action action = supervisors_[stream].Tick(observation, platform::TickCount());
    RetakeAll(action == Action::RetakeAll, stream);
    for (const auto& channel : channels_) {
        CSxRecv& receiver = channel->GetReceiver();
        if (action == Action::RetakeSilent && IsSilent(receiver, stream, CSxRecvRetake::kFirstIntervalMs))
            receiver.DoMaintenance(true, stream);
    }
    if (settings_.sendManager) settings_.sendManager->Maintenance(action == Action::RetakeAll, stream);
}

void CSxRecvNf::SuperviseNextChannel() {
    for (const Stream stream : {kPrimary, kSecondary}) {
        if (nextChannel_ == 0 && settings_.sendManager) settings_.sendManager->Maintenance(!HasClock(stream), stream);
        if (channels_.empty()) continue;
        CSxRecv& receiver = channels_[nextChannel_]->GetReceiver();
        receiver.DoMaintenance(IsSilent(receiver, stream, kRoundMs), stream);
    }
    if (++nextChannel_ >= channels_.size()) nextChannel_ = 0;
}

}  // namespace aoip
