#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "newframeworklib/vis/NfVis.h"
#include "nfcommonlib/threads/SimpleThread.h"

// Priority code of the vis threads that start from now on.
extern std::atomic<int> g_visThreadPriority;

// Keeps meters and graphs of a tree going: every 10 ms it ticks those that need it, every 100 ms while all are idle. A
// missed tick is dropped.
class CNfVisThread : private CSimpleThreadHandler {
public:
    using VisObjects = std::vector<std::unique_ptr<CNfVis>>;
    using ObjectTime = std::function<uint32_t()>;

    explicit CNfVisThread(const VisObjects& objects) : objects_(objects) {}
    ~CNfVisThread() override { Stop(); }

    void Start(ObjectTime time);  // nothing while it runs
    void Signal() { thread_.RequestStop(); }
    void Stop() { thread_.Stop(); }

private:
    void ThreadProc(CSimpleThread& thread) override;

    const VisObjects& objects_;
    ObjectTime time_;
    CSimpleThread thread_{"CNfBuilder::visthread", this};
};
