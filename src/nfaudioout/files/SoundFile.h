#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "nfaudioout/files/SoundHeaders.h"

// Reads and writes uncompressed sound files. Whatever the type, the caller's samples are those of a WAV file:
// interleaved, little-endian, and unsigned when they have 8 bits. For one thread at a time.
class SoundFile {
public:
    enum class Type {
        FromName,
        Wav,
        Aiff,
        Mp3,  // known by its name only: it has no samples here, and nothing is written
    };

    explicit SoundFile(std::string_view path, Type type = Type::FromName);
    ~SoundFile() { (void)Close(); }
    SoundFile(const SoundFile&) = delete;
    SoundFile& operator=(const SoundFile&) = delete;

    Type GetType() const { return type_; }  // FromName: the name tells nothing
    const SoundFormat* GetFormat() const { return layout_ ? &layout_->format : nullptr; }

    // Without keepOpen only the format is read.
    [[nodiscard]] SoundResult Open(bool parseHeader = true, bool keepOpen = true, bool loadToMemory = false);
    // End comes together with the last bytes.
    [[nodiscard]] SoundResult Read(std::span<uint8_t> buffer, size_t& bytesRead);
    void Rewind() { position_ = 0; }

    // Who does not know the size gives 0, and Close writes the true one. An older file is replaced.
    [[nodiscard]] SoundResult Create(uint64_t dataSize, const SoundFormat& format);
    // A WAV file without the limit of 4 GB.
    [[nodiscard]] SoundResult CreateLong(const SoundFormat& format);
    void SetMaxDataSize(uint64_t bytes) { maxDataSize_ = bytes; }  // 0: as much as the header can tell
    // All or, when it would be too much, nothing.
    [[nodiscard]] SoundResult Write(std::span<const uint8_t> samples, size_t* bytesWritten = nullptr);
    [[nodiscard]] SoundResult UpdateHeader();  // others can now read what has been written

    [[nodiscard]] SoundResult Close();

private:
    SoundResult ParseHeader();
    SoundResult LoadToMemory();
    std::string MakeHeader(uint64_t dataSize) const;
    void SwapForAiff(std::span<uint8_t> samples) const;

    const std::string path_;
    const Type type_;
    platform::CFile file_;
    std::optional<SoundLayout> layout_;  // when writing, its size is the one announced
    uint64_t position_ = 0;              // bytes of samples read or written
    std::vector<uint8_t> memory_;        // all samples, or none
    bool isWriting_ = false;
    bool isLong_ = false;
    uint64_t maxDataSize_ = 0;
};
