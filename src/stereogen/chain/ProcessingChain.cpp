#include "stereogen/chain/ProcessingChain.h"

#include <algorithm>
#include <new>

#include "stereogen/base/StGenAssert.h"
#include "stereogen/chain/ChainSlot.h"
#include "stereogen/modules/base/ChannelLayout.h"
#include "stereogen/modules/power/MpxPowerLimiter.h"

namespace {

// Stages between those of the framework. A block waits for its turn at the start of a stage that is entered; a stage
// that is left lets the next block into the one before.
constexpr int kConditionStage = 14;
constexpr int kDynamicsStage = 24;
constexpr int kRegulationStage = 25;
constexpr int kClipStage = 26;
constexpr int kSpectrumLimitStage = 27;
constexpr int kEndStage = 30;

constexpr float kIncomingCopyGain = 1.125f;

static_assert(OutputPowerMeter::kLagBlocks >= FrameworkChain::kMaxSlots);

std::complex<float>* as_samples(float* pairs) {
    return reinterpret_cast<std::complex<float>*>(pairs);
}

}  // namespace

ProcessingChain::ProcessingChain() = default;
ProcessingChain::~ProcessingChain() = default;

void ProcessingChain::AllocateSlot(FrameworkBlock& block) {
    std::unique_ptr<Slot>& slot = slots_[block.slot];
    if (!slot) slot = std::make_unique<Slot>(block, memory_);
    if (block.settings.switches.clip_multicore_on) slot->assistant.start_thread(kThreadPriority);
}

bool ProcessingChain::AllocatePowerLimiter() {
    try {
        if (!power_limiter_) power_limiter_ = std::make_unique<MpxPowerLimiter>();
        return true;
    } catch (const std::bad_alloc&) {
        StGenAssert(false, "no memory for the power limiter");
        return false;
    }
}

void ProcessingChain::ProcessFront(FrameworkBlock& block) {
    Slot& slot = *slots_[block.slot];
    slot.BeginBlock();
    slot.RemoveEmphasis();
}

void ProcessingChain::ProcessMain(FrameworkBlock& block) {
    Slot& slot = *slots_[block.slot];
    const ChainSwitches& on = slot.on;

    block.leave(kConditionStage, "Chain_HQ PC PR ETC");
    slot.Condition();
    if (slot.needs_incoming_copy()) {
        const ScratchBuffer copy(block.pool, "incoming_copy");
        if (copy) std::copy_n(slot.rows(), 2 * ScratchPool::kRowFloats, copy.get());
        ProcessDynamics(slot, copy.get());
    } else {
        ProcessDynamics(slot, nullptr);
    }

    block.enter(kRegulationStage, "Chain_HQ PC 412-2");
    slot.FilterBeforeClipper();
    if (LimitsPower(block)) RegulatePower(slot);

    block.leave(kClipStage, "Chain_HQ PC C/L");
    slot.ClipChannels();
    slot.LowPassAgain();
    slot.LimitPeaks();
    slot.Guard();
    if (slot.settings.clip.rf_bandwidth_control && slot.composite_clipped && on.clip_trim_a && !on.level_module_lock) {
        block.enter(kSpectrumLimitStage, "Chain_HQ PC C/L");
        spectrum_limiter_.limit_rf_spectrum(slot.settings.clip, block.record, slot.rows(), block.encoder,
                                            slot.uses_quadrature());
    }

    block.enter(kEndStage, "Chain_HQ PC END");
    slot.Finish();
}

// What these stages add to the spectrum is found by comparing with the copy, if there is one.
void ProcessingChain::ProcessDynamics(Slot& slot, float* incoming_copy) {
    slot.LowPass(incoming_copy);
    slot.block.enter(kDynamicsStage, "Chain_HQ PC 412-1");
    if (LimitsPower(slot.block)) slot.block.wait_until_left(kRegulationStage);  // it goes by that block's regulation
    const float copy_gain = kIncomingCopyGain * ExpectedGain(slot);
    if (LimitsPower(slot.block)) LimitPower(slot);
    if (slot.on.bass_protect_on) ProtectBass(slot);
    if (incoming_copy) slot.CleanSpectrum(incoming_copy, copy_gain);
}

// Of the dynamics stage; the power limiter's is that of the block before.
float ProcessingChain::ExpectedGain(const Slot& slot) const {
    if (LimitsPower(slot.block)) return power_limiter_->gain();
    return slot.on.multipath_on && slot.on.bass_protect_on ? BassProtection::boost_gain(slot.settings.bass) : 1;
}

void ProcessingChain::LimitPower(Slot& slot) {
    const ScratchBuffer pairs(slot.block.pool, "incoming");
    if (!pairs) return;
    interleave_pairs(slot.rows(), pairs.get(), 2, 2, slot.length());
    slot.ConfigureEmphasis(slot.power_pre_emphasis);
    slot.ConfigureEmphasis(slot.power_de_emphasis);
    const MpxPowerLimiter::Tools tools{slot.block.scratch[0], slot.spectrum.data(), slot.power_pre_emphasis,
                                       slot.power_de_emphasis};
    power_limiter_->preemph_measure = slot.on.bs412_variant;
    power_limiter_->limit_block(slot.settings.mpx_power, slot.block.record, tools, as_samples(pairs.get()));
    deinterleave_pairs(pairs.get(), slot.rows(), 2, 2, slot.length());
}

void ProcessingChain::ProtectBass(Slot& slot) {
    const ScratchBuffer pairs(slot.block.pool, "incoming");
    if (!pairs) return;
    interleave_pairs(slot.rows(), pairs.get(), 2, 2, slot.length());
    bass_protection_.level_offset = slot.on.bass_protect_drive;
    bass_protection_.process(slot.settings.bass, slot.block.scratch[0], slot.block.record, slot.spectrum.data(),
                             as_samples(pairs.get()));
    deinterleave_pairs(pairs.get(), slot.rows(), 2, 2, slot.length());
}

void ProcessingChain::RegulatePower(Slot& slot) {
    const ScratchBuffer pairs(slot.block.pool, "incoming");
    if (!pairs) return;
    interleave_pairs(slot.rows(), pairs.get(), 2, 2, slot.length());
    power_limiter_->regulate_block(slot.settings.mpx_power, slot.block.record, as_samples(pairs.get()));
    deinterleave_pairs(pairs.get(), slot.rows(), 2, 2, slot.length());
}

void ProcessingChain::MeterOutput(const FrameworkBlock& block, const float* left, const float* right, int count) {
    if (!LimitsPower(block)) return;
    OutputPowerMeter& meter = power_limiter_->meter;
    meter.begin_block(block.number, block.settings.settings.mpx_power.output_rate);
    if (block.settings.metered == MeteredSignal::composite) {
        for (int i = 0; i < count; ++i) meter.add_output_sample(left[i]);
    } else {
        for (int i = 0; i < count; ++i) meter.add_output_pair(left[i], right[i]);
    }
}

StGenClipLevels ProcessingChain::TakeClipLevels(int index) {
    Clip& clip = slots_[index]->clip;
    StGenClipLevels levels;
    for (int c = 0; c < 2; ++c) {
        levels.bassLow[c] = clip.stat_low[c];
        levels.bassHigh[c] = clip.stat_high[c];
        levels.reduction[c] = clip.stat_shown[c];
        clip.stat_restart[c] = true;
    }
    return levels;
}
