#pragma once

#include <memory>
#include <vector>

#include "nfgpio/dayparts/NfDaypartItem.h"

namespace nfgpio {

struct CNfDaypartManagerSetup {
    CNfBuilder* builder = nullptr;
    CGpioWorker* worker = nullptr;
    std::vector<std::unique_ptr<CNfDaypartItem>> events;
    int groupSize = 1;  // events on one page
};

// The weekly events and their clock.
class CNfDaypartManager {
public:
    void Init(CNfDaypartManagerSetup setup);  // declares the pages
    void BindActions();                       // the tree is final
    void Stop();                              // the worker has stopped

private:
    void DeclareEvents(CNfBuilder& builder, CGpioWorker& worker, size_t groupSize);
    void Check();
    void FireDueEvents(const CWallClock::Reading& clock);
    void ShowPlannedEvents();

    std::vector<std::unique_ptr<CNfDaypartItem>> events_;
    CWallClock clock_;
    CNfParameter *timeText_ = nullptr, *plannedText_ = nullptr, *lastText_ = nullptr;
};

}  // namespace nfgpio
