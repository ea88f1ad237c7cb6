#pragma once

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "nftcp/server/outbound/SCReverseConn.h"

class CNfBuilder;

// One outbound connection as the operator sees it: a host, and a switch whose title tells how the connection stands.
class CNfRevCon : private CNfParameterCallback, private SCReverseConn_Callback, private CUtilityTimerCallback {
public:
    // In this order, on the thread that starts and stops the process.
    void Init(CNfBuilder& tree, int index);
    void AttachTcpServer(CNfTcpServer& server);  // which serves whoever is called; grey until then
    void StopRequest();                          // waits for nothing; any thread
    void Quit();                                 // before the server and the tree go

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfRevCon"; }
    void OnReverseConnState(SCReverseConn& connection, ReverseConnState state, int seconds) override;
    void OnTimer(CUtilityTimer* timer) override;

    CNfParameter *host_ = nullptr, *enable_ = nullptr, *obstacle_ = nullptr;  // the tree's
    CNfTcpServer* server_ = nullptr;
    SCReverseConn connection_;
    CUtilityTimer timer_;
};
