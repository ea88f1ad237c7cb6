#include <random>
#include <set>

#include <gtest/gtest.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguipages/pages/builder/PageGrid.h"

namespace nfgui {
namespace {

// The first group starts without a break, as on a real page.
std::vector<GridEntry> Groups(const std::vector<int>& lengths) {
    std::vector<GridEntry> entries;
    for (const int length : lengths) {
        entries.push_back({.sectionBreak = !entries.empty()});
        entries.resize(entries.size() + length - 1);
    }
    return entries;
}

Size CountColumnsAndRows(const std::vector<Rect>& cells) {
    std::set<int> columns, rows;
    for (const Rect& cell : cells) {
        columns.insert(cell.x);
        rows.insert(cell.y);
    }
    return {static_cast<int>(columns.size()), static_cast<int>(rows.size())};
}

TEST(PageGrid, ChoosesTheKnownShapes) {
    const struct {
        std::vector<int> groups;
        Size area, shape, cell;
    } cases[] = {{{4, 4, 4}, {1000, 500}, {3, 4}, {319, 70}},
                 {{2, 5, 3}, {600, 700}, {2, 8}, {286, 70}},
                 {{12}, {1000, 500}, {3, 5}, {319, 70}}};
    for (const auto& each : cases) {
        const std::vector<Rect> cells = LayOutPageGrid(Groups(each.groups), Rect::Of(each.area), {}, {.margin = 15});
        EXPECT_EQ(CountColumnsAndRows(cells), each.shape) << &each - cases;
        EXPECT_EQ(cells.front().GetSize(), each.cell) << &each - cases;
    }
}

TEST(PageGrid, AGroupStaysInOneColumnOrElseInOneRow) {
    const std::vector<GridEntry> entries = Groups({5, 5, 5});
    for (const auto& [area, isSideways] : {std::pair{Size{1200, 300}, false}, {Size{1200, 96}, true}}) {
        const std::vector<Rect> cells = LayOutPageGrid(entries, Rect::Of(area), {}, {.margin = 6});
        for (const int first : {5, 10}) {
            const Size shape = CountColumnsAndRows({cells.begin() + first, cells.begin() + first + 5});
            EXPECT_EQ(shape, isSideways ? Size(5, 1) : Size(1, 5)) << area.height;
        }
    }
}

TEST(PageGrid, TheTopOfAColumnIsAHeadings) {
    std::vector<GridEntry> entries = Groups({4, 3, 5, 2});
    for (GridEntry& entry : entries) entry.isHeading = entry.sectionBreak;
    entries.front() = {.isHeading = true, .sectionBreak = true};
    const std::vector<Rect> cells = LayOutPageGrid(entries, {0, 0, 900, 400}, {}, {.margin = 15, .headed = true});
    for (size_t i = 0; i < cells.size(); ++i) EXPECT_TRUE(entries[i].isHeading || cells[i].y > cells[0].y) << i;
}

TEST(PageGrid, AnyListFitsAnyPageWithoutOverlap) {
    std::mt19937 random(1);
    const auto upTo = [&](int most) { return static_cast<int>(random() % (most + 1)); };
    for (int round = 0; round < 2000; ++round) {
        std::vector<GridEntry> entries(upTo(30));
        for (GridEntry& entry : entries) entry = {upTo(9) == 0, upTo(1) == 0, upTo(19) == 0, upTo(4) == 0};
        const bool isRoomy = round % 4 != 0;
        const Rect area = isRoomy ? Rect{7, 9, 400 + upTo(1500), 200 + upTo(800)} : Rect{7, 9, upTo(600), upTo(120)};
        CVoDivPageSettings settings;
        settings.touch = upTo(1) == 0;
        const std::vector<Rect> cells = LayOutPageGrid(entries, area, settings, {.margin = 10, .headed = upTo(3) == 0});
        ASSERT_EQ(cells.size(), entries.size());
        for (size_t i = 0; i < cells.size(); ++i) {
            ASSERT_TRUE(cells[i].IsEmpty() ? !isRoomy : area.Contains(cells[i])) << round;
            for (size_t j = 0; j < i; ++j) ASSERT_TRUE(cells[i].Intersection(cells[j]).IsEmpty()) << round;
        }
    }
}

}  // namespace
}  // namespace nfgui
