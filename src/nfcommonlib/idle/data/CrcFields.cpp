#include "nfcommonlib/idle/data/CrcFields.h"

#include <algorithm>
#include <array>

#include "nfcommonlib/data/encodings/Crc32Skip.h"

namespace {

constexpr int kCrcBytes = 4;
constexpr int kCrcDigits = 8;
constexpr int kMostDigits = 99;

bool Holds(std::span<const uint8_t> buffer, int64_t offset, int length) {
    return offset >= 0 && offset + length <= std::ssize(buffer);
}

uint32_t CrcAround(std::span<const uint8_t> buffer, int offset, int length) {
    return Crc32Skip(buffer.data(), static_cast<int>(buffer.size()), offset + 1, length);
}

std::array<uint8_t, kCrcDigits> AsDigits(uint32_t crc) {
    std::array<uint8_t, kCrcDigits> digits{};
    for (auto digit = digits.rbegin(); digit != digits.rend(); ++digit, crc >>= 4)
        *digit = "0123456789ABCDEF"[crc & 15];
    return digits;
}

std::array<uint8_t, kCrcBytes> AsBytes(uint32_t crc) {
    std::array<uint8_t, kCrcBytes> bytes{};
    for (int i = 0; i < kCrcBytes; ++i) bytes[i] = static_cast<uint8_t>(crc >> 8 * i);
    return bytes;
}

}  // namespace

CrcResult WriteCrcHex(std::span<uint8_t> buffer, int position, int digits) {
    if (digits < kCrcDigits) return kCrcWrong;
    if (digits > kMostDigits) return kCrcTooManyDigits;
    if (!Holds(buffer, int64_t{position} - 1, digits)) return kCrcFieldOutside;
    const auto afterZeros = std::fill_n(buffer.begin() + position - 1, digits - kCrcDigits, '0');
    std::ranges::copy(AsDigits(CrcAround(buffer, position - 1, digits)), afterZeros);
    return kCrcOk;
}

CrcResult CheckCrcHex(std::span<const uint8_t> buffer, int position, int digits) {
    if (digits < kCrcDigits || !Holds(buffer, int64_t{position} - 1, digits)) return kCrcWrong;
    const auto stored = buffer.subspan(position - 1, digits).last(kCrcDigits);
    return std::ranges::equal(stored, AsDigits(CrcAround(buffer, position - 1, digits))) ? kCrcOk : kCrcWrong;
}

CrcResult WriteCrcBytes(std::span<uint8_t> buffer, int offset) {
    if (!Holds(buffer, offset, kCrcBytes)) return kCrcFieldOutside;
    std::ranges::copy(AsBytes(CrcAround(buffer, offset, kCrcBytes)), buffer.begin() + offset);
    return kCrcOk;
}

CrcResult CheckCrcBytes(std::span<const uint8_t> buffer, int offset) {
    if (!Holds(buffer, offset, kCrcBytes)) return kCrcWrong;
    const auto stored = buffer.subspan(offset, kCrcBytes);
    return std::ranges::equal(stored, AsBytes(CrcAround(buffer, offset, kCrcBytes))) ? kCrcOk : kCrcWrong;
}
