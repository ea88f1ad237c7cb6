#pragma once

#include <array>
#include <memory>

#include "stereogen/chain/ChainMemory.h"
#include "stereogen/chain/FrameworkBlock.h"

struct ChainSlot;

// What the final clipper did since the last reading, for the left and the right channel. Factors; 1 is no reduction.
struct StGenClipLevels {
    float bassLow[2] = {1, 1};   // lowest ceiling of the bass
    float bassHigh[2] = {0, 0};  // highest
    float reduction[2] = {1, 1};
};

// The processing between the generator's input and its composite. This class is the order of the steps; each slot does
// them with modules of its own.
class ProcessingChain : public FrameworkChain {
public:
    ProcessingChain();
    ~ProcessingChain() override;

    void AllocateSlot(FrameworkBlock& block) override;
    void Process(FrameworkBlock& block) override;

    // While no block is in the slot, or the one in it is being delivered.
    StGenClipLevels TakeClipLevels(int slot);

protected:
    virtual std::unique_ptr<ChainSlot> MakeSlot(FrameworkBlock& block);

    ChainMemory memory_;

private:
    std::array<std::unique_ptr<ChainSlot>, kMaxSlots> slots_;
};
