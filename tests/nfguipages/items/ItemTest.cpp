#include <thread>

#include <gmock/gmock.h>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfguilib/controls/adjust/ProgressAdjustBar.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguipages/fixture/PageBench.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfguipages/items/VoDivPrioritySelector.h"
#include "nfguipages/pages/builder/PageBuilderWorkers.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

class Items : public CPageBench {
protected:
    void Set(const char* key, const std::string& text) {
        tree[key].SetValueText(nullptr, text);
        desktop.RunPending();
    }
    void ClickInPopup(int row, int rowCount) {
        const Rect menu = desktop.GetShownWindows().back()->GetRect();
        Advance(500);
        Click(window.ScreenToWindow({menu.Centre().x, menu.y + menu.height * (2 * row + 1) / (2 * rowCount)}));
    }
};

TEST_F(Items, EveryTypeFollowsItsParameterAndChangesIt) {
    settings.remoteDesktop = true;  // a drag is then proportional
    Open(Describe("input"));
    EXPECT_EQ(ItemOf("silence").GetMainControl(), nullptr);
    Set("gain", "-7");
    Set("mode", "mono");
    Set("state", "Backup");
    SavePicture("items");
    EXPECT_EQ(ControlOf<CProgressAdjustBar>("gain").GetShownText().Get(0), "Input Gain: -7 dB");
    EXPECT_EQ(ControlOf<CDropList>("mode").GetShownText().Get(0), "Channel Mode: Mono");
    EXPECT_EQ(ControlOf<CDropList>("mode").GetCurrentItem()->toolTip, "Mono");
    EXPECT_EQ(ControlOf<CStaticTextControl>("state").GetTextBuffer().text.Get(0), "State: Backup");

    Drag(CentreOf("gain"), CentreOf("gain") + Point{ItemOf("gain").GetMainControl()->GetSize().width / 4, 0});
    EXPECT_EQ(tree["gain"].GetValue(), 3);
    EXPECT_EQ(ControlOf<CProgressAdjustBar>("gain").GetShownText().Get(0), "Input Gain: 3 dB");
    Click(CentreOf("mode"));
    ClickInPopup(1, 3);
    EXPECT_EQ(tree["mode"].GetValue(), 3);
    TurnWheel(-1);
    EXPECT_EQ(tree["mode"].GetValue(), 3) << "the wheel is the window's business";
    Click(CentreOf("enable"));
    EXPECT_EQ(tree["enable"].GetValue(), 0);
    EXPECT_FALSE(ControlOf<CPushButton>("enable").GetToggleState());

    const std::vector<CNfParameterMultistringItem> fewer = {{MakeTitle("Stereo"), 0}, {MakeTitle("Swapped"), 3}};
    tree["mode"].UpdateMultiStringListTo(&fewer, nullptr);
    desktop.RunPending();
    EXPECT_EQ(ControlOf<CDropList>("mode").GetEntries().GetCount(), 2);
    EXPECT_EQ(ControlOf<CDropList>("mode").GetShownText().Get(0), "Channel Mode: Swapped");
}

TEST_F(Items, WhatIsGreyOrProtectedTakesNoChangeAndTellsWhy) {
    for (const bool touch : {false, true}) {
        if (touch) UseTouch();
        Set("enable", "1");
        Open(Describe("input"));
        Set("enable", "0");
        Drag(CentreOf("gain"), CentreOf("gain") + Point{80, 0});
        Click(CentreOf("mode"));
        EXPECT_EQ(IsPopupShown(), touch);
        EXPECT_EQ(tree["gain"].GetValue(), 0);
        EXPECT_EQ(adjusted, nullptr);
        EXPECT_THAT(ItemOf("gain").GetMainControl()->GetToolTipText(), EndsWith("Grayed out because:\nEnable: Off"));
    }
    tree["delay"].SetProtected(true);
    desktop.RunPending();
    const auto& bar = ControlOf<CProgressAdjustBar>("delay");
    EXPECT_EQ(bar.GetValue(), 0);
    EXPECT_EQ(bar.GetShownText().Get(0), "Delay");
    EXPECT_EQ(bar.GetToolTipText(), "Delay\n\nProtected");
    EXPECT_THAT(PathWithValueOf(tree["delay"]), Not(HasSubstr("500")));
}

