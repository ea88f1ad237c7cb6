#pragma once

#include <array>
#include <memory>

#include "stereogen/chain/ChainMemory.h"
#include "stereogen/chain/FrameworkBlock.h"
#include "stereogen/clip/rf/RfSpectrumLimiter.h"
#include "stereogen/modules/levels/BassProtection.h"

class MpxPowerLimiter;

// What the final clipper did since the last reading, for the left and the right channel. Factors; 1 is no reduction.
struct StGenClipLevels {
    float bassLow[2] = {1, 1};   // lowest ceiling of the bass
    float bassHigh[2] = {0, 0};  // highest
    float reduction[2] = {1, 1};
};

// The processing between the generator's input and its composite: low-pass, pre-emphasis, final clipper, peak limiter,
// and around them stages that no operator setting switches on. This class is the order of the stages and the gains
// between them; the work is done in modules.
//
// Each slot has its own modules, bound to its copy of the settings. They see only the slot's blocks, so state for
// the next block is kept in the ChainMemory. The modules here serve all slots, inside a stage that orders the
// blocks.
class ProcessingChain : public FrameworkChain {
public:
    ProcessingChain();
    ~ProcessingChain() override;

    void AllocateSlot(FrameworkBlock& block) override;
    void ProcessFront(FrameworkBlock& block) override;
    void ProcessMain(FrameworkBlock& block) override;
    void MeterOutput(const FrameworkBlock& block, const float* left, const float* right, int count) override;

    // Before the first block that has the power limiter on, from one thread at a time. False when memory is missing.
    [[nodiscard]] bool AllocatePowerLimiter();

    // While no block is in the slot, or the one in it is being delivered.
    StGenClipLevels TakeClipLevels(int slot);

private:
    struct Slot;

    void ProcessDynamics(Slot& slot, float* incoming_copy);
    bool LimitsPower(const FrameworkBlock& block) const { return block.settings.switches.bs412_on && power_limiter_; }
    float ExpectedGain(const Slot& slot) const;
    void LimitPower(Slot& slot);
    void ProtectBass(Slot& slot);
    void RegulatePower(Slot& slot);

    std::unique_ptr<MpxPowerLimiter> power_limiter_;
    BassProtection bass_protection_;
    RfSpectrumLimiter spectrum_limiter_;
    ChainMemory memory_;
    std::array<std::unique_ptr<Slot>, kMaxSlots> slots_;
};
