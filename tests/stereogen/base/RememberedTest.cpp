#include <random>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/Remembered.h"
#include "stereogen/base/StGenStage.h"

namespace {

// Seven threads take the blocks in turn, as the framework's do. Blocks visit two memories in either order or stay
// away from them, and dawdle at random.
TEST(Remembered, SeesItsVisitorsInBlockOrderWhoeverStaysAway) {
    constexpr uint32_t kBlocks = 1400, kThreads = 7;
    const auto visits = [](uint32_t block, uint32_t memory) { return (block * 2654435761u >> (20 + memory)) % 3 != 0; };
    StGenStage stages;
    Remembered<std::vector<uint32_t>> memories[2];
    const auto work = [&](uint32_t first) {
        std::minstd_rand random(first + 1);
        for (uint32_t block = first; block < kBlocks; block += kThreads) {
            for (const uint32_t m : {block % 2, 1 - block % 2}) {
                if (random() % 4 == 0) std::this_thread::yield();
                if (visits(block, m)) memories[m].visit({&stages.order, block})->push_back(block);
            }
            stages.Finish(block);
        }
    };
    {
        std::vector<std::jthread> threads;
        for (uint32_t t = 0; t < kThreads; ++t) threads.emplace_back(work, t);
    }
    for (const uint32_t m : {0u, 1u}) {
        std::vector<uint32_t> expected;
        for (uint32_t block = 0; block < kBlocks; ++block) {
            if (visits(block, m)) expected.push_back(block);
        }
        EXPECT_EQ(*memories[m].visit({}), expected);
    }
}

}  // namespace
