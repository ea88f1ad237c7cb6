#include "quayserve/session/FtpDataLink.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/threads/Clock.h"

namespace quayserve {

using platform::CSocket;

bool CFtpDataLink::SetActiveAddress(std::string_view sixNumbers) {
    const std::vector<std::string> numbers = SplitCommaList(sixNumbers);
    uint64_t address = 0;
    for (const std::string& number : numbers)
        address = address << 8 | (std::strtoul(number.c_str(), nullptr, 10) & 0xFF);
    const bool isValid = numbers.size() == 6 && address >> 16 == clientIp_;
    activePort_ = isValid ? static_cast<uint16_t>(address) : 0;
    if (isValid) StopListening();
    return isValid;
}

std::optional<uint16_t> CFtpDataLink::Listen(int firstPort, int lastPort) {
    for (int port = std::max(firstPort, 0); port <= std::min(std::max(firstPort, lastPort), UINT16_MAX); ++port) {
        StopListening();
        if (listener_.Open(CSocket::Kind::Tcp) && listener_.Bind({.port = static_cast<uint16_t>(port)}) &&
            listener_.Listen()) {
            listener_.SetBlocking(false);
            return listener_.GetLocalAddress().port;
        }
    }
    StopListening();
    return {};
}

std::optional<CFtpStream> CFtpDataLink::OpenDataConnection() {
    CSocket socket = listener_.IsOpen() ? Accept() : Connect();
    StopListening();
    if (!socket.IsOpen()) return {};
    return CFtpStream(std::move(socket), patience_);
}

// Somebody else who has found the port is sent away, and the client may still come.
CSocket CFtpDataLink::Accept() {
    constexpr int kMostStrangersInAStep = 64;
    CSocket connection;
    patience_.Await(patience_.connectMs, [&](uint32_t stepMs) {
        for (int i = 0; i < kMostStrangersInAStep && listener_.WaitReadable(i == 0 ? stepMs : 0); ++i) {
            platform::NetAddress peer;
            CSocket caller = listener_.Accept(&peer);
            if (!caller.IsOpen() && listener_.GetLastError() != platform::socket_error::kWouldBlock) {
                // Out of descriptors, the client stays in line and would use up all steps at once.
                platform::SleepMs(stepMs);
                return false;
            }
            if (!caller.IsOpen() || peer.ip != clientIp_) continue;
            connection = std::move(caller);
            return true;
        }
        return false;
    });
    return connection;
}

CSocket CFtpDataLink::Connect() const {
    CSocket socket;
    if (activePort_ == 0 || !socket.Open(CSocket::Kind::Tcp)) return {};
    socket.SetBlocking(false);
    if (socket.Connect({clientIp_, activePort_})) return socket;
    const bool isConnected =
        socket.GetLastError() == platform::socket_error::kWouldBlock &&
        patience_.Await(patience_.connectMs, [&](uint32_t ms) { return socket.WaitWritable(ms); }) &&
        socket.GetPendingError() == 0;
    return isConnected ? std::move(socket) : CSocket();
}

}  // namespace quayserve
