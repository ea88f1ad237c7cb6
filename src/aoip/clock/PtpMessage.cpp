#include "aoip/clock/PtpMessage.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr size_t kVersionAt = 1, kLengthAt = 2, kDomainAt = 4, kFlagsAt = 6, kIdentityAt = 20, kPortAt = 28;
constexpr size_t kSequenceAt = 30, kControlAt = 32, kIntervalAt = 33, kSecondsAt = 34, kNanosecondsAt = 40;
constexpr size_t kQualityAt = 47;
constexpr size_t kTimeMessageBytes = 44, kDelayRespBytes = 54, kAnnounceBytes = 64;
constexpr uint8_t kTwoStepFlag = 0x02;
constexpr int kLargestLogInterval = 30;  // keeps shifts defined, whatever a peer sends

}  // namespace

std::optional<PtpMessage> ReadPtpMessage(Bytes datagram) {
    if (datagram.size() < kTimeMessageBytes) return std::nullopt;
    PtpMessage message{.type = static_cast<uint8_t>(datagram[0] & 0x0F),
                       .version = static_cast<uint8_t>(datagram[kVersionAt] & 0x0F),
                       .domain = datagram[kDomainAt],
                       .isTwoStep = (datagram[kFlagsAt] & kTwoStepFlag) != 0,
                       .clockIdentity = ReadField<uint64_t>(datagram, kIdentityAt),
                       .portNumber = ReadField<uint16_t>(datagram, kPortAt),
                       .sequence = ReadField<uint16_t>(datagram, kSequenceAt),
                       .logInterval = static_cast<int8_t>(datagram[kIntervalAt]),
                       .seconds = ReadField<uint64_t>(datagram, kSecondsAt) >> 16,
                       .nanoseconds = ReadField<uint32_t>(datagram, kNanosecondsAt)};
    if (message.type == PtpMessage::kDelayResp && datagram.size() < kDelayRespBytes) return std::nullopt;
    if (message.type != PtpMessage::kAnnounce) return message;
    if (datagram.size() < kAnnounceBytes) return std::nullopt;
    const Bytes quality = datagram.subspan(kQualityAt);
    message.quality = {quality[0], quality[1],
                       quality[2], ReadField<uint16_t>(quality, 3),
                       quality[5], ReadField<uint64_t>(quality, 6)};
    return message;
}

std::array<uint8_t, 44> WriteDelayRequest(const PtpMessage& message) {
    std::array<uint8_t, kTimeMessageBytes> bytes{PtpMessage::kDelayReq, 2};
    WriteField<uint16_t>(bytes, kLengthAt, bytes.size());
    bytes[kDomainAt] = message.domain;
    WriteField<uint64_t>(bytes, kIdentityAt, message.clockIdentity);
    WriteField<uint16_t>(bytes, kPortAt, message.portNumber);
    WriteField<uint16_t>(bytes, kSequenceAt, message.sequence);
    bytes[kControlAt] = 1;
    bytes[kIntervalAt] = static_cast<uint8_t>(message.logInterval);
    WriteField<uint64_t>(bytes, kSecondsAt, message.seconds << 16);
    WriteField<uint32_t>(bytes, kNanosecondsAt, message.nanoseconds);
    return bytes;
}

int PtpUsableLogInterval(int logInterval) {
    constexpr int kShortest = -15, kLongest = 4;
    return logInterval >= kShortest && logInterval <= kLongest ? logInterval : 0;
}

int64_t PtpIntervalMs(int logInterval) {
    const int shift = std::min(std::abs(logInterval), kLargestLogInterval);
    return logInterval < 0 ? 1000 >> shift : int64_t{1000} << shift;
}

std::string PtpIntervalText(int logInterval) {
    const int power = 1 << std::min(std::abs(logInterval), kLargestLogInterval);
    return FormatString(logInterval < 0 ? "1/%i" : "%i", power);
}

std::string PtpIdentityText(uint64_t identity) {
    std::string text;
    for (int shift = 56; shift >= 0; shift -= 8) {
        AppendFormat(text, shift > 0 ? "%02x:" : "%02x", static_cast<unsigned>(identity >> shift & 0xFF));
    }
    return text;
}

std::string AccuracyText(int clockAccuracy) {
    constexpr int kFirstCode = 0x20, kFirstAlternate = 0x80, kUnknown = 0xFE;
    constexpr const char* kTexts[] = {"<25 ns",    "<100 ns",    "<250 ns",    "<1 \xB5s", "<2.5 \xB5s", "<10 \xB5s",
                                      "<25 \xB5s", "<100 \xB5s", "<250 \xB5s", "<1 ms",    "<2.5 ms",    "<10 ms",
                                      "<25 ms",    "<100 ms",    "<250 ms",    "<1 s",     "<10 s",      ">10 s"};
    if (const int i = clockAccuracy - kFirstCode; i >= 0 && i < std::ssize(kTexts)) return kTexts[i];
    if (clockAccuracy == kUnknown) return "Unknown";
    const bool isAlternate = clockAccuracy >= kFirstAlternate && clockAccuracy < kUnknown;
    return FormatString(isAlternate ? "Alternate (%02X)" : "Reserved (%02X)", clockAccuracy);
}

}  // namespace aoip
