#include "aoip/daemons/gpior/Gpior.h"

#include <algorithm>
#include <utility>

#include "aoip/daemons/gpior/GpioDevices.h"
#include "aoip/wire/MulticastSocket.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/WhitelistGate.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace aoip {

namespace {

Endpoint FindServer(const Arguments& arguments) {
    const auto option = std::ranges::find(arguments, "-r");
    if (arguments.end() - option < 2) return {kLocalhost, kRoutingPort};
    const std::string& text = option[1];
    int port = 0;
    const uint32_t address = ParseIpAddressPort(text, port);
    if (text.find('.') == text.npos) port = ReadInteger(text);
    return {address == 0 ? kLocalhost : address, port == 0 ? kRoutingPort : static_cast<uint16_t>(port)};
}

// The sockets, and the loop that serves the ports.
class CGpior {
public:
    CGpior(const Arguments& arguments, CSimpleThread& thread, CTcpConsole& console)
        : serverAddress_(FindServer(arguments)),
          debug_(std::ranges::count(arguments, "-debug") != 0),
          thread_(thread),
          console_(console) {}

    void Run();

private:
    void ServeServer();
    void OnServerLine(const std::string& line);
    void OpenGroup();
    void ServeGroup();
    void SendToGroup(const CTaggedWriter& message, Endpoint to);

    const Endpoint serverAddress_;
    const bool debug_;
    CSimpleThread& thread_;
    CDaemonConsole console_;
    CGpioPorts ports_{
        console_,
        debug_,
        {[this](const std::string& line) { server_.Send(line); }, std::bind_front(&CGpior::SendToGroup, this),
         [this](const GpioSource& before, const GpioSource& now) { devices_.OnNewSource(before, now); },
         [this] { return gate_.Admit(group_.GetSender().ip); }}};
    CGpioDevices devices_{ports_, console_, thread_.GetStopEvent()};

    CTextLink server_{thread_.GetStopEvent()};
    CLineBuffer serverLines_{"\r\n", kLongestGpioLine};
    CSpacing connects_{3400}, reopens_{10000};
    uint32_t interface_ = 0;
    CSxMulticastSocket group_;
    CWhitelistGate gate_{"Network GPI"};  // a contact loads presets and runs scripts
    CDatagramSender sender_;
};

void CGpior::Run() {
    constexpr uint32_t kWaitMs = 1000;
    do {
        ServeServer();
        if (!group_.IsOpen() && reopens_.Take()) OpenGroup();
        ServeGroup();
        devices_.Run();
    } while (thread_.WaitForStop(kWaitMs));
    console_.Print("ServiceStopEvent received\n");
}

void CGpior::ServeServer() {
    if (!server_.IsOpen() && connects_.Take()) {
        serverLines_.Clear();
        server_.Connect(serverAddress_);
    }
    if (server_.FinishConnecting()) {
        ports_.OnServerConnected();
        console_.Print("gpior-sxrd connected\n");
    }
    if (!server_.IsConnected()) return;
    serverLines_.Append(server_.Receive());
    while (const std::optional<std::string> line = serverLines_.TakeLine()) {
        if (!line->empty()) OnServerLine(*line);
    }
    if (serverLines_.IsOverlong()) server_.Close();
    if (!server_.IsOpen())
        console_.Alert("gpior-sxrd %s\n", serverLines_.IsOverlong() ? "failed (message too long)" : "connection lost");
}

void CGpior::OnServerLine(const std::string& line) {
    if (debug_) console_.Print("sxdgpior < %s\n", line.c_str());
    if (!line.starts_with("IP ") && !line.starts_with("SET ")) return ports_.OnServerLine(line);
    const uint32_t address = FindInterfaceAddress(line).value_or(interface_);
    if (std::exchange(interface_, address) == address) return;
    console_.Print("iface change %s\n", FormatIpAddress(address).c_str());
    OpenGroup();
}

void CGpior::OpenGroup() {
    using Step = CSxMulticastSocket::Step;
    group_.Close();
    if (interface_ == 0) return;
    const std::string group = FormatIpAddress(kGpioGroup);
    const auto failure = group_.Open({{kGpioGroup, kGpioReceivePort}, interface_, &thread_.GetStopEvent(), true});
    if (!failure) {
        group_.GetSocket().SetMulticastSend(interface_, 1, true);
        console_.Print("gpiomc ANY:%d joined %s on %s\n", kGpioReceivePort, group.c_str(),
                       FormatIpAddress(interface_).c_str());
    } else if (failure->step == Step::Create) {
        console_.Alert("gpiomc socket create failed\n");
    } else if (failure->step == Step::Bind) {
        console_.Alert("gpiomc bind %d failed\n", kGpioReceivePort);
    } else {
        console_.Alert("gpiomc ANY:%d join %s failed err=%d\n", kGpioReceivePort, group.c_str(), failure->code);
    }
}

void CGpior::ServeGroup() {
    for (int i = 0; i < kDatagramsPerPass; ++i) {
        const std::optional<Bytes> datagram = group_.Receive();
        if (!datagram) return;
        if (const auto message = CTaggedMessage::ParseDatagram(*datagram)) ports_.OnGroupMessage(*message);
    }
}

// Nothing is acknowledged, so everything goes twice.
void CGpior::SendToGroup(const CTaggedWriter& message, Endpoint to) {
    if (!group_.IsOpen()) return;
    if (const int error = sender_.Send(group_.GetSocket(), message, to, 2)) {
        console_.Print("gpiomc send %d to %s:%d failed %d\n", static_cast<int>(message.MakeDatagram(0).size()),
                       FormatIpAddress(to.ip).c_str(), to.port, error);
    }
}

}  // namespace

void GpiorMain(const Arguments& arguments, CSimpleThread& thread, CTcpConsole& console) {
    // An interface is accepted, but the server decides which one counts.
    if (std::ranges::count(arguments, "-h") != 0)
        return CDaemonConsole(console).Print("gpior [-debug] [-r address:port | address | port] [-i interface]\n");
    CGpior(arguments, thread, console).Run();
}

}  // namespace aoip
