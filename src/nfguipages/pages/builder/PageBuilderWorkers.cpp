#include "nfguipages/pages/builder/PageBuilderWorkers.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfguipages/items/VoDivItem.h"

namespace nfgui {
namespace {

class PageBuilderWorkerThread final : private CSimpleThreadHandler {
public:
    explicit PageBuilderWorkerThread(int priority) {
        thread_.SetPriority(priority);
        thread_.Start();
    }
    ~PageBuilderWorkerThread() override { thread_.Stop(); }

    void Queue(CVoDivItem& item) {
        const std::scoped_lock lock(mutex_);
        queue_.push_back(&item);
        thread_.Wake();
    }

    void Wake() { thread_.Wake(); }
    bool IsIdle() { return GetFirst() == nullptr; }

private:
    static constexpr uint32_t kWaitMs = 10000;

    CVoDivItem* GetFirst() {
        const std::scoped_lock lock(mutex_);
        return queue_.empty() ? nullptr : queue_.front();
    }

    // An item stays in the queue until it is built, so that the worker is not idle before.
    void ThreadProc(CSimpleThread& thread) override {
        while (thread.WaitForStop(kWaitMs)) {
            while (CVoDivItem* const item = GetFirst()) {
                RunGuarded([item] { item->Build(); });
                const std::scoped_lock lock(mutex_);
                queue_.pop_front();
            }
        }
    }

    std::mutex mutex_;
    std::deque<CVoDivItem*> queue_;
    CSimpleThread thread_{"PageBuilderWorkerThread::thread", this};
};

struct Workers {
    std::vector<std::unique_ptr<PageBuilderWorkerThread>> all;
    size_t queuedCount = 0;
};

Workers& GetWorkers() {
    static CNeverDestroyed<Workers> workers;
    return workers.Get();
}

}  // namespace

void StartPageBuilderWorkerThreads(int count, int priority) {
    StopPageBuilderWorkerThreads();
    if (count <= 0 || count > platform::ProcessorCount()) count = platform::ProcessorCount();
    for (int i = 0; i < count; ++i) GetWorkers().all.push_back(std::make_unique<PageBuilderWorkerThread>(priority));
}

void StopPageBuilderWorkerThreads() {
    GetWorkers().all.clear();
}

int GetPageBuilderWorkerCount() {
    return static_cast<int>(GetWorkers().all.size());
}

void QueueToPageBuilderWorker(CVoDivItem& item) {
    Workers& workers = GetWorkers();
    if (workers.all.empty()) return item.Build();
    workers.all[workers.queuedCount++ % workers.all.size()]->Queue(item);
}

bool ArePageBuilderWorkersIdle() {
    return std::ranges::all_of(GetWorkers().all, [](const auto& worker) { return worker->IsIdle(); });
}

void WakePageBuilderWorkers() {
    for (const auto& worker : GetWorkers().all) worker->Wake();
}

}  // namespace nfgui
