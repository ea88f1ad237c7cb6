#pragma once

#include <memory>
#include <mutex>

#include "stereogen/chain/ProcessingChain.h"
#include "stereogen/feed/RdsSyncThread.h"
#include "stereogen/feed/StGenHandle.h"
#include "stereogen/feed/StGenSettings.h"
#include "stereogen/framework/Framework.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/uecp/UecpLinkState.h"

// One stereo generator: its settings, its RDS unit, and the processing with its threads.
class StGenState {
public:
    explicit StGenState(const StGenCreateInfo& info);  // throws when memory is missing
    StGenState(const StGenState&) = delete;
    StGenState& operator=(const StGenState&) = delete;

    // Calls change (StGenSettings&). All that one call changes comes into effect together, with the next block. From
    // any thread but audio threads; don't wait for anything inside.
    template <class Change>
    void EditSettings(Change&& change) {
        std::lock_guard lock(settingsMutex_);
        change(settings_);
    }

    // The same for the thread that hands over blocks: never waits. False when another thread is changing something; try
    // again with the next block.
    template <class Change>
    [[nodiscard]] bool TryEditSettings(Change&& change) {
        std::unique_lock lock(settingsMutex_, std::try_to_lock);
        if (lock) change(settings_);
        return lock.owns_lock();
    }

    // Takes the settings over for the blocks from now on. Call it once before the first block, with the rate that it
    // will have: then that block need not wait for memory, threads and transforms. False when there aren't enough, or
    // when the rate is impossible.
    [[nodiscard]] bool Configure(float inputRate, bool outputWanted);

    // Of the block that is being delivered. Inside OnOutputBlock, or after a block when there are no worker threads.
    StGenClipLevels TakeClipLevels() { return chain_.TakeClipLevels(framework_.GetDeliveredSlot()); }

    // For StGen_ProcessBlock.
    void FeedAuxSamples(const float* composite, int inputFrames, float inputRate);  // before the frames; may be null
    Framework& GetFramework() { return framework_; }
    float GetOutputRate() const { return outputRate_; }

    RdsGenerator rds;
    UecpLinkState uecp;

private:
    std::mutex settingsMutex_;
    StGenSettings settings_;
    StGenSettings active_;  // of the thread that hands over blocks
    float outputRate_ = -1;
    float modulatorRate_ = 0;
    int auxReserve_ = 0;  // samples at that rate
    bool auxFeedStarted_ = false;
    RdsSyncThread rdsSync_{rds};
    ProcessingChain chain_;
    Framework framework_;  // last member: destroyed first, it waits for its threads
};
