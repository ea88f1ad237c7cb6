#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"

class CNfTcpServer;
class SCReverseConn;

enum class ReverseConnState { Invalid, NoTarget, Connecting, Connected, Waiting, Failed };

class SCReverseConn_Callback {
public:
    virtual ~SCReverseConn_Callback() = default;
    // On the connection's thread, when either differs. Seconds: connected so far, or left to wait.
    virtual void OnReverseConnState(SCReverseConn& connection, ReverseConnState state, int seconds) = 0;
};

// Calls a remote GUI that listens, for an engine behind a firewall, and hands the connection to the remote-control
// server, which asks for the password as always. It calls again, ever more seldom, for as long as it has a target.
class SCReverseConn : private CSimpleThreadHandler {
public:
    ~SCReverseConn() override { Stop(); }

    void SetTarget(const std::string& host, int port);  // any thread; an empty host or port 0 is none
    void Start(CNfTcpServer& server, SCReverseConn_Callback& callback);
    void RequestStop() { thread_.RequestStop(); }
    void Stop() { thread_.Stop(); }

    static uint32_t GetRetryDelayMs(int attempts);

private:
    struct Target {
        std::string host;
        int port = 0;
        bool IsNone() const { return host.empty() || port == 0; }
    };

    void ThreadProc(CSimpleThread& thread) override;
    void Step(const Target& target);
    void Call(const Target& target);
    void Report(ReverseConnState state, int seconds = 0);

    CNfTcpServer* server_ = nullptr;
    SCReverseConn_Callback* callback_ = nullptr;
    std::mutex targetLock_;
    Target target_;

    // Of its thread.
    std::pair<ReverseConnState, int> reported_{ReverseConnState::Invalid, 0};
    int attempts_ = 0;
    platform::TickMs lastAttempt_ = 0;
    std::optional<platform::TickMs> connectedAt_;

    CSimpleThread thread_{"SCReverseConn::thread", this};
};
