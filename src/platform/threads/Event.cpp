#include "platform/threads/Event.h"

#include <algorithm>
#include <array>
#include <cassert>

#include <poll.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include "platform/net/Socket.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr size_t kMaxWaitEvents = 64;

// An event without a descriptor can neither signal nor keep its waiter for ever.
constexpr uint32_t kInvalidWaitMs = 100;

// Added to an event's count to make its waiter look at the sources again. Signals add 1 and can never reach it.
constexpr uint64_t kLookAgain = uint64_t{1} << 62;

bool IsReadable(int fd) {
    pollfd request = {fd, POLLIN, 0};
    return poll(&request, 1, 0) > 0;
}

// Time left for a wait that began with this limit.
class CDeadline {
public:
    explicit CDeadline(uint32_t timeoutMs)
        : forever_(timeoutMs == kForever), endNs_(forever_ ? 0 : MonotonicNs() + timeoutMs * int64_t{1'000'000}) {}

    // False when the time had passed already.
    bool Poll(std::span<pollfd> descriptors) const {
        if (forever_) {
            poll(descriptors.data(), descriptors.size(), -1);
            return true;
        }
        const int64_t leftNs = endNs_ - MonotonicNs();
        if (leftNs <= 0) return false;
        const timespec left = {leftNs / 1'000'000'000, leftNs % 1'000'000'000};
        ppoll(descriptors.data(), descriptors.size(), &left, nullptr);
        return true;
    }

private:
    const bool forever_;
    const int64_t endNs_;
};

}  // namespace

CEvent::CEvent(ResetMode mode, bool signalled)
    : mode_(mode), eventFd_(eventfd(signalled ? 1 : 0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    // A waiter cannot be made to look again through a manual-reset event, so it waits on the set from the start.
    if (mode_ == ResetMode::Manual) MakePollSet();
}

CEvent::~CEvent() {
    if (pollFd_ >= 0) close(pollFd_);
    if (eventFd_ >= 0) close(eventFd_);
}

void CEvent::Set() {
    if (eventFd_ >= 0) eventfd_write(eventFd_, 1);
}

void CEvent::Reset() {
    eventfd_t count;
    if (eventFd_ >= 0) eventfd_read(eventFd_, &count);
}

bool CEvent::TryTake() {
    if (eventFd_ < 0) return false;
    if (mode_ == ResetMode::Manual) return IsReadable(eventFd_) || IsSocketReady();
    eventfd_t count;
    if (eventfd_read(eventFd_, &count) == 0 && count % kLookAgain != 0) return true;
    return IsSocketReady();
}

bool CEvent::IsSocketReady() const {
    const int pollFd = pollFd_;
    if (pollFd < 0) return false;
    std::array<epoll_event, 2> ready;
    const int count = epoll_wait(pollFd, ready.data(), ready.size(), 0);
    return std::any_of(ready.begin(), ready.begin() + std::max(count, 0),
                       [this](const epoll_event& source) { return source.data.fd != eventFd_; });
}

int CEvent::GetPollDescriptor() const {
    const int pollFd = pollFd_;
    return pollFd >= 0 ? pollFd : eventFd_;
}

bool CEvent::Wait(uint32_t timeoutMs) {
    if (!IsValid()) {
        SleepMs(std::min(timeoutMs, kInvalidWaitMs));
        return false;
    }
    CEvent* const self = this;
    return WaitAny({&self, 1}, timeoutMs) == 0;
}

bool CEvent::Attach(const CSocket& socket, unsigned interest) {
    return AttachDescriptor(socket.GetDescriptor(), interest);
}

void CEvent::Detach(const CSocket& socket) {
    DetachDescriptor(socket.GetDescriptor());
}

bool CEvent::MakePollSet() {
    if (pollFd_ >= 0 || eventFd_ < 0) return false;
    const int pollFd = epoll_create1(EPOLL_CLOEXEC);
    if (pollFd < 0) return false;
    epoll_event own = {EPOLLIN, {.fd = eventFd_}};
    epoll_ctl(pollFd, EPOLL_CTL_ADD, eventFd_, &own);
    int none = -1;
    if (pollFd_.compare_exchange_strong(none, pollFd)) return true;
    close(pollFd);
    return false;
}

bool CEvent::AttachDescriptor(int descriptor, unsigned interest) {
    // A thread that waits already does so on the event alone.
    if (MakePollSet() && mode_ == ResetMode::Auto) eventfd_write(eventFd_, kLookAgain);
    epoll_event source = {0, {.fd = descriptor}};
    if (interest & kReadable) source.events |= EPOLLIN;
    if (interest & kWritable) source.events |= EPOLLOUT;
    return epoll_ctl(pollFd_, EPOLL_CTL_ADD, descriptor, &source) == 0 ||
           epoll_ctl(pollFd_, EPOLL_CTL_MOD, descriptor, &source) == 0;
}

void CEvent::DetachDescriptor(int descriptor) {
    epoll_ctl(pollFd_, EPOLL_CTL_DEL, descriptor, nullptr);
}

int WaitAny(std::span<CEvent* const> events, uint32_t timeoutMs) {
    assert(events.size() <= kMaxWaitEvents);
    const CDeadline deadline(timeoutMs);
    std::array<pollfd, kMaxWaitEvents> descriptors;
    for (;;) {
        for (size_t i = 0; i < events.size(); ++i) {
            if (events[i]->TryTake()) return static_cast<int>(i);
        }
        for (size_t i = 0; i < events.size(); ++i) descriptors[i] = {events[i]->GetPollDescriptor(), POLLIN, 0};
        if (!deadline.Poll({descriptors.data(), events.size()})) return -1;
    }
}

}  // namespace platform
