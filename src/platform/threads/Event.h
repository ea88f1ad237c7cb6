#pragma once

#include <atomic>
#include <cstdint>
#include <span>

namespace platform {

class CSocket;

inline constexpr uint32_t kForever = 0xFFFFFFFF;

enum class ResetMode { Auto, Manual };
enum SocketInterest : unsigned { kReadable = 1, kWritable = 2 };

// A signal between threads. An auto-reset event lets one waiter through for each Set; a manual-reset event lets all
// through until Reset. One event can also stand for sockets: a thread that waits for its stop event then wakes for
// network traffic too.
// Set may be called from any thread, audio threads included: it neither locks nor allocates.
class CEvent {
public:
    explicit CEvent(ResetMode mode = ResetMode::Auto, bool signalled = false);
    ~CEvent();
    CEvent(const CEvent&) = delete;
    CEvent& operator=(const CEvent&) = delete;

    // False when the process had no descriptor left for it; it then never signals.
    bool IsValid() const { return eventFd_ >= 0; }

    void Set();
    void Reset();

    // True when the event was signalled or an attached socket is ready, false after the time.
    bool Wait(uint32_t timeoutMs = kForever);

    // Wait also returns true while the socket is ready for what is asked (SocketInterest bits); attaching again changes
    // that. Detach before the socket closes. Both may be called while another thread waits.
    // A socket whose connection has ended stays ready until it is detached. False: the process is out of descriptors,
    // and Wait does not hear the socket.
    bool Attach(const CSocket& socket, unsigned interest);
    void Detach(const CSocket& socket);

    // The same for other descriptors of the platform layer.
    bool AttachDescriptor(int descriptor, unsigned interest);
    void DetachDescriptor(int descriptor);

private:
    friend int WaitAny(std::span<CEvent* const> events, uint32_t timeoutMs);
    bool TryTake();
    bool MakePollSet();  // true when this call made it
    bool IsSocketReady() const;
    int GetPollDescriptor() const;

    const ResetMode mode_;
    int eventFd_ = -1;
    std::atomic<int> pollFd_{-1};  // epoll set of the event and its sockets, made for the first socket
};

// Index of the first signalled event, -1 after the time. An auto-reset event is taken only when it is the one returned.
// At most 64 events.
int WaitAny(std::span<CEvent* const> events, uint32_t timeoutMs = kForever);

}  // namespace platform
