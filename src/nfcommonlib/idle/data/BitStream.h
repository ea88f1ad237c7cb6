#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Idle. Streams of bits in 32-bit words. The first bit is the highest of the first word, and as bytes each word begins
// with its highest.

class BitStreamWriter {
public:
    void Init(int capacityBits);           // empties it; it grows beyond that when it must
    void Write(uint32_t value, int bits);  // its lowest 1 to 32

    int GetBitCount() const { return bitCount_; }
    int GetByteCount() const { return (bitCount_ + 7) / 8; }
    std::span<const uint32_t> GetWords() const { return words_; }
    int GetBytes(uint8_t* destination) const;  // writes GetByteCount bytes, and returns that

private:
    std::vector<uint32_t> words_;
    int bitCount_ = 0;
};

// What lies beyond the end reads as zero.
class BitStreamReader {
public:
    BitStreamReader() = default;
    BitStreamReader(const BitStreamReader&) = delete;
    BitStreamReader& operator=(const BitStreamReader&) = delete;

    void Attach(std::span<const uint32_t> words);  // which must outlive the reading
    void SetData(const uint8_t* bytes, int bits);  // takes a copy
    uint32_t Read(int bits);                       // 1 to 32

private:
    uint64_t WordAt(size_t index) const { return index < words_.size() ? words_[index] : 0; }

    std::vector<uint32_t> ownWords_;
    std::span<const uint32_t> words_;
    size_t position_ = 0;
};
