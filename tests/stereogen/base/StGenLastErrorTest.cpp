#include <stdexcept>

#include <gtest/gtest.h>

#include "stereogen/base/StGenLastError.h"

TEST(StGenLastError, KeepsTheFaultOfAThread) {
    StGenClearFaultFlags();
    EXPECT_TRUE(StGenGuardThread("RdsSyncThread", [] {}));
    EXPECT_FALSE(StGenHasFault());
    EXPECT_FALSE(StGenGuardThread("RdsSyncThread", [] { throw std::runtime_error("x"); }));
    EXPECT_TRUE(StGenHasFault());
    EXPECT_EQ(StGenLastError(), "RdsSyncThread (Exception 0xe06d7363 at address 0x0). Offset-info: 0x0: x");

    const StGenFault fault = {
        .code = StGenFault::kAccessViolation, .address = 0x1234567890, .access = 1, .location = 8};
    EXPECT_EQ(StGenFaultFilter("Worker", fault), 1);
    EXPECT_EQ(
        StGenLastError(),
        "Worker (Exception 0xc0000005 at address 0x1234567890, read/write=1, r/w location=0x8). Offset-info: 0x0");
    StGenClearFaultFlags();
}
