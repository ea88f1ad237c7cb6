#pragma once

#include <array>
#include <atomic>

#include "stereogen/base/Remembered.h"

// Keeps the blocks in order while several are processed at once: a block enters a stage when the block before it has
// announced a later one. So each stage has one block at a time, and its modules see them all in turn. What stands
// behind an announcement without a wait may run for several blocks at once.
//
// A stage that only some blocks enter must be followed by one that all wait at: else a block that skips it lets its
// successor overtake the one before.
//
// Blocks are known by their number modulo kPositions. At most kPositions - 1 may be under way.
class StGenStage {
public:
    static constexpr int kPositions = 8;

    StGenStage() {
        for (std::atomic<int>& stage : stages_) stage = 0;
        stages_[kPositions - 1] = kDone;
    }

    // Stages rise within a block.
    void Publish(int position, int stage) {
        stages_[position] = stage;
        stages_[position].notify_all();
    }

    void Wait(int position, int stage) {
        std::atomic<int>& predecessor = before(position);
        for (int reached = predecessor; reached <= stage; reached = predecessor) predecessor.wait(reached);
    }

    void WaitPublish(int position, int stage) {
        Wait(position, stage);
        Publish(position, stage);
    }

    // Ends the block of that number. It still waits for its turn when it was given up half way, or the next one would
    // overtake those before it.
    void Finish(uint32_t number) {
        const auto position = static_cast<int>(number % kPositions);
        Wait(position, kDone - 1);
        order.finish(number);
        before(position) = 0;  // for its next block
        Publish(position, kDone);
    }

    BlockOrder order;  // for the finer turns within a stage

private:
    static constexpr int kDone = 99;

    std::atomic<int>& before(int position) { return stages_[(position + kPositions - 1) % kPositions]; }

    std::array<std::atomic<int>, kPositions> stages_;
};
