#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "aoip/wire/StreamKinds.h"
#include "platform/net/Socket.h"

// Where a stream is, and how operators write that: "21", "To:7", "239.69.1.2:5006", or two of these with a comma.

namespace aoip {

inline constexpr uint16_t kDefaultRtpPort = 5004;
inline constexpr uint32_t kBackfeedBase = 0xEFC10000;  // of the "To:" numbers

using Endpoint = platform::NetAddress;  // address 0: none; port 0: the default

// What a receiver subscribes to. Zeros stand for what is usual for its stream kind.
struct SxStreamAddress {
    uint32_t group = 0;  // host order; 0: no stream
    int32_t channels = 0;
    int32_t sampleRate = 0;
    uint16_t port = 0;
    uint8_t payloadType = 0;
    uint8_t bits = 0;
    std::vector<uint32_t> sources;  // the only senders that are heard; empty: all

    Endpoint GetEndpoint() const { return {group, port}; }
    bool operator==(const SxStreamAddress&) const = default;
};

// Operators and SDPs may name a twin with the same audio on a second network. It is kept with the address, and only
// idle/SecondNetwork.h opens it.
struct EndpointPair : Endpoint {
    Endpoint twin;
    bool operator==(const EndpointPair&) const = default;
};
struct SxStreamPair : SxStreamAddress {
    SxStreamAddress twin;
    EndpointPair GetEndpoints() const { return {GetEndpoint(), twin.GetEndpoint()}; }
    bool operator==(const SxStreamPair&) const = default;
};

constexpr bool IsMulticast(uint32_t address) {
    return address >> 28 == 0xE;
}
constexpr bool IsInBlock(uint32_t address, uint32_t base) {
    return (address & 0xFFFF0000) == base && address != base;
}
constexpr bool HasDefaultPort(Endpoint endpoint) {
    return endpoint.port == 0 || endpoint.port == kDefaultRtpPort;
}

// For the whole process: Sonaplex channel numbers, or dotted addresses as is usual with AES67.
bool GetChannelNumberOption();
void SetChannelNumberOption(bool showNumbers);

// Empty without an address. Only groups of the kind's own block become numbers, since only these read back.
std::string FormatSxStreamAddress(Endpoint endpoint, int kind, bool showNumbers = GetChannelNumberOption());
std::string FormatSxStreamAddressPair(const EndpointPair& pair, int kind);
std::string FormatChannelText(Endpoint endpoint, int kind);              // for logs; "Disabled" without an address
std::string FormatAddressText(Endpoint endpoint, uint32_t interfaceIp);  // "Addr: 239.192.0.1:5004 I/f: 10.0.0.2"

// Address 0 for what is none. A pair may be followed by a remark, as in "21 - Studio @ Console".
Endpoint ParseSxStreamAddress(std::string_view text, int kind);
EndpointPair ParseSxStreamAddressPair(std::string_view text, int kind);
std::string NormaliseSxAddress(std::string_view text, int kind);  // "239.192.0.21" -> "21"

// The decimal number that a text begins with; none without digits or when it is too large.
std::optional<int> LeadingNumber(std::string_view text);

}  // namespace aoip
