#include <gtest/gtest.h>

#include "nfcommonlib/data/encodings/Crc32Skip.h"
#include "nfcommonlib/data/numbers/ItemSplit.h"

TEST(ItemSplit, DividesIntoNearlyEqualGroups) {
    using Groups = std::vector<std::pair<int, int>>;
    const struct {
        int items, groups, maximum, threshold;
        Groups expected;
    } cases[] = {
        {10, 0, 4, 4, {{0, 2}, {3, 5}, {6, 9}}}, {4, 0, 4, 8, {{0, 3}}},
        {7, 2, 0, 0, {{0, 2}, {3, 6}}},          {16, 0, 3, 1, {{0, 1}, {2, 4}, {5, 7}, {8, 9}, {10, 12}, {13, 15}}},
        {2, 3, 0, 0, {{0, 0}, {1, 1}}},          {5, 0, 0, 0, {}},
    };
    for (const auto& c : cases) {
        CItemSplit split;
        split.itemCount = c.items;
        split.groupCount = c.groups;
        split.maxGroupSize = c.maximum;
        split.splitThreshold = c.threshold;
        split.Recalculate();
        Groups groups;
        for (int i = 0; i < split.GetGroupCount(); ++i, split.NextGroup()) {
            groups.emplace_back(split.GetFirst(), split.GetLast());
        }
        EXPECT_EQ(groups, c.expected) << c.items;
        EXPECT_EQ(split.GetLast(), -1);
    }
    CItemSplit split;
    split.itemCount = 7;
    split.groupCount = 2;
    split.Recalculate();
    std::vector<bool> steps;
    for (int i = 0; i < 7; ++i) steps.push_back(split.Step());
    EXPECT_EQ(steps, (std::vector<bool>{false, false, true, false, false, false, true}));
}

TEST(Crc32Skip, LeavesOutTheSpan) {
    EXPECT_EQ(Crc32Skip("abc", 3, 0, 0), 0x352441C2u);
    EXPECT_EQ(Crc32Skip("abc", 3, 2, 1), Crc32Skip("ac", 2, 0, 0));
    EXPECT_EQ(Crc32Skip("abc", 3, 2, 100), Crc32Skip("a", 1, 0, 0));
    EXPECT_EQ(Crc32Skip("abc", 3, 9, 1), Crc32Skip("abc", 3, 0, 0));
}
