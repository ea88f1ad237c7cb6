#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The "Lossless" monitoring format, in the style of NICAM: each block of each channel is scaled to fit 16 bits. Samples
// that fit as they are travel unchanged.
//
// A channel block is the channel's number, the scale in sixteenths, and the codes: 16 bits each, little-endian.
namespace nicam {

constexpr size_t BlockBytes(size_t frames) {
    return 4 + 2 * frames;
}

void EncodeBlock(int channel, std::span<const int32_t> samples, std::vector<uint8_t>& block);

int ChannelOf(std::span<const uint8_t> block);
void DecodeBlock(std::span<const uint8_t> block, int32_t* samples);

}  // namespace nicam
