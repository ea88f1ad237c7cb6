#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

namespace SimpleComm {

// How packages travel on a link; both ends must agree, nothing on the wire tells.
//   Compact: payload length, then type, each one byte, or 255 and three bytes (most significant first) from 255 on.
//   Fixed:   total length (16 bits), two unused bytes, type (32 bits), little-endian.
enum class HeaderForm { Compact, Fixed };

inline constexpr uint8_t kEscape = 255;            // before a value of three bytes
inline constexpr int kMaxCompactValue = 0xFFFFFF;  // of a length or type
inline constexpr int kMaxFixedFrame = 0x7FFF;      // bytes with the header
inline constexpr int kMaxHeaderBytes = 8;

// A typed message of the package transport. The header is written into room kept in front of the payload, so a frame
// leaves in one piece without being copied. Integers in payloads are big-endian, see CPackageReader.
class CPackage {
public:
    explicit CPackage(int32_t type, int reserveBytes = 0);
    CPackage(int32_t type, std::span<const uint8_t> payload);
    // A frame in the fixed form; one that is cut or impossible gives an empty package.
    explicit CPackage(std::span<const uint8_t> fixedFrame);

    // With hand-over set, a copy takes the buffer and leaves this package empty: for one that is about to be queued and
    // not used again.
    void SetHandOver(bool handOver) { handOver_ = handOver; }
    CPackage(CPackage& other);
    CPackage(const CPackage& other);
    CPackage(CPackage&& other) noexcept;
    CPackage& operator=(const CPackage&) = delete;

    void Append(std::span<const uint8_t> data);
    void AppendByte(uint8_t value) { Append({&value, 1}); }
    void AppendU16(uint16_t value);
    void AppendU32(uint32_t value);

    std::span<const uint8_t> GetPayload() const;
    int GetPayloadSize() const { return static_cast<int>(used_) - kMaxHeaderBytes; }

    // The whole message as it travels; none when the form cannot express its length or type. Valid until the package
    // changes.
    std::optional<std::span<const uint8_t>> GetFrame(HeaderForm form);

    int32_t type;

private:
    friend class CPackageParser;
    void Reserve(size_t bytes);

    std::unique_ptr<uint8_t[]> buffer_;
    size_t used_ = kMaxHeaderBytes;  // with the room for the header
    size_t capacity_ = 0;
    bool handOver_ = false;
};

}  // namespace SimpleComm
