#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"

class CNfParameter;
namespace SimpleComm {
class CPackage;
}

namespace snmplink {

class CMibwrightSrvConn;

// The server that agents connect to. Each gets all published values, and then whatever is sent here. Sending only
// queues, and may be done by any thread but an audio thread. Agents on other machines must be on the whitelist.
class CAgentFeed {
public:
    CAgentFeed();
    ~CAgentFeed();

    [[nodiscard]] bool Listen(int port);   // 0: the system chooses
    int GetPort() const { return port_; }  // 0 unless it has listened
    void Start(std::vector<CNfParameter*> published);
    void RequestStop();
    void Stop();

    const std::vector<CNfParameter*>& GetPublished() const { return published_; }
    int GetConnectionCount();

    void SendKeepAlive();
    void SendValue(const CNfParameter& parameter,
                   std::optional<int32_t> testValue = {});  // a text is always the real one
    void SendAllValues();

private:
    friend class CMibwrightSrvConn;
    class CServer;

    void Join(CMibwrightSrvConn& connection);
    void Leave(CMibwrightSrvConn& connection);
    void Send(SimpleComm::CPackage package);

    int port_ = 0;
    std::vector<CNfParameter*> published_;
    // Values are read under it too, so the last one that an agent gets is the present one.
    CSimpleMutex mutex_{"CMibwright::mutexConnList"};
    std::vector<CMibwrightSrvConn*> connections_;
    std::unique_ptr<CServer> server_;
    CSimpleThread thread_{"CMibwright::thread"};
};

}  // namespace snmplink