TEST_F(Items, AConfirmationIsAskedAsTheParameterWantsIt) {
    const struct {
        int mode, from;
        bool agree, isAsked;
        int to;
    } cases[] = {{0, 0, false, false, 1}, {2, 1, false, true, 1}, {2, 1, true, true, 0},  {3, 1, false, false, 0},
                 {3, 0, false, true, 0},  {4, 1, false, true, 1}, {4, 0, false, false, 1}};
    Open(Describe("input"));
    for (const auto& each : cases) {
        tree["enable"].confirmMode = each.mode;
        Set("enable", std::to_string(each.from));
        if (each.isAsked) AnswerBox(each.agree);
        Click(CentreOf("enable"));
        EXPECT_EQ(std::exchange(questions, {}).size(), size_t{each.isAsked}) << &each - cases;
        EXPECT_EQ(tree["enable"].GetValue(), each.to) << &each - cases;
        EXPECT_EQ(ControlOf<CPushButton>("enable").GetToggleState(), each.to != 0);
    }
}

TEST_F(Items, ACommandRunsUnlessItsPageWentDuringTheQuestion) {
    int runs = 0;
    CGuiParameterWatch watch([&](CNfParameter&, int kind) { runs += kind == NfKind::Command; });
    watch.Watch(&tree["restart"]);
    tree["restart"].confirmMode = kNfConfirmAlways;
    Open(Describe("input"));
    AnswerBox(true);
    Click(CentreOf("restart"));
    AnswerBox(true, [this] { page.reset(); });
    Click(CentreOf("restart"));
    EXPECT_THAT(questions, ElementsAre("Confirmation Required", "Confirmation Required"));
    EXPECT_EQ(runs, 1);
}

TEST_F(Items, ACouplerMovesItsListsAgainstEachOtherAndSpringsBack) {
    settings.remoteDesktop = true;
    Open(Describe("bands"));
    auto& bar = ControlOf<CProgressAdjustBar>("tilt");
    for (const int offset : {5, 10}) {
        Drag(CentreOf("tilt"), CentreOf("tilt") + Point{bar.GetSize().width / 4, 0});
        EXPECT_EQ(ControlOf<CProgressAdjustBar>("band0").GetValue(), 20 + offset);
        EXPECT_EQ(tree["band1"].GetValue(), 20 - offset);
        EXPECT_EQ(bar.GetValue(), 0);
    }
    EXPECT_THAT(ItemOf("band0").GetMainControl()->GetToolTipText(), EndsWith("Backup setting: 20"));

    closedParameter = &tree["band1"];
    Drag(CentreOf("tilt"), CentreOf("tilt") + Point{bar.GetSize().width / 4, 0});
    EXPECT_EQ(tree["band0"].GetValue(), 35);
    EXPECT_EQ(tree["band1"].GetValue(), 10) << "the user may not change it";
}

TEST_F(Items, AnEditBoxWritesOnlyWhatWasTyped) {
    CVoDivPageBuilder& station = Describe("station");
    Open(station);
    SavePicture("texts");
    EXPECT_EQ(ControlOf<CEditBox>("notes").GetText(), "one\r\ntwo");
    ControlOf<CEditBox>("name").FocusAndSelectAll();
    Type("Köln 98.5 FM");
    Set("name", "ELSE");
    EXPECT_EQ(ControlOf<CEditBox>("name").GetText(), "K\xF6ln 98.") << "typing goes on, up to the parameter's length";
    Advance(1000);
    EXPECT_EQ(tree["name"].GetValueText(), "K\xF6ln 98.");

    HitKey(kKeyTab);
    ASSERT_TRUE(ControlOf<CEditBox>("notes").HasFocus());
    Type("0");
    HitKey(kKeyReturn);
    tree["name"].SetValueText(nullptr, "NEWER");  // the box has not heard of it yet
    page.reset();
    EXPECT_EQ(tree["notes"].GetValueText(), "0\none\ntwo");
    EXPECT_EQ(tree["name"].GetValueText(), "NEWER");

    tree["name"].SetProtected(true);
    Open(station);
    EXPECT_EQ(ControlOf<CEditBox>("name").GetText(), "");
    page.reset();
    EXPECT_EQ(tree["name"].GetValueText(), "NEWER");
}

