#include <random>

#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/edit/TextLines.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class EditBox : public CGuiBench {
protected:
    static constexpr Rect kTall = {20, 20, 240, 120};

    EditBox() {
        OpenWindow();
        params = MakeParams<CEditBoxParams>({20, 20, 240, 30});
    }

    void Create(const std::string& text) {
        params.text = text;
        box = std::make_unique<CEditBox>();
        box->Create(params);
        box->SetFocus();
    }
    // The text with the selection in brackets, or a bar at the caret.
    std::string Marked() const {
        const auto [start, end] = box->GetSelection();
        return start == end ? box->GetText().insert(start, "|") : box->GetText().insert(end, "]").insert(start, "[");
    }
    static std::string NumberedLines(int count) {
        std::string text = "Line 0";
        for (int i = 1; i < count; ++i) text += "\r\nLine " + std::to_string(i);
        return text;
    }
    bool Shows(const CBitmapDC& picture) { return std::ranges::equal(TakeScreenshot().GetBits(), picture.GetBits()); }

    CEditBoxParams params;
    std::unique_ptr<CEditBox> box;
};

TEST_F(EditBox, KeysMoveSelectAndDelete) {
    params.multiLine = true;
    params.rect = kTall;
    Create("one two\r\nx\r\none two three");
    const struct {
        int key;
        unsigned modifiers;
        const char* expected;
    } steps[] = {
        {kKeyRight, kControlBit, "one |two\r\nx\r\none two three"},
        {kKeyDown, 0, "one two\r\nx|\r\none two three"},
        {kKeyDown, 0, "one two\r\nx\r\none |two three"},
        {kKeyEnd, kShiftBit, "one two\r\nx\r\none [two three]"},
        {kKeyLeft, kShiftBit | kControlBit, "one two\r\nx\r\none [two ]three"},
        {'X', kControlBit, "one two\r\nx\r\none |three"},
        {kKeyHome, 0, "one two\r\nx\r\n|one three"},
        {kKeyBackspace, 0, "one two\r\nx|one three"},
        {'Z', kControlBit, "one two\r\nx\r\n|one three"},
        {'Z', kControlBit, "one two\r\nx|one three"},
        {kKeyInsert, kShiftBit, "one two\r\nxtwo |one three"},
        {kKeyBackspace, kControlBit, "one two\r\n|one three"},
        {kKeyLeft, 0, "one two|\r\none three"},
        {kKeyDelete, 0, "one two|one three"},
        {kKeyReturn, kControlBit, "one two\r\n|one three"},
        {'A', kControlBit, "[one two\r\none three]"},
        {kKeyLeft, 0, "|one two\r\none three"},
        {kKeyBackspace, 0, "|one two\r\none three"},
        {kKeyEnd, kControlBit, "one two\r\none three|"},
    };
    for (const auto& step : steps) {
        HitKey(step.key, step.modifiers);
        ASSERT_EQ(Marked(), step.expected);
    }
    Type(" four");
    HitKey('Z', kControlBit);
    EXPECT_EQ(Marked(), "one two\r\none three|");
    EXPECT_THAT(owner.TakeCodes({GM_KEYDOWN, GM_CHAR}), IsEmpty());
}

TEST_F(EditBox, TakesCharactersBeyondAsciiFromKeysAndClipboard) {
    Create("");
    Type("ö€ř");
    desktop.clipboardUtf8 = "ń€ö";
    HitKey('V', kControlBit);
    EXPECT_EQ(box->GetText(), platform::TextFromName("ö€řń€ö"));
    box->CopyAll();
    EXPECT_EQ(desktop.clipboardUtf8, "ö€řń€ö");
}

// One that Windows-1252 lacks has several bytes.
TEST_F(EditBox, LettersStayWhole) {
    const std::string pair = platform::TextFromName("\U0001F3B5"), c = platform::TextFromName("\u010C");
    params.maxLength = 5;
    Create("a" + pair + c + "b");
    HitKey(kKeyEnd);
    HitKey(kKeyLeft);
    HitKey(kKeyLeft);
    EXPECT_EQ(Marked(), "a" + pair + "|" + c + "b");
    HitKey(kKeyBackspace);
    EXPECT_EQ(Marked(), "a|" + c + "b");
    HitKey(kKeyRight);
    Type("xyz");
    EXPECT_EQ(Marked(), "a" + c + "xy|b");

    CTextLines lines;
    const std::string text = "a" + pair + c + "b";
    lines.Break(text, {.width = 1000});
    for (const size_t place : {size_t{0}, size_t{1}, 1 + pair.size(), text.size() - 1, text.size()}) {
        EXPECT_EQ(lines.FindPosition(0, lines.GetX(0, static_cast<int>(place))), static_cast<int>(place));
    }
}

