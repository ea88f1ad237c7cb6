#include <stdexcept>

#include <gtest/gtest.h>

#include "stereogen/base/FrameworkWorkerRecord.h"
#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenLastError.h"

TEST(FrameworkWorkerRecord, MovesOnlyItsAssistThreadToTheProcessorsGiven) {
    const uint64_t allowed = platform::GetThreadAffinity(platform::CurrentThreadId());
    FrameworkWorkerRecord assistant;
    assistant.start_thread();
    assistant.affinity = allowed & -allowed;
    uint64_t masks[2] = {};
    assistant.share([&](int half) { masks[half] = platform::GetThreadAffinity(platform::CurrentThreadId()); });
    EXPECT_EQ(masks[0], allowed);
    EXPECT_EQ(masks[1], assistant.affinity);
}

TEST(FrameworkWorkerRecord, TellsWhatFailedAndGoesOn) {
    FrameworkWorkerRecord assistant;
    assistant.start_thread();
    assistant.share([](int half) {
        if (half == 1) throw std::runtime_error("broken half");
    });
    EXPECT_EQ(StGenLastError(),
              "ProcessingChain Thread (Exception 0xe06d7363 at address 0x0). Offset-info: 0x0: broken half");
    bool has_run = false;
    assistant.share([&](int half) {
        if (half == 1) has_run = true;
    });
    EXPECT_TRUE(has_run);
    StGenClearFaultFlags();
    StGenTakeFailedAsserts([](const std::string&) {});
}
