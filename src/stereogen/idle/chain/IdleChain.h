#pragma once

#include "stereogen/chain/ProcessingChain.h"
#include "stereogen/idle/framework/IdleFramework.h"
#include "stereogen/idle/modules/BassProtection.h"
#include "stereogen/idle/modules/power/MpxPowerLimiter.h"

// What the idle modules of the slots share. The first two see all blocks, one after the other.
struct IdleChainMemory {
    MpxPowerLimiter power_limiter;
    BassProtection bass_protection;
    Remembered<AlignmentMemory> early_image;
    ClipMemory first_clip;  // of left and right, when their sum and difference are clipped afterwards
};

// The chain with all that ChainIdleSettings can switch on: the steps are those of ProcessingChain, and each does more.
class IdleChain : public ProcessingChain, public OutputMeter {
public:
    void MeterOutput(const FrameworkBlock& block, const float* left, const float* right, int count) override;

private:
    std::unique_ptr<ChainSlot> MakeSlot(FrameworkBlock& block) override;

    IdleChainMemory idle_memory_;
};
