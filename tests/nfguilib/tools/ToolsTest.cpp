#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/tools/EnumDisplayMonitors.h"
#include "nfguilib/tools/SpinGear.h"

namespace nfgui {
namespace {

TEST(SpinGear, KeepsTheRemainderUntilTheKnobTurnsBack) {
    const struct {
        bool strict;
        int divisor;
        std::vector<int> increments, steps;
    } cases[] = {{true, 1, {1, 1, 1}, {0, 1, 1}},
                 {false, 1, {1, -1}, {1, -1}},
                 {true, 2, {-1, -1, -1, -1, -1}, {0, 0, -1, 0, -1}},
                 {false, 3, {2, -2, 2, 2, 2}, {0, 0, 0, 1, 1}},
                 {true, 0, {2000, 2000}, {1999, 2000}}};
    for (const auto& each : cases) {
        CSpinGear gear;
        gear.SetStrict(each.strict);
        std::vector<int> steps;
        for (const int increment : each.increments) steps.push_back(gear.Step(increment, each.divisor));
        EXPECT_EQ(steps, each.steps);
    }
}

using Monitors = CGuiBench;

TEST_F(Monitors, AreListedUpToTheWantedOne) {
    const Rect first = {0, 0, 800, 600}, second = first.Moved({800, 0}), third = first.Moved({1600, 0});
    desktop.SetMonitors({{first, first}, {second, second}, {third, third}});
    CEnumDisplayMonitors list;
    EXPECT_TRUE(list.Enumerate({}, 1));
    EXPECT_THAT(list.monitors, testing::ElementsAre(first, second));
}

}  // namespace
}  // namespace nfgui