TEST_F(EditBox, PastesWhatFits) {
    const struct {
        bool multiLine, filter;
        int maxLength;
        const char *clipboard, *expected;
    } cases[] = {{true, false, 256, "a\n\nb\n", "a\r\n\r\nb\r\n"},
                 {true, true, 256, "a\r\n\r\n\r\nb\r\n", "a\r\nb"},
                 {false, false, 256, "a\nb", "a"},
                 {false, true, 4, "abcdef", "abcd"},
                 {true, false, 4, "abc\nd", "abc"},
                 {false, false, 4, "", "full"}};
    for (const auto& each : cases) {
        params.multiLine = each.multiLine;
        params.pasteFilter = each.filter;
        params.maxLength = each.maxLength;
        Create("full");
        box->FocusAndSelectAll();
        desktop.clipboardUtf8 = each.clipboard;
        HitKey('V', kControlBit);
        EXPECT_EQ(box->GetText(), each.expected);
    }
}

TEST_F(EditBox, APasswordReachesNeitherClipboardNorScreen) {
    params.password = true;
    Create("WWWWWW");
    const CBitmapDC other = TakeScreenshot();
    box->SetText("secret");
    EXPECT_TRUE(Shows(other));

    desktop.clipboardUtf8 = "untouched";
    box->FocusAndSelectAll();
    for (const int key : {int{'C'}, int{'X'}, int{kKeyInsert}}) HitKey(key, kControlBit);
    HitKey(kKeyDelete, kShiftBit);
    box->CopyAll();
    EXPECT_EQ(desktop.clipboardUtf8, "untouched");
    EXPECT_EQ(box->GetText(), "secret");
}

TEST_F(EditBox, ReportsAnEditAfterAPauseOrWhenTheFocusGoes) {
    Create("");
    Type("a");
    Advance(400);
    Type("b");
    Advance(490);
    EXPECT_THAT(owner.TakeKinds(), IsEmpty());
    Advance(260);
    EXPECT_THAT(owner.TakeKinds(), ElementsAre(CN_TEXTCHANGED, CN_CARETMOVED));

    Type("c");
    HitKey(kKeyTab);
    manager.SetFocusWindow(nullptr);
    EXPECT_THAT(owner.TakeKinds(), ElementsAre(CN_EDITKEY, CN_TEXTCHANGED));
    EXPECT_EQ(box->GetText(), "abc");
}

TEST_F(EditBox, TheCaretBlinksOnlyWhileKeysComeHere) {
    Create("text");
    const CBitmapDC withCaret = TakeScreenshot();
    Advance(540);
    const CBitmapDC without = TakeScreenshot();
    EXPECT_FALSE(Shows(withCaret));
    HitKey(kKeyHome);
    EXPECT_TRUE(Shows(withCaret));

    desktop.SwitchToOtherProgram();
    for (int blink = 0; blink < 2; ++blink) {
        Advance(540);
        EXPECT_TRUE(Shows(without));
    }
}

TEST_F(EditBox, TheMouseSelectsAndScrollsALongLine) {
    const std::string text(200, 'm');
    Create(text);
    Click({100, 35});
    const int clicked = box->GetSelection().start;
    EXPECT_GT(clicked, 3);
    desktop.PressKey(kKeyShift);
    Click({22, 22});
    desktop.ReleaseKey(kKeyShift);
    EXPECT_EQ(box->GetSelection(), (CEditBox::Selection{0, clicked}));

    Press({100, 35});
    MoveTo({330, 80});
    Advance(3000);
    Release();
    EXPECT_EQ(box->GetSelection(), (CEditBox::Selection{clicked, 200}));
    DoubleClick({100, 35});
    EXPECT_EQ(Marked(), "[" + text + "]");
}

TEST_F(EditBox, AReadOnlyTextScrollsByKeysWheelAndSwipe) {
    params.multiLine = params.readOnly = params.swipeScroll = true;
    params.rect = kTall;
    Create(NumberedLines(100));
    MoveTo({100, 60});
    Type("x");
    HitKey(kKeyEnd);
    EXPECT_EQ(box->GetFirstVisibleLine(), 100 - box->GetVisibleLineCount());
    HitKey(kKeyHome);
    TurnWheel(-1);
    HitKey(kKeyDown);
    EXPECT_EQ(owner.notifications.back().kind, CN_FIRSTLINE);
    EXPECT_EQ(owner.notifications.back().value, 4);
    Drag({100, 130}, {100, 30});
    EXPECT_GT(box->GetFirstVisibleLine(), 7);
    EXPECT_EQ(Marked(), "|" + NumberedLines(100));
}

