#pragma once

#include <optional>

#include "aoip/wire/NetworkOrder.h"
#include "aoip/wire/StreamAddress.h"

namespace platform {
class CEvent;
}

namespace aoip {

// Hears one group and port on one interface, and nothing that other sockets of the machine have joined. It never
// blocks. For one thread at a time.
class CSxMulticastSocket {
public:
    struct Setup {
        Endpoint group;  // a unicast address stands for what is sent to the interface itself
        uint32_t interfaceIp = 0;
        platform::CEvent* wake = nullptr;  // ready for as long as a datagram waits
        bool hearsUnicastToo = false;
    };
    enum class Step { Create, Bind, Join };
    struct Failure {
        Step step;
        int code;
    };

    ~CSxMulticastSocket() { Close(); }

    [[nodiscard]] std::optional<Failure> Open(const Setup& setup);
    void Close();
    bool IsOpen() const { return socket_.IsOpen(); }

    // The next datagram, valid until the next call; none when nothing waits. An error closes the socket.
    std::optional<Bytes> Receive();
    Endpoint GetSender() const { return sender_; }      // of that datagram
    platform::CSocket& GetSocket() { return socket_; }  // to send from the same port

private:
    platform::CSocket socket_;
    platform::CEvent* wake_ = nullptr;
    Endpoint sender_;
    std::array<uint8_t, kMaxDatagramBytes> buffer_{};
};

}  // namespace aoip
