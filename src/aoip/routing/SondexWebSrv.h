#pragma once

#include "aoip/sxrp/SxRPQuery.h"
#include "aoip/wire/StreamAddress.h"
#include "nftcpweb/server/WebServer.h"
#include "nftcpweb/server/WebStrangers.h"

namespace aoip {

// Device-management tools recognise a device by a block in the page "/" of its port 80. This serves that page and its
// icon, and sends browsers on to the engine's own pages. It is open to everybody, so all its callers are strangers.
class CSondexWebSrv final : private CWebRequestHandler {
public:
    explicit CSondexWebSrv(CSxRP_callback& callback) : query_(callback) {}

    [[nodiscard]] bool Start(Endpoint where) {
        constexpr int kThreads = CWebStrangers::kSeats + 1;  // one is free for whoever comes next
        return server_.Start({where.port, where.ip, kThreads}, *this);
    }
    void PrimeKill() { server_.SignalStop(); }
    void Stop() { server_.Stop(); }
    int GetPort() const { return server_.GetPort(); }

private:
    void OnWebRequest(CWebConnection& connection) override;
    bool IsListed(uint32_t /*address*/) const override { return false; }
    std::string MakePage(const CWebConnection& connection) const;

    const CSxRPQuery query_;
    CWebServer server_;
};

}  // namespace aoip
