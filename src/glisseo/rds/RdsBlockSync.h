#pragma once

#include <array>
#include <cstdint>

// The four information words of an RDS group.
using RdsWords = std::array<uint16_t, 4>;

// Finds the blocks in a stream of RDS bits and puts groups together. Damaged blocks are not repaired.
class CRdsBlockSync {
public:
    // True when this bit completes a group of four good blocks.
    bool Push(bool bit);
    const RdsWords& GetWords() const { return words_; }

    bool IsSynchronised() const { return synchronised_; }
    bool LastBlockWasGood() const { return lastBlockWasGood_; }

private:
    void Search(int place);
    bool TakeBlock(int place);

    uint32_t bits_ = 0;  // the newest 26
    bool synchronised_ = false;
    int bitsSinceBlock_ = 0;  // since the last block, or since the last thing that looked like one
    int place_ = -1;          // of that block in its group
    int goodInARow_ = 0;
    int blocks_ = 0, badBlocks_ = 0;  // in the present count of 50
    bool lastBlockWasGood_ = false;
    RdsWords words_{};
};
