#include "nfcommonlib/net/async/AsyncTcpConnection.h"

#include <algorithm>
#include <array>
#include <limits>
#include <utility>
#include <vector>

#include "nfcommonlib/net/TcpThrottle.h"
#include "nfcommonlib/net/async/AsyncDns.h"
#include "nfcommonlib/net/async/TlsSession.h"
#include "platform/net/NetworkInterfaces.h"
#include "platform/threads/Event.h"

namespace {

constexpr size_t kPieceBytes = 8192;

int LimitOf(int limit) {
    return limit < 0 ? std::numeric_limits<int>::max() : limit;
}

bool IsLineEnd(uint8_t character) {
    return character == '\r' || character == '\n';
}

uint8_t OtherHalf(uint8_t lineEnd) {
    return lineEnd == '\r' ? '\n' : '\r';
}

}  // namespace

CAsyncTcpConnection::CAsyncTcpConnection(RingSizes sizes, std::shared_ptr<CAsyncDns> resolver)
    : sendRing_(sizes.sendBytes), receiveRing_(sizes.receiveBytes), resolver_(std::move(resolver)) {}

CAsyncTcpConnection::~CAsyncTcpConnection() {
    CloseSocket();
    if (resolver_) resolver_->SetWakeEvent(nullptr);
}

void CAsyncTcpConnection::SetWakeEvent(platform::CEvent* event) {
    if (wakeEvent_ && attachedInterest_ != 0) wakeEvent_->Detach(socket_);
    attachedInterest_ = 0;
    wakeEvent_ = event;
    if (resolver_) resolver_->SetWakeEvent(event);
    UpdateWakeEvent();
}

void CAsyncTcpConnection::UpdateWakeEvent() {
    if (!wakeEvent_ || !socket_.IsOpen()) return;
    unsigned interest = 0;
    if (state_ == State::Connecting) interest = tls_ && tls_->IsStarted() ? tls_->GetInterest() : platform::kWritable;
    if (state_ == State::Connected || state_ == State::Closing) {
        if (!IsReceiveFull()) interest |= platform::kReadable;
        if (sendRing_.GetUsed() > 0) interest |= platform::kWritable;
    }
    if (interest == attachedInterest_) return;
    if (interest == 0) {
        wakeEvent_->Detach(socket_);
    } else {
        wakeEvent_->Attach(socket_, interest);
    }
    attachedInterest_ = interest;
}

void CAsyncTcpConnection::CloseSocket() {
    if (wakeEvent_ && attachedInterest_ != 0) wakeEvent_->Detach(socket_);
    attachedInterest_ = 0;
    tls_.reset();
    socket_.Shutdown();
    socket_.Close();
}

void CAsyncTcpConnection::Fail(const char* text, int number) {
    CloseSocket();
    state_ = State::Error;
    errorText_ = text;
    errorNumber_ = number;
}

void CAsyncTcpConnection::Reset() {
    CloseSocket();
    sendRing_.Reset();
    receiveRing_.Reset();
    halfLineEnd_ = 0;
    errorText_ = "";
    errorNumber_ = 0;
}

void CAsyncTcpConnection::Connect(const std::string& host, int port) {
    Reset();
    if (!socket_.Open(platform::CSocket::Kind::Tcp)) return Fail("creating socket", socket_.GetLastError());
    if (host.empty()) return Fail("empty hostname", platform::socket_error::kHostNotFound);
    if (port < 0 || port > 0xFFFF) return Fail("invalid port", platform::socket_error::kInvalid);
    socket_.SetBlocking(false);
    socket_.SetKeepAlive(true);
    if (bindAddress_ != 0 && !socket_.Bind({bindAddress_, 0})) return Fail("binding", socket_.GetLastError());
    host_ = host;
    remote_ = {0, static_cast<uint16_t>(port)};
    if (useTls_) tls_ = std::make_unique<CTlsSession>(host);
    if (!resolver_) resolver_ = std::make_shared<CAsyncDns>();
    resolver_->SetWakeEvent(wakeEvent_);
    state_ = State::Resolving;
    if (wakeEvent_) wakeEvent_->Set();
}

