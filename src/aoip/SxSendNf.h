#pragma once

#include <memory>

#include "aoip/SxClockNf.h"
#include "aoip/channels/SxSendChannelNf.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfcommonlib/timers/UtilityTimer.h"

namespace aoip {

class CSxRecvNf;

struct CSxSendNfSettings : SxSendChannelSettings {
    CSxRecvNf* receiveManager = nullptr;  // it outlives this one
    CSxClockNf::Options clockPage;        // idle: no program sets it
};

// All send channels, the clock that paces them and the thread that sends. In this order:
//
//     AddChannel..., Init, CreateOverview, CreateChannelControls; the tree is finalised; Start, OnNewIp...
//     SignalStop, Stop; the tree is destroyed; so is the manager
class CSxSendNf final : private CSimpleThreadHandler, private CUtilityTimerCallback {
public:
    ~CSxSendNf() override { StopThreads(); }

    CSxSendChannelNf& AddChannel() { return *channels_.emplace_back(std::make_unique<CSxSendChannelNf>()); }
    void Init(const CSxSendNfSettings& settings);
    void CreateOverview();         // on the present page
    void CreateChannelControls();  // a page for each, and the clock's
    void Start();
    void ShowSwitchedOff();  // in place of Start
    void SignalStop();
    void Stop();

    bool OnNewIp(uint32_t address, std::string& errorText);  // false, with the first error, when a sender cannot open
    void TakeAll();                                          // the edits of both managers
    void ApplyAllEdits();
    void ResetAllStatistics();
    void Maintenance(bool retake);  // from the receive manager's supervision

    CSxClock& GetClock() { return clock_; }
    CSxClockStatus GetClockStatus() { return clock_.GetStatus(); }
    std::span<CNfParameter* const> GetClockStatusParameters() const { return clockPage_.GetStatusParameters(); }
    uint32_t GetInterfaceAddress() const { return interfaceIp_; }
    std::string GetHostname() const;  // the computer's, unless one was set
    void SetHostname(const std::string& name);
    int GetChannelCount() const { return static_cast<int>(channels_.size()); }
    CSxSendChannelNf* GetChannel(int index) const;  // null outside the list

private:
    void ThreadProc(CSimpleThread& thread) override;
    void OnTimer(CUtilityTimer* timer) override;
    void RunSenders(CSimpleThread& thread);
    void StopThreads();
    SxSdpOffer DescribeHost(int sessionNumber);

    CSxSendNfSettings settings_;
    std::vector<std::unique_ptr<CSxSendChannelNf>> channels_;
    std::atomic<uint32_t> interfaceIp_{0};
    CSimpleThread sendThread_{"CSxSendNf::threadSend", this};
    CSimpleThread clockThread_{"CSxSendNf::threadRecv", this};  // receives the network's clock, no audio
    CSxClock clock_;
    CSxClockNf clockPage_{clock_};
    CUtilityTimer statusTimer_;
};

}  // namespace aoip
