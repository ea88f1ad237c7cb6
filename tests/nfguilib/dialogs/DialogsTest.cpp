#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/dialogs/FilePicker.h"
#include "nfguilib/dialogs/FolderView.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/dialogs/TextPopup.h"
#include "nfguilib/text/DrawText.h"
#include "platform/system/Process.h"

namespace nfgui {
namespace {

class Dialogs : public CGuiBench {
protected:
    void SetUp() override {
        OpenWindow();
        request.owner = &window;
    }
    // The user's acts, 200 ms apart. A dialog that outlives them all is ended, so that the test fails and does not
    // hang.
    void Script(std::vector<std::function<void()>> acts) {
        uint32_t atMs = 0;
        for (auto& act : acts) desktop.After(atMs += 200, std::move(act));
        desktop.After(60000, [] { PostQuit(1); });
    }
    std::function<void()> Key(int key) {
        return [this, key] { HitKey(key); };
    }
    std::function<void()> Text(const std::string& text) {
        return [this, text] { Type(text); };
    }

    CGlMessageBoxParams request;
};

TEST_F(Dialogs, AMessageBoxEndsAsItsKeysSay) {
    const struct {
        unsigned flags;
        bool arrows;
        std::vector<int> keys;
        int result;
    } cases[] = {{kBoxWarning, false, {kKeyEscape}, kResultCancel},
                 {kBoxYesNo, false, {kKeyReturn}, kResultYes},
                 {kBoxYesNo | kBoxDefaultSecond, false, {kKeySpace}, kResultNo},
                 {kBoxYesNo, false, {kKeyTab, kKeyReturn}, kResultNo},
                 {kBoxOkCancel, true, {kKeyRight}, kResultOk},
                 {kBoxOkCancel, true, {kKeyReturn}, kResultOk},
                 {kBoxYesNo, true, {kKeyLeft}, kResultNo},
                 {kBoxOk, true, {kKeyRight}, kResultOk}};
    for (const auto& each : cases) {
        CGlMessageBoxParams box = request;
        box.arrowButtons = each.arrows;
        box.SetFromFlags("Text", nullptr, each.flags);
        std::vector<std::function<void()>> acts = {[this] { EXPECT_TRUE(window.IsMouseBlocked()); }};
        for (const int key : each.keys) acts.push_back(Key(key));
        Script(acts);
        EXPECT_EQ(RunGlMessageBox(box), each.result) << &each - cases;
        EXPECT_FALSE(window.IsMouseBlocked());
    }
}

// Such a box may ask whether to take the station off the air.
TEST_F(Dialogs, AKeyThatWasHeldBeforeABoxOpenedAnswersNothing) {
    const struct {
        int key;
        bool arrows, edit;
    } cases[] = {
        {kKeyReturn, false, false}, {kKeySpace, false, false}, {kKeyReturn, false, true}, {kKeyRight, true, false}};
    for (const auto& each : cases) {
        CGlMessageBoxParams box = request;
        box.arrowButtons = each.arrows;
        box.SetFromFlags("Are you sure?", nullptr, kBoxYesNo);
        box.edit = each.edit;
        const auto hold = [&] { desktop.PressKey(each.key); };
        desktop.PressKey(each.key);
        Script({hold, hold, [&] { desktop.ReleaseKey(each.key); }, Key(kKeyEscape)});
        EXPECT_EQ(RunGlMessageBox(box), kResultCancel) << &each - cases;
    }
}

TEST_F(Dialogs, TheSecondClickOfADoubleClickAnswersNothing) {
    request.SetFromFlags("Are you sure?", nullptr, kBoxYesNo);
    request.notifyTarget = &owner;
    CGlMessageBox box;
    box.DoModal(request);
    WorkIn(box.GetPhysicalWindow());
    const Point yes = box.FindItem("button0")->GetRect().Centre();
    Advance(200);
    Click(yes);
    EXPECT_TRUE(owner.notifications.empty());
    Advance(400);
    Click(yes);
    ASSERT_FALSE(owner.notifications.empty());
    EXPECT_EQ(owner.notifications.back().value, kResultYes);
}

TEST_F(Dialogs, APromptReturnsItsTextOnlyWithAButton) {
    request.SetFromFlags("Name", "Save", kBoxOkCancel);
    request.edit = true;
    request.editText = "old";
    Script({Text("Köln"), Key(kKeyReturn)});
    EXPECT_EQ(RunGlMessageBox(request), kResultOk);
    EXPECT_EQ(request.editResult, "K\xF6ln");
    Script({Key(kKeyTab), Key(kKeyTab), Key(kKeyReturn)});
    EXPECT_EQ(RunGlMessageBox(request), kResultCancel);
    EXPECT_EQ(request.editResult, "old");
    Script({Text("x"), Key(kKeyEscape)});
    EXPECT_EQ(RunGlMessageBox(request), kResultCancel);
    EXPECT_EQ(request.editResult, "");
}

TEST_F(Dialogs, ABoxWithATargetCountsDownAndMayBeDeletedByIt) {
    auto box = std::make_unique<CGlMessageBox>();
    request.buttons = {{"Reconnect", 100}};
    request.notifyTarget = &owner;
    request.timeout = 5;
    owner.onNotify = [&](CControlNotify&) {
        box.reset();
        return true;
    };
    EXPECT_EQ(box->DoModal(request), 0);
    EXPECT_EQ(box->FindItem("button0")->GetTextString(), "Reconnect [5]");
    Advance(5950);
    EXPECT_EQ(box->FindItem("button0")->GetTextString(), "Reconnect [0]");
    Advance(300);
    ASSERT_EQ(owner.notifications.size(), 1u);
    EXPECT_EQ(owner.notifications[0].value, 100);
    EXPECT_FALSE(window.IsMouseBlocked());

    request.edit = true;
    box = std::make_unique<CGlMessageBox>();
    box->DoModal(request);
    Advance(200);
    HitKey(kKeyEscape);
    EXPECT_EQ(owner.notifications.back().value, kResultCancel);
}

TEST_F(Dialogs, ABoxNeverSaysYesWhenItEndsByOtherMeans) {
    desktop.refusesWindows = true;
    EXPECT_EQ(RunGlMessageBox(request), kResultClosed);
    EXPECT_FALSE(window.IsMouseBlocked());
    desktop.refusesWindows = false;

    request.text = std::string(600, 'W') + std::string(90, '\n');
    Script({[this] {
        EXPECT_TRUE((Rect{0, 0, 1280, 800}).Contains(desktop.GetShownWindows().back()->GetRect()));
        window.Destroy();
    }});
    EXPECT_EQ(RunGlMessageBox(request), kResultClosed);
    EXPECT_FALSE(desktop.GetExitCode());

    Script({[this] { desktop.LogOut(); }});
    EXPECT_EQ(GlMessageBox("Text", "", kBoxOk), kResultClosed);
    EXPECT_EQ(RunMessageLoop(), 0);
}

TEST_F(Dialogs, AMessageIsWrappedAsItsRoomDemands) {
    request.notifyTarget = &owner;
    request.text = "The backup could not be written to " + std::string(120, 'W') + ".\n\n";
    for (int i = 0; i < 60; ++i) request.text += "word ";
    for (const Rect& panel : {Rect{}, Rect{100, 100, 500, 150}}) {
        request.compact = !panel.IsEmpty();
        request.rect = panel;
        CGlMessageBox box;
        box.DoModal(request);
        const CPageLayoutItem& text = *box.FindItem("text");
        const Size needed = CDrawText::GetTextSize(*text.GetStaticTextBuffer(), text.GetTextString());
        EXPECT_TRUE(Rect::Of(text.GetRect().GetSize()).Contains(Rect::Of(needed)));
        EXPECT_EQ(std::ranges::count(text.GetTextString(), 'W'), 120);
        EXPECT_THAT(text.GetTextString(), testing::EndsWith("word word"));
        SavePicture(request.compact ? "message-panel" : "message-wrapped");
    }
}

TEST_F(Dialogs, AMessageHigherThanTheScreenScrollsByItsKeys) {
    request.notifyTarget = &owner;
    request.text = "First";
    for (int i = 0; i < 100; ++i) request.text += "\nnext";
    CGlMessageBox box;
    box.DoModal(request);
    Advance(200);
    SavePicture("message-scrolled");
    EXPECT_TRUE((Rect{0, 0, 1280, 800}).Contains(box.GetPhysicalWindow().GetWindowRect()));
    const CEditBox& text = *box.FindItem("text")->GetEditBox();
    HitKey(kKeyEnd);
    EXPECT_EQ(text.GetFirstVisibleLine() + text.GetVisibleLineCount(), 101);
    HitKey(kKeyReturn);
    EXPECT_FALSE(owner.TakeKinds().empty());
}

TEST_F(Dialogs, ATextPopupKeepsItsBarWithItsText) {
    CTextPopupParams params;
    params.parentWindow = &window;
    params.touchMode = true;
    for (int i = 0; i < 200; ++i) params.text += "Line\r\n";
    CTextPopup popup;
    popup.Open(params);
    desktop.RunPending();
    WorkIn(popup.GetPhysicalWindow());
    HitKey(kKeyPageDown);
    Advance(1000);
    EXPECT_GT(popup.FindItem("scrollbar")->GetScrollBar()->GetPosition(), 5);

    params.text = "Short";
    popup.Open(params);
    EXPECT_EQ(popup.FindItem("scrollbar")->GetScrollBar()->GetPosition(), 0);
    Click(popup.FindItem("copy")->GetRect().Centre());
    EXPECT_EQ(desktop.clipboardUtf8, "Short");
    Click(popup.FindItem("close")->GetRect().Centre());
    EXPECT_FALSE(popup.IsOpen());
}

class FileDialog : public Dialogs {
protected:
    ~FileDialog() override { EXPECT_TRUE(platform::RemoveFolderTree(root)); }