TEST_F(EditBox, TheContextMenuActsAndPassesOnTheOwnersEntries) {
    params.readOnly = true;
    params.extraMenuEntries.resize(1);
    params.extraMenuEntries[0].text = "Save";
    params.extraMenuEntries[0].value = 3;
    Create("text");
    const auto choose = [&](int row) {  // of Copy, Select All and Save
        Click({100, 35}, kRightButton);
        Advance(600);
        const Rect menu = desktop.GetShownWindows().back()->GetRect();
        Click(window.ScreenToWindow({menu.Centre().x, menu.y + menu.height * (2 * row + 1) / 6}));
        Advance(600);
    };
    choose(1);
    choose(0);
    EXPECT_EQ(desktop.clipboardUtf8, "text");
    owner.notifications.clear();
    choose(2);
    ASSERT_EQ(owner.notifications.size(), 1u);
    EXPECT_EQ(owner.notifications[0].kind, CN_SELECTED);
    EXPECT_EQ(owner.notifications[0].secondValue, 3);
}

TEST_F(EditBox, CallbacksSeeKeysAndClicksFirst) {
    CRecordingOwner filter;
    filter.onMessage = [](const WindowMessage& message) { return message.code == GM_CHAR && message.value == 'x'; };
    filter.onNotify = [](CControlNotify& notify) { return notify.kind == CN_MOUSE; };
    params.keyCallback = params.mouseCallback = &filter;
    Create("");
    Type("axb");
    Click({22, 35});
    EXPECT_EQ(Marked(), "ab|");
}

TEST_F(EditBox, MayBeDeletedInAnyNotification) {
    params.multiLine = true;
    for (const NotifyKind kind : {CN_FIRSTLINE, CN_EDITKEY, CN_TEXTCHANGED, CN_CARETMOVED}) {
        Create("");
        owner.onNotify = [&](CControlNotify& notify) {
            if (notify.kind == kind) box.reset();
            return false;
        };
        Type(std::string(200, 'm'));
        HitKey(kKeyReturn);
        Advance(2000);
        EXPECT_FALSE(box);
    }
}

TEST_F(EditBox, RandomEditingKeepsTheLimitAndWholeLineBreaks) {
    constexpr int kKeys[] = {kKeyLeft,   kKeyRight,     kKeyUp,       kKeyDown, kKeyHome,
                             kKeyEnd,    kKeyPageUp,    kKeyPageDown, 'C',      kKeyReturn,
                             kKeyDelete, kKeyBackspace, 'X',          'V',      'Z'};
    params.multiLine = true;
    params.maxLength = 60;
    Create("");
    std::mt19937 random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    for (int step = 0; step < 1500; ++step) {
        if (step % 50 == 0) {
            Rect rect = {20, 20, below(120), below(90)};
            box->Send({GM_SETRECT, 0, &rect});
        }
        if (below(3) == 0) Type(below(2) ? "word " : "W");
        if (below(9) == 0) Drag({20 + below(60), 20 + below(40)}, {below(200), below(200)});
        HitKey(kKeys[below(std::size(kKeys))], below(2) * kShiftBit | below(2) * kControlBit);
        const std::string marked = Marked();
        ASSERT_LE(box->GetText().size(), 60u);
        for (size_t i = 0; i < marked.size(); ++i) ASSERT_EQ(marked[i] == '\r', marked[i + 1] == '\n') << marked;
    }
}

TEST(TextLines, WrapsAtWordsAndCutsOnlyThoseThatAreTooWide) {
    CTypeFace fixedPitch;
    fixedPitch.CreateKind(TypeFaceKind::kFixedPitch);
    CTextLines lines;
    lines.Break("one two   three\r\n\nunbreakable\r\n", {&fixedPitch, fixedPitch.GetTextWidth("12345678"), true});
    std::vector<std::string_view> texts;
    for (int line = 0; line < lines.GetCount(); ++line) texts.push_back(lines.GetText(line));
    EXPECT_THAT(texts, ElementsAre("one two   ", "three", "", "unbreaka", "ble", ""));
    for (int position = 10; position <= 15; ++position) {
        EXPECT_EQ(lines.FindPosition(1, lines.GetX(1, position) - 1), position);
    }
}

}  // namespace
}  // namespace nfgui
