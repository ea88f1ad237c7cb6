#include <gtest/gtest.h>

#include "stereogen/base/FrameworkWorkerRecord.h"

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
