#include "quayserve/session/FtpStream.h"

#include <array>

#include "nfcommonlib/net/TcpThrottle.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"
#include "quayserve/QuayserveConfig.h"

namespace quayserve {
namespace {

// Telnet's "interrupt" and "synch", which clients send before ABOR, and the zero that some send behind a line end.
constexpr std::string_view kBytesBetweenLines("\xFF\xF4\xF2\0", 4);
constexpr size_t kMaxLinesAheadBytes = 4096;  // commands that arrive during a transfer

// Without its line end, and those bytes.
std::string PlainLine(std::string line) {
    TrimLeft(line, kBytesBetweenLines);
    return line.substr(0, line.find_first_of(std::string_view("\r\0", 2)));
}

}  // namespace

bool FtpPatience::IsRunning() const {
    return thread.IsRunning();
}

CFtpStream::CFtpStream(platform::CSocket socket, const FtpPatience& patience)
    : socket_(std::move(socket)), patience_(patience) {
    socket_.SetBlocking(false);
    socket_.SetNoDelay(true);
    socket_.SetUrgentDataInline();
}

template <class IsReady>
bool CFtpStream::AwaitPeer(IsReady isReady) const {
    bool isPeerReady = false;
    patience_.Await(patience_.silenceMs, [&](uint32_t stepMs) {
        isPeerReady = isReady(stepMs);
        return isPeerReady || (isInterrupted_ && isInterrupted_());
    });
    return isPeerReady;
}

bool CFtpStream::Send(std::span<const uint8_t> bytes) {
    for (TcpThrottleCursor cursor(bytes); cursor.Next();) {
        const int sent = socket_.Send(cursor.Current());
        if (sent >= 0) {
            cursor.Advance(sent);
        } else if (socket_.GetLastError() != platform::socket_error::kWouldBlock ||
                   !AwaitPeer([&](uint32_t ms) { return socket_.WaitWritable(ms); })) {
            hasEnded_ = true;
            return false;
        }
    }
    return true;
}

bool CFtpStream::Send(std::string_view text) {
    return Send({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

int CFtpStream::Receive(std::span<uint8_t> buffer) {
    return AwaitPeer([&](uint32_t ms) { return socket_.WaitReadable(ms); }) ? socket_.Receive(buffer) : -1;
}

std::optional<std::string> CFtpStream::ReadLine(int64_t limitMs) {
    const platform::TickMs start = platform::TickCount();
    for (bool isFirst = true;; isFirst = false) {
        if (std::optional<std::string> line = TakeLine()) return line;
        if (hasEnded_ || !patience_.IsRunning() || (!isFirst && platform::TickCount() - start >= limitMs)) return {};
        if (socket_.WaitReadable(limitMs > 0 ? patience_.stepMs : 0)) ReceiveText();
    }
}

void CFtpStream::ReceiveText() {
    std::array<uint8_t, 1024> piece;
    const int count = socket_.Receive(piece);
    if (count > 0 && check_ && !check_->Admit(std::span(piece).first(static_cast<size_t>(count)))) {
        hasEnded_ = true;
    } else if (count > 0) {
        received_.append(piece.begin(), piece.begin() + count);
    } else if (count == 0 || socket_.GetLastError() != platform::socket_error::kWouldBlock) {
        hasEnded_ = true;
    }
}

std::optional<std::string> CFtpStream::TakeLine() {
    const size_t end = received_.find('\n');
    if (end == std::string::npos) {
        if (received_.size() > kMaxLineLength) received_.resize(kMaxLineLength + 1);
        return {};
    }
    std::string line = received_.substr(0, std::min(end, kMaxLineLength + 1));
    received_.erase(0, end + 1);
    return line.size() > kMaxLineLength ? line : PlainLine(std::move(line));
}

bool CFtpStream::TakeAbort() {
    if (received_.size() < kMaxLinesAheadBytes && socket_.WaitReadable(0)) ReceiveText();
    for (size_t start = 0, end; (end = received_.find('\n', start)) != std::string::npos; start = end + 1) {
        if (!EqualNoCase(PlainLine(received_.substr(start, end - start)), "ABOR")) continue;
        received_.erase(start, end + 1 - start);
        return true;
    }
    return false;
}

}  // namespace quayserve
