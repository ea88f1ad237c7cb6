#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "nfcommonlib/net/ProtocolCheck.h"
#include "nfcommonlib/net/packages/Package.h"
#include "nfcommonlib/net/packages/PackageParser.h"
#include "platform/net/Socket.h"

class CSimpleThread;

namespace SimpleComm {

// One TCP connection that carries packages. One thread receives and one sends at a time; Shutdown may come from any.
class CClient {
public:
    enum class Origin { Accepted, Outgoing };

    CClient(platform::CSocket socket, std::string host, int port, HeaderForm form, Origin origin);

    // Null, and the reason, when it fails. Gives up early when the thread, if one is given, is asked to stop.
    static std::unique_ptr<CClient> Connect(const std::string& host, int port, HeaderForm form, std::string* error,
                                            CSimpleThread* thread = nullptr);
    // A socket that accepts without blocking, or an unopened one and the reason.
    static platform::CSocket CreateListener(const std::string& host, int port, std::string* error);

    // The next package, or null when none is complete after a wait of at most this time and one receive.
    std::unique_ptr<CPackage> ReceivePackage(uint32_t waitMs);
    [[nodiscard]] bool SendPackage(CPackage& package);
    [[nodiscard]] bool SendPackages(std::span<CPackage* const> packages);  // with one call of the system

    void SetProtocol(const WireProtocol& protocol);  // of an accepted client, whose stream ends if it speaks another
    void SetNagle(bool on) { socket_.SetNoDelay(!on); }
    void SetTimeout(uint32_t ms);  // of a send that gets nowhere; 30 s unless changed, 0 is no limit
    void SetMaxPayload(int bytes) { parser_.SetMaxPayload(bytes); }  // of packages received; longer ones end the stream
    void Shutdown() { socket_.Shutdown(); }                          // ends both directions, also of blocked calls

    const std::string& GetHost() const { return host_; }  // dotted address of an accepted client
    int GetPort() const { return port_; }
    bool WasAccepted() const { return origin_ == Origin::Accepted; }
    platform::CSocket& GetSocket() { return socket_; }
    std::string GetLastError() const;
    bool HasPeerHungUp() const;                          // the last error was only that
    bool IsEndOfStream() const { return endOfStream_; }  // closed, failed or refused
    uint32_t TakeReceivedBytes() { return receivedBytes_.exchange(0); }

private:
    std::unique_ptr<CPackage> EndStream();
    bool SendBytes(std::span<const uint8_t> bytes);

    platform::CSocket socket_;
    const std::string host_;
    const int port_;
    const HeaderForm form_;
    const Origin origin_;
    CPackageParser parser_;
    std::optional<CProtocolCheck> check_;
    bool endOfStream_ = false;
    std::atomic<uint32_t> receivedBytes_{0};
    std::atomic<int> lastError_{0};
};

}  // namespace SimpleComm
