#include "aoip/daemons/gpior/GpioPorts.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr Endpoint kGroup{kGpioGroup, kGpioSendPort};
constexpr Tag kSenderTag = 0xFFFFFFFF, kRequesterTag = 0xFFFFFFFE, kAnswerKindTag = 0xFFFFFFFD, kCookieTag = 0xFFFFFFFC;

constexpr Tag PinTag(uint32_t channel, int pinCode) {
    return channel << 8 | static_cast<uint32_t>(pinCode);
}

constexpr bool IsLow(char pin) {
    return pin == 'L' || pin == 'l';
}

// A port on a channel answers for both sides when it is read.
std::string Subscription(const char* verb, int port) {
    return FormatString("%s GPO %d\n%s GPI %d\n", verb, port, verb, port);
}

// "GPI 4 hhLhh"
struct StateLine {
    int number = 0;
    std::string pins;  // letters only, or a device could smuggle commands into our server; at most five
};

StateLine ReadStateLine(std::string_view line) {
    Tokens tokens = SplitString(line, ' ');
    tokens.resize(3);
    return {ReadInteger(tokens[1]), tokens[2].substr(0, std::min(tokens[2].find_first_not_of("HhLlXx"), kPortPins))};
}

}  // namespace

GpioSource GpioSource::Parse(std::string address, const std::string& pinCodes) {
    constexpr std::string_view kScheme = "sxs://";
    GpioSource source;
    if (pinCodes.size() == source.pinCodes.size()) source.pinCodes = pinCodes;
    if (address.starts_with(kScheme)) address.erase(0, kScheme.size());
    if (address.find('.') != address.npos) {
        const size_t slash = address.find('/');
        int port = 0;
        const uint32_t ip = ParseIpAddressPort(address.substr(0, slash), port);
        if (ip == 0) return source;
        source.kind = kDevice;
        source.device = {ip, port == 0 ? kRoutingPort : static_cast<uint16_t>(port)};
        if (slash != address.npos) source.devicePort = std::max(ReadInteger(address.substr(slash + 1)), 1);
    } else if (LeadingNumber(address)) {
        source.kind = kChannel;
        source.channel = ReadInteger(address);
        if (const size_t colon = address.find(':'); colon != address.npos)
            source.channel = source.channel * 256 + ReadInteger(address.substr(colon + 1));
    }
    return source;
}

// --- Our server ---

// It knows this daemon by the first three lines. A second session must subscribe anew to what the first had.
void CGpioPorts::OnServerConnected() {
    outlets_.toServer("VER\nIP\nSET\nCFG GPO\n");
    for (const Port& port : ports_) {
        if (port.source.kind == GpioSource::kChannel) outlets_.toServer(Subscription("ADD", port.number));
    }
}

void CGpioPorts::OnServerLine(std::string_view line) {
    constexpr int kPortsWithGpoState = 8;
    if (line.starts_with("VER ")) {
        CreatePorts(FindNumber(line, "NGPO", FindNumber(line, "NGPI", 0)));
    } else if (line.starts_with("CFG GPO ")) {
        Port* const port = FindPort(FindNumber(line, "GPO", 0));
        const std::optional<std::string> address = FindValue(line, "SRCA");
        if (port && address) Configure(*port, GpioSource::Parse(*address, FindValue(line, "CMAP").value_or("")));
    } else if (line.starts_with("GPI ") || line.starts_with("GPO ")) {
        StateLine state = ReadStateLine(line);
        Port* const port = FindPort(state.number);
        if (!port || port->source.kind != GpioSource::kChannel) return;
        state.pins.resize(kPortPins, 'x');
        if (line.starts_with("GPI ")) {
            port->gpiState = state.pins;
            Publish(*port);
        } else if (port->number <= kPortsWithGpoState) {
            port->gpoState = state.pins;
        }
    }
}

void CGpioPorts::CreatePorts(int count) {
    constexpr int kMostPorts = 1024;
    if (!ports_.empty()) return;
    for (int number = 1; number <= std::min(count, kMostPorts); ++number) ports_.push_back({number});
}

CGpioPorts::Port* CGpioPorts::FindPort(int number) {
    return number >= 1 && number <= std::ssize(ports_) ? &ports_[number - 1] : nullptr;
}