void CAsyncTcpConnection::Attach(platform::CSocket socket, platform::NetAddress peer) {
    Reset();
    if (!socket.IsOpen()) return Fail("invalid socket passed to connect", platform::socket_error::kNotConnected);
    socket_ = std::move(socket);
    socket_.SetBlocking(false);
    socket_.SetKeepAlive(true);
    remote_ = peer;
    state_ = State::Connected;
    UpdateWakeEvent();
}

platform::CSocket CAsyncTcpConnection::TakeSocket() {
    if (wakeEvent_ && attachedInterest_ != 0) wakeEvent_->Detach(socket_);
    attachedInterest_ = 0;
    state_ = State::None;
    socket_.SetBlocking(true);
    return std::move(socket_);
}

CAsyncTcpConnection::Traffic CAsyncTcpConnection::Run(int maxSend, int maxReceive) {
    Traffic traffic;
    if (state_ == State::Resolving) Resolve();
    if (state_ == State::Connecting) ContinueConnect();
    if (state_ == State::Connected || state_ == State::Closing) {
        traffic.sent = SendWaiting(LimitOf(maxSend));
        traffic.received = ReceiveWaiting(LimitOf(maxReceive));
        if (state_ == State::Closing && sendRing_.GetUsed() == 0) {
            CloseSocket();
            state_ = State::Closed;
        }
    }
    UpdateWakeEvent();
    return traffic;
}

void CAsyncTcpConnection::Resolve() {
    const CAsyncDns::Result result = resolver_->Resolve(host_, remote_.ip);
    if (result == CAsyncDns::Result::Pending) return;
    if (result == CAsyncDns::Result::Failed) {
        return Fail("resolving hostname", platform::socket_error::kHostNotFound);
    }
    if (refusesThisMachine_ && platform::IsOwnAddress(remote_.ip)) {
        return Fail("another server's reply leads to this machine", platform::socket_error::kAccess);
    }
    state_ = State::Connecting;
    if (!socket_.Connect(remote_) && socket_.GetLastError() != platform::socket_error::kWouldBlock) {
        Fail("connecting to host", socket_.GetLastError());
    }
}

void CAsyncTcpConnection::ContinueConnect() {
    if (tls_ && tls_->IsStarted()) return ContinueTls();
    if (!socket_.WaitWritable(0)) return;
    // A failed connection is writable too.
    if (const int error = socket_.GetPendingError()) return Fail("connecting to host", error);
    if (tls_) return ContinueTls();
    state_ = State::Connected;
}

void CAsyncTcpConnection::ContinueTls() {
    switch (tls_->Handshake(socket_)) {
        case CTlsSession::Result::Done:
            state_ = State::Connected;
            break;
        case CTlsSession::Result::Pending:
            break;
        case CTlsSession::Result::Failed:
            Fail(tls_->GetErrorText(), platform::socket_error::kAborted);
    }
}

int CAsyncTcpConnection::SocketSend(std::span<const uint8_t> data) {
    return tls_ ? tls_->Send(data) : socket_.Send(data);
}

int CAsyncTcpConnection::SocketReceive(std::span<uint8_t> buffer) {
    return tls_ ? tls_->Receive(buffer) : socket_.Receive(buffer);
}

// A failed send only ends the sending: what the peer has sent before it went away is still received, and the receiving
// side then finds the end.
int CAsyncTcpConnection::SendWaiting(int limit) {
    std::array<uint8_t, kPieceBytes> buffer;
    int total = 0;
    while (total < limit) {
        const int held =
            sendRing_.Peek(buffer.data(), std::min({limit - total, sendRing_.GetUsed(), int{kPieceBytes}}));
        if (held <= 0) break;
        const std::span<const uint8_t> data(buffer.data(), static_cast<size_t>(held));
        int done = 0;
        if (throttle_) {
            for (TcpThrottleCursor cursor(data); cursor.Next();) {
                const int sent = SocketSend(cursor.Current());
                if (sent <= 0) break;
                cursor.Advance(sent);
                done += sent;
            }
        } else {
            done = std::max(SocketSend(data), 0);
        }
        sendRing_.Skip(done);
        total += done;
        if (done < held) break;
    }
    return total;
}

