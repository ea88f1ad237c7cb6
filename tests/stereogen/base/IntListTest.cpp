#include <gtest/gtest.h>

#include "stereogen/base/IntList.h"

TEST(IntList, GrowsAndKeepsItsMemory) {
    IntList list(256);
    for (int i = 0; i < 300; ++i) list.push_back(i);
    EXPECT_EQ(list.capacity(), 512);
    for (int i = 0; i < 300; ++i) ASSERT_EQ(list.at(i), i);
    list.clear();
    list.push_back(7);
    EXPECT_EQ(list.count(), 1);
    EXPECT_EQ(list.at(0), 7);
    EXPECT_EQ(list.capacity(), 512);
}
