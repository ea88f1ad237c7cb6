#include "nfcommonlib/net/packages/Server.h"

#include <algorithm>
#include <array>
#include <utility>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/packages/TransportErrors.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/threads/Clock.h"

namespace SimpleComm {
namespace {

// With a full queue the system ignores further clients for a second; a burst of them must not do that to others.
constexpr int kBacklog = 128;
constexpr uint32_t kPeriodMs = 50, kNoDescriptorsPauseMs = 50;

// The listening socket itself is of no use any more. Everything else (a client that left early, no descriptors or
// memory for the moment) passes.
bool IsListenerBroken(int error) {
    constexpr std::array kErrors = {10009, 10022, 10038};
    return std::find(kErrors.begin(), kErrors.end(), error) != kErrors.end();
}

}  // namespace

bool CServer::Fail(int error) {
    errorNumber_ = error;
    errorText_ = platform::ErrorText(error);
    return false;
}

bool CServer::Bind(int port, uint32_t address) {
    if (port < 0 || port > 0xFFFF) return Fail(platform::socket_error::kInvalid);
    if (!socket_.Open(platform::CSocket::Kind::Tcp) || !socket_.Bind({address, static_cast<uint16_t>(port)})) {
        return Fail(socket_.GetLastError());
    }
    port_ = socket_.GetLocalAddress().port;
    return true;
}

bool CServer::Listen() {
    if (!socket_.Listen(kBacklog)) return Fail(socket_.GetLastError());
    // A client may be gone again between the wait and the accept.
    socket_.SetBlocking(false);
    return true;
}

std::unique_ptr<CClient> CServer::AcceptClient() {
    errorText_.clear();
    platform::NetAddress peer;
    platform::CSocket socket = socket_.Accept(&peer);
    if (!socket.IsOpen()) {
        if (socket_.GetLastError() != platform::socket_error::kWouldBlock) Fail(socket_.GetLastError());
        return nullptr;
    }
    auto client = std::make_unique<CClient>(std::move(socket), FormatIpAddress(peer.ip), peer.port, form_,
                                            CClient::Origin::Accepted);
    client->SetProtocol(protocol_);
    return client;
}

// False when the loop cannot go on.
bool CServer::HandleAcceptError() {
    const bool isBroken = IsListenerBroken(errorNumber_);
    if (isBroken || !std::exchange(isErrorReported_, true)) {
        PrintTransportError("CServer::run(): accept error: '%s'. %s\n", errorText_.c_str(),
                            isBroken ? "Aborting" : "Trying again");
    }
    // The waiting client keeps the socket ready.
    if (!isBroken) platform::SleepMs(kNoDescriptorsPauseMs);
    return !isBroken;
}

void CServer::run(CSimpleThread& thread) {
    // Without a descriptor for it the event does not hear the socket, and is asked again.
    const auto isHeard = [&] { return thread.GetStopEvent().Attach(socket_, platform::kReadable); };
    while (thread.WaitForStop(isHeard() && !hasConnections() ? platform::kForever : kPeriodMs)) {
        bool canGoOn = true;
        RunGuarded([&] {  // what goes wrong with one client must not lock out all others
            if (auto client = AcceptClient()) {
                isErrorReported_ = false;
                connectionAccepted(std::move(client));
            } else if (!errorText_.empty()) {
                canGoOn = HandleAcceptError();
            }
            periodic();
        });
        if (!canGoOn) break;
    }
    thread.GetStopEvent().Detach(socket_);
    cleanup();
}

}  // namespace SimpleComm