int CAsyncTcpConnection::ReceiveWaiting(int limit) {
    std::array<uint8_t, kPieceBytes> buffer;
    int total = 0;
    while (total < limit && !IsReceiveFull()) {
        const int room = std::min({limit - total, receiveRing_.GetFree(), int{kPieceBytes}});
        const int received = SocketReceive({buffer.data(), static_cast<size_t>(room)});
        const bool wouldBlock =
            received < 0 && (tls_ ? tls_->WouldBlock() : socket_.GetLastError() == platform::socket_error::kWouldBlock);
        if (wouldBlock) break;
        if (received <= 0) {
            errorNumber_ = received == 0 ? 0 : tls_ ? platform::socket_error::kAborted : socket_.GetLastError();
            CloseSocket();
            state_ = State::Closed;
            break;
        }
        std::span<const uint8_t> data(buffer.data(), static_cast<size_t>(received));
        if (const uint8_t half = std::exchange(halfLineEnd_, uint8_t{0});
            half != 0 && data.front() == OtherHalf(half)) {
            data = data.subspan(1);
        }
        receiveRing_.Put(data.data(), static_cast<int>(data.size()));
        total += received;
    }
    return total;
}

void CAsyncTcpConnection::Close(bool force) {
    const bool isOpening = state_ == State::Resolving || state_ == State::Connecting;
    if (!force && !isOpening) {
        if (state_ == State::Connected) state_ = State::Closing;
        return;
    }
    Reset();
    state_ = State::Closed;
}

bool CAsyncTcpConnection::Send(std::span<const uint8_t> data) {
    if (sendRing_.GetFree() < static_cast<int>(data.size())) return false;
    sendRing_.Put(data.data(), static_cast<int>(data.size()));
    UpdateWakeEvent();
    return true;
}

bool CAsyncTcpConnection::SendString(std::string_view text) {
    const std::vector<uint8_t> bytes(text.begin(), text.end());
    return Send(bytes);
}

int CAsyncTcpConnection::Peek(std::span<uint8_t> buffer) {
    return receiveRing_.Peek(buffer.data(), std::min(GetAvailable(), static_cast<int>(buffer.size())));
}

int CAsyncTcpConnection::Receive(std::span<uint8_t> buffer) {
    const int count = receiveRing_.Get(buffer.data(), std::min(GetAvailable(), static_cast<int>(buffer.size())));
    UpdateWakeEvent();
    return count;
}

bool CAsyncTcpConnection::ReceiveLine(std::string& line, int maxCharacters) {
    line.clear();
    uint8_t character = 0;
    while (static_cast<int>(line.size()) < maxCharacters && Receive({&character, 1}) == 1) {
        if (!IsLineEnd(character)) {
            line += static_cast<char>(character);
            continue;
        }
        uint8_t next = 0;
        if (Peek({&next, 1}) == 0) {
            halfLineEnd_ = character;
        } else if (next == OtherHalf(character)) {
            Receive({&next, 1});
        }
        return true;
    }
    return false;
}

int CAsyncTcpConnection::CountLines() {
    std::vector<uint8_t> held(static_cast<size_t>(GetAvailable()));
    Peek(held);
    int lines = 0;
    for (size_t i = 0; i < held.size(); ++i) {
        if (!IsLineEnd(held[i])) continue;
        if (i + 1 < held.size() && held[i + 1] == OtherHalf(held[i])) ++i;
        ++lines;
    }
    return lines;
}

const char* ConnectionStateName(CAsyncTcpConnection::State state) {
    constexpr const char* kNames[] = {"STATE_ERROR",     "STATE_NOCONNECTION", "STATE_RESOLVING", "STATE_CONNECTING",
                                      "STATE_CONNECTED", "STATE_CLOSING",      "STATE_CLOSED"};
    const auto index = static_cast<size_t>(state);
    return index < std::size(kNames) ? kNames[index] : "STATE_UNKNOWN";
}
