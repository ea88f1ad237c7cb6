#include "stereogen/rds/uecp/UecpElements.h"

#include <algorithm>
#include <array>
#include <string>

#include "stereogen/rds/RdsInterface.h"
#include "stereogen/rds/groups/AfList.h"
#include "stereogen/rds/text/RdsExpander.h"
#include "stereogen/rds/uecp/UecpLinkState.h"

namespace {

constexpr RdsCaller kCaller = RdsCaller::Uecp;

constexpr int kMaxRadioText = 64;

enum ElementCode : uint8_t {
    kPi = 0x01,
    kPs = 0x02,
    kTaTp = 0x03,
    kDecoderIdentification = 0x04,
    kMusicSpeech = 0x05,
    kProgrammeItemNumber = 0x06,
    kPty = 0x07,
    kRadioText = 0x0A,
    kAfList = 0x13,
    kSlowLabeling = 0x1A,
    kFreeFormat = 0x24,
    kGroup6 = 0x25,
    kGroup9 = 0x2B,
    kLinkage = 0x2E,
    kPtyn = 0x3E,
    kEonFlags = 0x3F,
    kOdaRegistration = 0x40,
};

// An element has a fixed length, or holds at lengthOffset the number of bytes that follow.
struct ElementLength {
    uint8_t fixed = 0;  // 0: unknown code
    uint8_t lengthOffset = 0;
};

constexpr std::array<ElementLength, 256> MakeElementLengths() {
    struct Row {
        ElementLength length;
        std::array<uint8_t, 20> codes;  // ended by 0
    };
    constexpr Row rows[] = {
        {{2, 0}, {0x19, 0x1C, 0x1D, 0x1E, 0x2C}},
        {{3, 0}, {0x09, 0x0E, 0x12, 0x15, 0x18, 0x22, 0x27, 0x2A, 0x3B, 0x3C, 0x3D, 0x44}},
        {{4, 0}, {kTaTp, kDecoderIdentification, kMusicSpeech, kPty, kSlowLabeling, kEonFlags, 0x0C, 0x23, 0x3A}},
        {{5, 0}, {kPi, kProgrammeItemNumber, kLinkage, 0x32, 0x45, 0x47}},
        {{6, 0}, {kGroup9}},
        {{7, 0}, {kFreeFormat, kGroup6, 0x31}},
        {{8, 0}, {kOdaRegistration, 0x42}},
        {{9, 0}, {0x08, 0x0D, 0x10}},
        {{11, 0}, {kPs, kPtyn}},
        {{13, 0}, {0x11, 0x20}},
        {{2, 1}, {0x17, 0x1B, 0x26, 0x2D, 0x30, 0x33, 0x34, 0x35, 0x43, 0x46, 0x48, 0xAA, 0xDA}},
        {{3, 2}, {0x0B, 0x16, 0x28, 0x29, 0x38, 0x41}},
        {{4, 3}, {kRadioText, kAfList, 0x14}},
    };
    std::array<ElementLength, 256> lengths{};
    for (const Row& row : rows) {
        for (uint8_t code : row.codes) {
            if (code) lengths[code] = row.length;
        }
    }
    return lengths;
}

constexpr std::array<ElementLength, 256> kElementLengths = MakeElementLengths();

size_t LengthOf(std::span<const uint8_t> message) {
    const ElementLength& rule = kElementLengths[message[0]];
    const size_t lastNeeded = message[0] == kEonFlags ? 3 : rule.lengthOffset;
    if (rule.fixed == 0 || lastNeeded >= message.size()) return 0;
    size_t length = rule.fixed;
    if (rule.lengthOffset) length += message[rule.lengthOffset];
    if (message[0] == kEonFlags && message[3] & 0x80) ++length;
    return length <= message.size() ? length : 0;
}

int Word(std::span<const uint8_t> element, size_t offset) {
    return element[offset] << 8 | element[offset + 1];
}

// Up to a zero byte, as text for a script.
std::string TextOf(std::span<const uint8_t> bytes) {
    const std::string text(bytes.begin(), std::find(bytes.begin(), bytes.end(), 0));
    return RdsEscapeText(text, kRdsScriptCharacters);
}

void ApplyAfList(RdsGenerator& rds, std::span<const uint8_t> element) {
    if (element.size() < 6) return;
    const int start = Word(element, 4);
    const std::span<const uint8_t> codes = element.subspan(6);
    int position = start;
    for (uint8_t code : codes) StGen_SetUecpAfByte(rds, position++, code);
    StGen_SetUecpAfByte(rds, position, 0);
    StGen_SetUecpAfListActive(rds, true);
    if (start != 0) return;

    // The first code is the count.
    size_t next = 1;
    for (int entry = 0; entry < 25; ++entry) {
        int code = next < codes.size() ? codes[next++] : -1;
        if (code == kAfLowBandFollows && next < codes.size())
            code = kAfFiller - 1 + codes[next++];
        else if (code >= kAfFiller)
            code = -1;
        StGen_SetAf(rds, entry, code, kCaller);
    }
}

void ApplyMain(RdsGenerator& rds, std::span<const uint8_t> element) {
    const int first = element[3];
    switch (element[0]) {
        case kPi:
            return StGen_SetPi(rds, Word(element, 3), kCaller);
        case kPs:
            return StGen_SetPsText(rds, TextOf(element.subspan(3)), true, kCaller);
        case kTaTp:
            StGen_SetTa(rds, first & 1, kCaller);
            return StGen_SetTp(rds, first & 2, kCaller);
        case kDecoderIdentification:
            StGen_SetStereoFlag(rds, first & 1, kCaller);
            StGen_SetArtificialHead(rds, first & 2, kCaller);
            StGen_SetCompressed(rds, first & 4, kCaller);
            return StGen_SetDynamicPty(rds, first & 8, kCaller);
        case kMusicSpeech:
            return StGen_SetMusicSpeech(rds, first & 1, kCaller);
        case kProgrammeItemNumber:
            return StGen_SetProgrammeItemNumber(rds, Word(element, 3), kCaller);
        case kPty:
            return StGen_SetPty(rds, first, kCaller);
        case kRadioText: {
            const auto text = element.size() > 5 ? element.subspan(5) : std::span<const uint8_t>();
            StGen_SetRtText(rds, TextOf(text.first(std::min<size_t>(text.size(), kMaxRadioText))), true, kCaller);
            return StGen_SetRtEnabled(rds, first != 0, kCaller);
        }
        case kAfList:
            return ApplyAfList(rds, element);
        case kLinkage:
            return StGen_SetLinkageActuator(rds, first & 0x80, kCaller);
        case kPtyn:
            StGen_SetPtyn(rds, TextOf(element.subspan(3)), kCaller);
            return StGen_SetPtynEnabled(rds, true, kCaller);
        case kEonFlags:
            return StGen_SetEonVariantFlags(rds, element[2], first & 1, first & 2, first & 4, first & 8, first & 16,
                                            first & 64);
        default:
            return;
    }
}

void ApplyOtherNetwork(RdsGenerator& rds, std::span<const uint8_t> element) {
    const int entry = element[2];
    const int first = element[3];
    switch (element[0]) {
        case kPi:
            return StGen_UecpSetEonPi(rds, entry, Word(element, 3));
        case kPs:
            return StGen_UecpSetEonPs(rds, entry, std::string(element.begin() + 3, element.end()));
        case kTaTp:
            StGen_UecpSetEonTa(rds, entry, first & 1);
            return StGen_UecpSetEonTp(rds, entry, first & 2);
        case kProgrammeItemNumber:
            return StGen_UecpSetEonPin(rds, entry, Word(element, 3));
        case kPty:
            return StGen_UecpSetEonPty(rds, entry, first);
        case kLinkage:
            return StGen_UecpSetEonLinkage(rds, entry, Word(element, 3));
        default:
            return;
    }
}

// Elements without a data set or programme service of their own. False when it is none of them.
bool ApplyCommon(RdsGenerator& rds, const UecpLinkState& link, std::span<const uint8_t> element, bool isDataSetOurs) {
    const auto kind = [&](size_t offset) { return element[offset] >> 5 & 3; };
    const auto freeBits = [&](size_t offset) { return element[offset] & 31; };
    switch (element[0]) {
        case kSlowLabeling: {
            const int value = Word(element, 2);
            const int variant = value >> 12 & 7;
            const bool isReserved = variant == 0 || variant == 7;
            if (isDataSetOurs && !(isReserved && link.slowLabelingRestricted)) {
                StGen_SetSlowLabeling(rds, variant, value & 0xFFF, kCaller);
            }
            return true;
        }
        case kFreeFormat:
        case kGroup6: {
            const int type = element[0] == kGroup6 ? 6 : element[1] >> 1 & 15;
            StGen_QueueOdaGroup(rds, type, element[1] & 1, kind(2), freeBits(2), Word(element, 3), Word(element, 5));
            return true;
        }
        case kGroup9:
            StGen_QueueOdaGroup(rds, 9, 0, kind(1), freeBits(1), Word(element, 2), Word(element, 4));
            return true;
        case kOdaRegistration:
            StGen_QueueOdaRegistration(rds, element[1], Word(element, 2), element[4], Word(element, 5));
            return true;
        default:
            return false;
    }
}

}  // namespace

int UecpApplyElement(RdsGenerator& rds, const UecpLinkState& link, std::span<const uint8_t> message) {
    const size_t length = message.empty() ? 0 : LengthOf(message);
    if (length == 0) return 0;
    const std::span<const uint8_t> element = message.first(length);

    const auto matches = [](int sent, int own) { return sent == 0 || own == 0 || sent == own; };
    const bool isDataSetOurs = matches(element[1], link.dataSet);
    if (!ApplyCommon(rds, link, element, isDataSetOurs) && length >= 4) {
        if (!link.filterOn || (isDataSetOurs && matches(element[2], link.programmeService))) {
            ApplyMain(rds, element);
        } else if (isDataSetOurs) {
            ApplyOtherNetwork(rds, element);
        }
    }
    return static_cast<int>(length);
}
