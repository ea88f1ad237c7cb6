#pragma once

#include <array>
#include <memory>
#include <mutex>

#include "stereogen/chain/ProcessingChain.h"
#include "stereogen/feed/RdsSyncThread.h"
#include "stereogen/feed/StGenHandle.h"
#include "stereogen/feed/StGenSettings.h"
#include "stereogen/framework/Framework.h"
#include "stereogen/modules/levels/TimeConstantModule.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/uecp/UecpLinkState.h"

class PelluxLink;
struct StGenFeatureRecord;

// One stereo generator: its settings, its RDS unit, and the processing with its threads.
class StGenState {
public:
    explicit StGenState(const StGenCreateInfo& info);  // throws when memory is missing
    ~StGenState();
    StGenState(const StGenState&) = delete;
    StGenState& operator=(const StGenState&) = delete;

    // Calls change (StGenSettings&). All that one call changes comes into effect together, with the next block. From
    // any thread but audio threads; don't wait for anything inside.
    template <class Change>
    void EditSettings(Change&& change) {
        std::lock_guard lock(settingsMutex_);
        change(settings_);
        AllocateForSettings();
    }

    // The same for the thread that hands over blocks: never waits. False when another thread is changing something; try
    // again with the next block. The power limiter isn't switched on this way.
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

    PelluxLink* GetLink() const { return link_.get(); }  // null unless the generator was created with one

    // For StGen_ProcessBlock.
    void FeedAuxSamples(const float* composite, int inputFrames, float inputRate);  // before the frames; may be null
    Framework& GetFramework() { return framework_; }
    float GetOutputRate() const { return outputRate_; }

    RdsGenerator rds;
    UecpLinkState uecp;

    // For the thread that hands over blocks. The chain uses none of these.
    std::array<TimeConstantModule, 3> timeConstants;  // the first two follow the input's rate
    StGenFeatureRecord& GetFeatures();                // made at the first call

private:
    void AllocateForSettings();
    void TuneTimeConstants(float inputRate);

    std::mutex settingsMutex_;
    StGenSettings settings_;
    StGenSettings active_;  // of the thread that hands over blocks
    float outputRate_ = -1;
    float modulatorRate_ = 0;
    int auxReserve_ = 0;  // samples at that rate
    bool auxFeedStarted_ = false;
    std::unique_ptr<StGenFeatureRecord> features_;
    const std::unique_ptr<PelluxLink> link_;
    RdsSyncThread rdsSync_{rds};
    ProcessingChain chain_;
    Framework framework_;  // last member: destroyed first, it waits for its threads
};
