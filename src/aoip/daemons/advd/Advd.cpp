#include "aoip/daemons/advd/Advd.h"

#include <algorithm>
#include <utility>

#include "aoip/daemons/advd/SourceAllocation.h"
#include "aoip/messages/TextLink.h"
#include "aoip/wire/MulticastSocket.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace aoip {

namespace {

// Other terminals keep our list for as long as its version stays, so a restart must not come back with an old one.
uint32_t FirstVersion() {
    constexpr int64_t kFileTimePerStep = 100000;  // 10 ms
    return static_cast<uint32_t>(platform::FileTimeNow() / kFileTimePerStep);
}

// The sockets, and the loop that serves the daemon's parts.
class CAdvd {
public:
    CAdvd(const AdvdOptions& options, CSimpleThread& thread, CDaemonConsole& console, CAdvdCallback& callback)
        : options_(options), thread_(thread), console_(console), terminals_(context_, callback) {}

    [[nodiscard]] bool Open();
    void Run();

private:
    void ServeServer();
    void SelectMcastIface();
    void OpenPort(CSxMulticastSocket& socket, uint16_t port);
    void ServePort(CSxMulticastSocket& socket);
    void Send(const CTaggedWriter& message, Endpoint to);

    const AdvdOptions& options_;
    CSimpleThread& thread_;
    CDaemonConsole& console_;
    COwnTerminal own_{options_};
    const AdvdContext context_{options_, console_, own_, std::bind_front(&CAdvd::Send, this)};
    CAdvertiser advertiser_{context_, FirstVersion()};
    CSourceAllocation allocation_{context_};
    CRemoteTerminals terminals_;

