#pragma once

#include <array>
#include <cstdint>

#include "stereogen/rds/groups/RdsBlock.h"

// The order in which groups are sent: a main row of group codes and, for codes that have nothing to send, substitutes.
struct RdsGroupSequence {
    static constexpr int kMaxCodes = 1023;
    static constexpr int kMaxSubstitutes = 31;

    int count = 0;
    std::array<uint8_t, kMaxCodes> codes{};
    std::array<uint8_t, kRdsGroupCodes> substituteCounts{};
    std::array<std::array<uint8_t, kMaxSubstitutes>, kRdsGroupCodes> substitutes{};
};
