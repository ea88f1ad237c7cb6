#pragma once

#include <array>
#include <cstdint>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/StGenStage.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/buffers/ScratchSet.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/settings/BlockSettings.h"

// A block on its way through the chain, and what its processing thread has to work with. There is one for each slot of
// the framework; it stays at its place, so modules may be bound to the settings in it.
struct FrameworkBlock {
    explicit FrameworkBlock(StGenStage& order) : stages(order) {}

    void begin(uint32_t block_number) {
        number = block_number;
        record.turn = {&stages.order, number};
        feed_rows = dry_rows = rows.data();
    }

    // A stage of the chain begins, when the block before has left it.
    void enter(int stage, const char* label) {
        stages.WaitPublish(position(), stage);
        stage_label = label;
    }
    // The stage before ends here; what follows isn't ordered.
    void leave(int stage, const char* label) {
        stages.Publish(position(), stage);
        stage_label = label;
    }
    // Returns when the block before has left a stage that this one has yet to enter.
    void wait_until_left(int stage) { stages.Wait(position(), stage); }
    void finish() { stages.Finish(number); }

    int slot = 0;
    uint32_t number = 0;  // counts all blocks
    BlockSettings settings;
    ChainBlockRecord record;  // the chain's frame

    // The audio: two rows, ScratchPool::kRowFloats apart. Mono programme comes as two equal ones.
    AlignedFloats rows{2 * ScratchPool::kRowFloats};

    StereoEncoder encoder;
    ScratchPool pool;
    std::array<ScratchSet, 2> scratch;

    StGenStage& stages;
    const char* stage_label = "";  // for fault reports

    // --- Idle: no program switches these on ---
    AlignedFloats spare_rows{2 * ScratchPool::kRowFloats};
    const float* feed_rows = nullptr;  // what the feed gets back; the chain may choose spare_rows
    const float* dry_rows = nullptr;   // the same for the audio from before the output filter

private:
    int position() const { return static_cast<int>(number % StGenStage::kPositions); }
};

// What the framework runs between its input and its output. Calls for different blocks come from different threads, and
// blocks are ordered only by the stages that they enter.
class FrameworkChain {
public:
    virtual ~FrameworkChain() = default;

    // While nothing runs: before the first block of a slot, and after a change of the run settings.
    virtual void AllocateSlot(FrameworkBlock& block) = 0;

    virtual void Process(FrameworkBlock& block) = 0;

    static constexpr int kMaxSlots = 7;

    // The framework enters the first and the last of these. The chain, between them, begins with kChainStage, so that
    // the next block may have its carriers made.
    enum Stage : int { kEncoderStage = 11, kChainStage = 14, kSpectrumLimitStage = 27, kOutputStage = 31 };
};
