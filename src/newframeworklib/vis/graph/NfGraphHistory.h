#pragma once

#include <cstdint>
#include <span>
#include <vector>

// What a graph stores in place of a measured value. These are the largest codes, so a group that holds one shows it.
enum NfGraphCode : uint16_t {
    kNfGraphMaxValue = 0xFFF9,
    kNfGraphNoValue = 0xFFFA,    // and up to 0xFFFD: nothing was measured
    kNfGraphRequested = 0xFFFE,  // the client has asked the engine for it
    kNfGraphMissing = 0xFFFF     // the client was not watching
};

// Answers the codes of one level in place of its ring.
class CNfGraphLevelSource {
public:
    virtual ~CNfGraphLevelSource() = default;
    virtual uint16_t GetGraphCode(int position) = 0;
};

// The past of one trace as a pyramid of rings that all span the same time. Level 0 has one code for each tick, every
// further level the largest of eight of the level below: a view of any length reads a few codes for each pixel.
//
// An entry of a level is numbered tick / decimation, and stands at that number modulo the level's length. Its owner
// guards it.
class CNfGraphHistory {
public:
    static constexpr int kGroupSize = 8;
    static int GetDecimation(int level) { return 1 << (3 * level); }

    struct Entries {
        int64_t first = 0, end = 0;
    };

    // The length is a multiple of the coarsest decimation.
    CNfGraphHistory(int finestLength, int levelCount);

    // Ticks count from 1. One that does not follow the last leaves all that is older missing.
    void Store(int64_t tick, uint16_t code);

    int GetLevelCount() const { return static_cast<int>(levels_.size()); }
    int GetLength(int level) const { return static_cast<int>(GetLevel(level).ring.size()); }
    int64_t GetNewestTick() const { return newestTick_; }
    Entries GetStored(int level) const;  // whose groups are complete and not yet overwritten
    uint16_t GetCode(int level, int64_t entry) const;

    // The positions first to end - 1 of a ring; empty when they are not all there.
    std::span<uint16_t> GetPositions(int level, int first, int end);

    // --- Idle: no program switches these on ---
    void SetSource(int level, CNfGraphLevelSource* source) { GetLevel(level).source = source; }

private:
    struct Level {
        std::vector<uint16_t> ring;
        uint16_t groupMax = 0;  // of the entry that is being collected
        CNfGraphLevelSource* source = nullptr;
    };
    Level& GetLevel(int level) { return levels_[static_cast<size_t>(level)]; }
    const Level& GetLevel(int level) const { return levels_[static_cast<size_t>(level)]; }
    void ForgetAll();

    std::vector<Level> levels_;
    int64_t newestTick_ = 0;
};
