#include "nfcommonlib/net/AddressTexts.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/Format.h"

namespace {

constexpr size_t kMacTextLength = 17;

// The whole text, digits only.
bool ParseDecimal(std::string_view text, int base, unsigned limit, unsigned& value) {
    const char* const end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, value, base);
    return error == std::errc() && stop == end && value <= limit;
}

std::string_view CutAt(std::string_view& rest, char separator) {
    const size_t length = std::min(rest.find(separator), rest.size());
    const std::string_view part = rest.substr(0, length);
    rest.remove_prefix(std::min(length + 1, rest.size()));
    return part;
}

}  // namespace

uint32_t ParseIpAddressMask(std::string_view text, uint32_t* mask) {
    const std::string trimmed = TrimmedCopy(text);
    if (mask) *mask = 0;
    if (std::count(trimmed.begin(), trimmed.end(), '.') != 3) return 0;
    std::string_view rest = trimmed;
    uint32_t address = 0;
    uint32_t partMask = 0;
    for (int i = 0; i < 4; ++i) {
        const std::string_view part = CutAt(rest, '.');
        const bool isWildcard = part == "*";
        unsigned value = 0;
        if (!isWildcard && !ParseDecimal(part, 10, 255, value)) return 0;
        address = address << 8 | value;
        partMask = partMask << 8 | (isWildcard ? 0u : 255u);
    }
    if (mask) *mask = partMask;
    return address;
}

IpAddressAndMask ParseIpMaskText(std::string_view text) {
    IpAddressAndMask result;
    const size_t slash = text.find('/');
    result.address = ParseIpAddressMask(text.substr(0, slash), &result.mask);
    if (slash != std::string_view::npos) result.mask = ParseIpAddressMask(text.substr(slash + 1));
    return result;
}

uint32_t ParseIpAddressPort(std::string_view text, int& port) {
    const std::string_view address = CutAt(text, ':');
    unsigned value = 0;
    port = ParseDecimal(text, 10, 0xFFFF, value) ? static_cast<int>(value) : 0;
    return ParseIpAddressMask(address);
}

std::string FormatIpAddress(uint32_t address) {
    return platform::FormatText("%i.%i.%i.%i", address >> 24, address >> 16 & 255, address >> 8 & 255, address & 255);
}

bool ParseMacAddress(std::string_view text, MacAddress& address) {
    address = {};
    if (text.size() != kMacTextLength) return false;
    MacAddress parsed;
    for (size_t i = 0; i < parsed.size(); ++i) {
        unsigned value = 0;
        if (!ParseDecimal(text.substr(3 * i, 2), 16, 255, value)) return false;
        if (i > 0 && text[3 * i - 1] != '-' && text[3 * i - 1] != ':') return false;
        parsed[i] = static_cast<uint8_t>(value);
    }
    address = parsed;
    return true;
}

const char* WsaErrorName(int code) {
    static constexpr std::pair<int, const char*> kNames[] = {
        {10004, "WSAEINTR"},       {10013, "WSAEACCES"},       {10014, "WSAEFAULT"},        {10022, "WSAEINVAL"},
        {10035, "WSAEWOULDBLOCK"}, {10036, "WSAEINPROGRESS"},  {10038, "WSAENOTSOCK"},      {10039, "WSAEDESTADDRREQ"},
        {10040, "WSAEMSGSIZE"},    {10045, "WSAEOPNOTSUPP"},   {10047, "WSAEAFNOSUPPORT"},  {10049, "WSAEADDRNOTAVAIL"},
        {10050, "WSAENETDOWN"},    {10051, "WSAENETUNREACH"},  {10052, "WSAENETRESET"},     {10053, "WSAECONNABORTED"},
        {10054, "WSAECONNRESET"},  {10055, "WSAENOBUFS"},      {10057, "WSAENOTCONN"},      {10058, "WSAESHUTDOWN"},
        {10060, "WSAETIMEDOUT"},   {10065, "WSAEHOSTUNREACH"}, {10093, "WSANOTINITIALISED"}};
    const auto found =
        std::find_if(std::begin(kNames), std::end(kNames), [code](const auto& name) { return name.first == code; });
    return found != std::end(kNames) ? found->second : "UNKNOWN";
}

// --- Idle: no program switches these on ---

bool IsMacAddressText(std::string_view text) {
    MacAddress ignored;
    return ParseMacAddress(text, ignored);
}
