#include "nfguilib/windows/WindowTimers.h"

#include <algorithm>

namespace nfgui {
namespace {

constexpr int kHighestId = 65535;
constexpr int kIdCount = 1000;

}  // namespace

CWindowTimers::CWindowTimers() {
    for (int i = 0; i < kIdCount; ++i) freeIds_.push_back(kHighestId - i);
}

std::optional<int> CWindowTimers::Lend(CVirtualWindow& window, int timerId) {
    const CGrabSimpleMutex grab(&mutex_);
    for (const Timer& timer : timers_) {
        if (timer.window == &window && timer.timerId == timerId) return timer.lentId;
    }
    if (freeIds_.empty()) return {};
    timers_.push_back({&window, timerId, freeIds_.front()});
    freeIds_.pop_front();
    return timers_.back().lentId;
}

std::vector<int> CWindowTimers::TakeBack(const CVirtualWindow* window, std::optional<int> timerId) {
    const CGrabSimpleMutex grab(&mutex_);
    std::vector<int> freed;
    std::erase_if(timers_, [&](const Timer& timer) {
        const bool isMeant = timer.window == window && timerId.value_or(timer.timerId) == timer.timerId;
        if (isMeant) freed.push_back(timer.lentId);
        return isMeant;
    });
    freeIds_.insert(freeIds_.end(), freed.begin(), freed.end());
    return freed;
}

std::optional<CWindowTimers::Timer> CWindowTimers::Find(int lentId) {
    const CGrabSimpleMutex grab(&mutex_);
    const auto found = std::ranges::find(timers_, lentId, &Timer::lentId);
    return found == timers_.end() ? std::nullopt : std::optional(*found);
}

}  // namespace nfgui
