#pragma once

#include <array>
#include <cstdint>

// A group is four blocks of 26 bits, sent from the highest bit on: 16 bits of information and a checkword, to which the
// position of the block in the group is added as an offset word.
inline constexpr int kRdsBlockBits = 26;
inline constexpr double kRdsGroupSeconds = 104 / 1187.5;

enum RdsOffset : uint32_t {
    kRdsOffsetA = 0x0FC,
    kRdsOffsetB = 0x198,
    kRdsOffsetC = 0x168,
    kRdsOffsetC2 = 0x350,  // third block of a version B group, which repeats the PI
    kRdsOffsetD = 0x1B4,
};

using RdsGroup = std::array<uint32_t, 4>;

uint32_t RdsMakeBlock(uint16_t information, uint32_t offsetWord);

// Group type and version in one number: 0A is 0, 0B 1, 15B 31.
constexpr int RdsGroupCode(int type, int version) {
    return type * 2 + version;
}
inline constexpr int kRdsGroupCodes = 32;
