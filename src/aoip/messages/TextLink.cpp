#include "aoip/messages/TextLink.h"

#include <array>
#include <utility>

namespace aoip {

namespace socket_error = platform::socket_error;

void CTextLink::Connect(Endpoint peer) {
    platform::CSocket socket;
    if (!socket.Open(platform::CSocket::Kind::Tcp)) return Fail(socket.GetLastError());
    Adopt(std::move(socket));
    isConnecting_ = true;
    connectTick_ = platform::TickCount();
    if (!socket_.Connect(peer) && socket_.GetLastError() != socket_error::kWouldBlock)
        return Fail(socket_.GetLastError());
    Watch(platform::kWritable);
}

void CTextLink::Adopt(platform::CSocket socket) {
    constexpr int kAcknowledgeLimitMs = 30000;  // a subscriber that has vanished gives up its place
    Close();
    socket_ = std::move(socket);
    socket_.SetBlocking(false);
    socket_.SetNoDelay(true);
    socket_.SetKeepAlive(true);
    platform::SetAcknowledgeLimit(socket_, kAcknowledgeLimitMs);
    isConnecting_ = false;
    error_ = 0;
    Watch(platform::kReadable);
}

void CTextLink::Close() {
    if (std::exchange(interest_, 0) != 0) wake_.Detach(socket_);
    socket_.Close();
    queue_ = {};
}

void CTextLink::Fail(int error) {
    error_ = error;
    Close();
}

void CTextLink::Watch(unsigned interest) {
    if (std::exchange(interest_, interest) != interest) wake_.Attach(socket_, interest);
}

bool CTextLink::FinishConnecting() {
    constexpr TickMs kLimitMs = 5000;
    if (!IsOpen() || !isConnecting_) return false;
    if (!socket_.WaitWritable(0)) {
        if (platform::TickCount() - connectTick_ > kLimitMs) Fail(socket_error::kTimedOut);
        return false;
    }
    if (const int error = socket_.GetPendingError()) {
        Fail(error);
        return false;
    }
    isConnecting_ = false;
    Watch(platform::kReadable);
    return true;
}

void CTextLink::Send(std::string_view text) {
    if (!IsConnected() || text.empty()) return;
    queue_.insert(queue_.end(), text.begin(), text.end());
    Flush();
    if (queue_.size() > kLongestQueue) Fail(socket_error::kNoBuffers);
}

// A peer that no longer listens may still have lines on their way; reading finds its end.
void CTextLink::Flush() {
    const int sent = queue_.empty() ? 0 : socket_.Send(queue_);
    if (sent > 0) queue_.erase(queue_.begin(), queue_.begin() + sent);
    if (sent < 0 && socket_.GetLastError() != socket_error::kWouldBlock) queue_.clear();
    Watch(queue_.empty() ? platform::kReadable : platform::kReadable | platform::kWritable);
}

std::string_view CTextLink::Receive() {
    constexpr size_t kPieceBytes = 1024;
    if (!IsConnected()) return {};
    Flush();
    std::array<uint8_t, kPieceBytes> piece;
    const int length = socket_.Receive(piece);
    if (length > 0) return received_.assign(piece.begin(), piece.begin() + length);
    const int error = length == 0 ? 0 : socket_.GetLastError();
    if (error != socket_error::kWouldBlock) Fail(error);
    return {};
}

}  // namespace aoip
