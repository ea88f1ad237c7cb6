#pragma once

#include <functional>
#include <utility>

struct sd_bus;

namespace platform {

class CEvent;

// Learns from the login manager (systemd-logind) when the computer goes to sleep and when it has woken. Going to sleep
// waits until the callback has returned, though no longer than logind's InhibitDelayMaxSec, which is usually 5 s.
// One thread. The event wakes it when there is something to serve:
//
//     if (watch.Connect(event)) while (watch.Serve()) event.Wait();
class CSleepWatch {
public:
    using Callback = std::function<void(bool isGoingToSleep)>;

    explicit CSleepWatch(Callback callback) : callback_(std::move(callback)) {}
    ~CSleepWatch() { Disconnect(); }
    CSleepWatch(const CSleepWatch&) = delete;
    CSleepWatch& operator=(const CSleepWatch&) = delete;

    [[nodiscard]] bool Connect(CEvent& wake);  // false where there is no system bus
    bool Serve();                              // false when the connection is lost; Connect may then be tried again
    void Disconnect();

private:
    struct Link;

    void OnAnnouncement(bool isGoingToSleep);
    void HoldSleep();
    void LetSleep();

    const Callback callback_;
    sd_bus* bus_ = nullptr;
    CEvent* wake_ = nullptr;
    int holdingDescriptor_ = -1;  // while it is open, going to sleep is held up
};

}  // namespace platform
