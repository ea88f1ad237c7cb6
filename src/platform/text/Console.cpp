#include "platform/text/Console.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <string>

#include <errno.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"

namespace platform {
namespace {

constexpr uint32_t kPatienceMs = 100;

int DescriptorOf(ConsoleStream stream) {
    return stream == ConsoleStream::Output ? STDOUT_FILENO : STDERR_FILENO;
}

// Writes without blocking. A terminal that is ready for a byte holds up a writer who brings more, and to set the
// inherited descriptor to non-blocking would do the same to the shell. So terminals and pipes are opened once more.
class CPatientOutput {
public:
    explicit CPatientOutput(int fd) : fd_(fd) {
        struct stat info;
        if (fstat(fd, &info) != 0) return;
        isSocket_ = S_ISSOCK(info.st_mode);
        if (!S_ISCHR(info.st_mode) && !S_ISFIFO(info.st_mode)) return;
        const char* const path = fd == STDOUT_FILENO ? "/proc/self/fd/1" : "/proc/self/fd/2";
        own_ = open(path, O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
        // Another user's terminal: single bytes are the best that can be done.
        if (own_ < 0) pieceBytes_ = 1;
    }
    ~CPatientOutput() {
        if (own_ >= 0) close(own_);
    }
    CPatientOutput(const CPatientOutput&) = delete;
    CPatientOutput& operator=(const CPatientOutput&) = delete;

    // False after the time, and where nobody reads any more: writing there would end the process by a signal.
    bool IsReady(int timeoutMs) const {
        pollfd request = {GetFd(), POLLOUT, 0};
        const int count = poll(&request, 1, timeoutMs);
        return (count > 0 && request.revents == POLLOUT) || (count < 0 && errno == EINTR);
    }

    ssize_t Write(std::string_view bytes) const {
        const size_t count = std::min(bytes.size(), pieceBytes_);
        return isSocket_ ? send(fd_, bytes.data(), count, MSG_DONTWAIT | MSG_NOSIGNAL)
                         : write(GetFd(), bytes.data(), count);
    }

private:
    int GetFd() const { return own_ >= 0 ? own_ : fd_; }

    const int fd_;
    int own_ = -1;
    bool isSocket_ = false;
    size_t pieceBytes_ = 4096;
};

struct Reader {
    std::mutex mutex;
    int lostTexts = 0;
};
constinit std::array<Reader, 2> readers;

}  // namespace

bool WriteConsoleBytes(std::string_view bytes, ConsoleStream stream, uint32_t timeoutMs) {
    const CPatientOutput output(DescriptorOf(stream));
    const int64_t startUs = MonotonicUs();
    const auto getRestMs = [&] {
        if (timeoutMs == kForever) return -1;
        return static_cast<int>(std::max<int64_t>(timeoutMs - (MonotonicUs() - startUs) / 1000, 0));
    };
    while (!bytes.empty()) {
        if (!output.IsReady(getRestMs())) return false;
        const ssize_t written = output.Write(bytes);
        if (written > 0) {
            bytes.remove_prefix(static_cast<size_t>(written));
            continue;
        }
        if (errno != EINTR && errno != EAGAIN) return false;
        if (getRestMs() == 0) return false;
        SleepMs(1);  // ready, but not for as much as the next character takes
    }
    return true;
}

void WriteConsole(std::string_view text, ConsoleStream stream) {
    Reader& reader = readers[static_cast<size_t>(stream)];
    const std::lock_guard guard(reader.mutex);
    if (reader.lostTexts > 0) {
        // The text before may have been cut.
        const std::string notice = "\n## " + std::to_string(reader.lostTexts) + " texts lost\n";
        if (!WriteConsoleBytes(notice, stream, 0)) {
            ++reader.lostTexts;
            return;
        }
        reader.lostTexts = 0;
    }
    if (!WriteConsoleBytes(Utf8FromText(text), stream, kPatienceMs)) ++reader.lostTexts;
}

void WriteStandardOutput(std::string_view text) {
    (void)WriteConsoleBytes(Utf8FromText(text), ConsoleStream::Output, kForever);
}

void WriteStandardError(std::string_view text) {
    (void)WriteConsoleBytes(Utf8FromText(text), ConsoleStream::Error, kForever);
}

void SetConsoleTitle(std::string_view title) {
    if (isatty(STDERR_FILENO)) WriteConsole("\033]0;" + std::string(title) + "\007");
}

}  // namespace platform
