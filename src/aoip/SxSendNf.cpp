#include "aoip/SxSendNf.h"

#include <algorithm>
#include <ctime>
#include <utility>

#include "aoip/SxRecvNf.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/text/TextCodec.h"

namespace aoip {

void CSxSendNf::Init(const CSxSendNfSettings& settings) {
    settings_ = settings;
    auto sessionNumber = static_cast<int>(std::time(nullptr) & 0x3FFFFFFF);
    for (const auto& channel : channels_) {
        channel->takeAll = [this] { TakeAll(); };
        channel->Init(settings, [this, number = sessionNumber++] { return DescribeHost(number); });
    }
}

void CSxSendNf::CreateOverview() {
    for (const auto& channel : channels_) channel->CreateSummary(*settings_.tree);
}

void CSxSendNf::CreateChannelControls() {
    for (const auto& channel : channels_) channel->CreateControls();
    clockPage_.AddClockPage(*settings_.tree, settings_.clockPage);
}

// --- Threads ---

void CSxSendNf::Start() {
    clock_.Start({.wakeEvent = &clockThread_.GetStopEvent(), .media = {.tickMs = settings_.clockTickMs}});
    for (CSimpleThread* const thread : {&sendThread_, &clockThread_}) {
        thread->SetPriority(settings_.priority);
        thread->Start();
    }
    statusTimer_.SetName("CSxSendNf::timerGui");
    statusTimer_.Start(this, kStatusIntervalMs);
}

void CSxSendNf::ShowSwitchedOff() {
    for (const auto& channel : channels_) channel->ShowSwitchedOff();
    clockPage_.ShowSwitchedOff();
}

void CSxSendNf::SignalStop() {
    sendThread_.RequestStop();
    clockThread_.RequestStop();
    statusTimer_.Suspend();
}

void CSxSendNf::StopThreads() {
    statusTimer_.Stop();
    sendThread_.Stop();
    clockThread_.Stop();
    clock_.Stop();
}

void CSxSendNf::Stop() {
    StopThreads();
    for (const auto& channel : channels_) channel->Stop();
}

void CSxSendNf::ThreadProc(CSimpleThread& thread) {
    if (&thread == &sendThread_) return RunSenders(thread);
    while (thread.WaitForStop(clock_.PollReceivers())) {
    }
}

void CSxSendNf::RunSenders(CSimpleThread& thread) {
    constexpr int kLongestHoldMs = 20000;
    std::vector<CSxSendChannelNf*> order;
    for (const auto& channel : channels_) order.push_back(channel.get());
    std::ranges::stable_sort(order, {}, &CSxSendChannelNf::sendGroup);  // idle: all are in group 0
    CEventStamp start;
    start.Set(platform::TickCount());
    while (thread.IsRunning()) {
        const bool hold = start.IsYoungerThan(platform::TickCount(), kLongestHoldMs) && !clock_.IsLocked();
        const SxClockTick tick{clock_.GetSampleTime(), clock_.GetOffset(), hold};
        int samplesToNext = CSxSend::kIdleSamples;
        for (CSxSendChannelNf* const channel : order)
            samplesToNext = std::min(samplesToNext, channel->GetSender().OnClockTick(tick));
        if (samplesToNext > 0) clock_.SleepUntil(tick.sampleTime + samplesToNext);
    }
}

void CSxSendNf::OnTimer(CUtilityTimer* /*timer*/) {
    for (const auto& channel : channels_) channel->UpdateStatus();
    clockPage_.UpdateClockStatus();
}

// --- Channels ---

bool CSxSendNf::OnNewIp(uint32_t address, std::string& errorText) {
    interfaceIp_ = address;
    DebugPrintf("CSxSendNf NEW IP: %s\n", FormatIpAddress(address).c_str());
    clock_.SetRecvAddress(address);
    bool areAllOpen = true;
    for (const auto& channel : channels_) {
        std::string error;
        if (!channel->GetSender().OpenSockets(address, error) && std::exchange(areAllOpen, false)) errorText = error;
        channel->RestartStream();
        channel->RefreshSdp();
    }
    return areAllOpen;
}

void CSxSendNf::TakeAll() {
    if (settings_.receiveManager) return settings_.receiveManager->TakeAll();
    ApplyAllEdits();
}

void CSxSendNf::ApplyAllEdits() {
    for (const auto& channel : channels_) channel->ApplyEdit();
}

void CSxSendNf::ResetAllStatistics() {
    for (const auto& channel : channels_) channel->RestartStream();
}

void CSxSendNf::Maintenance(bool retake) {
    for (const auto& channel : channels_) {
        channel->GetSender().ReopenSocket(retake);
        channel->RefreshSdp();  // names, emphasis and grandmaster may have changed
    }
    clock_.Retake(retake);
}

CSxSendChannelNf* CSxSendNf::GetChannel(int index) const {
    return index >= 0 && index < GetChannelCount() ? channels_[index].get() : nullptr;
}

// --- The machine ---

std::string CSxSendNf::GetHostname() const {
    const CNfParameter* const own = clockPage_.GetHostnameParameter();
    const std::string name = own ? platform::TextInWindows1252(own->GetValueText()) : "";
    return name.empty() ? settings_.tree->GetProductInfo().hostName : name;
}

void CSxSendNf::SetHostname(const std::string& name) {
    if (CNfParameter* const own = clockPage_.GetHostnameParameter()) own->SetText(name);
}

SxSdpOffer CSxSendNf::DescribeHost(int sessionNumber) {
    SxSdpOffer offer{.sessionNumber = sessionNumber, .hostName = GetHostname()};
    const CSxClockStatus clock = GetClockStatus();
    if (clock.mode == kClockPtp) offer.ptp = {clock.grandmasterIdentity, clock.ptpDomain};
    return offer;
}

}  // namespace aoip
