#include "glisseo/rds/RdsBlockSync.h"

#include <algorithm>
#include <cstddef>

namespace {

constexpr int kBlockBits = 26, kCheckBits = 10;
constexpr uint32_t kPolynomial = 0x5B9;
constexpr int kCountedBlocks = 50, kLostAtBadBlocks = 45;
constexpr int kLongAgo = 5 * kBlockBits;  // a block as old as that helps nobody to find the next

// Offset words tell the place of a block in its group. The third place has two.
struct OffsetWord {
    uint32_t word;
    int place;
};
constexpr OffsetWord kOffsetWords[] = {{0x0FC, 0}, {0x198, 1}, {0x168, 2}, {0x350, 2}, {0x1B4, 3}};

// Place of a good block in its group, else -1.
int FindPlace(uint32_t block) {
    uint32_t rest = block >> kCheckBits << kCheckBits;
    for (int bit = kBlockBits - 1; bit >= kCheckBits; --bit)
        if (rest >> bit & 1) rest ^= kPolynomial << (bit - kCheckBits);
    const uint32_t offset = (rest ^ block) & 0x3FF;
    for (const OffsetWord& known : kOffsetWords)
        if (known.word == offset) return known.place;
    return -1;
}

}  // namespace

bool CRdsBlockSync::Push(bool bit) {
    bits_ = (bits_ << 1 | (bit ? 1 : 0)) & 0x3FFFFFF;
    bitsSinceBlock_ = std::min(bitsSinceBlock_ + 1, kLongAgo);
    lastBlockWasGood_ = false;
    if (!synchronised_) {
        Search(FindPlace(bits_));
        return false;
    }
    if (bitsSinceBlock_ < kBlockBits) return false;
    bitsSinceBlock_ = 0;
    place_ = (place_ + 1) % 4;
    return TakeBlock(FindPlace(bits_));
}

// Any 26 bits may look like a block by chance; two that follow each other rightly hardly ever do.
void CRdsBlockSync::Search(int place) {
    if (place < 0) return;
    const int blocks = bitsSinceBlock_ / kBlockBits;
    synchronised_ = place_ >= 0 && bitsSinceBlock_ % kBlockBits == 0 && blocks <= 4 && (place_ + blocks) % 4 == place;
    place_ = place;
    bitsSinceBlock_ = goodInARow_ = blocks_ = badBlocks_ = 0;
}

bool CRdsBlockSync::TakeBlock(int place) {
    lastBlockWasGood_ = place == place_;
    words_[static_cast<size_t>(place_)] = static_cast<uint16_t>(bits_ >> kCheckBits);
    goodInARow_ = lastBlockWasGood_ ? goodInARow_ + 1 : 0;
    if (!lastBlockWasGood_) ++badBlocks_;
    if (++blocks_ == kCountedBlocks) {
        if (badBlocks_ >= kLostAtBadBlocks) {
            synchronised_ = false;
            place_ = -1;
            return false;
        }
        blocks_ = badBlocks_ = 0;
    }
    return place_ == 3 && goodInARow_ >= 4;
}
