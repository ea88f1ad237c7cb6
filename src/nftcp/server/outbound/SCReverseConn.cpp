#include "nftcp/server/outbound/SCReverseConn.h"

#include <algorithm>

#include "nfcommonlib/net/packages/Client.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nftcp/server/NfTcpServer.h"

namespace {

constexpr uint32_t kPassMs = 500;
constexpr uint32_t kFailureShownMs = 1000;
constexpr uint32_t kStableMs = 10000;  // a connection that has lasted so long was a success
constexpr int kFreezeLimitMs = 60000;
constexpr size_t kLongestHost = 255;

bool IsThisMachine(const std::string& host) {
    constexpr uint32_t kLoopbackNet = 127;
    return std::ranges::any_of(platform::ResolveHost(host), [](uint32_t address) {
        platform::CSocket probe;  // only an address of this machine can be bound
        return address >> 24 == kLoopbackNet || (probe.Open(platform::CSocket::Kind::Udp) && probe.Bind({address, 0}));
    });
}

}  // namespace

uint32_t SCReverseConn::GetRetryDelayMs(int attempts) {
    constexpr uint32_t kDelaysMs[] = {5000, 10000, 20000, 30000, 60000, 120000, 240000};
    constexpr int kAttemptsPerDelay = 10;
    return kDelaysMs[std::clamp<int>((attempts - 1) / kAttemptsPerDelay, 0, std::size(kDelaysMs) - 1)];
}

void SCReverseConn::SetTarget(const std::string& host, int port) {
    const std::lock_guard guard(targetLock_);
    target_ = {host.substr(0, kLongestHost), port};
    thread_.Wake();
}

void SCReverseConn::Start(CNfTcpServer& server, SCReverseConn_Callback& callback) {
    server_ = &server;
    callback_ = &callback;
    attempts_ = 0;
    connectedAt_.reset();
    thread_.SetPriority(serverThreadSettings.networkPriority);
    thread_.SetFreezeLimits(kFreezeLimitMs, kFreezeLimitMs);
    thread_.Start();
}

void SCReverseConn::ThreadProc(CSimpleThread& thread) {
    uint32_t waitMs = kPassMs;
    while (thread.WaitForStop(waitMs)) {
        std::unique_lock guard(targetLock_);
        const Target target = target_;
        guard.unlock();
        Step(target);
        waitMs = target.IsNone() ? platform::kForever : kPassMs;
    }
}

void SCReverseConn::Step(const Target& target) {
    const platform::TickMs now = platform::TickCount();
    if (target.IsNone()) {
        attempts_ = 0;
        return Report(ReverseConnState::NoTarget);
    }
    if (server_->hasConnectionTo(target.host, target.port)) {
        const uint32_t connectedMs = connectedAt_ ? now - *connectedAt_ : 0;
        if (connectedMs > kStableMs) attempts_ = 0;
        return Report(ReverseConnState::Connected, static_cast<int>(connectedMs / 1000));
    }
    connectedAt_.reset();
    const uint32_t delayMs = attempts_ > 0 ? GetRetryDelayMs(attempts_) : 0, waitedMs = now - lastAttempt_;
    if (waitedMs < delayMs) return Report(ReverseConnState::Waiting, static_cast<int>((delayMs - waitedMs) / 1000));
    if (target.port == server_->GetPort() && IsThisMachine(target.host)) return Report(ReverseConnState::NoTarget);
    Call(target);
}

void SCReverseConn::Call(const Target& target) {
    lastAttempt_ = platform::TickCount();
    ++attempts_;
    DebugPrintf("Connect to %s:%i\n", target.host.c_str(), target.port);
    Report(ReverseConnState::Connecting);
    std::string error;
    auto client =
        SimpleComm::CClient::Connect(target.host, target.port, SimpleComm::HeaderForm::Compact, &error, &thread_);
    if (!client) {
        DebugPrintf("Error: %s\n", error.c_str());
        Report(ReverseConnState::Failed);
        thread_.WaitForStop(kFailureShownMs);
        return;
    }
    DebugPrintf("Connection successful!\n");
    Report(ReverseConnState::Connected);
    server_->connectionAccepted(std::move(client));  // without room there, the next pass finds no connection
    connectedAt_ = platform::TickCount();
}

void SCReverseConn::Report(ReverseConnState state, int seconds) {
    if (reported_ == std::pair(state, seconds)) return;
    reported_ = {state, seconds};
    callback_->OnReverseConnState(*this, state, seconds);
}