TEST_F(Items, TheContextMenuCopiesAllButAPassword) {
    UseTouch();
    Open(Describe("station"));
    const auto copy = [this](const char* key, int row, int rowCount) {
        Click(CentreOf(key), kRightButton);
        ClickInPopup(row, rowCount);
        return desktop.clipboardUtf8.value_or("");
    };
    EXPECT_EQ(copy("name", 0, 3), "Station Name: RADIO");
    EXPECT_EQ(copy("name", 1, 3), "RADIO");
    EXPECT_THAT(copy("name", 2, 3), EndsWith("/name=RADIO"));
    EXPECT_EQ(copy("secret", 0, 2), "Secret: ********");
    EXPECT_THAT(copy("secret", 1, 2), EndsWith("/secret"));
    EXPECT_THAT(ItemOf("secret").GetMainControl()->GetToolTipText(), Not(HasSubstr("hunter2")));
}

TEST_F(Items, SurviveAStormOfChangesWhilePagesOpenAndClose) {
    constexpr int kChanges = 2000;  // so that the pages get their turn on any machine
    std::atomic<bool> isOver = false;
    std::thread link([&] {
        for (int i = 0; !isOver && i < kChanges; ++i) {
            tree["gain"].SetValue(nullptr, i % 20);
            tree["enable"].SetValue(nullptr, i % 2);
            tree["state"].SetValueText(nullptr, std::to_string(i));
            tree["mode"].RefreshAfterListChange(nullptr);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    });
    StartPageBuilderWorkerThreads(2);
    CVoDivPageBuilder& input = Describe("input");
    for (int i = 0; i < 20; ++i) {
        settings.useWorkers = i % 2 != 0;
        page.reset();
        page = input.CreatePage(pageRect);
        page->SetVisible(true);
        page->Move(pageRect);
        desktop.RunPending();
    }
    StopPageBuilderWorkerThreads();
    isOver = true;
    link.join();
    desktop.RunPending();
    EXPECT_EQ(ControlOf<CProgressAdjustBar>("gain").GetValue(), tree["gain"].GetValue());
    EXPECT_EQ(ItemOf("gain").GetMainControl()->IsDisabled(), tree["enable"].GetValue() == 0);
}

TEST_F(Items, APrioritySelectorShowsItsOwnOrTheChosenParameter) {
    CNfParameterList list;
    for (const char* key : {"gain", "state", "enable"}) list.Add(&tree[key]);
    CVirtualPreset_file file;
    CPageLayout header;
    header.itemTemplate.manager = &manager;
    CVoDivPrioritySelector selector;
    const auto shown = [&](int index, bool hasMore) {
        selector.Init({&header, &list, &settings, this, &file, index});
        selector.Place({20, 20, 240, 40}, hasMore);
        return selector.GetItem() ? selector.GetItem()->GetParameter()->key : "";
    };
    EXPECT_EQ(shown(1, false), "state");
    EXPECT_TRUE(selector.GetButton()->GetRect().IsEmpty());
    EXPECT_EQ(shown(5, false), "");
    EXPECT_EQ(shown(5, true), "enable");
    Click({200, 40});
    EXPECT_EQ(tree["enable"].GetValue(), 0);

    selector.Select(2);
    EXPECT_EQ(file.GetItemCount(), 0);
    selector.Select(1);
    SavePicture("priority-selector");
    EXPECT_EQ(shown(0, true), "state");
    EXPECT_EQ(shown(0, false), "gain");
}

}  // namespace
}  // namespace nfgui
