#include <atomic>
#include <cstdio>
#include <string>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenLastError.h"

TEST(StGenAssert, CountsFailuresOfManyThreads) {
    constexpr int kThreads = 4, kFailures = 5000;
    static const char* const kTexts[] = {"first check", "second check"};
    StGenTakeFailedAsserts([](const std::string&) {});

    int taken = 0;
    const auto take = [&taken] {
        StGenTakeFailedAsserts([&taken](const std::string& line) {
            int times = 1;
            const auto count = line.find(" (");
            if (count != std::string::npos) std::sscanf(line.c_str() + count, " (%d times)", &times);
            EXPECT_EQ(line.rfind("Quillon Tessaline: ASSERT failed: ", 0), 0u);
            taken += times;
        });
    };
    std::atomic<int> running = kThreads;
    std::vector<std::jthread> threads;
    for (int t = 0; t < kThreads; ++t) {
        threads.emplace_back([&running] {
            for (int i = 0; i < kFailures; ++i) {
                StGenAssert(true, "never seen");
                StGenAssert(false, kTexts[i % 2]);
            }
            --running;
        });
    }
    while (running > 0) take();
    take();
    EXPECT_EQ(taken, kThreads * kFailures);
    EXPECT_NE(StGenLastError().find(" check"), std::string::npos);
}