    const std::string root =
        platform::TempFolder() + "/corvex-picker-" + std::to_string(platform::CurrentProcessId()) + "/";
};

TEST_F(FileDialog, ReturnsOnlyWhatCanBeUsed) {
    ASSERT_TRUE(platform::MakeFolders(root + "sub") && platform::WriteWholeFile(root + "sub/a.zip", "x"));
    CFilePicker picker = {
        .defaultExtension = "zip", .initialPath = root + "gone/b.zip", .filter = "Zip;*.zip", .owner = &window};
    const auto enter = Key(kKeyReturn);

    Script({enter, enter, Key(kKeyEscape)});  // not found, OK
    EXPECT_EQ(picker.Pick(), "");
    Script({Text("sub"), enter, Text("a"), enter});
    EXPECT_EQ(picker.Pick(), root + "sub/a.zip");

    picker.mode = CFilePicker::Mode::Save;
    Script({enter});
    EXPECT_EQ(picker.Pick(), root + "b.zip");
    Script({Text("sub/../sub/a"), enter, enter, Key(kKeyEscape)});  // replace? No is the default
    EXPECT_EQ(picker.Pick(), "");
    Script({Text("sub/a"), enter, Key(kKeyTab), enter});
    EXPECT_EQ(picker.Pick(), root + "sub/a.zip");

    picker.mode = CFilePicker::Mode::Folder;
    Script({Text("sub"), enter});
    EXPECT_EQ(picker.Pick(), root + "sub/");
}

TEST_F(FileDialog, ListsFoldersFirstAndOnlyMatchingFiles) {
    ASSERT_TRUE(platform::MakeFolders(root + "z"));
    for (const char* name : {"a.ZIP", "b.txt", ".c.zip"}) ASSERT_TRUE(platform::WriteWholeFile(root + name, "x"));
    CFolderView view;
    view.SetPattern("*.zip");
    ASSERT_TRUE(view.Open(root));
    EXPECT_THAT(view.GetEntries(), testing::ElementsAre(testing::Field(&platform::FileInfo::name, "z"),
                                                        testing::Field(&platform::FileInfo::name, "a.ZIP")));
    const auto filters = ParseFileFilters("Text;*.txt|Archives;*.zip|All;*.*");
    EXPECT_EQ(ChooseFileFilter(filters, "txt", "/a.b/backup.ZIP"), 1);
    EXPECT_EQ(ChooseFileFilter(filters, "zip", "/a.txt/backup"), 1);
}

}  // namespace
}  // namespace nfgui
