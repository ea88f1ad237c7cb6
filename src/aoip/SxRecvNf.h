#pragma once

#include <memory>

#include "aoip/SxRecvRetake.h"
#include "aoip/channels/SxRecvChannelNf.h"
#include "aoip/receive/BlockPace.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfcommonlib/timers/UtilityTimer.h"

namespace aoip {

class CSxSendNf;

inline constexpr int kStatusIntervalMs = 250;

struct CSxRecvNfSettings : SxRecvChannelSettings {
    CSxSendNf* sendManager = nullptr;
};

// All receive channels, the thread that drains their sockets, and the supervision that keeps them joined. In this
// order:
//
//     AddChannel..., Init, CreateOverview, CreateChannelControls; the tree is finalised; Start, OnNewIp...
//     SignalStop, Stop; the tree is destroyed; so is the manager
class CSxRecvNf final : private CSimpleThreadHandler, private CUtilityTimerCallback {
public:
    ~CSxRecvNf() override { StopThreads(); }

    CSxRecvChannelNf& AddChannel() { return *channels_.emplace_back(std::make_unique<CSxRecvChannelNf>()); }
    void Init(const CSxRecvNfSettings& settings);
    void CreateOverview();         // on the present page
    void CreateChannelControls();  // a page for each
    void Start();
    void ShowSwitchedOff();  // in place of Start
    void SignalStop();
    void Stop();

    // The audio thread; as CSxRecv::ReadAudio.
    bool GetChannelAudio(int index, int32_t* const* rows, bool keep, int frames);

    void OnNewIp(uint32_t address);
    void TakeAll();  // the edits of both managers
    void RetakeAll(bool retake);
    int GetChannelCount() const { return static_cast<int>(channels_.size()); }
    CSxRecvChannelNf* GetChannel(int index) const;  // null outside the list

private:
    void ThreadProc(CSimpleThread& thread) override;
    void OnTimer(CUtilityTimer* timer) override;
    void UpdateStatus();
    void Supervise();
    bool HasClock() const;
    void StopThreads();

    CSxRecvNfSettings settings_;
    CSimpleThread thread_{"CSxRecvNf::recv_thread", this};  // the channels' sockets wake it, so it outlives them
    std::vector<std::unique_ptr<CSxRecvChannelNf>> channels_;
    CBlockPace pace_;
    CEventStamp confirmedTake_;
    CSxRecvRetake supervisor_{"Primary"};
    CUtilityTimer statusTimer_, maintenanceTimer_;

    // --- Idle: no program switches these on ---
    void SuperviseNextChannel();
    size_t nextChannel_ = 0;
};

}  // namespace aoip
