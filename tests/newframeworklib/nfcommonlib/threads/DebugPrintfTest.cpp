#include <gtest/gtest.h>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

std::string received;
int receivedLength = 0;

void Receive(const char* text, int length) {
    received += text;
    receivedLength = length;
}

TEST(DebugPrintf, CallbackGetsTheBytesAndAtMost1023) {
    DebugPrintf("to nobody\n");
    SetDebugPrintCallback(Receive);
    DebugPrintf("%s", std::string(2000, 'x').c_str());
    EXPECT_EQ(received, std::string(1023, 'x'));
    EXPECT_EQ(receivedLength, 1023);
    received.clear();
    DebugPrintLine("Sm\xF6rg\xE5sbord %i", 7);
    SetDebugPrintCallback(nullptr);
    DebugPrintf("to nobody\n");
    EXPECT_EQ(received, "Sm\xF6rg\xE5sbord 7\n");
}

}  // namespace
