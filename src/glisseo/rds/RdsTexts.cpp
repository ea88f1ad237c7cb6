#include "glisseo/rds/RdsTexts.h"

#include <algorithm>
#include <bit>

namespace {

constexpr int kPsSegments = 4, kRtSegments = 16;
constexpr char kEndOfText = 0x0D;
constexpr int64_t kHalfHour = 1800LL * 10'000'000;  // in units of file times
constexpr int64_t kDay = 48 * kHalfHour;
constexpr int64_t kJulianDayOf1601 = -94187;  // modified Julian day

std::array<char, 4> Characters(uint16_t first, uint16_t second) {
    return {static_cast<char>(first >> 8), static_cast<char>(first), static_cast<char>(second >> 8),
            static_cast<char>(second)};
}

}  // namespace

void CRdsTexts::Pieces::Take(int segment, std::span<const char> characters) {
    char* const place = text.data() + static_cast<size_t>(segment) * characters.size();
    const uint32_t bit = 1U << segment;
    if (received & bit && !std::equal(characters.begin(), characters.end(), place)) received = 0;  // another text
    std::copy(characters.begin(), characters.end(), place);
    received |= bit;
    last = segment;
}

bool CRdsTexts::TakeGroup(const RdsWords& words, platform::TickMs now) {
    const int type = words[1] >> 12;
    const bool isVersionB = words[1] >> 11 & 1;
    if (type == 0) return TakePs(words, now);
    if (type == 2) return TakeRt(words, isVersionB, now);
    return type == 4 && !isVersionB && TakeClockTime(words, now);
}

bool CRdsTexts::TakePs(const RdsWords& words, platform::TickMs now) {
    const auto characters = Characters(words[3], 0);
    ps_.Take(words[1] & 3, std::span(characters).first(2));
    if (!ps_.HasFirst(kPsSegments)) return false;
    std::copy_n(ps_.text.begin(), 8, shown_.ps.begin());
    shown_.psTime = now;
    return true;
}

// The text ends at its end mark. Without one it has all segments, or those that came before they began anew.
bool CRdsTexts::TakeRt(const RdsWords& words, bool isShort, platform::TickMs now) {
    // The flag that turns with each text, and the version: texts in short and in long segments don't mix.
    const int kind = words[1] >> 4 & 0x81, segment = words[1] & 15;
    if (kind != rtKind_) rt_ = {};
    rtKind_ = kind;
    const bool beginsAnew = segment < rt_.last;
    const int segmentsBefore = std::bit_width(rt_.received);

    const auto characters = isShort ? Characters(words[3], 0) : Characters(words[2], words[3]);
    const int width = isShort ? 2 : 4;
    rt_.Take(segment, std::span(characters).first(static_cast<size_t>(width)));

    const auto end = std::find(rt_.text.begin(), rt_.text.end(), kEndOfText);
    auto length = static_cast<int>(end - rt_.text.begin());
    int segments = length / width + 1;
    if (end == rt_.text.end() || !rt_.HasFirst(segments)) {
        segments = beginsAnew ? segmentsBefore : kRtSegments;
        length = segments * width;
    }
    if (!rt_.HasFirst(segments)) return false;
    shown_.rt.fill(0);
    std::copy_n(rt_.text.begin(), length, shown_.rt.begin());
    shown_.rtTime = now;
    return true;
}

bool CRdsTexts::TakeClockTime(const RdsWords& words, platform::TickMs now) {
    const int64_t day = (words[1] & 3) << 15 | words[2] >> 1;
    const int hour = (words[2] & 1) << 4 | words[3] >> 12, minute = words[3] >> 6 & 63;
    if (hour > 23 || minute > 59) return false;
    if (day == 0) {  // sent by an encoder that doesn't know the time
        shown_.clockTick = 0;
        return true;
    }
    const int64_t offset = (words[3] & 31) * (words[3] & 32 ? -kHalfHour : kHalfHour);
    shown_.clockTime = platform::FileTimeToSystemTime((day - kJulianDayOf1601) * kDay +
                                                      (hour * 60 + minute) * kHalfHour / 30 + offset);
    shown_.clockTick = now;
    return true;
}
