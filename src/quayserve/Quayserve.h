#pragma once

#include <deque>
#include <list>
#include <mutex>
#include <string>

#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"
#include "quayserve/FtpService.h"

namespace quayserve {

// An FTP server (RFC 959, with SIZE, MDTM and REST STREAM) with a thread for each control connection.
class CQuayserve : private CSimpleThreadHandler {
public:
    CQuayserve();
    ~CQuayserve() override;

    // Before the start, so that no upload passes unasked.
    void AddCallback(CQuayserve_Callback* callback) { service_.AddCallback(callback); }
    CIpWhitelist& GetWhitelist() { return whitelist_; }

    [[nodiscard]] bool Start(const CQuayserveConfig& config);  // once
    const std::string& GetError() const { return error_; }     // why it has not started

    void SignalStop();  // does not wait
    void Stop();

private:
    class CConnection;
    struct Stranger {
        platform::CSocket socket;
        platform::TickMs since;
    };

    bool ParseConfig();
    void ThreadProc(CSimpleThread& thread) override;
    void Admit(platform::CSocket socket, platform::NetAddress peer);
    void SendAway(platform::CSocket socket, platform::NetAddress peer);
    void Reap();

    CFtpService service_;
    CIpWhitelist whitelist_;
    std::string error_;
    platform::CSocket listener_;
    CSimpleThread listenThread_{"CQuayserve::listen_thread", this};
    std::deque<Stranger> strangers_;  // of the listen thread: refused, and kept a moment so that they can read why

    std::mutex connectionsLock_;
    std::list<CConnection> connections_;
    bool isStopping_ = false;
};

}  // namespace quayserve
