#include "nftcp/protocol/audio/NicamCodec.h"

#include <algorithm>

namespace nicam {
namespace {

constexpr int kScaleBits = 4, kUnityScale = 1 << kScaleBits;
constexpr int kMultiplierBits = 20;
enum Word : size_t { kChannelWord, kScaleWord, kFirstCodeWord };

void Put(std::span<uint8_t> block, size_t word, int64_t value) {
    block[2 * word] = static_cast<uint8_t>(value);
    block[2 * word + 1] = static_cast<uint8_t>(value >> 8);
}

uint16_t Get(std::span<const uint8_t> block, size_t word) {
    return static_cast<uint16_t>(block[2 * word] | block[2 * word + 1] << 8);
}

int ChooseScale(std::span<const int32_t> samples) {
    int32_t lowest = 0, highest = 0;
    for (const int32_t sample : samples) {
        lowest = std::min(lowest, sample);
        highest = std::max(highest, sample);
    }
    if (lowest >= INT16_MIN && highest <= INT16_MAX) return kUnityScale;
    const int64_t peak = std::max<int64_t>(highest, -int64_t{lowest});
    return static_cast<int>(std::min<int64_t>((peak * kUnityScale + INT16_MAX - 1) / INT16_MAX, UINT16_MAX));
}

}  // namespace

void EncodeBlock(int channel, std::span<const int32_t> samples, std::vector<uint8_t>& bytes) {
    bytes.resize(BlockBytes(samples.size()));
    const std::span<uint8_t> block = bytes;
    const int scale = ChooseScale(samples);
    Put(block, kChannelWord, channel);
    Put(block, kScaleWord, scale);
    const int64_t multiplier = (kUnityScale << kMultiplierBits) / scale;
    for (size_t i = 0; i < samples.size(); ++i) {
        // The largest scale reaches 24 dB above 24-bit full scale; what is louder still is clipped.
        const int64_t code = samples[i] * multiplier >> kMultiplierBits;
        Put(block, kFirstCodeWord + i, std::clamp<int64_t>(code, INT16_MIN, INT16_MAX));
    }
}

int ChannelOf(std::span<const uint8_t> block) {
    return Get(block, kChannelWord);
}

void DecodeBlock(std::span<const uint8_t> block, int32_t* samples) {
    const int32_t scale = Get(block, kScaleWord);
    for (size_t word = kFirstCodeWord; word < block.size() / 2; ++word) {
        *samples++ = scale * static_cast<int16_t>(Get(block, word)) >> kScaleBits;
    }
}

}  // namespace nicam
