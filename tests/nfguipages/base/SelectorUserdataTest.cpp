#include <gtest/gtest.h>

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfguilib/controls/selector/SelectorItemList.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"

namespace nfgui {
namespace {

TEST(SelectorUserdata, KeepsEachMemorysChoiceByItsIdentifier) {
    CVirtualPreset_file file;
    CVirtualPreset_section* const section = file.FindOrAddSection("Selectors");
    const auto stored = [&](const char* key) { return CVirtualPreset_item::GetValueText(section->FindItem(key)); };
    section->FindOrAddItemWith("vis_mem0", "RTA");
    section->FindOrAddItemWith("vis_mem1", "gone");

    int memory = 1;
    CSelectorItemList list{.items = {{MakeTitle("Scope", "scope")}, {MakeTitle("Analyser", "rta")}}};
    CSelectorItemList single = list;
    list.states.assign(3, {.index = 0});
    list.currentState = &memory;
    CVoDivSelectorUserdataMgr ties;
    ties.Bind(list, "vis", section);
    EXPECT_EQ(list.states[0].index, 1);
    EXPECT_EQ(list.states[1].index, 0);
    EXPECT_EQ(stored("vis_mem1"), "gone");
    EXPECT_EQ(stored("vis_mem2"), "scope");

    list.states[1].index = list.states[2].index = 1;
    ties.Store(list);
    EXPECT_EQ(stored("vis_mem1"), "rta");
    EXPECT_EQ(stored("vis_mem2"), "scope");

    single.states[0].index = 1;
    ties.Bind(single, "page", section);
    EXPECT_EQ(stored("page"), "rta");
    single.states[0].index = -1;
    ties.StoreAll();
    EXPECT_EQ(stored("page"), "");
}

}  // namespace
}  // namespace nfgui
