#include "aoip/wire/MulticastSocket.h"

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/net/DatagramOptions.h"
#include "platform/threads/Event.h"

namespace aoip {

std::optional<CSxMulticastSocket::Failure> CSxMulticastSocket::Open(const Setup& setup) {
    constexpr int kReceiveBufferBytes = 1 << 20;  // or what the system allows; a late reader then loses nothing
    Close();
    const auto fail = [this](Step step) {
        const Failure failure{step, socket_.GetLastError()};
        socket_.Close();
        return failure;
    };
    if (!socket_.Open(platform::CSocket::Kind::Udp)) return fail(Step::Create);
    socket_.SetBlocking(false);
    socket_.SetBufferSizes(0, kReceiveBufferBytes);

    // Bound to the interface's address it would hear no multicast, bound to any address everybody's unicast.
    const bool isGroup = IsMulticast(setup.group.ip);
    const uint32_t local = setup.hearsUnicastToo ? 0 : isGroup ? setup.group.ip : setup.interfaceIp;
    if (setup.hearsUnicastToo) platform::TieToInterface(socket_, setup.interfaceIp);
    // Only a group is shared: of two programs with the same unicast address, the later one would get all datagrams.
    if (!socket_.Bind({local, setup.group.port}, isGroup)) return fail(Step::Bind);
    if (isGroup && !socket_.JoinMulticast(setup.group.ip, setup.interfaceIp)) return fail(Step::Join);

    if (setup.wake && !setup.wake->Attach(socket_, platform::kReadable)) {
        socket_.Close();
        return Failure{Step::Create, platform::socket_error::kTooManyOpen};
    }
    wake_ = setup.wake;
    return std::nullopt;
}

void CSxMulticastSocket::Close() {
    if (wake_) wake_->Detach(socket_);
    wake_ = nullptr;
    socket_.Close();  // which leaves the group
}

std::optional<Bytes> CSxMulticastSocket::Receive() {
    if (!IsOpen()) return std::nullopt;
    const int length = socket_.ReceiveFrom(buffer_, &sender_);
    if (length >= 0) return Bytes(buffer_).first(length);
    if (const int code = socket_.GetLastError(); code != platform::socket_error::kWouldBlock) {
        DebugPrintf("CSxRecv::DoRecv recvfrom error: %s (%i)\n", WsaErrorName(code), code);
        Close();  // or it would wake its reader for ever
    }
    return std::nullopt;
}

}  // namespace aoip
