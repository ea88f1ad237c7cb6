#pragma once

// Idle: no window's page settings ask for these workers, so items are built on the GUI thread.
// Threads that build the items of a page side by side while the GUI thread waits for them. They serve the whole
// process. All operations are for the GUI thread.
namespace nfgui {

class CVoDivItem;

void QueueToPageBuilderWorker(CVoDivItem& item);  // without workers it is built at once
bool ArePageBuilderWorkersIdle();

// --- Idle: no program switches these on ---
inline constexpr int kPageBuilderPriority = -2;
inline constexpr int kIdlePageBuilderPriority = -15;

// No more than there are processors; 0: that many.
void StartPageBuilderWorkerThreads(int count, int priority = kPageBuilderPriority);
void StopPageBuilderWorkerThreads();
int GetPageBuilderWorkerCount();
inline bool HavePageBuilderWorkers() {
    return GetPageBuilderWorkerCount() > 0;
}
void WakePageBuilderWorkers();

}  // namespace nfgui
