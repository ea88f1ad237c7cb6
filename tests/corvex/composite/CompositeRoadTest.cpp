#include <gtest/gtest.h>

#include "corvex/composite/CompositeRoad.h"

namespace {

TEST(CompositeRoad, GetsMoreTimeOnceForABurstOfLateBlocks) {
    constexpr int kRate = 48000, kBlock = 480;
    CCompositeRoad road;
    road.SetUp(kRate, false);
    road.Restart(kBlock);
    const int usual = road.GetLatencyFrames();
    road.OnSecond();
    for (int i = 0; i < kRate / kBlock; ++i) {  // its thread has not started, so no composite comes
        ASSERT_TRUE(road.BeginBlock(kBlock));
        road.CommitInput();
        road.TakeOutput();
    }
    road.OnSecond();
    const int raised = road.GetLatencyFrames();
    EXPECT_GT(raised, usual);
    for (int i = 0; i < 10; ++i) road.OnSecond();
    EXPECT_EQ(road.GetLatencyFrames(), raised);
}

}  // namespace
