#pragma once

#include <cstdint>
#include <memory>

#include "nfcommonlib/net/async/AsyncTcpConnection.h"
#include "platform/net/Socket.h"

// Accepts connections without blocking. For one polling thread.
class CAsyncListener {
public:
    ~CAsyncListener() { Close(); }

    // Port 0 lets the system choose. The bind address is in host order, 0 for all.
    [[nodiscard]] bool Listen(int port, uint32_t bindAddress = 0);
    void Close();
    // Ready while somebody waits to be accepted. False: the process is out of descriptors, so ask again.
    bool SetWakeEvent(platform::CEvent* event);

    // Null when nobody waits. After a refusal of the system (no descriptors left) the waiting client keeps the event
    // ready: pause then.
    std::unique_ptr<CAsyncTcpConnection> Accept(CAsyncTcpConnection::RingSizes sizes);
    bool HasFailed() const { return hasFailed_; }  // the last Accept was refused

    bool IsOpen() const { return socket_.IsOpen(); }
    int GetPort() const { return port_; }

private:
    platform::CSocket socket_;
    int port_ = 0;
    bool hasFailed_ = false;
    platform::CEvent* wakeEvent_ = nullptr;
};
