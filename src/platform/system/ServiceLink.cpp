#include "platform/system/ServiceLink.h"

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <string>

#include <errno.h>
#include <sched.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace platform {
namespace {

std::atomic<std::atomic<bool>*> stopRequested{nullptr};
std::atomic<CEvent*> stopWake{nullptr};

// May interrupt any code: only the flag and an event that neither locks nor allocates.
void OnStopSignal(int) {
    const int savedErrno = errno;
    *stopRequested.load() = true;
    stopWake.load()->Set();
    errno = savedErrno;
}

constexpr int kLowestRealtimePriority = 1;

}  // namespace

void WatchStopRequests(std::atomic<bool>& requested, CEvent& wake) {
    stopRequested = &requested;
    stopWake = &wake;
    struct sigaction action = {};
    action.sa_handler = OnStopSignal;
    action.sa_flags = SA_RESTART;
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &action, nullptr);
}

bool IsStartedByServiceManager() {
    const char* const id = std::getenv("SYSTEMD_EXEC_PID");
    return id && std::to_string(getpid()) == id;
}

void NotifyServiceManager(std::string_view state) {
    const char* const path = std::getenv("NOTIFY_SOCKET");
    sockaddr_un address = {.sun_family = AF_UNIX, .sun_path = {}};
    const size_t length = path ? std::strlen(path) : 0;
    if (length < 2 || length >= sizeof address.sun_path) return;
    std::memcpy(address.sun_path, path, length);
    if (address.sun_path[0] == '@') address.sun_path[0] = '\0';  // a name without a file
    const int fd = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (fd < 0) return;
    const auto size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + length);
    (void)!sendto(fd, state.data(), state.size(), MSG_NOSIGNAL, reinterpret_cast<const sockaddr*>(&address), size);
    close(fd);
}

void EndWithParent(uint32_t parentId) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    if (static_cast<uint32_t>(getppid()) != parentId) raise(SIGTERM);  // it has ended before the line above
}

bool MakeRealtimeProcess() {
    const sched_param parameters = {.sched_priority = kLowestRealtimePriority};
    return sched_setscheduler(getpid(), SCHED_RR, &parameters) == 0;
}

bool HasColourTerminal() {
    const char* const kind = std::getenv("TERM");
    return isatty(STDERR_FILENO) && kind && std::strcmp(kind, "dumb") != 0;
}

}  // namespace platform
