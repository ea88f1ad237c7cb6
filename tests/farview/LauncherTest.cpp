#include <gmock/gmock.h>

#include "ProgramBench.h"
#include "farview/launcher/FarviewMain.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/controls/menus/DropList.h"
#include "support/WaitUntil.h"

namespace farview {
namespace {

using namespace nfgui;
using Event = VoDivWindowEvent::Type;

class Launcher : public CProgramBench {
protected:
    void Open(int controlMode, const ConnectionList& items = {}) {
        program.options = "force_bw=1000000";
        CConnectionStore store(program);
        store.items = items;
        ASSERT_TRUE(store.Save({controlMode}));
        launcher = std::make_unique<CFarviewMain>(program);
        ASSERT_TRUE(launcher->Create());
        WorkIn(launcher->GetPhysicalWindow());
    }
    CPageLayoutItem& Get(Item item) { return ItemOf(*launcher, item); }
    Point CentreOf(Item item) {
        return launcher->GetPhysicalWindow().ScreenToWindow(Get(item).GetControl()->GetScreenRect().Centre());
    }
    void ClickOn(Item item) { Click(CentreOf(item)); }
    Point CentreOfRow(int row) {
        return Get(Item::List).GetListControl()->GetCellRect(row).Centre() + Get(Item::List).GetRect().Origin();
    }
    bool IsShown(Item item) { return !Get(item).GetRect().IsEmpty(); }
    bool StatusSays(const char* text) {
        return RunUntil([&] { return Get(Item::Status).GetTextString().find(text) != std::string::npos; });
    }
    ConnectionList GetSaved() {
        Advance(600);
        return CConnectionStore(program).items;
    }

