#include <map>

#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/layout/Proportional.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"

using namespace nfgui;
using testing::Each;
using testing::ElementsAre;
using testing::FieldsAre;

namespace {

// How many cells each row holds, or each column.
std::vector<int> CountBands(const CLayout_SpaceEvenly_Grid& grid, int Rect::*position) {
    std::map<int, int> counts;
    for (int i = 0; !grid.GetCell(i).IsEmpty(); ++i) ++counts[grid.GetCell(i).*position];
    std::vector<int> bands;
    for (const auto& [start, count] : counts) bands.push_back(count);
    return bands;
}

TEST(SpaceEvenly, CellsAndGapsFillTheExtentExactly) {
    for (int height = 1; height <= 2000; ++height) {
        for (int count = 1; count <= 24; ++count) {
            const int gap = count % 5;
            CLayout_SpaceEvenly_Down column({3, 7, 20, height}, count, gap);
            int next = 7;
            for (int i = 0; i < count; ++i) {
                const Rect cell = column.NextCell();
                // At most half a pixel from the exact fraction.
                ASSERT_LE(2 * std::abs((cell.y - 7) * count - i * (height + gap)), count);
                ASSERT_EQ(cell, (Rect{3, next, 20, cell.height}));
                next = cell.Bottom() + gap;
            }
            ASSERT_EQ(next - gap, 7 + height);
        }
    }
}

TEST(SpaceEvenly, SpansCellsAndKeepsThemEqualWithoutAnExactEnd) {
    CLayout_SpaceEvenly_Across row({0, 0, 100, 20}, 3, 10);
    EXPECT_EQ(row.NextTwoCells(), (Rect{0, 0, 63, 20}));
    EXPECT_EQ(row.NextCell(), (Rect{73, 0, 27, 20}));
    row.Init({}, 0, 0);
    EXPECT_EQ(row.GetCell(1), (Rect{37, 0, 26, 20}));
    row.Init({0, 0, 100, 20}, 3, 10, false);
    EXPECT_EQ(row.GetCell(1), (Rect{37, 0, 27, 20}));
}

TEST(SpaceEvenly, GridBalancesItsBandsAndKeepsItsLimits) {
    using Limits = CLayout_SpaceEvenly_GridParams;
    const std::tuple<Size, int, Limits, std::vector<int>> cases[] = {
        {{300, 300}, 7, {}, {2, 2, 3}},
        {{300, 300}, 8, {}, {2, 3, 3}},
        {{300, 300}, 7, {.balance = false}, {3, 3, 1}},
        {{300, 300}, 7, {.columnsFirst = true}, {2, 2, 3}},
        {{600, 100}, 6, {}, {6}},
        {{600, 100}, 6, {.aspect = 4}, {3, 3}},
        {{600, 100}, 6, {.aspect = 1.5, .maxColumns = 3}, {3, 3}},  // only a flatter cell keeps the limit
        {{300, 300}, 9, {.maxRows = 2, .maxColumns = 2, .fixedGrid = true}, {2, 2}},
        {{300, 300}, 0, {}, {}},
        {{300, 0}, 4, {}, {}},
    };
    for (const auto& [size, count, limits, expected] : cases) {
        CLayout_SpaceEvenly_Grid grid;
        grid.Arrange(Rect::Of(size), count, limits);
        EXPECT_EQ(CountBands(grid, limits.columnsFirst ? &Rect::x : &Rect::y), expected) << count;
    }
}

TEST(SpaceEvenly, GridChoosesAgainOnlyForAnotherCountOrRecord) {
    const CLayout_SpaceEvenly_GridParams limits = {.gapAcross = 10, .gapDown = 2};
    CLayout_SpaceEvenly_Grid grid;
    grid.Arrange({0, 0, 200, 200}, 4, limits);
    grid.Arrange({0, 0, 810, 202}, 4, limits);
    EXPECT_EQ(grid.GetCell(3), (Rect{410, 102, 400, 100}));
    grid.Init({0, 0, 800, 200}, 4, 0, 1);
    EXPECT_EQ(grid.GetCell(3), (Rect{600, 0, 200, 200}));
}

TEST(Proportional, SharesByWeight) {
    CLayout_Proportional layout = {.weights = {2, 0, 1}, .rect = {0, 0, 300, 20}, .gap = 10};
    layout.Arrange();
    EXPECT_THAT(layout.cells, ElementsAre(Rect{0, 0, 193, 20}, Rect{}, Rect{203, 0, 97, 20}));
    layout.vertical = true;
    layout.Arrange();
    EXPECT_THAT(layout.cells, ElementsAre(Rect{0, 0, 300, 6}, Rect{}, Rect{0, 16, 300, 4}));
    layout.rect.height = 11;
    layout.Arrange();
    EXPECT_THAT(layout.cells, Each(Rect{}));

    EXPECT_THAT(DistributeLengths({100, 1}, 200, 50), ElementsAre(150, 49));
    EXPECT_THAT(DistributeLengths({0, 0}, 200, 0), ElementsAre(0, 0));
}

TEST(SplitRect, LeavesTheGap) {
    const Rect rect = {10, 0, 100, 50};
    EXPECT_THAT(SplitRectAcrossRatio(rect, 0.5, 4), FieldsAre(Rect{10, 0, 48, 50}, Rect{62, 0, 48, 50}));
    EXPECT_THAT(SplitRectAcross(rect, 30, 4), FieldsAre(Rect{10, 0, 30, 50}, Rect{44, 0, 66, 50}));
    EXPECT_THAT(SplitRectAcrossRight(rect, 30, 4), FieldsAre(Rect{10, 0, 66, 50}, Rect{80, 0, 30, 50}));
    EXPECT_THAT(SplitRectDown(rect, 60, 4), FieldsAre(Rect{10, 0, 100, 60}, Rect{10, 64, 100, -14}));
    EXPECT_THAT(SplitRectDownRatio(rect, 0.2f, 3), FieldsAre(Rect{10, 0, 100, 8}, Rect{10, 11, 100, 39}));
}

}  // namespace
