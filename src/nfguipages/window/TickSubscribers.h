#pragma once

#include <algorithm>
#include <vector>

namespace nfgui {

class CTickSubscriber {
public:
    virtual void OnWindowTick(int periodMs) = 0;  // 100, 500 or 1000, each at its own pace

protected:
    ~CTickSubscriber() = default;
};

// Those who want the main window's slow timers; the latest comes first. GUI thread only. A subscriber may add and
// remove any of them while it is called.
class CTickSubscribers {
public:
    void SubscribeTicks(CTickSubscriber& subscriber) {
        UnsubscribeTicks(subscriber);
        subscribers_.insert(subscribers_.begin(), &subscriber);
    }
    void UnsubscribeTicks(CTickSubscriber& subscriber) { std::erase(subscribers_, &subscriber); }

    void NotifyTickSubscribers(int periodMs) {
        for (CTickSubscriber* const subscriber : std::vector(subscribers_)) {
            if (std::ranges::count(subscribers_, subscriber) > 0) subscriber->OnWindowTick(periodMs);
        }
    }

private:
    std::vector<CTickSubscriber*> subscribers_;
};

}  // namespace nfgui
