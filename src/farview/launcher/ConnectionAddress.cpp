#include "farview/launcher/ConnectionAddress.h"

#include <algorithm>
#include <cstdlib>

#include "farview/base/Variant.h"
#include "newframeworklib/texts/TypedTexts.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcp/protocol/audio/NfTcpAudioProtocol.h"

namespace farview {
namespace {

constexpr char kAnybody[] = "*.*.*.*";
constexpr int kHighestPort = 65535;
constexpr const char* kInboundHelp[] = {"Invalid IP:port.",
                                        "Listening port must be specified.",
                                        "You may also specify what IP to accept connection from.",
                                        "Host name cannot be used.",
                                        "",
                                        "Format: port",
                                        "Or: ip_address:port",
                                        "Or: ip_subnet/net_mask:port",
                                        "Or: ip_with_wildcards:port",
                                        "",
                                        "Examples:",
                                        "7373",
                                        "123.45.67.89:7373",
                                        "123.45.67.0/255.255.255.0:7373",
                                        "123.45.*.*:7373"};

bool IsNumberUpTo(const std::string& text, int highest) {
    return !text.empty() && text.size() <= 5 && std::ranges::all_of(text, IsDigit) &&
           std::atoi(text.c_str()) <= highest;
}

bool IsQuad(const std::string& text, bool withWildcards) {
    const std::vector<std::string> octets = SplitString(text, '.', {.keepEmpty = true});
    return octets.size() == 4 && std::ranges::all_of(octets, [&](const std::string& octet) {
               return IsNumberUpTo(octet, 255) || (withWildcards && octet == "*");
           });
}

// A slip of the finger must never open the door to everybody: whoever calls is sent a digest of the password.
std::optional<IpAddressAndMask> ReadCallers(const std::string& pattern) {
    if (pattern == kAnybody) return IpAddressAndMask();
    const size_t slash = pattern.find('/');
    const bool isWhole = slash == std::string::npos
                             ? IsQuad(pattern, true)
                             : IsQuad(pattern.substr(0, slash), false) && IsQuad(pattern.substr(slash + 1), false);
    const IpAddressAndMask callers = ParseIpMaskText(pattern);
    return isWhole && callers.address != 0 && callers.mask != 0 ? std::optional(callers) : std::nullopt;
}

std::string Describe(const IpAddressAndMask& callers) {
    if (callers.mask == 0) return "Allowed IP: Any";
    if (callers.mask == ~0u) return "Allowed IP: " + FormatIpAddress(callers.address) + " ONLY";
    return "Allowed IP/mask: " + FormatIpAddress(callers.address) + "/" + FormatIpAddress(callers.mask);
}

ConnectionPlan PlanInbound(const CConnectionItem& item) {
    const size_t colon = item.host.find(':');
    const std::string pattern = colon == std::string::npos ? kAnybody : item.host.substr(0, colon);
    const std::string portText = colon == std::string::npos ? item.host : item.host.substr(colon + 1);
    const int port = IsNumberUpTo(portText, kHighestPort) ? std::atoi(portText.c_str()) : 0;
    const std::optional<IpAddressAndMask> callers = ReadCallers(pattern);
    if (port == 0 || !callers || pattern.find(' ') != std::string::npos) {
        return {.lines = {std::begin(kInboundHelp), std::end(kInboundHelp)}};
    }
    return {CNfTcpConnectInfo{.port = port, .host = pattern, .listen = true},
            {FormatString("Port %i, %s", port, Describe(*callers).c_str()),
             item.name.empty() ? "Listening for connection..." : "Listening for connection from " + item.name}};
}

ConnectionPlan PlanOutbound(const CConnectionItem& item) {
    const size_t colon = item.host.find(':');
    const std::string portText = colon == std::string::npos ? "" : TrimmedCopy(item.host.substr(colon + 1));
    if (!IsPortText(portText)) {
        return {.lines = {"Invalid port: " + portText, FormatString("Ports are numbers from 1 to %i.", kHighestPort)}};
    }
    const int port = portText.empty() ? GetVariant().defaultPort : std::atoi(portText.c_str());
    const CNfTcpConnectInfo info = {.port = port != 0 ? port : kNfTcpDefaultPort,
                                    .host = TrimmedCopy(item.host.substr(0, colon))};
    return {info,
            {item.name.empty() ? "Connecting..." : "Connecting to " + item.name,
             FormatString("Address: %s (Port %i)", info.host.c_str(), info.port)}};
}

}  // namespace

ConnectionPlan PlanConnection(const CConnectionItem& item) {
    ConnectionPlan plan = item.connectionMode == ConnectionMode::Inbound ? PlanInbound(item) : PlanOutbound(item);
    if (!plan.info) return plan;
    plan.info->password = item.password;
    plan.info->audioEnabled = item.audioMode != AudioMode::Off;
    if (item.audioMode == AudioMode::Lossy) plan.info->audioCodecWish = kNfTcpVorbis;
    if (item.audioMode == AudioMode::Pcm) plan.info->audioCodecWish = kNfTcpNicam;
    return plan;
}

}  // namespace farview
