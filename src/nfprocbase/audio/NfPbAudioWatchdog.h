#pragma once

#include <atomic>
#include <vector>

#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"

class CNfPbAudio;

// Restarts sound devices that have stopped, on a thread of its own. A device gets a second to come back by itself and,
// after a restart, four until the next; one that asks for its restart gets it at once.
class CNfPbAudioWatchdog : private CSimpleThreadHandler {
public:
    CNfPbAudioWatchdog() = default;
    ~CNfPbAudioWatchdog() override { Stop(); }

    // Begins to look after these devices, which are running or about to. They must outlive the next stop.
    void SetDevices(const std::vector<CNfPbAudio*>& devices);
    void Stop();  // and waits, for a restart under way too

    void Wake() { thread_.Wake(); }  // a device has asked for its restart; any thread, audio threads too

    // The thread runs, but has not looked at the devices for this long.
    bool IsStalled(platform::TickMs limitMs) const;

    // What SetDevices and its thread do, for tests with a clock of their own.
    void Watch(const std::vector<CNfPbAudio*>& devices);
    void CheckDevices(platform::TickMs now);

private:
    struct Watched {
        CNfPbAudio* device;
        platform::TickMs stamp = 0;  // last seen running, or when the grace after a restart begins
        bool hasStamp = false;
        int looks = 0;  // since it was last seen running
    };

    void ThreadProc(CSimpleThread& thread) override;
    static void CheckDevice(Watched& watched, platform::TickMs now);

    std::vector<Watched> devices_;
    std::atomic<platform::TickMs> passStamp_{0};  // 0: no pass yet
    CSimpleThread thread_{"CNfPbAudioWatchdog::thread", this};
};
