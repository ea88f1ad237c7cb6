#include "aoip/wire/StreamAddress.h"

#include <atomic>
#include <charconv>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr int kHighestChannel = 0xFFFF;

std::atomic<bool> showsChannelNumbers{true};

Endpoint ParseChannelNumber(std::string_view text, uint32_t base) {
    const int number = LeadingNumber(text).value_or(0);
    // The rest of a mistyped address must not turn "239.192.0" into channel 239.
    if (number < 1 || number > kHighestChannel || text.find_first_not_of("0123456789") != text.npos) return {};
    return {base + number, kDefaultRtpPort};
}

}  // namespace

bool GetChannelNumberOption() {
    return showsChannelNumbers;
}

void SetChannelNumberOption(bool showNumbers) {
    showsChannelNumbers = showNumbers;
}

std::string FormatSxStreamAddress(Endpoint endpoint, int kind, bool showNumbers) {
    if (endpoint.ip == 0) return "";
    if (!HasDefaultPort(endpoint)) return FormatString("%s:%u", FormatIpAddress(endpoint.ip).c_str(), endpoint.port);
    const int number = endpoint.ip & kHighestChannel;
    if (showNumbers && IsInBlock(endpoint.ip, StreamKindBase(kind))) return std::to_string(number);
    if (showNumbers && IsInBlock(endpoint.ip, kBackfeedBase)) return FormatString("To:%i", number);
    return FormatIpAddress(endpoint.ip);
}

std::string FormatSxStreamAddressPair(const EndpointPair& pair, int kind) {
    const std::string text = FormatSxStreamAddress(pair, kind);
    return pair.ip == 0 || pair.twin.ip == 0 ? text : text + "," + FormatSxStreamAddress(pair.twin, kind);
}

std::string FormatChannelText(Endpoint endpoint, int kind) {
    return endpoint.ip == 0 ? "Disabled" : FormatSxStreamAddress(endpoint, kind);
}

std::string FormatAddressText(Endpoint endpoint, uint32_t interfaceIp) {
    return FormatString("Addr: %s:%i I/f: %s", FormatIpAddress(endpoint.ip).c_str(), endpoint.port,
                        FormatIpAddress(interfaceIp).c_str());
}

Endpoint ParseSxStreamAddress(std::string_view text, int kind) {
    const std::string word = CutAtChar(TrimmedCopy(text), ' ');
    if (EqualNoCase(word.substr(0, 3), "to:")) return ParseChannelNumber(word.substr(3), kBackfeedBase);
    int port = 0;
    const uint32_t address = ParseIpAddressPort(word, port);
    if (address == 0) return ParseChannelNumber(word, StreamKindBase(kind));
    return {address, port == 0 ? kDefaultRtpPort : static_cast<uint16_t>(port)};
}

EndpointPair ParseSxStreamAddressPair(std::string_view text, int kind) {
    const size_t comma = text.find(',');
    EndpointPair pair{ParseSxStreamAddress(text.substr(0, comma), kind), {}};
    if (pair.ip == 0 || comma == text.npos) return pair;
    const bool isCommaInRemark = TrimmedCopy(text.substr(0, comma)).find(' ') != std::string::npos;
    if (!isCommaInRemark) pair.twin = ParseSxStreamAddress(text.substr(comma + 1), kind);
    return pair;
}

std::string NormaliseSxAddress(std::string_view text, int kind) {
    return FormatSxStreamAddressPair(ParseSxStreamAddressPair(text, kind), kind);
}

std::optional<int> LeadingNumber(std::string_view text) {
    int number = 0;
    if (text.empty() || !IsDigit(text.front())) return std::nullopt;
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc()) return std::nullopt;
    return number;
}

}  // namespace aoip
