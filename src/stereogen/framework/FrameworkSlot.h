#pragma once

#include <atomic>

#include "platform/threads/Thread.h"
#include "stereogen/base/FrameworkGeometry.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/chain/FrameworkBlock.h"
#include "stereogen/encoder/DftResampler.h"
#include "stereogen/framework/FaultHistory.h"

// The place of a block in the framework, with its processing thread.
struct FrameworkSlot {
    enum State : int { kFree, kFilled, kProcessed, kQuit };

    explicit FrameworkSlot(StGenStage& stages);
    virtual ~FrameworkSlot() = default;

    // Throws when frames are too long, or memory is missing.
    virtual void set_geometry(const FrameworkGeometry& geometry);

    void pass_on(State next);
    bool wait_for(State wanted);  // false when it is time to quit

    FrameworkBlock block;

    // The frames on the block's way. That of the chain is in the block.
    ChainBlockRecord input, decimated, oversampled, output;
    WindowMasks chain_masks{WindowMasks::Kind::full, kLongestChainFrame};
    WindowMasks input_masks{WindowMasks::Kind::small, kRowFloats};
    WindowMasks oversampled_masks{WindowMasks::Kind::small, StereoEncoder::kMaxSamples};
    WindowMasks output_masks{WindowMasks::Kind::small, kRowFloats};
    DftResampler to_chain, to_output;

    // Two channels, kRowFloats apart.
    static constexpr int kRowFloats = DftResampler::kOutsideRowFloats;
    AlignedFloats input_frame{2 * kRowFloats}, output_frame{2 * kRowFloats};

    bool lost = false;  // the block ended with an exception
    FaultHistory faults;

    std::atomic<int> state{kFree};
    platform::CThread thread;

private:
    static constexpr int kLongestChainFrame = 4096;
};
