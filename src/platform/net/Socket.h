#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// IPv4 address and port in host byte order; 127.0.0.1 is 0x7F000001.
struct NetAddress {
    uint32_t ip = 0;
    uint16_t port = 0;
    bool operator==(const NetAddress&) const = default;
};

// Errors are the numbers that texts, tables and peers of the system name: 10004 to 10093, 0 for none.
namespace socket_error {
inline constexpr int kInterrupted = 10004, kAccess = 10013, kInvalid = 10022, kTooManyOpen = 10024, kWouldBlock = 10035,
                     kInProgress = 10036, kMessageSize = 10040, kAddressInUse = 10048, kAddressNotAvailable = 10049,
                     kNetworkDown = 10050, kNetworkUnreachable = 10051, kAborted = 10053, kReset = 10054,
                     kNoBuffers = 10055, kNotConnected = 10057, kShutDown = 10058, kTimedOut = 10060, kRefused = 10061,
                     kHostUnreachable = 10065, kHostNotFound = 11001;
}

// A TCP or UDP socket. Descriptors are never inherited by other programs, a closed peer never raises a signal, and a
// server comes back on its port right after a restart. One thread sends and one receives at a time; Shutdown may be
// called from any thread and wakes both.
class CSocket {
public:
    enum class Kind { Tcp, Udp };

    CSocket() = default;
    ~CSocket() { Close(); }
    CSocket(CSocket&& other) noexcept;
    CSocket& operator=(CSocket&& other) noexcept;

    [[nodiscard]] bool Open(Kind kind);
    void Close();
    void Shutdown();  // both directions
    bool IsOpen() const { return fd_ >= 0; }

    // reuse lets several UDP sockets share one port (multicast).
    [[nodiscard]] bool Bind(NetAddress local, bool reuse = false);
    [[nodiscard]] bool Listen(int backlog = 16);
    // An unopened socket and GetLastError when there is none.
    CSocket Accept(NetAddress* peer = nullptr);
    // Second handles of all connections that this process has accepted on a port: for those of a library that does not
    // hand them out. Looks through all descriptors.
    static std::vector<CSocket> ListAccepted(uint16_t localPort);

    // Blocking with a time limit; a non-blocking socket returns false with kWouldBlock and becomes writable when done:
    // then ask GetPendingError, since a failed connection is writable too.
    [[nodiscard]] bool Connect(NetAddress peer, uint32_t timeoutMs = 10000);
    int GetPendingError();

    // Bytes done; 0 when the peer has closed (receive); -1 and GetLastError otherwise.
    int Send(std::span<const uint8_t> data);
    int Receive(std::span<uint8_t> buffer);
    int SendTo(std::span<const uint8_t> data, NetAddress peer);
    int ReceiveFrom(std::span<uint8_t> buffer, NetAddress* peer);
    // True when something can be received or accepted, or the connection has ended.
    bool WaitReadable(uint32_t timeoutMs) const;
    bool WaitWritable(uint32_t timeoutMs) const;  // or the connection has failed

    void SetBlocking(bool blocking);
    void SetTimeouts(uint32_t sendMs, uint32_t receiveMs);  // 0 is no limit
    void SetNoDelay(bool on);
    void SetKeepAlive(bool on, int idleSeconds = 60);      // a peer that vanished is noticed a minute later
    void SetBufferSizes(int sendBytes, int receiveBytes);  // 0 leaves a size
    void SetTypeOfService(int dscp, int priority);
    void SetSendPriority(int priority);  // 0 to 6, among all packets that leave this machine
    void SetBroadcast(bool on);
    void SetUrgentDataInline();  // an urgent byte arrives in its place among the others
    [[nodiscard]] bool JoinMulticast(uint32_t group, uint32_t interfaceIp);
    void SetMulticastSend(uint32_t interfaceIp, int timeToLive, bool loopback);

    NetAddress GetLocalAddress() const;
    NetAddress GetPeerAddress() const;
    int GetLastError() const { return lastError_; }  // while one thread sends and one receives, either's
    int GetDescriptor() const { return fd_; }        // for the platform layer and libraries that want one

    // --- Idle: no program switches these on ---
    int GetReadableBytes() const;
    [[nodiscard]] bool LeaveMulticast(uint32_t group, uint32_t interfaceIp);

private:
    bool Fail();
    int Finish(int64_t result);
    bool ChangeMembership(int option, uint32_t group, uint32_t interfaceIp);
    int fd_ = -1;
    std::atomic<int> lastError_{0};
};

// IPv4 addresses of a host name or dotted text; empty when there are none. Blocks as long as the resolver does.
std::vector<uint32_t> ResolveHost(const std::string& host);
std::string LookUpHostName(uint32_t ip);  // empty when there is none; blocks likewise
std::string HostName();

// For a program's start, before it has threads: look-ups pass over a name server that is silent for a second. Left
// alone they wait for five, which is all the time that many callers give to a whole connection.
void AskNextNameServerSoon();

}  // namespace platform
