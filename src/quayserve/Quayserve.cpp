#include "quayserve/Quayserve.h"

#include <algorithm>
#include <iterator>

#include "nfcommonlib/net/StrangerSeats.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "quayserve/session/FtpSession.h"

namespace quayserve {
namespace {

constexpr size_t kMostWithoutLogin = 16;
constexpr size_t kMostStrangers = 32;
constexpr platform::TickMs kStrangerStayMs = 1000;
constexpr uint32_t kIdleWaitMs = 2000;

std::string BesideProgram(const std::string& name) {
    return name.starts_with('/') ? name : GetModuleFolder() + "/" + name;
}

// At the lowest priority, or while a name is looked up, a thread may be silent for long without being hung.
void Tune(CSimpleThread& thread, const CQuayserveConfig& config) {
    thread.SetAffinityMask(config.affinityMask);
    thread.SetPriority(config.priority);
    thread.SetStallCheckExempt(true);
}

void SendAtOnce(platform::CSocket& socket, const std::string& text) {
    socket.SetBlocking(false);
    socket.Send({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

}  // namespace

class CQuayserve::CConnection : private CSimpleThreadHandler {
public:
    CConnection(CFtpService& service, platform::CSocket socket, platform::NetAddress peer)
        : peer(peer), service_(service), socket_(std::move(socket)) {
        Tune(thread, service.config);
        thread.Start();
    }
    ~CConnection() override { thread.Stop(); }

    const platform::NetAddress peer;
    CSimpleThread thread{"CQuayserve::connection_thread", this};

private:
    void ThreadProc(CSimpleThread&) override { CFtpSession(service_, std::move(socket_), thread).Run(); }

    CFtpService& service_;
    platform::CSocket socket_;
};

CQuayserve::CQuayserve() = default;

CQuayserve::~CQuayserve() {
    Stop();
}

bool CQuayserve::Start(const CQuayserveConfig& config) {
    service_.config = config;
    if (!config.logFileName.empty()) service_.log.Open(BesideProgram(config.logFileName));
    for (const std::string& line : {std::string(79, '-'), config.banner, std::string("Quayserve is starting.")}) {
        service_.log.Write(line);
    }
    if (!ParseConfig()) return false;
    service_.config.lines.clear();  // they hold the passwords

    if (!listener_.Open(platform::CSocket::Kind::Tcp) || !listener_.Bind(service_.settings.bindAddress) ||
        !listener_.Listen()) {
        listener_.Close();
        service_.log.Write(error_ = "Unable to bind socket. Specified port may already be in use.");
        return false;
    }
    listener_.SetBlocking(false);
    Tune(listenThread_, config);
    return listenThread_.Start() == 0;
}

bool CQuayserve::ParseConfig() {
    const std::string& fileName = service_.config.configFileName;
    std::vector<std::string> lines = service_.config.lines;
    if (fileName.empty()) {
        service_.log.Write("Using config array");
    } else {
        service_.log.Write("Executing " + Quoted(GetFileNamePart(fileName)) + "...");
        std::optional<std::string> text = platform::ReadWholeFile(BesideProgram(fileName));
        if (!text) {
            service_.log.Write(error_ = "Unable to open \"Quayserve.conf\".");
            return false;
        }
        std::erase(*text, '\r');
        lines.clear();
        for (size_t start = 0; start < text->size(); start += lines.back().size() + 1) {
            lines.push_back(text->substr(start, text->find('\n', start) - start));
        }
    }
    std::optional<FtpSettings> settings = ParseDirectives(lines, [this](const std::string& line) {
        service_.log.Write(line);
        if (line.starts_with("Error")) error_ = line;
    });
    if (settings) service_.settings = std::move(*settings);
    return settings.has_value();
}

void CQuayserve::SignalStop() {
    listenThread_.RequestStop();
    const std::lock_guard guard(connectionsLock_);
    isStopping_ = true;
    for (CConnection& connection : connections_) connection.thread.RequestStop();
}

void CQuayserve::Stop() {
    SignalStop();
    listenThread_.Stop();
    listener_.Close();
    strangers_.clear();
    {
        const std::lock_guard guard(connectionsLock_);
        connections_.clear();
    }
    service_.log.Write("Quayserve has stopped.");
    service_.log.Close();
}

void CQuayserve::ThreadProc(CSimpleThread& thread) {
    service_.log.Write("Waiting for incoming connections...");
    const auto isHeard = [&] { return thread.GetStopEvent().Attach(listener_, platform::kReadable); };
    while (thread.WaitForStop(isHeard() && strangers_.empty() ? kIdleWaitMs : service_.config.pollMs)) {
        Reap();
        platform::NetAddress peer;
        platform::CSocket socket = listener_.Accept(&peer);
        if (!socket.IsOpen()) {
            // Without descriptors the caller stays in the queue, and the listener ready.
            if (listener_.GetLastError() != platform::socket_error::kWouldBlock)
                platform::SleepMs(service_.config.pollMs);
        } else if (service_.config.checksWhitelist && !whitelist_.IsAllowed(peer.ip)) {
            SendAway(std::move(socket), peer);
        } else {
            Admit(std::move(socket), peer);
        }
    }
    thread.GetStopEvent().Detach(listener_);
}

void CQuayserve::Admit(platform::CSocket socket, platform::NetAddress peer) {
    const std::lock_guard guard(connectionsLock_);
    if (isStopping_) return;
    std::vector<platform::NetAddress> callers;
    std::ranges::transform(connections_, std::back_inserter(callers), &CConnection::peer);
    const size_t places = kMostWithoutLogin + static_cast<size_t>(service_.GetLoginCount());
    if (callers.size() >= places + kMostEnding ||
        !CutOffSilent(service_.settings.bindAddress.port, callers, places - 1)) {
        return SendAtOnce(socket, "421 Your login was refused due to a server connection limit.\r\n");
    }
    connections_.emplace_back(service_, std::move(socket), peer);
}

void CQuayserve::SendAway(platform::CSocket socket, platform::NetAddress peer) {
    const CQuayserveConfig& config = service_.config;
    SendAtOnce(socket, "220-" + config.banner + "\r\n220-Connection from " + FormatIpAddress(peer.ip) +
                           " DENIED. You are not on the white list.\r\n530 " + config.denialText + "\r\n");
    if (strangers_.size() >= kMostStrangers) strangers_.pop_front();
    strangers_.push_back({std::move(socket), platform::TickCount()});
}

void CQuayserve::Reap() {
    std::erase_if(strangers_,
                  [](const Stranger& each) { return platform::TickCount() - each.since >= kStrangerStayMs; });
    const std::lock_guard guard(connectionsLock_);
    connections_.remove_if([](const CConnection& connection) { return !connection.thread.IsActive(); });
}

}  // namespace quayserve
