#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfguipages/fixture/SampleTree.h"
#include "nfmenuguilib/fixture/MenuBench.h"
#include "nfmenuguilib/items/NfMenuItemSelector.h"
#include "nfmenuguilib/items/NfSubMenu_FwkAudio.h"

namespace nfgui {
namespace {

using MenuSelector = CMenuBench;

TEST_F(MenuSelector, FollowsItsListAndStoresWhatIsChosen) {
    CSelectorItemList list{.items = {{MakeTitle("A", "a")}, {MakeTitle("B", "b"), "", true}, {MakeTitle("C", "c")}}};
    CSelectorItemList other{.items = {{MakeTitle("X")}, {MakeTitle("Y")}}, .states = {{.index = 1}}};
    CVirtualPreset_file file;
    CVoDivSelectorUserdataMgr ties;
    ties.Bind(list, "choice", &file);
    auto& selector = root.Add<CNfMenuItemSelector>(MakeTitle("Letter"));
    selector.SetUserdata(&ties);
    Start();
    Keys("+RL");
    EXPECT_EQ(screen.Read(), "Root|>SSS Invalid");
    selector.SetList(&list);
    EXPECT_EQ(screen.Read(), "Root|>Invalid Item");
    Keys("+R++");
    EXPECT_EQ(screen.Read(), "Letter|A|B|>*C");
    Keys("UR");
    EXPECT_EQ(CVirtualPreset_item::GetValueText(file.FindItem("choice")), "c");
    selector.SetList(&other);
    EXPECT_EQ(screen.Read(), "Letter|X|>*Y");
}

void DeclareMonitor(CNfBuilder& builder) {
    static constexpr NfChoiceRow kSources[] = {{"In", 0}, {"Out", 1}, {"Mpx", 2}, {"Aux", 3}};
    static constexpr NfRow kRows[] = {
        {.key = "fwk_audio_sel", .title = "Source", .control = nfmultistring, .choices = kSources},
        {.key = "volume", .title = "Volume: %.0f"},
    };
    for (const NfChoiceRow& source : kSources) {
        const int list = source.value / 3;
        const char* const category = source.value == 2 ? "FM" : "Program";
        builder.NeedLists(list, MakeTitle(list == 0 ? "One" : "Two"));
        builder.GetAudioList(list)->CreateAudioSet(
            {MakeTitle(source.titles), MakeTitle(category, category), source.titles, eNfAudioSet_Stereo, 48000});
    }
    CNfTableDeclarer(builder, nullptr).Declare(kRows);
}

TEST_F(MenuSelector, TheAudioMenuAndItsParameterFollowEachOther) {
    CSampleTree engine{DeclareMonitor};
    CNfParameter& source = engine["fwk_audio_sel"];
    CVirtualPreset_file file;
    bool mayAccessVolume = true;
    const auto mayAccess = [&](const CNfParameter&) { return mayAccessVolume; };
    root.Add<CNfSubMenu_FwkAudio>(engine.builder, source, &file, 0, mayAccess);
    Start();
    Keys("RDDD+");
    EXPECT_EQ(screen.Read(), "Source|Volume: 0||One|Program|>Out");
    EXPECT_EQ(source.GetValue(), 1);
    Keys("U+");
    EXPECT_EQ(source.GetValue(), 2);
    Keys("U+");
    EXPECT_EQ(source.GetValue(), 3);

    source.SetValue(nullptr, 0);
    Advance(1);
    EXPECT_EQ(screen.Read(), "Source|Volume: 0||>One|Program|In");
    source.SetForcedGray(true);
    Keys("+");
    EXPECT_EQ(screen.Read(), "Source|Volume: 0||>One|Program|In");

    mayAccessVolume = false;
    root.ClearPages();
    root.Add<CNfSubMenu_FwkAudio>(engine.builder, source, &file, 0, mayAccess);
    menu.Enter(root);
    Keys("R");
    EXPECT_EQ(screen.Read(), "Source|>One|Program|In");
    root.ClearPages();
}

}  // namespace
}  // namespace nfgui
