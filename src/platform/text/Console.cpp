#include "platform/text/Console.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include <errno.h>
#include <poll.h>
#include <unistd.h>

#include "platform/text/TextCodec.h"
#include "platform/threads/Event.h"

namespace platform {
namespace {

// What a pipe takes without blocking once it is ready.
constexpr size_t kPieceBytes = 512;

// False after the time, and where nobody reads any more: writing there would end the process by a signal.
bool IsReady(int fd, uint32_t timeoutMs) {
    pollfd request = {fd, POLLOUT, 0};
    const int count = poll(&request, 1, timeoutMs == kForever ? -1 : static_cast<int>(timeoutMs));
    return count > 0 && request.revents == POLLOUT;
}

}  // namespace

bool WriteConsole(std::string_view text, uint32_t timeoutMs) {
    const std::string bytes = Utf8FromText(text);
    for (std::string_view rest = bytes; !rest.empty();) {
        if (!IsReady(STDERR_FILENO, timeoutMs)) return false;
        const ssize_t written = write(STDERR_FILENO, rest.data(), std::min(rest.size(), kPieceBytes));
        if (written < 0 && errno != EINTR && errno != EAGAIN) return false;
        if (written > 0) rest.remove_prefix(static_cast<size_t>(written));
    }
    return true;
}

void WriteStandardOutput(std::string_view text) {
    if (!IsReady(STDOUT_FILENO, kForever)) return;
    const std::string bytes = Utf8FromText(text);
    std::fwrite(bytes.data(), 1, bytes.size(), stdout);
    std::fflush(stdout);
}

void SetConsoleTitle(std::string_view title) {
    if (!isatty(STDERR_FILENO)) return;
    // A terminal that hangs keeps its old title.
    (void)!WriteConsole("\033]0;" + std::string(title) + "\007", 0);
}

}  // namespace platform
