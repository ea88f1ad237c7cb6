#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/selector/Selector.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

class Selector : public CGuiBench {
protected:
    void SetUp() override { OpenWindow({600, 300}); }
    void Offer(int count, Size size) {
        selector.defaultParams = MakeParams<CSelectorParams>(Rect::At({20, 20}, size));
        list.items.resize(count);
        for (int i = 0; i < count; ++i) {
            list.items[i].text.SetN(2, ("Item " + std::to_string(i)).c_str(), std::to_string(i).c_str());
            list.items[i].value = 100 + i;
        }
        selector.Update(list, true);
    }
    std::vector<std::pair<NotifyKind, intptr_t>> TakeSelections() {
        std::vector<std::pair<NotifyKind, intptr_t>> all;
        for (const CControlNotify& notify : std::exchange(owner.notifications, {})) {
            if (notify.kind != CN_ITEMCLICK) all.emplace_back(notify.kind, notify.value);
        }
        return all;
    }

    CSelectorItemList list;
    CSelector selector;
};

TEST_F(Selector, TakesTheFormThatSuitsItsRoomAndReportsOnceThroughAll) {
    list.states[0].index = 1;
    const struct {
        Size size;
        SelectorMode mode;
    } cases[] = {{{32, 50}, SelectorMode::None},
                 {{500, 90}, SelectorMode::Buttons},
                 {{200, 60}, SelectorMode::List},
                 {{120, 30}, SelectorMode::DropList},
                 {{40, 120}, SelectorMode::List}};
    for (const auto& [size, mode] : cases) {
        Offer(12, size);
        EXPECT_EQ(selector.GetMode(), mode) << size.width;
    }
    EXPECT_THAT(TakeSelections(), ElementsAre(Pair(CN_SELECTIONSET, 101)));
    Offer(12, {200, 60});
    EXPECT_EQ(std::pair(list.listColumns, list.listRows), std::pair(4, 3));

    selector.defaultParams.rect = {0, 0, 300, 90};
    std::vector<int> tops;
    for (const Rect& cell : PlaceGridButtons(selector.defaultParams, {3, 3}, 7, {})) tops.push_back(cell.y / 30);
    EXPECT_THAT(tops, ElementsAre(0, 0, 1, 1, 2, 2, 2));
}

TEST_F(Selector, TheOperatorChoosesInEachForm) {
    Offer(4, {500, 50});
    Drag({80, 45}, {80, 200});
    EXPECT_THAT(TakeSelections(), IsEmpty());
    Click({330, 45});
    selector.Step(-5, true);
    EXPECT_THAT(TakeSelections(), ElementsAre(Pair(CN_SELECTIONMADE, 102), Pair(CN_SELECTIONMADE, 103)));

    Offer(12, {200, 60});
    TakeSelections();
    Click({195, 66});
    EXPECT_THAT(TakeSelections(), ElementsAre(Pair(CN_SELECTIONMADE, 111)));

    Offer(12, {120, 30});
    Click({60, 35});
    Advance(600);
    Click({60, 62});
    EXPECT_THAT(TakeSelections(), ElementsAre(Pair(CN_SELECTIONMADE, 100)));
    EXPECT_EQ(list.GetSelectedItem(), &list.items[0]);
}

TEST_F(Selector, AsksItsOwnerForHelpOnTheItemUnderThePoint) {
    Offer(4, {500, 50});
    COnlineHelpContent help;
    manager.GetTopWindows().SendToAll({GM_HELPQUERY, PackPoint({330, 45}), &help});
    EXPECT_THAT(TakeSelections(), ElementsAre(Pair(CN_HELP, 102)));
}

TEST_F(Selector, ItsListKeepsASelectionForEachState) {
    Offer(4, {500, 50});
    int memory = 1;
    list.states.resize(2);
    list.currentState = &memory;
    list.items[2].text.Identifier = "two";
    EXPECT_TRUE(list.SelectByKey("TWO"));
    EXPECT_FALSE(list.SelectByText("Item"));
    memory = 7;
    EXPECT_TRUE(list.SelectByText("item 3"));
    EXPECT_EQ(list.GetSelectedItemOfState(0)->value, 103);
    EXPECT_EQ(list.GetSelectedItemOfState(1)->value, 102);
    EXPECT_EQ(list.FindByShortText("1"), 1);
}

}  // namespace
}  // namespace nfgui
