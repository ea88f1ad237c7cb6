#include "stereogen/idle/chain/IdleChain.h"

#include "stereogen/idle/chain/IdleSlot.h"

static_assert(OutputPowerMeter::kLagBlocks >= FrameworkChain::kMaxSlots);

std::unique_ptr<ChainSlot> IdleChain::MakeSlot(FrameworkBlock& block) {
    return std::make_unique<IdleSlot>(block, memory_, idle_memory_);
}

void IdleChain::MeterOutput(const FrameworkBlock& block, const float* left, const float* right, int count) {
    OutputPowerMeter& meter = idle_memory_.power_limiter.meter;
    meter.begin_block(block.number, block.settings.settings.mpx_power.output_rate);
    if (block.settings.metered == MeteredSignal::composite) {
        for (int i = 0; i < count; ++i) meter.add_output_sample(left[i]);
    } else {
        for (int i = 0; i < count; ++i) meter.add_output_pair(left[i], right[i]);
    }
}
