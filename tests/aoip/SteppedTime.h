#pragma once

#include <gtest/gtest.h>

#include "platform/threads/Clock.h"

// Ticks stand still until the test moves them.
class CSteppedTimeTest : public testing::Test {
protected:
    CSteppedTimeTest() { platform::StopTicksForTest(true); }
    ~CSteppedTimeTest() override {
        platform::StopTicksForTest(false);
        platform::SetTickOffsetForTest(0);
    }
    static platform::TickMs Now() { return platform::TickCount(); }
    void Pass(int ms) { platform::SetTickOffsetForTest(passedMs_ += ms); }

private:
    platform::TickMs passedMs_ = 0;
};
