#include "nfcommonlib/net/packages/Client.h"

#include <array>
#include <utility>
#include <vector>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/TcpThrottle.h"
#include "nfcommonlib/net/async/AsyncTcpConnection.h"
#include "nfcommonlib/net/async/NetWait.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/net/StreamOptions.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/threads/Clock.h"

namespace SimpleComm {
namespace {

constexpr size_t kReceiveBytes = 16384;
constexpr int kReverseBacklog = 10;
// A peer that vanished or reads nothing must not hold up a send for long: the freeze watchdog would end the process.
constexpr uint32_t kTimeoutMs = 30000;
constexpr uint32_t kConnectLimitMs = 20000;
constexpr uint32_t kConnectPollMs = 100;

void SetText(std::string* text, int error) {
    if (text) *text = platform::ErrorText(error);
}

// The system's own words for a bad port would not name it.
bool IsPort(int port, std::string* error) {
    constexpr int kHighest = 0xFFFF;
    if (port >= 0 && port <= kHighest) return true;
    if (error) *error = FormatString("Invalid port %i: ports are numbers from 1 to %i.", port, kHighest);
    return false;
}

}  // namespace

CClient::CClient(platform::CSocket socket, std::string host, int port, HeaderForm form, Origin origin)
    : socket_(std::move(socket)), host_(std::move(host)), port_(port), form_(form), origin_(origin), parser_(form) {
    socket_.SetKeepAlive(true);
    SetTimeout(kTimeoutMs);
}

void CClient::SetProtocol(const WireProtocol& protocol) {
    check_.emplace(protocol, ParseIpAddressMask(host_));
}

void CClient::SetTimeout(uint32_t ms) {
    socket_.SetTimeouts(ms, ms);
    platform::SetAcknowledgeLimit(socket_, ms);
}

std::unique_ptr<CClient> CClient::Connect(const std::string& host, int port, HeaderForm form, std::string* error,
                                          CSimpleThread* thread) {
    if (!IsPort(port, error)) return nullptr;
    CNetWait wait(thread);
    CAsyncTcpConnection connection({.sendBytes = 1, .receiveBytes = 1});
    connection.SetWakeEvent(&wait.GetEvent());
    connection.Connect(host, port);
    const platform::TickMs start = platform::TickCount();
    for (;;) {
        connection.Run(0, 0);
        if (connection.GetState() == CAsyncTcpConnection::State::Connected) {
            return std::make_unique<CClient>(connection.TakeSocket(), host, port, form, Origin::Outgoing);
        }
        if (connection.GetState() == CAsyncTcpConnection::State::Error) {
            SetText(error, connection.GetErrorNumber());
            return nullptr;
        }
        if (!wait.Wait(kConnectPollMs) || platform::TickCount() - start > kConnectLimitMs) {
            SetText(error, platform::socket_error::kTimedOut);
            return nullptr;
        }
    }
}

platform::CSocket CClient::CreateListener(const std::string& host, int port, std::string* error) {
    platform::CSocket socket;
    if (!IsPort(port, error)) return socket;
    const std::vector<uint32_t> addresses = platform::ResolveHost(host);
    if (addresses.empty()) {
        SetText(error, platform::socket_error::kHostNotFound);
    } else if (!socket.Open(platform::CSocket::Kind::Tcp) ||
               !socket.Bind({addresses.front(), static_cast<uint16_t>(port)}) || !socket.Listen(kReverseBacklog)) {
        SetText(error, socket.GetLastError());
        socket.Close();
    } else {
        socket.SetBlocking(false);
    }
    return socket;
}

std::unique_ptr<CPackage> CClient::EndStream() {
    endOfStream_ = true;
    return nullptr;
}

std::unique_ptr<CPackage> CClient::ReceivePackage(uint32_t waitMs) {
    if (auto package = parser_.Pop()) return package;
    if (!socket_.WaitReadable(waitMs)) return nullptr;
    std::array<uint8_t, kReceiveBytes> buffer;
    const int count = socket_.Receive(buffer);
    if (count < 0) lastError_ = socket_.GetLastError();
    if (count <= 0) return EndStream();
    const std::span<const uint8_t> data(buffer.data(), static_cast<size_t>(count));
    if (check_ && !check_->Admit(data)) return EndStream();
    receivedBytes_ += static_cast<uint32_t>(count);
    parser_.Feed(data);
    auto package = parser_.Pop();
    if (!package && parser_.IsStopped()) endOfStream_ = true;
    return package;
}

bool CClient::SendPackage(CPackage& package) {
    const auto frame = package.GetFrame(form_);
    if (!frame) lastError_ = platform::socket_error::kMessageSize;
    return frame && SendBytes(*frame);
}

bool CClient::SendPackages(std::span<CPackage* const> packages) {
    if (packages.size() == 1) return SendPackage(*packages.front());
    std::vector<uint8_t> frames;
    for (CPackage* const package : packages) {
        const auto frame = package->GetFrame(form_);
        if (!frame) return SendBytes(frames) && SendPackage(*package);  // which fails with the reason
        frames.insert(frames.end(), frame->begin(), frame->end());
    }
    return SendBytes(frames);
}

bool CClient::SendBytes(std::span<const uint8_t> bytes) {
    for (TcpThrottleCursor cursor(bytes); cursor.Next();) {
        const int sent = socket_.Send(cursor.Current());
        if (sent < 0) {
            lastError_ = socket_.GetLastError();
            return false;
        }
        cursor.Advance(sent);
        ReportThreadProgress();  // one package may take minutes on a thin line
    }
    return true;
}

std::string CClient::GetLastError() const {
    return lastError_ != 0 ? platform::ErrorText(lastError_) : "";
}

bool CClient::HasPeerHungUp() const {
    return lastError_ == platform::socket_error::kReset || lastError_ == platform::socket_error::kAborted;
}

}  // namespace SimpleComm
