#include "aoip/routing/SessionServer.h"

#include <algorithm>

#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/net/StrangerSeats.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace aoip {

namespace {

constexpr TickMs kWaitMs = 50, kSampleIntervalMs = 45, kPassIntervalMs = 333;
constexpr std::string_view kRefusal("Too many connections.\r\n\0", 24);  // with its zero

}  // namespace

CSessionServer::CSessionServer(platform::CSocket& listener, CSimpleThread& thread, CSxRP_callback& engine,
                               CSxGPIO* gpio)
    : listener_(listener), thread_(thread), engine_(engine), gpio_(gpio) {}

CSessionServer::~CSessionServer() {
    thread_.GetStopEvent().Detach(listener_);
}

// Another pass follows at once on one that brought commands, so that all subscribers hear of their effect.
void CSessionServer::SessionLoop() {
    TickMs sampleTick = 0, passTick = 0;
    bool hasHeard = false;
    const auto wait = [this] {
        thread_.GetStopEvent().Attach(listener_, platform::kReadable);  // which fails while no descriptor is left
        return thread_.WaitForStop(kWaitMs);
    };
    while (hasHeard ? thread_.IsRunning() : wait()) {
        const TickMs now = platform::TickCount();
        if (now - sampleTick >= kSampleIntervalMs) {
            sampleTick = now;
            for (Client& client : clients_) client.session.SampleMeters();
        }
        if (!hasHeard && thread_.LastWaitTimedOut() && now - passTick < kPassIntervalMs) continue;
        passTick = now;
        hasHeard = ServeClients(now);
        Accept();
    }
}

bool CSessionServer::ServeClients(TickMs now) {
    bool hasHeard = false;
    for (Client& client : clients_) {
        client.session.Tick(now);
        const std::string_view bytes = client.link.Receive();
        hasHeard |= !bytes.empty();
        const bool isWelcome = client.session.Feed(bytes, now);
        client.link.Send(client.session.TakeOutput());
        if (!isWelcome) client.link.Close();
    }
    clients_.remove_if([](const Client& client) { return !client.link.IsOpen(); });
    return hasHeard;
}

void CSessionServer::Accept() {
    Endpoint peer;
    platform::CSocket socket = listener_.Accept(&peer);
    if (!socket.IsOpen()) {
        // Out of descriptors, the caller stays in line and would wake this thread without end.
        if (listener_.GetLastError() != platform::socket_error::kWouldBlock) platform::SleepMs(kWaitMs);
        return;
    }
    const bool isOwnAddress = peer.ip == listener_.GetLocalAddress().ip;
    const bool isLocal = peer.ip == kLocalhost || isOwnAddress;
    if (!MakeRoomFor(peer.ip, isLocal)) {
        CTextLink refused(thread_.GetStopEvent());
        refused.Adopt(std::move(socket));
        refused.Send(kRefusal);
        refused.Receive();  // closed over unread bytes, the connection would be reset
        return;
    }
    const CSxRP_session::Setup setup{engine_, gpio_, *this, peer.ip, isOwnAddress};
    clients_.emplace_back(thread_.GetStopEvent(), setup, isLocal).link.Adopt(std::move(socket));
}

// Who is on the whitelist, or on this machine, takes the place of the oldest caller that has said nothing, or else of a
// stranger. Strangers stay for long, too: monitors that only read. So among themselves only an address gives one up
// that keeps more than the newcomer's has even then.
bool CSessionServer::MakeRoomFor(uint32_t address, bool isLocal) {
    const size_t remote = std::ranges::count(clients_, false, &Client::isLocal);
    const bool isRemoteFull = !isLocal && remote >= kMaxSessions - kKeptForDaemons;
    if (clients_.size() < kMaxSessions && !isRemoteFull) return true;

    const auto isKnown = [](uint32_t caller, bool local) { return local || GetIpWhitelist().IsAllowed(caller); };
    const auto silent = std::ranges::find_if(clients_, [isRemoteFull](const Client& client) {
        return !client.link.HasPeerSpoken() && !(isRemoteFull && client.isLocal);
    });
    if (isKnown(address, isLocal) && silent != clients_.end()) {
        clients_.erase(silent);
        return true;
    }
    std::vector<std::list<Client>::iterator> strangers;
    std::vector<uint32_t> addresses;
    for (auto client = clients_.begin(); client != clients_.end(); ++client) {
        if (isKnown(client->address, client->isLocal)) continue;
        strangers.push_back(client);
        addresses.push_back(client->address);
    }
    if (strangers.empty()) return false;
    const size_t leaving = ChooseWhoLeaves(addresses, addresses.size() - 1).front();
    const auto placesOf = [&](uint32_t caller) { return std::ranges::count(addresses, caller); };
    if (!isKnown(address, isLocal) && placesOf(address) + 1 >= placesOf(addresses[leaving])) return false;
    strangers[leaving]->link.Send(kRefusal);
    clients_.erase(strangers[leaving]);
    return true;
}

void CSessionServer::BroadcastBegin() {
    for (Client& client : clients_) client.session.Send("BEGIN\n");
}

void CSessionServer::BroadcastEnd() {
    const TickMs now = platform::TickCount();
    for (Client& client : clients_) {
        client.session.Tick(now);
        client.session.Send("END\n");
    }
}

}  // namespace aoip
