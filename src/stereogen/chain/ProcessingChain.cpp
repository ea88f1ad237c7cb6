#include "stereogen/chain/ProcessingChain.h"

#include "stereogen/chain/ChainSlot.h"

ProcessingChain::ProcessingChain() = default;
ProcessingChain::~ProcessingChain() = default;

void ProcessingChain::AllocateSlot(FrameworkBlock& block) {
    std::unique_ptr<ChainSlot>& slot = slots_[block.slot];
    if (!slot) slot = MakeSlot(block);
}

std::unique_ptr<ChainSlot> ProcessingChain::MakeSlot(FrameworkBlock& block) {
    return std::make_unique<ChainSlot>(block, memory_);
}

void ProcessingChain::Process(FrameworkBlock& block) {
    ChainSlot& slot = *slots_[block.slot];
    block.leave(kChainStage, "Chain_HQ PC PR ETC");
    slot.AddNoiseFloor();
    slot.LowPass();
    slot.PreEmphasise();

    block.stage_label = "Chain_HQ PC C/L";
    slot.CorrectPhase();
    slot.ClipComposite();
    slot.LowPassAgain();
    slot.LimitPeaks();
    slot.Guard();
    slot.LimitSpectrum();
}

StGenClipLevels ProcessingChain::TakeClipLevels(int index) {
    return slots_[index]->clipper().TakeLevels();
}