void CGpioPorts::Configure(Port& port, const GpioSource& source) {
    if (debug_) {
        console_.Print("GPO %d proto=%d ach=0x%X gpi=%d ip=%s:%d cmap=%s\n", port.number, source.kind, source.channel,
                       source.devicePort - 1, FormatIpAddress(source.device.ip).c_str(), source.device.port,
                       source.pinCodes.c_str());
    }
    const bool isNews = std::exchange(port.hasSource, true);
    if (source == port.source) return;
    const GpioSource before = std::exchange(port.source, source);
    if (before.kind == GpioSource::kChannel) outlets_.toServer(Subscription("DEL", port.number));
    // This daemon starts anew with every change of the network address. The port then keeps its levels until the source
    // tells its own, or pulling a cable would work the contacts.
    if (isNews) {
        port.gpoState = kAllOpen;
        outlets_.toServer(FormatString("GPO %d %s\n", port.number, port.gpoState.c_str()));
    }
    outlets_.onNewSource(before, source);
    if (source.kind != GpioSource::kChannel) return;

    outlets_.toServer(Subscription("ADD", port.number));
    CTaggedWriter request("READ");
    for (const int pinCode : {8, 7, 6, 5, 4}) request.AddNumber(PinTag(source.channel, pinCode), ItemType::U8, 0);
    outlets_.toGroup(request, kGroup);
}

// Capital letters are the pins that have changed.
void CGpioPorts::Publish(const Port& port) {
    CTaggedWriter message("INDI");
    for (size_t pin = 0; pin < kPortPins; ++pin) {
        const char state = port.gpiState[pin];
        if (state == 'h' || state == 'l') continue;
        if (state != 'H' && state != 'L') break;
        if (const int pinCode = HexDigit(port.source.pinCodes[kPortPins + pin]); pinCode > 0)
            message.AddNumber(PinTag(port.source.channel, pinCode), ItemType::U8, IsLow(state));
    }
    if (message.GetItemCount() > 0) outlets_.toGroup(message, kGroup);
}

// --- Other devices ---

std::vector<int> CGpioPorts::ListFollowedPorts(Endpoint device) const {
    std::vector<int> numbers;
    for (const Port& port : ports_) {
        if (port.source.device == device) numbers.push_back(port.source.devicePort);
    }
    return numbers;
}

void CGpioPorts::OnDeviceLine(Endpoint device, std::string_view line) {
    const StateLine state = ReadStateLine(line);
    if (!line.starts_with("GPI ") || state.pins.empty()) return;
    for (const Port& port : ports_) {
        if (port.source.device == device && port.source.devicePort == state.number)
            outlets_.toServer(FormatString("GPO %d %s\n", port.number, state.pins.c_str()));
    }
}

// --- Channels ---

void CGpioPorts::OnGroupMessage(const CTaggedMessage& message) {
    constexpr int kReadAnswer = 2;
    const bool isRead = message.code == "READ";
    if (!isRead && message.code != "INDI" && message.code != "WRIN" && message.code != "WRNI") return;
    CTaggedWriter answer("INDI");
    if (const auto sender = message.GetNumber(kSenderTag, ItemType::U32))
        answer.AddNumber(kRequesterTag, ItemType::U32, *sender);
    const int itemsBefore = answer.GetItemCount();

    for (const CTaggedMessage::Item& item : message.items) {
        const uint32_t channel = item.tag.value >> 8, pinCode = item.tag.value & 0xFF;
        if (item.type != ItemType::U8 || pinCode > 0xF) continue;
        for (const Port& port : ports_) {
            if (port.source.kind != GpioSource::kChannel || port.source.channel != channel) continue;
            const size_t pin = port.source.pinCodes.find("0123456789ABCDEF"[pinCode]);
            if (pin == std::string::npos) continue;
            if (isRead) answer.AddNumber(item.tag, ItemType::U8, IsLow((port.gpoState + port.gpiState)[pin]));
            if (!isRead && pin < kPortPins && outlets_.maySenderDrive()) Drive(port, pin, item.tag, item.value[0]);
        }
    }

    if (answer.GetItemCount() == itemsBefore) return;
    answer.AddNumber(kAnswerKindTag, ItemType::U8, kReadAnswer);
    if (const auto cookie = message.GetNumber(kCookieTag, ItemType::U64))
        answer.AddNumber(kCookieTag, ItemType::U64, *cookie);
    outlets_.toGroup(answer, kGroup);
}

void CGpioPorts::Drive(const Port& port, size_t pin, Tag tag, uint8_t value) {
    constexpr uint8_t kFineUnit = 0x80, kLow = 0x40, kDuration = 0x1F;
    constexpr int kFineUnitMs = 10, kCoarseUnitMs = 250;
    std::string pins(kPortPins, 'x');
    pins[pin] = value & kLow ? 'L' : 'H';
    std::string line = FormatString("GPO %d %s", port.number, pins.c_str());
    if (const int durationMs = (value & kDuration) * (value & kFineUnit ? kFineUnitMs : kCoarseUnitMs))
        AppendFormat(line, " DURATION:%d", durationMs);
    line += '\n';
    if (debug_) console_.Print("gpiomc %u/%u: 0x%X > %s", tag.value >> 8, tag.value & 0xFF, value, line.c_str());
    outlets_.toServer(line);
}

}  // namespace aoip
