#pragma once

#include <cstdint>

#include "aoip/wire/StreamAddress.h"
#include "aoip/wire/StreamResampler.h"
#include "aoip/wire/Variants.h"

// What the texts of receivers and senders share. Texts are plain: who makes titles of them doubles the per-cent signs.

namespace aoip {

namespace colour {
inline constexpr uint32_t kNone = 0xFF000000, kGood = 0xA0FFA0, kCaution = 0xFFD080, kNotice = 0xFFFFA0,
                          kWarn = 0xFFFF00, kFault = 0xFFA0A0;

constexpr uint32_t FaultIf(bool condition) {
    return condition ? kFault : kNone;
}
}  // namespace colour

struct StatusText {
    CStringAbbr text;
    uint32_t colour = colour::kNone;
};

// "Channel 21", or the address alone where it is a dotted one.
CStringAbbr AddressTitle(Endpoint endpoint, int kind);

StatusText NoInterfaceText(bool namesSonaplex);
CStringAbbr DisabledWords();
CStringAbbr BufferWarningWords();

// With margins the line is a long one, and a sender's has two more variants.
StatusText OverrunLine(const SxBufferStatus& buffer, bool withMargins, bool isSender);
StatusText MarginLine(const SxBufferStatus& buffer);

}  // namespace aoip
