#pragma once

#include <memory>
#include <vector>

#include "nftcp/protocol/NfTcpLink.h"

class CNfTcpSrvConn;
class CSerialize;

// What one connection has of a stream service. It lives as long as the connection and is offered every package from the
// login on. It sends with CNfTcpSrvConn::SendPackage; its destructor sees to it that no thread does so any more.
class CNfTcpStreamSession : public CNfTcpPackageHandler {
public:
    // The client has its tree and the link rate is known: from now on data may flow unasked. Receive thread.
    virtual void OnClientReady() {}
    // The connection is being dropped. Any thread, also from inside a send of this session; must not wait.
    virtual void Abort() {}
};

// Something that streams to clients beside the parameters: monitoring audio, meters, graphs. A server holds one of each
// kind, which outlives all its sessions.
class CNfTcpStreamService {
public:
    enum class SnapshotPlace { AfterParameters, AfterAccessLevel };

    virtual ~CNfTcpStreamService() = default;

    // For every caller, before its login, so it should be cheap.
    virtual std::unique_ptr<CNfTcpStreamSession> OpenSession(CNfTcpSrvConn& connection) = 0;
    // Adds the items that its counterpart in the client needs. Receive threads, several at a time.
    virtual void WriteSnapshotItems(SnapshotPlace, CSerialize& /*snapshot*/) {}
    virtual void PrimeKill() {}  // asks its threads to end and waits for none; may come more than once
};

using CNfTcpStreamServices = std::vector<std::unique_ptr<CNfTcpStreamService>>;