    std::unique_ptr<CFarviewMain> launcher;
};

TEST_F(Launcher, AnEngineIsAddedConnectedAndRememberedByItsTitle) {
    serverSettings.passwords = {kPassword};
    StartEngine();
    Open(-1);
    for (const std::string& text : {std::string("Hilltop"), GetAddress(), std::string("wrong")}) {
        Type(text);
        HitKey(kKeyTab);
    }
    for (int i = 0; i < 4; ++i) HitKey(kKeyTab);
    HitKey(kKeyReturn);
    ASSERT_EQ(GetSaved().size(), 1u) << "added by keyboard alone";
    AnswerBox("Farview - Control Mode", 0);
    ClickOn(Item::Connect);
    EXPECT_FALSE(IsShown(Item::Status));

    Get(Item::ControlMode).GetDropList()->SelectIndex(1);
    ClickOn(Item::Connect);
    EXPECT_TRUE(StatusSays("Access Denied"));
    SavePicture("launcher-denied");
    HitKey(kKeyEscape);
    for (int i = 0; i < 3; ++i) HitKey(kKeyTab);
    Type(kPassword);
    ClickOn(Item::Update);
    DoubleClick(CentreOfRow(0));
    ASSERT_TRUE(RunUntil([&] { return !launcher->GetPhysicalWindow().IsShown(); }));
    EXPECT_TRUE(windows.at(0)->params.remoteDesktop);
    EXPECT_EQ(windows[0]->params.rect, launcher->GetPhysicalWindow().GetWindowRect());

    windows[0]->Report(Event::Reconnect);
    ASSERT_TRUE(RunUntil([&] { return openedCount == 2; }));
    windows.at(0)->Report(Event::NewWindow);
    windows[0]->Report(Event::CloseRequested);
    desktop.RunPending();
    EXPECT_FALSE(launcher->GetPhysicalWindow().IsShown());
    windows.at(0)->Report(Event::CloseRequested);
    EXPECT_TRUE(RunUntil([&] { return server.GetRemoteConnectionCount() == 0; }));
    EXPECT_TRUE(launcher->GetPhysicalWindow().IsShown());
    EXPECT_EQ(GetSaved().at(0).product.Get(0), "Engine 1.2: Hall");
    SavePicture("launcher");
}

TEST_F(Launcher, NoLinkStaysOpenAfterCancellingOrWhenItsWindowFails) {
    StartEngine();
    Open(0, {{.host = GetAddress()}});
    Click(CentreOfRow(0));
    launcher->Send({GM_KEYDOWN, kKeyReturn});
    // The loop stands still, so the launcher has not heard of the connection when it is cancelled.
    ASSERT_TRUE(WaitUntil([&] { return server.GetRemoteConnectionCount() == 1; }));
    launcher->Send({GM_KEYDOWN, kKeyEscape});
    EXPECT_TRUE(RunUntil([&] { return server.GetRemoteConnectionCount() == 0; }));
    EXPECT_EQ(openedCount, 0);

    refusesWindows = true;
    ClickOn(Item::Connect);
    EXPECT_TRUE(StatusSays("ERROR creating user interface."));
    EXPECT_TRUE(RunUntil([&] { return server.GetRemoteConnectionCount() == 0; }));
    ClickOn(Item::Cancel);
    EXPECT_TRUE(IsShown(Item::List));
}

TEST_F(Launcher, EntriesMoveWhileTheButtonIsHeldAndGoOnlyAfterAYes) {
    ConnectionList items;
    for (int i = 0; i < 50; ++i) items.push_back({.host = std::to_string(i)});
    Open(0, items);
    Click(CentreOfRow(0));
    Press(CentreOf(Item::MoveDown));
    Advance(300 + 9 * 125 + 2 * 85);
    Release();
    EXPECT_EQ(GetSaved().at(13).host, "0");

    AnswerBox("Farview - Delete", 0);
    ClickOn(Item::Delete);
    EXPECT_EQ(GetSaved().size(), 50u);
    AnswerBox("Farview - Delete", 1);
    ClickOn(Item::Delete);
    desktop.PressKey(kKeyShift);
    ClickOn(Item::Delete);
    EXPECT_EQ(GetSaved().at(13).host, "15");

    // Another launcher's change arrives, and the selection stays on its entry.
    CConnectionStore other(program);
    other.items.erase(other.items.begin());
    ASSERT_TRUE(other.Save({}));
    Advance(200);
    EXPECT_EQ(Get(Item::List).GetListControl()->GetSelectedIndex(), 12);
}

TEST_F(Launcher, WhatIsTypedAfterClearOverwritesNoEntry) {
    Open(0, {{.host = "studio", .password = kPassword}});
    Click(CentreOfRow(0));
    ClickOn(Item::Clear);
    HitKey(kKeyTab);
    Type("hilltop");
    ClickOn(Item::Update);
    EXPECT_EQ(GetSaved().at(0).host, "studio");
    ClickOn(Item::Add);
    EXPECT_EQ(GetSaved().at(0).host, "hilltop");
    EXPECT_EQ(GetSaved().at(1).password, kPassword);
}

TEST_F(Launcher, InTheTouchLayoutItHasAKeyboardAndAMenuAndKeepsItsPlace) {
    Open(2);
    ClickOn(Item::Host);
    desktop.RunPending();
    ASSERT_TRUE(IsShown(Item::Keyboard) && !IsShown(Item::List));
    SavePicture("launcher-touch");
    Tap(CentreOf(Item::Keyboard));
    EXPECT_EQ(Get(Item::Host).GetTextString().size(), 1u);
    ClickOn(Item::Add);
    desktop.RunPending();
    EXPECT_TRUE(IsShown(Item::List));

    const auto choose = [&](int row) {
        ClickOn(Item::Menu);
        Advance(500);
        const Rect menu = desktop.GetShownWindows().back()->GetRect();
        desktop.MoveMouse({menu.Centre().x, menu.y + 10});
        desktop.MoveMouse({menu.Centre().x, menu.y + 25 + 40 * row});
        desktop.PressMouse();
        desktop.ReleaseMouse();
        Advance(500);
    };
    const Rect rect = {50, 60, 700, 500};
    launcher->GetPhysicalWindow().SetRect(rect);
    choose(2);
    EXPECT_EQ(launcher->GetPhysicalWindow().GetWindowRect(), (Rect{0, 0, 1280, 800}));
    choose(0);
    EXPECT_EQ(launcher->GetPhysicalWindow().GetWindowRect(), rect);

    {
        CConnectionStore other(program);
        other.items.push_back({.host = "b"});
        ASSERT_TRUE(other.Save({2}));
    }
    launcher.reset();
    launcher = std::make_unique<CFarviewMain>(program);
    ASSERT_TRUE(launcher->Create());
    EXPECT_EQ(launcher->GetPhysicalWindow().GetWindowRect(), rect);
    EXPECT_EQ(Get(Item::List).GetListControl()->GetSelectedIndex(), 0);
}

}  // namespace
}  // namespace farview
