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
    Clip& clip = slots_[index]->clipper();
    StGenClipLevels levels;
    for (int c = 0; c < 2; ++c) {
        levels.bassLow[c] = clip.stat_low[c];
        levels.bassHigh[c] = clip.stat_high[c];
        levels.reduction[c] = clip.stat_shown[c];
        clip.stat_restart[c] = true;
    }
    return levels;
}
