#include "nfcommonlib/idle/data/BitStream.h"

namespace {

constexpr int kWordBits = 32;

constexpr size_t WordsFor(int bits) {
    return static_cast<size_t>((bits + kWordBits - 1) / kWordBits);
}

constexpr int ShiftOfByte(int index) {
    return 24 - index % 4 * 8;
}

}  // namespace

void BitStreamWriter::Init(int capacityBits) {
    words_.clear();
    words_.reserve(WordsFor(capacityBits));
    bitCount_ = 0;
}

void BitStreamWriter::Write(uint32_t value, int bits) {
    const size_t word = static_cast<size_t>(bitCount_ / kWordBits);
    const uint64_t twoWords = uint64_t{value} << (64 - bits) >> (bitCount_ % kWordBits);
    bitCount_ += bits;
    words_.resize(WordsFor(bitCount_));
    words_[word] |= static_cast<uint32_t>(twoWords >> kWordBits);
    if (word + 1 < words_.size()) words_[word + 1] = static_cast<uint32_t>(twoWords);
}

int BitStreamWriter::GetBytes(uint8_t* destination) const {
    for (int i = 0; i < GetByteCount(); ++i) destination[i] = static_cast<uint8_t>(words_[i / 4] >> ShiftOfByte(i));
    return GetByteCount();
}

void BitStreamReader::Attach(std::span<const uint32_t> words) {
    words_ = words;
    position_ = 0;
}

void BitStreamReader::SetData(const uint8_t* bytes, int bits) {
    ownWords_.assign(WordsFor(bits), 0);
    for (int i = 0; i * 8 < bits; ++i) ownWords_[i / 4] |= uint32_t{bytes[i]} << ShiftOfByte(i);
    if (bits % kWordBits != 0) ownWords_.back() &= ~(~0u >> (bits % kWordBits));
    Attach(ownWords_);
}

uint32_t BitStreamReader::Read(int bits) {
    const size_t word = position_ / kWordBits;
    const uint64_t twoWords = (WordAt(word) << kWordBits | WordAt(word + 1)) << (position_ % kWordBits);
    position_ += static_cast<size_t>(bits);
    return static_cast<uint32_t>(twoWords >> (64 - bits));
}
