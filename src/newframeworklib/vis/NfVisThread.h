#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "newframeworklib/vis/NfVis.h"
#include "nfcommonlib/threads/SimpleThread.h"

class CNfVisGraphMgr;

// Priority code of the vis threads that start from now on.
extern std::atomic<int> g_visThreadPriority;

// Keeps meters and graphs of a tree going: every 10 ms it ticks those that need it, every 100 ms while all are idle. A
// missed tick is dropped. The fault of a block that shows something there costs it the tick, and nobody else.
class CNfVisThread : private CSimpleThreadHandler {
public:
    using VisObjects = std::vector<std::unique_ptr<CNfVis>>;
    using ObjectTime = std::function<uint32_t()>;

    CNfVisThread(const VisObjects& objects, CNfVisGraphMgr& graphs) : objects_(objects), graphs_(graphs) {}
    ~CNfVisThread() override { Stop(); }

    void Start(ObjectTime time);  // nothing while it runs
    void Signal() { thread_.RequestStop(); }
    void Stop() { thread_.Stop(); }

private:
    void ThreadProc(CSimpleThread& thread) override;

    const VisObjects& objects_;
    CNfVisGraphMgr& graphs_;
    ObjectTime time_;
    CSimpleThread thread_{"CNfBuilder::visthread", this};
};
