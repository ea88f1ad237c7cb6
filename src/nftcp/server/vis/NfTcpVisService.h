#pragma once

#include "newframeworklib/tree/NfObjectServer.h"
#include "nftcp/server/NfTcpStreamService.h"
#include "nftcp/server/vis/NfTcpVisDataSrv.h"

// The engine's end of meters, graphs and data streams. Nothing is sent, coded or copied for them until a client asks.
class CNfTcpVisService : public CNfTcpStreamService {
public:
    explicit CNfTcpVisService(CNfObjectServer& tree) : tree_(tree), dataServers_(tree) {}

    std::unique_ptr<CNfTcpStreamSession> OpenSession(CNfTcpSrvConn& connection) override;
    void WriteSnapshotItems(SnapshotPlace place, CSerialize& snapshot) override;
    void PrimeKill() override { dataServers_.DetachAll(); }

private:
    CNfObjectServer& tree_;
    CNfTcpVisDataSrvMgr dataServers_;
};
