#pragma once

#include <cstdint>
#include <vector>

#include "stereogen/rds/groups/RdsService.h"

// The alternative frequencies as they go out, two bytes with each group 0A.
struct AfPair {
    uint8_t first;
    uint8_t second;
    bool operator==(const AfPair&) const = default;
};

inline constexpr size_t kAfPairsMax = 1024;
inline constexpr int kAfCountBase = 224;  // 224 + n announces n frequencies
inline constexpr int kAfFiller = 205;
inline constexpr int kAfLowBandFollows = 250;

// The pairs replace what the list holds; it never grows beyond kAfPairsMax. method B sends one network at a time:
// network is the one sent last and moves on.
void BuildAfPairs(const RdsService& service, int& network, std::vector<AfPair>& pairs);
