#pragma once

#include <array>
#include <memory>

#include "stereogen/chain/ChainMemory.h"
#include "stereogen/chain/FrameworkBlock.h"
#include "stereogen/clip/ClipLevels.h"

struct ChainSlot;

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
