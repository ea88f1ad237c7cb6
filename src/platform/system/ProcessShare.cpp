#include "platform/system/ProcessShare.h"

#include <sys/resource.h>

#include "platform/threads/Thread.h"

namespace platform {

void SetProcessIdle() {
    constexpr int kLowestNice = 19;
    for (const ThreadInfo& thread : ListProcessThreads()) setpriority(PRIO_PROCESS, thread.id, kLowestNice);
}

void SetProcessAffinity(uint64_t mask) {
    if (mask == 0) return;
    for (const ThreadInfo& thread : ListProcessThreads()) SetThreadAffinity(thread.id, mask);
}

}  // namespace platform
