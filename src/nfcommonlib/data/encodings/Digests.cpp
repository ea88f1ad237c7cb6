#include "nfcommonlib/data/encodings/Digests.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <span>

namespace {

constexpr size_t kBlockBytes = 64;
constexpr size_t kLengthAt = kBlockBytes - 8;  // where the last block carries the message length

using Block = std::array<uint8_t, kBlockBytes>;

enum class ByteOrder { Little, Big };

template <ByteOrder order>
constexpr int ShiftOf(size_t byte, size_t wordBytes) {
    return static_cast<int>(8 * (order == ByteOrder::Little ? byte : wordBytes - 1 - byte));
}

template <ByteOrder order>
std::array<uint32_t, 16> ReadWords(const Block& block) {
    std::array<uint32_t, 16> words{};
    for (size_t i = 0; i < kBlockBytes; ++i) words[i / 4] |= uint32_t{block[i]} << ShiftOf<order>(i % 4, 4);
    return words;
}

template <ByteOrder order>
void WriteWords(std::span<const uint32_t> words, std::span<uint8_t> out) {
    for (size_t i = 0; i < out.size(); ++i) out[i] = static_cast<uint8_t>(words[i / 4] >> ShiftOf<order>(i % 4, 4));
}

void Sha1Block(std::array<uint32_t, 5>& state, const Block& block) {
    std::array<uint32_t, 16> w = ReadWords<ByteOrder::Big>(block);
    auto [a, b, c, d, e] = state;
    for (size_t i = 0; i < 80; ++i) {
        if (i >= 16) w[i & 15] = std::rotl(w[(i + 13) & 15] ^ w[(i + 8) & 15] ^ w[(i + 2) & 15] ^ w[i & 15], 1);
        uint32_t mix;
        if (i < 20) {
            mix = ((b & c) | (~b & d)) + 0x5A827999;
        } else if (i < 40) {
            mix = (b ^ c ^ d) + 0x6ED9EBA1;
        } else if (i < 60) {
            mix = ((b & c) | (b & d) | (c & d)) + 0x8F1BBCDC;
        } else {
            mix = (b ^ c ^ d) + 0xCA62C1D6;
        }
        const uint32_t next = std::rotl(a, 5) + mix + e + w[i & 15];
        e = d;
        d = c;
        c = std::rotl(b, 30);
        b = a;
        a = next;
    }
    const std::array<uint32_t, 5> added = {a, b, c, d, e};
    for (size_t i = 0; i < state.size(); ++i) state[i] += added[i];
}

void Md5Block(std::array<uint32_t, 4>& state, const Block& block) {
    // The whole part of 2^32 * |sin(i + 1)|.
    static const std::array<uint32_t, 64> kSines = [] {
        std::array<uint32_t, 64> sines{};
        for (size_t i = 0; i < sines.size(); ++i) {
            sines[i] = static_cast<uint32_t>(std::fabs(std::sin(static_cast<double>(i + 1))) * 4294967296.0);
        }
        return sines;
    }();
    static constexpr int kRotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

    const std::array<uint32_t, 16> words = ReadWords<ByteOrder::Little>(block);
    auto [a, b, c, d] = state;
    for (size_t i = 0; i < 64; ++i) {
        uint32_t mix;
        size_t word;
        switch (i / 16) {
            case 0:
                mix = (b & c) | (~b & d);
                word = i;
                break;
            case 1:
                mix = (d & b) | (~d & c);
                word = 5 * i + 1;
                break;
            case 2:
                mix = b ^ c ^ d;
                word = 3 * i + 5;
                break;
            default:
                mix = c ^ (b | ~d);
                word = 7 * i;
        }
        const uint32_t sum = a + mix + kSines[i] + words[word & 15];
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, kRotations[i / 16][i % 4]);
    }
    const std::array<uint32_t, 4> added = {a, b, c, d};
    for (size_t i = 0; i < state.size(); ++i) state[i] += added[i];
}

// Both digests collect bytes into blocks and end a message in the same way.
template <class HashBlock>
void AddBytes(Block& block, uint64_t& messageBytes, const void* data, size_t length, HashBlock hashBlock) {
    auto bytes = static_cast<const uint8_t*>(data);
    while (length > 0) {
        const size_t used = messageBytes % kBlockBytes;
        const size_t count = std::min(length, kBlockBytes - used);
        std::memcpy(block.data() + used, bytes, count);
        messageBytes += count;
        bytes += count;
        length -= count;
        if (used + count == kBlockBytes) hashBlock();
    }
}

template <ByteOrder order, class HashBlock>
void EndMessage(Block& block, uint64_t& messageBytes, HashBlock hashBlock) {
    const uint64_t bits = messageBytes * 8;
    const uint8_t mark = 0x80, zero = 0;
    AddBytes(block, messageBytes, &mark, 1, hashBlock);
    while (messageBytes % kBlockBytes != kLengthAt) AddBytes(block, messageBytes, &zero, 1, hashBlock);
    for (size_t i = 0; i < 8; ++i) block[kLengthAt + i] = static_cast<uint8_t>(bits >> ShiftOf<order>(i, 8));
    hashBlock();
}

}  // namespace

void CSHA1::Reset() {
    state_ = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
    messageBytes_ = 0;
    block_ = {};
}

void CSHA1::Update(const void* data, unsigned length) {
    AddBytes(block_, messageBytes_, data, length, [this] { Sha1Block(state_, block_); });
}

void CSHA1::Final() {
    EndMessage<ByteOrder::Big>(block_, messageBytes_, [this] { Sha1Block(state_, block_); });
    WriteWords<ByteOrder::Big>(state_, digest_);
    Reset();
}

bool CSHA1::GetHash(unsigned char* out) const {
    if (!out) return false;
    std::copy(digest_.begin(), digest_.end(), out);
    return true;
}

void Md5Init(Md5Context& context) {
    context = {{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476}, 0, {}, {}};
}

void Md5Update(Md5Context& context, const void* data, unsigned length) {
    AddBytes(context.block, context.messageBytes, data, length, [&] { Md5Block(context.state, context.block); });
}

void Md5Final(Md5Context& context) {
    EndMessage<ByteOrder::Little>(context.block, context.messageBytes, [&] { Md5Block(context.state, context.block); });
    WriteWords<ByteOrder::Little>(context.state, context.digest);
    context.state = {};
    context.messageBytes = 0;
    context.block = {};
}
