#pragma once

#include <memory>
#include <mutex>

#include "stereogen/feed/RdsSyncThread.h"
#include "stereogen/feed/StGenHandle.h"
#include "stereogen/feed/StGenRoad.h"
#include "stereogen/feed/StGenSettings.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/uecp/UecpLinkState.h"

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
    StGenClipLevels TakeClipLevels() { return road_.chain->TakeClipLevels(road_.framework->GetDeliveredSlot()); }

    // For StGen_ProcessBlock.
    void FeedAuxSamples(const float* composite, int inputFrames, float inputRate);  // before the frames; may be null
    Framework& GetFramework() { return *road_.framework; }
    float GetOutputRate() const { return run_.geometry.output().rate; }

    RdsGenerator rds;
    UecpLinkState uecp;

    // --- Idle: no program switches these on ---
    PelluxLink* GetLink() const { return link_.get(); }  // null unless the generator was created with one
    StGenFeatureRecord& GetFeatures();  // made at the first call; for the thread that hands over blocks

private:
    void TakeOver(const StGenSettings& settings, float inputRate, bool outputWanted);
    void ChooseRoad(bool isIdle);

    std::mutex settingsMutex_;
    StGenSettings settings_;

    // Of the thread that hands over blocks.
    float inputRate_ = -1;
    Framework::RunSettings run_;
    bool auxFeedStarted_ = false;

    QuillonExternalCallbacks* const callbacks_;
    const std::shared_ptr<PelluxLink> link_;
    std::shared_ptr<StGenFeatureRecord> features_;
    RdsSyncThread rdsSync_{rds};
    bool isRoadIdle_ = false;
    StGenRoad road_;  // last member: destroyed first
};
