#pragma once

#include <deque>

#include "nfcommonlib/timers/UtilityTimer.h"
#include "nfguipages/audio/local/VoDivLocalAudioSettings.h"
#include "nftcp/server/NfTcpServer.h"
#include "nftcp/server/outbound/NfRevCon.h"
#include "nftcpweb/NfHttp.h"

namespace nfgui {

// How other programs reach the local audio's tree. Its servers have no password, so they listen on this computer alone;
// anybody else is called by an outbound connection, which the operator switches on.
class CLocalAudioServers : private CUtilityTimerCallback {
public:
    virtual ~CLocalAudioServers() { Stop(); }

    void Declare(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings);  // its pages, in the current core
    void Start(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings);    // when the tree is finalised
    void Stop();

    int GetServerPort() const { return server_.GetPort(); }  // 0 while it does not run
    int GetWebPort() const { return web_.GetPort(); }

private:
    void OnTimer(CUtilityTimer* timer) override;

    CNfParameter *address_ = nullptr, *serverPort_ = nullptr, *webPort_ = nullptr;  // the tree's, if declared
    CNfTcpServer server_;
    CNfHttp web_;
    std::deque<CNfRevCon> outbound_;
    CUtilityTimer statusTimer_;
};

}  // namespace nfgui
