#pragma once

#include <list>

#include "aoip/messages/TextLink.h"
#include "aoip/sxrp/SxRP_session.h"

class CSimpleThread;

namespace aoip {

// Accepts the clients of the routing protocol and runs their sessions. It lives on the server's thread.
class CSessionServer final : private CSxRP_broadcast {
public:
    static constexpr size_t kMaxSessions = 10;
    static constexpr size_t kKeptForDaemons = 2;  // or other machines could take the engine off the network

    // The listener does not block.
    CSessionServer(platform::CSocket& listener, CSimpleThread& thread, CSxRP_callback& engine, CSxGPIO* gpio);
    ~CSessionServer();

    void SessionLoop();  // until the thread is asked to stop

private:
    struct Client {
        Client(platform::CEvent& wake, const CSxRP_session::Setup& setup, bool local)
            : link(wake), session(setup), address(setup.peer), isLocal(local) {}
        CTextLink link;
        CSxRP_session session;
        const uint32_t address;
        const bool isLocal;
    };

    bool ServeClients(TickMs now);  // true when any has said something
    void Accept();
    bool MakeRoomFor(uint32_t address, bool isLocal);
    void BroadcastBegin() override;
    void BroadcastEnd() override;

    platform::CSocket& listener_;
    CSimpleThread& thread_;
    CSxRP_callback& engine_;
    CSxGPIO* const gpio_;
    std::list<Client> clients_;
};

}  // namespace aoip
