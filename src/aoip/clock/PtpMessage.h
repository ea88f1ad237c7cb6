#pragma once

#include <array>
#include <compare>
#include <optional>
#include <string>

#include "aoip/wire/NetworkOrder.h"

// The messages of IEEE 1588-2008 that a listening slave needs.

namespace aoip {

inline constexpr uint32_t kPtpGroup = 0xE0000181;
inline constexpr uint16_t kPtpEventPort = 319, kPtpGeneralPort = 320;

// What a clock announces of its grandmaster, in the order in which it counts. Lower is better.
struct PtpQuality {
    uint8_t priority1 = 0, clockClass = 0, accuracy = 0;
    uint16_t variance = 0;
    uint8_t priority2 = 0;
    uint64_t grandmaster = 0;

    auto operator<=>(const PtpQuality&) const = default;
};

struct PtpMessage {
    enum Type : uint8_t { kSync = 0, kDelayReq = 1, kFollowUp = 8, kDelayResp = 9, kAnnounce = 11 };

    uint8_t type = kSync, version = 2, domain = 0;
    bool isTwoStep = false;
    uint64_t clockIdentity = 0;
    uint16_t portNumber = 0, sequence = 0;
    int8_t logInterval = 0;
    uint64_t seconds = 0;  // 48 bits
    uint32_t nanoseconds = 0;
    PtpQuality quality;  // of an Announce
};

std::optional<PtpMessage> ReadPtpMessage(Bytes datagram);  // none when it is too short for its type
std::array<uint8_t, 44> WriteDelayRequest(const PtpMessage& message);

// What a clock says of the time between its messages. Some name none, which is 127; what no clock would use counts as
// that, and a second is assumed.
int PtpUsableLogInterval(int logInterval);
int64_t PtpIntervalMs(int logInterval);
std::string PtpIntervalText(int logInterval);  // in seconds: "1/8", "2"
std::string PtpIdentityText(uint64_t identity);
std::string AccuracyText(int clockAccuracy);

}  // namespace aoip
