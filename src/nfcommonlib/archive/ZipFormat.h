#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// The records of a ZIP archive, field by field. All numbers are little-endian.

inline constexpr std::string_view kZipLocalHeader = "PK\3\4";
inline constexpr std::string_view kZipDataDescriptor = "PK\7\10";
inline constexpr std::string_view kZipCentralHeader = "PK\1\2";
inline constexpr std::string_view kZipEndRecord = "PK\5\6";

inline constexpr size_t kZipLocalHeaderBytes = 30;
inline constexpr size_t kZipCentralHeaderBytes = 46;
inline constexpr size_t kZipEndRecordBytes = 22;
inline constexpr size_t kZipMostNameBytes = 259;

using ZipPiece = std::array<uint8_t, 16384>;  // what is read and written at a time

enum ZipMethod : uint16_t { kZipStored = 0, kZipDeflated = 8 };
inline constexpr uint16_t kZipFlagDescriptor = 8;  // CRC and sizes follow the data
inline constexpr uint16_t kZipExtraUnixTimes = 0x5455;

// Attributes of an entry: those of DOS in the low byte, Unix' file mode in the high half.
inline constexpr uint32_t kZipReadOnly = 0x01, kZipHidden = 0x02, kZipSystem = 0x04, kZipFolder = 0x10,
                          kZipArchived = 0x20, kZipUnixFolder = 0x40000000, kZipUnixFile = 0x80000000,
                          kZipUnixOwnerRead = 0x01000000, kZipUnixOwnerWrite = 0x00800000,
                          kZipUnixOwnerExecute = 0x00400000;

class CZipRecordWriter {
public:
    explicit CZipRecordWriter(std::string_view signature = {}) : bytes_(signature) {}

    CZipRecordWriter& Add8(uint32_t value) { return Add(value, 1); }
    CZipRecordWriter& Add16(uint32_t value) { return Add(value, 2); }
    CZipRecordWriter& Add32(uint32_t value) { return Add(value, 4); }
    CZipRecordWriter& AddBytes(std::string_view bytes) {
        bytes_ += bytes;
        return *this;
    }
    const std::string& Get() const { return bytes_; }

private:
    CZipRecordWriter& Add(uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) bytes_ += static_cast<char>(value >> 8 * i);
        return *this;
    }

    std::string bytes_;
};

// Past the end it reads zeros.
class CZipRecordReader {
public:
    explicit CZipRecordReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    uint8_t Take8() { return static_cast<uint8_t>(Take(1)); }
    uint16_t Take16() { return static_cast<uint16_t>(Take(2)); }
    uint32_t Take32() { return Take(4); }
    bool TakeSignature(std::string_view signature) {
        return Take32() == CZipRecordReader({reinterpret_cast<const uint8_t*>(signature.data()), 4}).Take32();
    }
    void Skip(size_t bytes) { bytes_ = bytes_.subspan(bytes < bytes_.size() ? bytes : bytes_.size()); }
    size_t GetLeft() const { return bytes_.size(); }
    std::span<const uint8_t> GetRest() const { return bytes_; }

private:
    uint32_t Take(size_t count) {
        uint32_t value = 0;
        for (size_t i = 0; i < count && i < bytes_.size(); ++i) value |= uint32_t{bytes_[i]} << 8 * i;
        Skip(count);
        return value;
    }

    std::span<const uint8_t> bytes_;
};
