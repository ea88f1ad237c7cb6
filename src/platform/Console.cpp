#include "platform/Console.h"

#include <cstdio>
#include <string>

#include <errno.h>
#include <poll.h>
#include <unistd.h>

#include "platform/Clock.h"
#include "platform/TextCodec.h"

namespace platform {
namespace {

// What a pipe takes without blocking once it is ready.
constexpr size_t kPieceBytes = 512;

bool IsConsoleReady(int64_t untilMs) {
    pollfd request = {STDERR_FILENO, POLLOUT, 0};
    const int64_t leftMs = untilMs - MonotonicNs() / 1'000'000;
    return poll(&request, 1, leftMs > 0 ? static_cast<int>(leftMs) : 0) > 0 && (request.revents & POLLOUT);
}

}  // namespace

bool WriteConsole(std::string_view text, uint32_t timeoutMs) {
    const std::string bytes = Utf8FromText(text);
    const int64_t untilMs = MonotonicNs() / 1'000'000 + timeoutMs;
    for (std::string_view rest = bytes; !rest.empty();) {
        if (!IsConsoleReady(untilMs)) return false;
        const ssize_t written = write(STDERR_FILENO, rest.data(), std::min(rest.size(), kPieceBytes));
        if (written < 0 && errno != EINTR && errno != EAGAIN) return false;
        if (written > 0) rest.remove_prefix(static_cast<size_t>(written));
    }
    return true;
}

void WriteStandardOutput(std::string_view text) {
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
