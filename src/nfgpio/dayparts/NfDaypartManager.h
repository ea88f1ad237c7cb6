#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "nfcommonlib/timers/UtilityTimer.h"
#include "nfgpio/dayparts/NfDaypartItem.h"

namespace nfgpio {

struct CNfDaypartManagerSetup {
    CNfBuilder* builder = nullptr;
    CGpioWorker* worker = nullptr;
    std::vector<std::unique_ptr<CNfDaypartItem>> events;
    int groupSize = 1;  // events on one page
    std::string planPath;
};

// The weekly events and their clock. A file keeps when each comes next, so that the first look after a restart can tell
// which ones fell into it.
class CNfDaypartManager : private CUtilityTimerCallback {
public:
    void Init(CNfDaypartManagerSetup setup);  // declares the pages
    void BindActions();                       // the tree is final
    void Stop();                              // the worker has stopped

private:
    void DeclareEvents(CNfBuilder& builder, CGpioWorker& worker, size_t groupSize);
    void Check();
    void ReportMissedByRestart(LocalSeconds now) const;
    void Plan(LocalSeconds now);
    void OnTimer(CUtilityTimer* timer) override;  // writes the plan, so that the worker need not wait for that
    void FireDueEvents(const CWallClock::Reading& clock);
    void ShowPlannedEvents();

    std::vector<std::unique_ptr<CNfDaypartItem>> events_;
    CWallClock clock_;
    CNfParameter *timeText_ = nullptr, *plannedText_ = nullptr, *lastText_ = nullptr;
    std::string planPath_;
    std::mutex planLock_;
    std::string plan_, savedPlan_;
    CUtilityTimer timer_;
};

}  // namespace nfgpio
