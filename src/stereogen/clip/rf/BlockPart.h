#pragma once

inline constexpr int kCell = 16;  // samples of the composite for each base-rate sample
inline constexpr int kRangeGrid = 512;

// What an operation covers. The two halves of a block may be worked on by two threads at once; each half is then
// treated as a circular signal of its own.
enum BlockPart { kFirstHalf = 1, kSecondHalf = 2, kWholeBlock = 3 };

// The samples of a part in a block of 2^block_order.
struct PartRange {
    PartRange(BlockPart part, int block_order)
        : order(part == kWholeBlock ? block_order : block_order - 1),
          size(1 << order),
          begin(part == kSecondHalf ? size : 0),
          memory(part == kSecondHalf ? 1 : 0) {}

    int order, size, begin;
    int memory;  // which of two sets of work memory belongs to the part's thread
};
