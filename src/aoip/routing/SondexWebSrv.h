#pragma once

#include "aoip/sxrp/SxRPQuery.h"
#include "aoip/wire/StreamAddress.h"
#include "nftcpweb/WebServer.h"

namespace aoip {

// Device-management tools recognise a device by a block in the page "/" of its port 80. This serves that page and its
// icon, one request at a time, and sends browsers on to the engine's own pages.
class CSondexWebSrv final : private CWebRequestHandler {
public:
    explicit CSondexWebSrv(CSxRP_callback& callback) : query_(callback) {}

    [[nodiscard]] bool Start(Endpoint where) { return server_.Start({where.port, where.ip, 1}, *this); }
    void PrimeKill() { server_.SignalStop(); }
    void Stop() { server_.Stop(); }
    int GetPort() const { return server_.GetPort(); }

private:
    void OnWebRequest(CWebConnection& connection) override;
    std::string MakePage(const CWebConnection& connection) const;

    const CSxRPQuery query_;
    CWebServer server_;
};

}  // namespace aoip
