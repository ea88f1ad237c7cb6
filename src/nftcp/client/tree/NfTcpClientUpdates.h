#pragma once

#include <set>

#include "newframeworklib/tree/base/NfObjectClient.h"
#include "nftcp/protocol/NfTcpParamUpdate.h"
#include "nftcp/protocol/NfTcpUpdateThread.h"

class CNfObjectServer;
class CNfTcpClientInterface;

// The sender of every change that comes from the engine: pages hear of those, and the link does not send them back.
class CNfTcpClient_ServerDummy : public CNfObjectClient {
public:
    const char* GetCallbackName() override { return "CNfTcpClient_ServerDummy"; }
};

// Keeps a client's tree and the engine's in step, in both directions.
class CNfTcpClientUpdates {
public:
    CNfTcpClientUpdates(CNfTcpClientInterface& link, CNfObjectServer& tree) : link_(link), tree_(tree) {}

    [[nodiscard]] bool Start(int priority) { return thread_.Start(priority); }
    void Stop() { thread_.Stop(); }
    void Reset();  // with the tree

    // To the engine; any thread.
    void OnParameterChanged(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data);
    // Sends what waits at once, for a package that must not overtake it. False when there was nothing.
    bool Flush();

    // From the engine; receive thread.
    [[nodiscard]] bool OnParameterUpdate(const SimpleComm::CPackage& package);
    void OnTitleUpdate(const SimpleComm::CPackage& package);

private:
    void UpdateWatched(const CNfParameter& parameter);

    CNfTcpClientInterface& link_;
    CNfObjectServer& tree_;
    CNfTcpClient_ServerDummy engine_;
    CNfTcpParamUpdate changes_;
    CSimpleMutex sendLock_{"CNfTcpClientUpdates::mutexSend"};  // keeps packages in the order of their causes
    std::set<int> watched_;                                    // indexes, as the engine knows them
    CNfTcpUpdateThread thread_{"CNfTcpClient::updatethread", [this] { return Flush(); }};
};