    CTextLink server_{thread_.GetStopEvent()};
    CLineBuffer serverLines_{"\r\n", 560};
    CSpacing connects_{7500}, reopens_{10000};
    platform::CSocket sendSocket_;
    CDatagramSender sender_;
    CSxMulticastSocket requests_, advertisements_;
    uint32_t openGroup_ = 0, openInterface_ = 0;
};

bool CAdvd::Open() {
    if (!sendSocket_.Open(platform::CSocket::Kind::Udp)) {
        console_.Alert("%s client open failed\r\n", kAdvdName);
        return false;
    }
    sendSocket_.SetBlocking(false);
    if (options_.timeToLive > 1) console_.Print("%s: IP TTL=%d\n", kAdvdName, options_.timeToLive);
    if (options_.isTest) {
        own_.AdvdInitTestSources();
        advertiser_.OnChange();
    }
    return true;
}

void CAdvd::Run() {
    constexpr int kShortestWaitMs = 20, kLongestWaitMs = 1000;
    bool mayAdvertise = false;
    do {
        if (!options_.isTest && !options_.onlyListens) ServeServer();
        SelectMcastIface();
        ServePort(requests_);
        ServePort(advertisements_);
        mayAdvertise = advertiser_.HasStarted() && (own_.address != 0 || options_.isTest) && !options_.onlyListens;
        if (mayAdvertise) {
            advertiser_.Run();
            allocation_.Run();
        }
        terminals_.Run();
    } while (thread_.WaitForStop(mayAdvertise ? std::clamp(advertiser_.GetIdleMs(), kShortestWaitMs, kLongestWaitMs)
                                              : kLongestWaitMs));
    console_.Print("ServiceStopEvent received\n%s is shutting down\n", kAdvdName);
}

// The server knows this daemon by its first three lines.
void CAdvd::ServeServer() {
    if (!server_.IsOpen() && connects_.Take()) {
        console_.Print("%s connecting to sxrd (%i)...\n", kAdvdName, options_.server.port);
        serverLines_.Clear();
        server_.Connect(options_.server);
    }
    if (server_.FinishConnecting()) server_.Send("IP\r\nSET\r\nSRC\r\n");
    if (!server_.IsConnected()) return;
    serverLines_.Append(server_.Receive());
    while (const std::optional<std::string> line = serverLines_.TakeLine()) {
        if (own_.AdvdParseLine(*line)) advertiser_.OnChange();
    }
    if (serverLines_.IsOverlong()) server_.Close();
    if (!server_.IsOpen()) console_.Alert("%s: recv() err=%d\n", kAdvdName, server_.GetError());
}

// Also tries again, now and then, what could not be opened.
void CAdvd::SelectMcastIface() {
    const bool isWanted = own_.address != 0 || options_.onlyListens;
    if (own_.group.ip != openGroup_ || own_.address != openInterface_) {
        openGroup_ = own_.group.ip;
        openInterface_ = own_.address;
        if (options_.debug) {
            console_.Print("%s select_mcast_iface %s on %s\n", kAdvdName, FormatIpAddress(openGroup_).c_str(),
                           FormatIpAddress(openInterface_).c_str());
        }
        requests_.Close();
        advertisements_.Close();
        sendSocket_.SetMulticastSend(openInterface_, std::max(options_.timeToLive, 1), true);
        advertiser_.OnNewInterface();
    } else if ((requests_.IsOpen() && advertisements_.IsOpen()) || !reopens_.Take()) {
        return;
    }
    if (!isWanted) return;
    OpenPort(requests_, own_.requestPort);
    OpenPort(advertisements_, own_.group.port);
}

void CAdvd::OpenPort(CSxMulticastSocket& socket, uint16_t port) {
    if (socket.IsOpen()) return;
    const bool isForRequests = &socket == &requests_;
    if (socket.Open({{openGroup_, port}, openInterface_, &thread_.GetStopEvent(), true})) {
        console_.Alert("%s server at port %d open failed\r\n", kAdvdName, port);
    } else if (isForRequests ? options_.debugsAllocation : options_.debugsListening) {
        console_.Print("%s %s %d opened\r\n", kAdvdName, isForRequests ? "S UDPC" : "A UDPA", port);
    }
}

void CAdvd::ServePort(CSxMulticastSocket& socket) {
    const bool isForRequests = &socket == &requests_;
    for (int i = 0; i < kDatagramsPerPass; ++i) {
        const std::optional<Bytes> datagram = socket.Receive();
        if (!datagram) return;
        const std::optional<CTaggedMessage> message = CTaggedMessage::ParseDatagram(*datagram);
        if (!message) {
            console_.Print("%s server cmsg %s error\r\n", kAdvdName, "parse");
            continue;
        }
        if (options_.dumpsMessages) {
            console_.Print("%s %c< %s\n%s\r\n", kAdvdName, isForRequests ? 'S' : 'A',
                           FormatIpAddress(socket.GetSender().ip).c_str(), message->Dump(options_.dumpsBytes).c_str());
        }
        advertiser_.HandleRequest(*message, socket.GetSender().ip);
        if (const std::optional<uint64_t> requester = allocation_.AllocHandleRequest(*message)) {
            if (isForRequests && options_.testDelayMs > 0) platform::SleepMs(options_.testDelayMs);
            allocation_.AllocSendStatus(kRequestedAllocation, *requester);
        }
        if (!isForRequests) terminals_.AdvdHearTerminal(*message);
    }
}

void CAdvd::Send(const CTaggedWriter& message, Endpoint to) {
    if (const int error = sender_.Send(sendSocket_, message, to)) console_.Print("cmsg send failed %d\n", error);
}

}  // namespace

int AdvdMain(const Arguments& arguments, CSimpleThread& thread, CTcpConsole& console, CAdvdCallback& callback) {
    CDaemonConsole output(console);
    const AdvdOptions options = ParseAdvdOptions(arguments, output);
    if (options.wantsHelp) return 0;
    CAdvd daemon(options, thread, output, callback);
    if (!daemon.Open()) return 1;
    daemon.Run();
    return 0;
}

}  // namespace aoip
