#include <gtest/gtest.h>

#include "bassstreaming/block/StreamHealth.h"
#include "bassstreaming/receiver/StreamPlayout.h"
#include "support/AllocationCounter.h"

namespace bassstreaming {
namespace {

constexpr int kRate = 48000, kTarget = 5 * kRate, kPiece = 4096, kBlock = 256;

// A sender with a clock of its own, whose pieces hold the number of their connection.
struct Bench {
    Bench() {
        playout.Create({.rateHz = kRate});
        playout.SetTarget(kTarget);
    }
    void Connect(double burstS, int fullFramesNeeded = kRate * 3 / 4) {
        playout.BeginConnection();
        RunBlock();
        piece.fill(++connection);
        owed = burstS * kRate;
        playout.intake.fullFramesNeeded = fullFramesNeeded;
        playout.intake.steadySpeed = 1;
        playout.intake.isConnected = true;
    }
    void RunBlock() {
        if (playout.intake.isConnected) {
            const int32_t* const channels[] = {piece.data(), piece.data()};
            for (owed += kBlock * speed * playout.GetCorrection(); owed >= kPiece; owed -= kPiece)
                playout.Put(channels, kPiece);
        }
        int32_t left[kBlock], right[kBlock];
        int32_t* const channels[] = {left, right};
        heard = playout.ReadBlock(channels, kBlock) ? right[kBlock - 1] : 0;
        gaps += heard == 0;
    }
    void Run(double seconds) {
        for (int64_t i = 0; i < seconds * kRate / kBlock; ++i) RunBlock();
    }
    double RunUntilHeard(int wanted) {  // seconds; 60 stands for never
        int blocks = 0;
        for (; heard != wanted && blocks < 60 * kRate / kBlock; ++blocks) RunBlock();
        gaps = 0;
        return blocks * double{kBlock} / kRate;
    }
    std::vector<PlayoutEvent> TakeEvents() {
        std::vector<PlayoutEvent> events;
        while (const auto event = playout.TakeEvent()) events.push_back(*event);
        return events;
    }

    CStreamPlayout playout;
    std::array<int32_t, kPiece> piece{};
    double speed = 1, owed = 0;
    int connection = 0, heard = 0, gaps = 0;
};

TEST(StreamPlayout, StartsWhenTheStreamHasProvedItselfAndDropsTheExcess) {
    struct Case {
        const char* name;
        void (*prepare)(CStreamPlayout&);
        double startS;
    };
    const Case cases[] = {{"steady for a second", [](CStreamPlayout&) {}, 1},
                          {"thin stream", [](CStreamPlayout& p) { p.intake.fullFramesNeeded = 3 * kRate; }, 3},
                          {"standby", [](CStreamPlayout& p) { p.SetFillBeforeStart(true); }, 5},
                          {"bursting", [](CStreamPlayout& p) { p.intake.isBursting = true; }, 60},
                          {"slow", [](CStreamPlayout& p) { p.intake.steadySpeed = 0.85F; }, 60},
                          {"slow, hurried", [](CStreamPlayout& p) { p.intake.steadySpeed = 0.85F, p.HurryUp(); }, 0}};
    for (const Case& c : cases) {
        Bench bench;
        bench.Connect(8);
        c.prepare(bench.playout);
        EXPECT_NEAR(bench.RunUntilHeard(1), c.startS, 0.1) << c.name;
        EXPECT_NEAR(bench.playout.GetBufferedSamples(), kTarget, 2 * kPiece) << c.name;
    }
}

TEST(StreamPlayout, HoldsItsFillAgainstAnotherClockWithoutAllocating) {
    for (const double ppm : {-200, 200}) {
        Bench bench;
        bench.speed = 1 + ppm * 1e-6;
        const long allocations = AllocationCount();
        bench.Connect(4);
        bench.RunUntilHeard(1);
        bench.Run(1800);  // unsteered it would be 17000 frames off
        EXPECT_EQ(AllocationCount(), allocations);
        EXPECT_EQ(bench.gaps, 0);
        EXPECT_NEAR(bench.playout.GetFillSamples(), kTarget, 1000);
    }
}

TEST(StreamPlayout, GlidesToANewTarget) {
    for (const int target : {kRate, 6 * kRate}) {
        Bench bench;
        bench.Connect(5);
        bench.RunUntilHeard(1);
        bench.playout.SetTarget(target);
        bench.Run(20);
        EXPECT_NEAR(bench.playout.GetCorrection(), target > kTarget ? 1.005 : 0.995, 1e-6);
        bench.Run(900);
        EXPECT_FALSE(bench.playout.IsCatchingUp());
        EXPECT_NEAR(bench.playout.GetFillSamples(), target, 1000);
        EXPECT_EQ(bench.TakeEvents(), std::vector{PlayoutEvent::Started});
    }
}

TEST(StreamPlayout, PlaysTheBackBufferUntilTheNextConnectionIsReadyOrItEnds) {
    using enum PlayoutEvent;
    Bench bench;
    bench.Connect(5);
    bench.RunUntilHeard(1);
    bench.playout.intake.isConnected = false;
    bench.Connect(3);
    bench.Run(4);
    EXPECT_EQ(bench.gaps, 0);
    EXPECT_EQ(bench.heard, 2);
    EXPECT_EQ(bench.TakeEvents(), (std::vector{Started, Stopped, BackBufferBegan, Started, SwitchedOver}));

    bench.playout.intake.isConnected = false;
    bench.playout.BeginConnection();
    EXPECT_EQ(bench.playout.GetRoom(), 0);  // until a block has turned to the other FIFO
    EXPECT_NEAR(bench.RunUntilHeard(0), 5, 0.2);
    EXPECT_GT(bench.playout.GetRoom(), 5 * kRate);
    EXPECT_EQ(bench.TakeEvents(), (std::vector{Stopped, BackBufferBegan, BackBufferEnded}));
}

TEST(StreamPlayout, KeepsEnoughForAFadeWithTheShortestBuffer) {
    Bench bench;
    bench.playout.SetTarget(1);
    bench.Connect(3);
    bench.RunUntilHeard(1);
    int lowest = kTarget;
    for (int i = 0; i < 60 * kRate / kBlock; ++i) {
        bench.RunBlock();
        lowest = std::min(lowest, bench.playout.GetPlayFillSamples());
    }
    EXPECT_EQ(bench.gaps, 0);
    EXPECT_GT(lowest, 4096 + kBlock);
}

TEST(StreamHealth, StaysInTroubleUntilTheStreamIsBackWithAFullBuffer) {
    CStreamHealth health;
    EXPECT_EQ(health.Check({.rate1sPercent = 45}).size(), 1U);
    EXPECT_TRUE(health.Check({.isPlaying = false, .playFillPercent = 95}).empty());
    EXPECT_TRUE(health.IsInTrouble() && !health.IsPanicking());
    EXPECT_EQ(health.Check({.playFillPercent = 20}).size(), 1U);
    EXPECT_TRUE(health.Check({.playFillPercent = 20}).empty());
    EXPECT_TRUE(health.IsPanicking());
    health.Check({.playFillPercent = 88});
    EXPECT_TRUE(health.IsInTrouble() && !health.IsPanicking());
    health.Check({});
    EXPECT_FALSE(health.IsInTrouble());
}

}  // namespace
}  // namespace bassstreaming
