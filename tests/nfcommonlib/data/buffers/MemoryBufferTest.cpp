#include <array>
#include <climits>

#include <gtest/gtest.h>

#include "nfcommonlib/data/buffers/MemoryBuffer.h"

TEST(MemoryBuffer, GrowsAndKeepsContents) {
    CMemoryBuffer buffer;
    EXPECT_EQ(buffer.Alloc(0), nullptr);
    ASSERT_NE(buffer.Alloc(100), nullptr);
    EXPECT_EQ(buffer.GetData()[99], 0);
    buffer.Fill(7);
    ASSERT_NE(buffer.Alloc(200), nullptr);
    EXPECT_EQ(buffer.GetData()[99], 7);
    EXPECT_EQ(buffer.GetSize(), 200);
    buffer.Reserve(201);
    EXPECT_EQ(buffer.GetSize(), 256);

    CMemoryBuffer roomy;
    roomy.growth = 50;
    const uint8_t* block = roomy.Alloc(100);
    EXPECT_EQ(roomy.Alloc(120), block);
    EXPECT_EQ(roomy.GetSize(), 100);
    EXPECT_EQ(roomy.GetCapacity(), 150);
}

TEST(MemoryBuffer, CopiesAreIndependent) {
    CMemoryBuffer source;
    source.Alloc(10);
    source.Fill(1);
    CMemoryBuffer copy = source;
    source.Fill(2);
    EXPECT_EQ(copy.GetData()[9], 1);
    EXPECT_EQ(CMemoryBuffer(CMemoryBuffer()).GetData(), nullptr);
    copy.Free();
    EXPECT_EQ(copy.GetSize(), 0);
}

TEST(MemoryBufferSet, RowsFollowTheLargestRequest) {
    CMemoryBufferSet set;
    void** table = set.Alloc(8, 2);
    ASSERT_NE(table, nullptr);
    EXPECT_EQ(set.GetRowAs<uint8_t>(1) - set.GetRowAs<uint8_t>(0), 12);
    EXPECT_EQ(set.Alloc(12, 2), table);
    EXPECT_EQ(set.GetRow(2), nullptr);
    EXPECT_EQ(set.GetRow(-1), nullptr);

    // Longer rows must not leave the rows above the request without memory.
    set.Alloc(8, 4);
    set.Alloc(100, 1);
    for (int i = 0; i < 4; ++i) *set.GetRowAs<float>(i) = static_cast<float>(i);
    EXPECT_EQ(*set.GetRowAs<float>(3), 3.0f);

    const std::array<float, 2> left = {1, 2}, right = {3, 4};
    const std::array<const void*, 2> rows = {left.data(), right.data()};
    set.CopyFloats(rows.data(), 2, 2);
    EXPECT_EQ(set.GetRowAs<float>(1)[1], 4.0f);
    EXPECT_EQ(set.Alloc(INT_MAX, 2), nullptr);
    EXPECT_EQ(set.GetRow(0), nullptr);
}
