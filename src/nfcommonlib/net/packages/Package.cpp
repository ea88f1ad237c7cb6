#include "nfcommonlib/net/packages/Package.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

namespace SimpleComm {
namespace {

constexpr size_t kUnitBytes = 1024;

// Writes the value so that it ends before position and returns where it begins.
uint8_t* PutCompactBefore(uint8_t* position, int32_t value) {
    if (value < kEscape) {
        *--position = static_cast<uint8_t>(value);
        return position;
    }
    for (int shift = 0; shift < 24; shift += 8) *--position = static_cast<uint8_t>(value >> shift);
    *--position = kEscape;
    return position;
}

void PutLittleEndian(uint8_t* position, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) position[i] = static_cast<uint8_t>(value >> (8 * i));
}

uint32_t GetLittleEndian(const uint8_t* position, int bytes) {
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i) value |= uint32_t{position[i]} << (8 * i);
    return value;
}

}  // namespace

CPackage::CPackage(int32_t packageType, int reserveBytes) : type(packageType) {
    Reserve(kMaxHeaderBytes + static_cast<size_t>(std::max(reserveBytes, 0)));
}

CPackage::CPackage(int32_t packageType, std::span<const uint8_t> payload) : type(packageType) {
    Reserve(kMaxHeaderBytes + payload.size());
    Append(payload);
}

CPackage::CPackage(std::span<const uint8_t> fixedFrame) : type(0) {
    size_t total = kMaxHeaderBytes;
    if (fixedFrame.size() >= kMaxHeaderBytes) {
        total = GetLittleEndian(fixedFrame.data(), 2);
        type = static_cast<int32_t>(GetLittleEndian(fixedFrame.data() + 4, 4));
    }
    if (total < kMaxHeaderBytes || total > std::min<size_t>(fixedFrame.size(), kMaxFixedFrame)) {
        total = kMaxHeaderBytes;
    }
    Reserve(total);
    if (total > kMaxHeaderBytes) Append(fixedFrame.first(total).subspan(kMaxHeaderBytes));
}

CPackage::CPackage(CPackage& other)
    : CPackage(other.handOver_ ? CPackage(std::move(other)) : CPackage(std::as_const(other))) {}

CPackage::CPackage(const CPackage& other) : CPackage(other.type, other.GetPayload()) {}

CPackage::CPackage(CPackage&& other) noexcept
    : type(other.type),
      buffer_(std::move(other.buffer_)),
      used_(std::exchange(other.used_, kMaxHeaderBytes)),
      capacity_(std::exchange(other.capacity_, 0)),
      handOver_(std::exchange(other.handOver_, false)) {}

void CPackage::Reserve(size_t bytes) {
    if (bytes <= capacity_) return;
    const size_t capacity = (bytes + kUnitBytes - 1) / kUnitBytes * kUnitBytes;
    auto buffer = std::make_unique_for_overwrite<uint8_t[]>(capacity);
    if (buffer_) std::memcpy(buffer.get(), buffer_.get(), used_);
    buffer_ = std::move(buffer);
    capacity_ = capacity;
}

void CPackage::Append(std::span<const uint8_t> data) {
    if (data.empty()) return;
    const size_t needed = used_ + data.size();
    if (needed > capacity_) Reserve(std::max(needed, capacity_ + capacity_ / 2));
    std::memcpy(buffer_.get() + used_, data.data(), data.size());
    used_ = needed;
}

void CPackage::AppendU16(uint16_t value) {
    AppendByte(static_cast<uint8_t>(value >> 8));
    AppendByte(static_cast<uint8_t>(value));
}

void CPackage::AppendU32(uint32_t value) {
    const std::array<uint8_t, 4> bytes = {static_cast<uint8_t>(value >> 24), static_cast<uint8_t>(value >> 16),
                                          static_cast<uint8_t>(value >> 8), static_cast<uint8_t>(value)};
    Append(bytes);
}

std::span<const uint8_t> CPackage::GetPayload() const {
    if (!buffer_) return {};
    return {buffer_.get() + kMaxHeaderBytes, used_ - kMaxHeaderBytes};
}

std::optional<std::span<const uint8_t>> CPackage::GetFrame(HeaderForm form) {
    Reserve(used_);
    uint8_t* const buffer = buffer_.get();
    if (form == HeaderForm::Fixed) {
        if (used_ > kMaxFixedFrame) return {};
        PutLittleEndian(buffer, static_cast<uint32_t>(used_), 4);
        PutLittleEndian(buffer + 4, static_cast<uint32_t>(type), 4);
        return std::span<const uint8_t>(buffer, used_);
    }
    if (type < 0 || type > kMaxCompactValue || GetPayloadSize() > kMaxCompactValue) return {};
    const uint8_t* const start = PutCompactBefore(PutCompactBefore(buffer + kMaxHeaderBytes, type), GetPayloadSize());
    return std::span<const uint8_t>(start, buffer + used_);
}

}  // namespace SimpleComm
