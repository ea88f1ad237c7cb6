#include "nfprocbase/service/StopLimit.h"

#include <mutex>
#include <utility>

#include "platform/threads/Clock.h"
#include "platform/threads/Thread.h"

// Outlives its owner, as the threads do.
struct CStopLimit::State {
    const uint32_t limitMs;
    const std::function<void()> end;
    std::mutex mutex;
    std::function<void()> lastWords;

    void SayLastWords() {
        platform::SleepMs(limitMs / 4 * 3);
        const std::lock_guard guard(mutex);
        if (!lastWords) return;
        lastWords();
        end();
    }
    void End() {
        platform::SleepMs(limitMs);
        end();
    }
};

CStopLimit::CStopLimit(uint32_t limitMs, std::function<void()> lastWords, std::function<void()> end)
    : state_(new State{.limitMs = limitMs, .end = std::move(end), .mutex = {}, .lastWords = std::move(lastWords)}) {
    // Last words may hang like everything else.
    for (void (State::*const body)() : {&State::End, &State::SayLastWords}) {
        platform::CThread thread;
        if (thread.Start("stop limit", [state = state_, body] { ((*state).*body)(); })) thread.Detach();
    }
}

void CStopLimit::DropLastWords() {
    const std::lock_guard guard(state_->mutex);
    state_->lastWords = nullptr;
}
