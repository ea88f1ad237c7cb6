#include "platform/net/Socket.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <utility>

#include <dirent.h>
#include <errno.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include "platform/text/ErrorNumbers.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"

namespace platform {
namespace {

sockaddr_in ToSystem(NetAddress address) {
    sockaddr_in result = {};
    result.sin_family = AF_INET;
    result.sin_port = htons(address.port);
    result.sin_addr.s_addr = htonl(address.ip);
    return result;
}

NetAddress FromSystem(const sockaddr_in& address) {
    return {ntohl(address.sin_addr.s_addr), ntohs(address.sin_port)};
}

// Of this end (getsockname) or the other (getpeername); zero for what is no IPv4 socket.
NetAddress AddressOf(int fd, int (*ask)(int, sockaddr*, socklen_t*)) {
    sockaddr_in address = {};
    socklen_t length = sizeof address;
    ask(fd, reinterpret_cast<sockaddr*>(&address), &length);
    return address.sin_family == AF_INET ? FromSystem(address) : NetAddress{};
}

void SetIntOption(int fd, int level, int option, int value) {
    setsockopt(fd, level, option, &value, sizeof value);
}

bool IsBlocking(int fd) {
    return (fcntl(fd, F_GETFL) & O_NONBLOCK) == 0;
}

template <typename Call>
ssize_t RetryInterrupted(Call call) {
    ssize_t result;
    do {
        result = call();
    } while (result < 0 && errno == EINTR);
    return result;
}

// False when the time was up. An ended or failed connection is ready.
bool WaitReady(int fd, short interest, uint32_t timeoutMs) {
    const int64_t endNs = MonotonicNs() + timeoutMs * int64_t{1'000'000};
    for (;;) {
        const int64_t leftNs = std::max<int64_t>(endNs - MonotonicNs(), 0);
        const timespec left = {leftNs / 1'000'000'000, leftNs % 1'000'000'000};
        pollfd request = {fd, interest, 0};
        const int count = ppoll(&request, 1, timeoutMs == kForever ? nullptr : &left, nullptr);
        if (count >= 0) return count > 0;
    }
}

}  // namespace

CSocket::CSocket(CSocket&& other) noexcept
    : fd_(std::exchange(other.fd_, -1)), lastError_(other.lastError_.exchange(0)) {}

CSocket& CSocket::operator=(CSocket&& other) noexcept {
    if (this != &other) {
        Close();
        fd_ = std::exchange(other.fd_, -1);
        lastError_ = other.lastError_.exchange(0);
    }
    return *this;
}

bool CSocket::Fail() {
    lastError_ = SocketErrorFromErrno(errno);
    return false;
}

bool CSocket::Open(Kind kind) {
    Close();
    fd_ = socket(AF_INET, (kind == Kind::Tcp ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, 0);
    if (fd_ < 0) return Fail();
    // Only groups that this socket joined itself, not those of the whole machine.
    if (kind == Kind::Udp) SetIntOption(fd_, IPPROTO_IP, IP_MULTICAST_ALL, 0);
    return true;
}

void CSocket::Close() {
    if (fd_ >= 0) close(fd_);
    fd_ = -1;
}

void CSocket::Shutdown() {
    if (fd_ >= 0) shutdown(fd_, SHUT_RDWR);
}

bool CSocket::Bind(NetAddress local, bool reuse) {
    int type = 0;
    socklen_t length = sizeof type;
    getsockopt(fd_, SOL_SOCKET, SO_TYPE, &type, &length);
    // For TCP this only admits a port whose old connections are still fading away, never one that somebody listens on.
    SetIntOption(fd_, SOL_SOCKET, SO_REUSEADDR, type == SOCK_STREAM || reuse);
    const sockaddr_in address = ToSystem(local);
    return bind(fd_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 || Fail();
}

bool CSocket::Listen(int backlog) {
    return listen(fd_, backlog) == 0 || Fail();
}

CSocket CSocket::Accept(NetAddress* peer) {
    sockaddr_in address = {};
    socklen_t length = sizeof address;
    CSocket connection;
    connection.fd_ = static_cast<int>(
        RetryInterrupted([&] { return accept4(fd_, reinterpret_cast<sockaddr*>(&address), &length, SOCK_CLOEXEC); }));
    if (!connection.IsOpen()) {
        Fail();
    } else if (peer) {
        *peer = FromSystem(address);
    }
    return connection;
}

bool CSocket::Connect(NetAddress peer, uint32_t timeoutMs) {
    const sockaddr_in address = ToSystem(peer);
    const bool isBlocking = IsBlocking(fd_);
    if (isBlocking) SetBlocking(false);
    bool connected = connect(fd_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 || Fail();
    if (!isBlocking) return connected;
    if (!connected && lastError_ == socket_error::kWouldBlock) {
        lastError_ = WaitReady(fd_, POLLOUT, timeoutMs) ? GetPendingError() : socket_error::kTimedOut;
        connected = lastError_ == 0;
    }
    SetBlocking(true);
    return connected;
}

int CSocket::GetPendingError() {
    int error = 0;
    socklen_t length = sizeof error;
    if (getsockopt(fd_, SOL_SOCKET, SO_ERROR, &error, &length) != 0) error = errno;
    return SocketErrorFromErrno(error);
}

int CSocket::Finish(int64_t result) {
    if (result >= 0) return static_cast<int>(result);
    const int error = SocketErrorFromErrno(errno);
    // A blocking socket reports its time limit the way a non-blocking one says that it is not ready.
    lastError_ = error == socket_error::kWouldBlock && IsBlocking(fd_) ? socket_error::kTimedOut : error;
    return -1;
}

int CSocket::Send(std::span<const uint8_t> data) {
    return Finish(RetryInterrupted([&] { return send(fd_, data.data(), data.size(), MSG_NOSIGNAL); }));
}

int CSocket::Receive(std::span<uint8_t> buffer) {
    return Finish(RetryInterrupted([&] { return recv(fd_, buffer.data(), buffer.size(), 0); }));
}

int CSocket::SendTo(std::span<const uint8_t> data, NetAddress peer) {
    const sockaddr_in address = ToSystem(peer);
    return Finish(RetryInterrupted([&] {
        return sendto(fd_, data.data(), data.size(), MSG_NOSIGNAL, reinterpret_cast<const sockaddr*>(&address),
                      sizeof address);
    }));
}

int CSocket::ReceiveFrom(std::span<uint8_t> buffer, NetAddress* peer) {
    sockaddr_in address = {};
    socklen_t length = sizeof address;
    const int count = Finish(RetryInterrupted([&] {
        return recvfrom(fd_, buffer.data(), buffer.size(), 0, reinterpret_cast<sockaddr*>(&address), &length);
    }));
    if (count >= 0 && peer) *peer = FromSystem(address);
    return count;
}

bool CSocket::WaitReadable(uint32_t timeoutMs) const {
    return WaitReady(fd_, POLLIN, timeoutMs);
}

bool CSocket::WaitWritable(uint32_t timeoutMs) const {
    return WaitReady(fd_, POLLOUT, timeoutMs);
}

void CSocket::SetBlocking(bool blocking) {
    const int flags = fcntl(fd_, F_GETFL);
    if (flags >= 0) fcntl(fd_, F_SETFL, blocking ? flags & ~O_NONBLOCK : flags | O_NONBLOCK);
}

void CSocket::SetTimeouts(uint32_t sendMs, uint32_t receiveMs) {
    const auto set = [this](int option, uint32_t ms) {
        const timeval time = {ms / 1000, static_cast<suseconds_t>(ms % 1000) * 1000};
        setsockopt(fd_, SOL_SOCKET, option, &time, sizeof time);
    };
    set(SO_SNDTIMEO, sendMs);
    set(SO_RCVTIMEO, receiveMs);
}

void CSocket::SetNoDelay(bool on) {
    SetIntOption(fd_, IPPROTO_TCP, TCP_NODELAY, on);
}

void CSocket::SetKeepAlive(bool on, int idleSeconds) {
    SetIntOption(fd_, SOL_SOCKET, SO_KEEPALIVE, on);
    if (!on) return;
    constexpr int kProbes = 6, kProbeSeconds = 10;
    SetIntOption(fd_, IPPROTO_TCP, TCP_KEEPIDLE, idleSeconds);
    SetIntOption(fd_, IPPROTO_TCP, TCP_KEEPINTVL, kProbeSeconds);
    SetIntOption(fd_, IPPROTO_TCP, TCP_KEEPCNT, kProbes);
    // While sent data waits to be confirmed there are no probes, and the system would try for a quarter of an hour.
    SetIntOption(fd_, IPPROTO_TCP, TCP_USER_TIMEOUT, (idleSeconds + kProbes * kProbeSeconds) * 1000);
}

void CSocket::SetBufferSizes(int sendBytes, int receiveBytes) {
    if (sendBytes > 0) SetIntOption(fd_, SOL_SOCKET, SO_SNDBUF, sendBytes);
    if (receiveBytes > 0) SetIntOption(fd_, SOL_SOCKET, SO_RCVBUF, receiveBytes);
}

void CSocket::SetTypeOfService(int dscp, int priority) {
    SetIntOption(fd_, IPPROTO_IP, IP_TOS, dscp << 2);
    SetSendPriority(priority);
}

void CSocket::SetSendPriority(int priority) {
    SetIntOption(fd_, SOL_SOCKET, SO_PRIORITY, priority);
}

void CSocket::SetUrgentDataInline() {
    SetIntOption(fd_, SOL_SOCKET, SO_OOBINLINE, true);
}

void CSocket::SetBroadcast(bool on) {
    SetIntOption(fd_, SOL_SOCKET, SO_BROADCAST, on);
}

bool CSocket::ChangeMembership(int option, uint32_t group, uint32_t interfaceIp) {
    const ip_mreqn request = {{htonl(group)}, {htonl(interfaceIp)}, 0};
    return setsockopt(fd_, IPPROTO_IP, option, &request, sizeof request) == 0 || Fail();
}

bool CSocket::JoinMulticast(uint32_t group, uint32_t interfaceIp) {
    return ChangeMembership(IP_ADD_MEMBERSHIP, group, interfaceIp);
}

void CSocket::SetMulticastSend(uint32_t interfaceIp, int timeToLive, bool loopback) {
    const ip_mreqn request = {{0}, {htonl(interfaceIp)}, 0};
    setsockopt(fd_, IPPROTO_IP, IP_MULTICAST_IF, &request, sizeof request);
    SetIntOption(fd_, IPPROTO_IP, IP_MULTICAST_TTL, timeToLive);
    SetIntOption(fd_, IPPROTO_IP, IP_MULTICAST_LOOP, loopback);
}

NetAddress CSocket::GetLocalAddress() const {
    return AddressOf(fd_, getsockname);
}

NetAddress CSocket::GetPeerAddress() const {
    return AddressOf(fd_, getpeername);
}

std::vector<CSocket> CSocket::ListAccepted(uint16_t localPort) {
    const auto isAccepted = [localPort](int fd) {
        return AddressOf(fd, getsockname).port == localPort && AddressOf(fd, getpeername).port != 0;
    };
    std::vector<int> found;
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir("/proc/self/fd"), closedir);
    while (const dirent* const entry = entries ? readdir(entries.get()) : nullptr) {
        const int fd = std::atoi(entry->d_name);
        if (isAccepted(fd)) found.push_back(fd);
    }
    // Copied only now, or the walk would find the copies. Another thread may have reused a number meanwhile.
    std::vector<CSocket> out;
    for (const int fd : found) out.emplace_back().fd_ = fcntl(fd, F_DUPFD_CLOEXEC, 0);
    std::erase_if(out, [&](const CSocket& socket) { return !isAccepted(socket.fd_); });
    return out;
}

std::vector<uint32_t> ResolveHost(const std::string& host) {
    const addrinfo hints = {.ai_flags = 0,
                            .ai_family = AF_INET,
                            .ai_socktype = SOCK_STREAM,
                            .ai_protocol = 0,
                            .ai_addrlen = 0,
                            .ai_addr = nullptr,
                            .ai_canonname = nullptr,
                            .ai_next = nullptr};
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), nullptr, &hints, &found) != 0) return {};
    const std::unique_ptr<addrinfo, void (*)(addrinfo*)> owner(found, freeaddrinfo);
    std::vector<uint32_t> addresses;
    for (const addrinfo* entry = found; entry; entry = entry->ai_next) {
        addresses.push_back(FromSystem(*reinterpret_cast<const sockaddr_in*>(entry->ai_addr)).ip);
    }
    return addresses;
}

std::string LookUpHostName(uint32_t ip) {
    const sockaddr_in address = ToSystem({.ip = ip});
    char name[NI_MAXHOST] = "";
    getnameinfo(reinterpret_cast<const sockaddr*>(&address), sizeof address, name, sizeof name, nullptr, 0,
                NI_NAMEREQD);
    return name;
}

std::string HostName() {
    char name[256] = "";
    gethostname(name, sizeof name - 1);
    return name;
}

void AskNextNameServerSoon() {
    constexpr int kOverwrite = 0;  // what the operator has set holds
    setenv("RES_OPTIONS", "timeout:1 attempts:5", kOverwrite);
}

// --- Idle: no program switches these on ---

int CSocket::GetReadableBytes() const {
    int count = 0;
    return ioctl(fd_, FIONREAD, &count) == 0 ? count : 0;
}

bool CSocket::LeaveMulticast(uint32_t group, uint32_t interfaceIp) {
    return ChangeMembership(IP_DROP_MEMBERSHIP, group, interfaceIp);
}

}  // namespace platform
