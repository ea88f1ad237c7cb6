#pragma once

#include <cstdint>

// The least number of whole blocks that holds so many frames, in frames.
constexpr int RoundUp(int frames, int block) {
    return (frames + block - 1) / block * block;
}

// A length that holds whole blocks of two sizes.
struct CommonMultiple {
    int64_t length = 0;  // 0: a block size was 0
    int64_t countA = 0;
    int64_t countB = 0;
};

// The first common multiple from the given numbers of blocks on.
constexpr CommonMultiple FindCommonMultipleFrom(int64_t blockA, int64_t blockB, int64_t countA, int64_t countB) {
    if (blockA <= 0 || blockB <= 0) return {};
    if (countA < 1) countA = 1;
    if (countB < 1) countB = 1;
    while (blockA * countA != blockB * countB) ++(blockA * countA < blockB * countB ? countA : countB);
    return {blockA * countA, countA, countB};
}

// A common multiple near the target.
constexpr CommonMultiple FindCommonMultiple(uint32_t target, uint32_t blockA, uint32_t blockB) {
    if (blockA == 0 || blockB == 0) return {};
    const auto nearest = [target](int64_t block) { return (2 * int64_t{target} + block) / (2 * block); };
    return FindCommonMultipleFrom(blockA, blockB, nearest(blockA), nearest(blockB));
}
