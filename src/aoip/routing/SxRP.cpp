#include "aoip/routing/SxRP.h"

#include <algorithm>
#include <utility>

#include "aoip/daemons/advd/Advd.h"
#include "aoip/daemons/gpior/Gpior.h"
#include "aoip/routing/SessionServer.h"
#include "aoip/send/SxSendSocket.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/OwnPorts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

void StartConsole(CTcpConsole& console, const char* daemon, int port) {
    CTcpConsoleSettings settings{.name = FormatString("%s - sxrp port %i", daemon, port)};
    console.Start(settings);
}

}  // namespace

// --- Life ---

void CSxRP::Configure(const Config& config) {
    const std::lock_guard lock(lifeMutex_);
    config_ = config;
    if (ReadRegistrySwitch("allow_sondex", 1) == 0) config_.webAnswerPort = 0;
    const std::string ownSwitch = "sonaplex_multi_ip_" + MakeSafeFileNameLower(query_.GetText(SxQuery::Product));
    bindsToInterface_ =
        ReadRegistrySwitch("sonaplex_multi_ip", 0) != 0 || ReadRegistrySwitch(ownSwitch.c_str(), 0) != 0;
    Init(bindsToInterface_ ? interfaceAddress_ : 0);
    log_.Log(kLogDebug, "SXRP - Init done");
    isInitialised_ = true;
}

void CSxRP::SetIpAddress(uint32_t address) {
    const std::lock_guard lock(lifeMutex_);
    if (std::exchange(interfaceAddress_, address) == address || !isInitialised_) return;
    if (bindsToInterface_) return Init(address);
    advdThread_.Stop();
    gpiorThread_.Stop();
    if (address == 0 || port_ == 0) return;
    advdThread_.Start();
    gpiorThread_.Start();
}

void CSxRP::PrimeKill() {
    const std::lock_guard lock(lifeMutex_);
    isInitialised_ = false;
    for (CSimpleThread* const thread : {&mainThread_, &advdThread_, &gpiorThread_}) thread->RequestStop();
    webAnswer_.PrimeKill();
}

void CSxRP::Quit() {
    PrimeKill();
    const std::lock_guard lock(lifeMutex_);
    CloseAll();
}

void CSxRP::CloseAll() {
    for (CSimpleThread* const thread : {&advdThread_, &gpiorThread_, &mainThread_}) thread->Stop();
    advdConsole_.Close();
    gpiorConsole_.Close();
    listener_.Close();
    webAnswer_.Stop();
    if (const int port = port_.exchange(0)) UnregisterExternalTcpConsole(port);
}

void CSxRP::Init(uint32_t address) {
    CloseAll();
    openAddress_ = address;
    if (bindsToInterface_ && address == 0) return;
    if (OpenPort()) StartServer();
    if (config_.webAnswerPort != 0) StartWebAnswer();
}

bool CSxRP::OpenPort() {
    constexpr int kFallbackPorts = 100;
    if (config_.primaryPort == 0) return false;
    if (Listen(config_.primaryPort)) return true;
    for (int i = 0; config_.firstFallbackPort != 0 && i < kFallbackPorts && !listener_.IsOpen(); ++i)
        Listen(config_.firstFallbackPort + i);
    CSxLog().Log(kLogWarning, "Routing protocol: port %i cannot be opened%s", config_.primaryPort,
                 listener_.IsOpen() ? FormatString(", using port %i", port_.load()).c_str() : "");
    return listener_.IsOpen();
}

bool CSxRP::Listen(int port) {
    constexpr int kBacklog = 8;
    log_.Log(kLogDebug, "SxRP init - open port %i on %s", port, FormatIpAddress(openAddress_).c_str());
    if (!FindPortOwner(port).empty() || !listener_.Open(platform::CSocket::Kind::Tcp) ||
        !listener_.Bind({openAddress_, static_cast<uint16_t>(port)}) || !listener_.Listen(kBacklog)) {
        listener_.Close();
        return false;
    }
    listener_.SetBlocking(false);
    port_ = port;
    return true;
}

void CSxRP::StartServer() {
    log_.Log(kLogDebug, "SXRP Init - RegExternalTcpConsole");
    RegisterExternalTcpConsole("SxRP (server)", port_);
    log_.Log(kLogDebug, "SXRP Init - EventSelect");
    StartThread(mainThread_, "Thread");
    log_.Log(kLogDebug, "SXRP Init - TcpConsole - ADVD");
    StartConsole(advdConsole_, "advd", port_);
    log_.Log(kLogDebug, "SXRP Init - Start ADVD thread");
    StartThread(advdThread_, "AdvdThread");
    log_.Log(kLogDebug, "SXRP Init - TcpConsole - GPIOR");
    StartConsole(gpiorConsole_, "gpior", port_);
    log_.Log(kLogDebug, "SXRP Init - Start GPIOR thread");
    StartThread(gpiorThread_, "GpiorThread");
}

void CSxRP::StartThread(CSimpleThread& thread, const char* name) {
    constexpr int kIdlePriority = -15;
    thread.SetName(FormatString("CSxRP::%s (%i)", name, port_.load()));
    thread.SetPriority(kIdlePriority);
    thread.Start();
}

void CSxRP::StartWebAnswer() {
    log_.Log(kLogDebug, "Sondex factory");
    log_.Log(kLogDebug, "Sondex init - port %i on %s", config_.webAnswerPort, FormatIpAddress(openAddress_).c_str());
    if (!webAnswer_.Start({openAddress_, static_cast<uint16_t>(config_.webAnswerPort)}))
        CSxLog().Log(kLogWarning, "Device page: port %i cannot be opened", config_.webAnswerPort);
}

// --- Threads ---

void CSxRP::ThreadProc(CSimpleThread& thread) {
    if (&thread == &mainThread_) return CSessionServer(listener_, thread, callback_, config_.gpio).SessionLoop();
    if (!AwaitDaemonStart(thread)) return;
    if (&thread == &advdThread_) return AdvdThreadBody();
    GpiorThreadBody();
}

// The network has settled by then, and so have the channels.
bool CSxRP::AwaitDaemonStart(CSimpleThread& thread) const {
    constexpr int kLongestWaitMs = 1000;
    CDeadline start;
    start.Set(config_.daemonDelayMs);
    while (thread.WaitForStop(std::clamp(start.GetRemainingMs(), 0, kLongestWaitMs))) {
        if (start.HasPassed()) return true;
    }
    return false;
}

void CSxRP::AdvdThreadBody() {
    AdvdMain({"advlib", "-fspy", "outputfile", "-dspy", "-port", std::to_string(port_), "-ip",
              FormatIpAddress(openAddress_)},
             advdThread_, advdConsole_, *this);
    query_.Call(SxQuery::PurgeSources);
}

void CSxRP::GpiorThreadBody() {
    const std::string address = bindsToInterface_ ? FormatIpAddress(openAddress_) + ":" : "";
    GpiorMain({"gpior", "-debug", "-r", address + std::to_string(port_)}, gpiorThread_, gpiorConsole_);
}

bool CSxRP::AdvAddSource(const CSxRemoteSource& source) {
    return query_.Call(SxQuery::AddSource, {.source = &source}).result != 0;
}

void CSxRP::AdvDeleteTerminal(std::span<const uint32_t> terminalAddresses, bool isQuick) {
    query_.Call(SxQuery::DeleteTerminals, {.argument = isQuick, .terminals = terminalAddresses});
}

}  // namespace aoip
