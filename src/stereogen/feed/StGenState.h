#pragma once

#include <memory>
#include <mutex>

#include "stereogen/feed/StGenHandle.h"
#include "stereogen/feed/StGenSettings.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/uecp/UecpLinkState.h"

class BlockFeed;

// What the final clipper did since the last reading, for the left and the right channel. Factors; 1 is no reduction.
struct StGenClipLevels {
    float bassLow[2] = {1, 1};   // lowest ceiling of the bass
    float bassHigh[2] = {0, 0};  // highest
    float reduction[2] = {1, 1};
};

// One stereo generator: settings, RDS unit, processing chain and threads.
class StGenState {
public:
    explicit StGenState(const StGenCreateInfo& info);  // throws when memory or threads are missing
    ~StGenState();

    // Calls change (StGenSettings&) with the settings of the next block. All that one call changes comes into effect
    // together. From any thread but audio threads; don't wait for anything inside.
    template <class Change>
    void EditSettings(Change&& change) {
        std::lock_guard lock(settingsMutex_);
        change(settings_);
    }

    // The same for the thread that hands over blocks: never waits. False when another thread is at it; try again with
    // the next block.
    template <class Change>
    [[nodiscard]] bool TryEditSettings(Change&& change) {
        std::unique_lock lock(settingsMutex_, std::try_to_lock);
        if (!lock) return false;
        change(settings_);
        return true;
    }

    // Levels of the block that is being delivered. Call it inside OnOutputBlock, or after a block when there are no
    // worker threads; nowhere else.
    StGenClipLevels TakeClipLevels();

    BlockFeed& feed() { return *feed_; }

    RdsGenerator rds;
    UecpLinkState uecp;

private:
    std::mutex settingsMutex_;
    StGenSettings settings_;
    std::unique_ptr<BlockFeed> feed_;
};
