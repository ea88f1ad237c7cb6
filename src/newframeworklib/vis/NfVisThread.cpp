#include "newframeworklib/vis/NfVisThread.h"

#include <algorithm>

#include "newframeworklib/vis/graph/NfVisGraphMgr.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kTickMs = 10, kIdleTickMs = 100;

}  // namespace

std::atomic<int> g_visThreadPriority{0};

void CNfVisThread::Start(ObjectTime time) {
    const bool hasWork = graphs_.GetTimeBaseCount() > 0 || std::ranges::any_of(objects_, &CNfVis::NeedsVisThread);
    if (!hasWork || thread_.IsActive()) return;
    time_ = std::move(time);
    thread_.SetPriority(g_visThreadPriority);
    thread_.Start();
}

void CNfVisThread::ThreadProc(CSimpleThread& thread) {
    uint32_t due = platform::TickCount();
    uint32_t wait = 0;
    while (thread.WaitForStop(wait)) {
        const uint32_t time = time_();
        graphs_.Advance(time);
        bool isIdle = true;
        for (const auto& vis : objects_) {
            if (!vis->NeedsVisThread()) continue;
            RunGuarded([&] { vis->OnVisTick(time); });
            isIdle = isIdle && vis->IsIdle();
        }
        due += isIdle ? kIdleTickMs : kTickMs;
        const uint32_t now = platform::TickCount();
        const bool isLate = static_cast<int32_t>(now - due) > 0;
        if (isLate) due = now;
        wait = due - now;
    }
}
