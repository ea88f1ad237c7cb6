#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "nfcommonlib/threads/Handover.h"

namespace {

// Values arrive whole, in order, and the last one always arrives.
TEST(Handover, TakesTheNewestWholeValue) {
    constexpr int kLast = 20000;
    CHandover<std::vector<int>> handover(std::vector<int>(8, 0));
    std::thread writer([&] {
        for (int i = 1; i <= kLast; ++i) handover.Publish(std::vector<int>(8, i));
    });
    int previous = 0;
    while (previous < kLast) {
        const std::vector<int>& value = handover.Take();
        ASSERT_GE(value[0], previous);
        ASSERT_EQ(value, std::vector<int>(8, value[0]));
        previous = value[0];
    }
    writer.join();
    EXPECT_EQ(handover.Take()[0], kLast);
}

}  // namespace
