#include <atomic>
#include <barrier>
#include <thread>

#include <gtest/gtest.h>

#include "newframeworklib/tree/NfBoundRecord.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "support/WaitUntil.h"

namespace {

struct Levels {
    int32_t pilot = 9, drive = 3;
};

struct Block {
    explicit Block(NfApply when)
        : levels(
              "Block", [this](const Levels& values) { Apply(values); }, when) {
        static constexpr NfRow kRows[] = {{.key = "pilot", .max = 100000, .field = NfField<&Levels::pilot>},
                                          {.key = "drive", .max = 100000, .field = NfField<&Levels::drive>}};
        tree.usesVisualisation = false;
        levels.Declarer(tree).Declare(kRows);
        tree.Finalize();
    }
    void Apply(const Levels& values) {
        pilot = values.pilot;
        drive = values.drive;
    }

    std::atomic<int> pilot{0}, drive{0};
    CNfBoundRecord<Levels> levels;
    CNfBuilder tree;
};

TEST(BoundRecord, AppliesWhatWasLoadedAndEveryChange) {
    for (const NfApply when : {NfApply::AtOnce, NfApply::Together}) {
        Block block(when);
        EXPECT_EQ(block.pilot, 9);
        block.tree.FindParameterByName("drive")->SetValue(nullptr, 5);
        EXPECT_TRUE(WaitUntil([&] { return block.drive == 5; }));
    }
}

TEST(BoundRecord, LosesNoChangeOfThreadsThatSetAtOnce) {
    constexpr int kRounds = 2000;
    Block block(NfApply::AtOnce);
    int round = 0, lostRounds = 0;
    std::barrier allSet(2, [&]() noexcept {
        ++round;
        lostRounds += block.pilot != round || block.drive != round;
    });
    const auto set = [&](const char* key) {
        for (int value = 1; value <= kRounds; ++value) {
            block.tree.FindParameterByName(key)->SetValue(nullptr, value);
            allSet.arrive_and_wait();
        }
    };
    std::thread other(set, "pilot");
    set("drive");
    other.join();
    EXPECT_EQ(lostRounds, 0);
}

}  // namespace
