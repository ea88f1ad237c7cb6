#include "nfcommonlib/net/async/AsyncListener.h"

#include <utility>

#include "nfcommonlib/net/OwnPorts.h"
#include "platform/threads/Event.h"

namespace {

constexpr int kBacklog = 8;

}  // namespace

bool CAsyncListener::Listen(int port, uint32_t bindAddress) {
    Close();
    const bool isPort = port >= 0 && port <= 0xFFFF && FindPortOwner(port).empty();
    if (!isPort || !socket_.Open(platform::CSocket::Kind::Tcp) ||
        !socket_.Bind({bindAddress, static_cast<uint16_t>(port)}) || !socket_.Listen(kBacklog)) {
        socket_.Close();
        return false;
    }
    socket_.SetBlocking(false);
    port_ = socket_.GetLocalAddress().port;
    SetWakeEvent(wakeEvent_);
    return true;
}

void CAsyncListener::Close() {
    if (wakeEvent_ && socket_.IsOpen()) wakeEvent_->Detach(socket_);
    socket_.Close();
    port_ = 0;
}

bool CAsyncListener::SetWakeEvent(platform::CEvent* event) {
    if (wakeEvent_ && wakeEvent_ != event && socket_.IsOpen()) wakeEvent_->Detach(socket_);
    wakeEvent_ = event;
    return !wakeEvent_ || !socket_.IsOpen() || wakeEvent_->Attach(socket_, platform::kReadable);
}

std::unique_ptr<CAsyncTcpConnection> CAsyncListener::Accept(CAsyncTcpConnection::RingSizes sizes) {
    hasFailed_ = false;
    if (!socket_.IsOpen()) return nullptr;
    platform::NetAddress peer;
    platform::CSocket socket = socket_.Accept(&peer);
    if (!socket.IsOpen()) {
        hasFailed_ = socket_.GetLastError() != platform::socket_error::kWouldBlock;
        return nullptr;
    }
    auto connection = std::make_unique<CAsyncTcpConnection>(sizes);
    connection->Attach(std::move(socket), peer);
    return connection;
}
