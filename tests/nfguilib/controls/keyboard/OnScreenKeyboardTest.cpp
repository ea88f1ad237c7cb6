#include <set>

#include <gmock/gmock.h>

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

class OnScreenKeyboard : public CGuiBench {
protected:
    OnScreenKeyboard() {
        OpenWindow({820, 400});
        boxParams = MakeParams<CEditBoxParams>({10, 10, 800, 30});
        boxParams.text = "";
        params = MakeParams<COnScreenKeyboardParams>({10, 50, 800, 250});
        params.editBox = box.get();
    }

    void Create() {
        keyboard = std::make_unique<COnScreenKeyboard>();
        boxParams.notifyTarget = keyboard.get();
        box->Close();
        box->Create(boxParams);
        keyboard->Create(params);
    }
    CListControl& Keys() { return keyboard->GetList(); }
    Point At(int index) { return Keys().GetCellRect(index).Centre() + params.rect.Origin(); }
    Point At(const std::string& label) { return At(Keys().FindItemByText(label)); }
    void TapKeys(std::initializer_list<const char*> labels) {
        for (const char* label : labels) {
            ASSERT_GE(Keys().FindItemByText(label), 0) << label;
            Tap(At(label));
            Advance(100);
        }
    }

    CEditBoxParams boxParams;
    COnScreenKeyboardParams params;
    std::unique_ptr<CEditBox> box = std::make_unique<CEditBox>();
    std::unique_ptr<COnScreenKeyboard> keyboard;
};

TEST(OskBoard, EveryBoardHasAllLettersAndKeysThatDoNotOverlap) {
    constexpr Rect kArea = {0, 0, 600, 300};
    for (int layout = 0; layout < 6; ++layout) {
        for (unsigned options = 0; options < 32; ++options) {
            SCOPED_TRACE(testing::Message() << "layout " << layout << ", options " << options);
            COnScreenKeyboardParams params;
            params.multiLine = options & 1;
            params.showAbort = options & 2;
            params.hideDone = options & 4;
            const OskState state{
                .layout = OskLayout{layout}, .isWordStart = bool(options & 8), .isCompact = options >= 16};
            const std::vector<OskRow> rows = BuildOskRows(state, params);
            std::set<std::string> labels;
            for (const OskRow& row : rows) {
                for (const OskKey& key : row) labels.insert(key.label.GetShortest());
            }
            for (int i = 0; i < 26; ++i) EXPECT_TRUE(labels.contains({char((state.isWordStart ? 'A' : 'a') + i)}));
            EXPECT_EQ(labels.contains("Ok"), !params.hideDone);

            const std::vector<Rect> keys = PlaceOskKeys(rows, kArea, 2);
            for (size_t i = 0; i < keys.size(); ++i) {
                ASSERT_TRUE(kArea.Contains(keys[i]) && keys[i].width > 20);
                for (size_t k = 0; k < i; ++k) ASSERT_TRUE(keys[i].Intersection(keys[k]).IsEmpty());
            }
        }
    }
}

TEST_F(OnScreenKeyboard, EveryCharacterKeyTypesWhatItShows) {
    params.initialShift = OskShift::Small;
    params.preview = false;
    for (const OskLayout layout : {OskLayout::Azerty, OskLayout::Fitaly}) {
        for (const OskPage page : {OskPage::Letters, OskPage::Numbers, OskPage::Accents, OskPage::Symbols}) {
            params.defaultLayout = layout;
            params.initialPage = page;
            Create();
            for (int index = 0; index < Keys().GetItemCount(); ++index) {
                const std::string label = Keys().GetItem(index)->GetColumnText(0).Get(0);
                if (label.size() != 1) continue;
                Tap(At(index));
                ASSERT_EQ(box->GetText(), label);
                Create();
            }
        }
    }
}

TEST_F(OnScreenKeyboard, CapitalsFollowTheWordsAndTheShiftKey) {
    Create();
    TapKeys({"k",   "Acc", "\xF6", "l",   " ", "f", "Abc", "m",   "x", "Abc",
             "Abc", "a",   "b",    "123", "1", "2", "ABC", "ABC", " ", "c"});
    EXPECT_EQ(box->GetText(), "K\xF6l FMxAB12 c");

    Create();
    box->SetText(platform::TextFromName("Ł"));
    box->MoveCaretToTextEnd();
    keyboard->RefreshAutoShift();
    TapKeys({"o"});
    EXPECT_EQ(box->GetText(), platform::TextFromName("Ło"));
}

TEST_F(OnScreenKeyboard, ABouncingTouchTypesOnceAndDeletesNothingElse) {
    Create();
    const auto bounce = [&](Point key) {
        Tap(key);
        Advance(20);
        Tap(key);
        Advance(100);
    };
    bounce(At("a"));
    TapKeys({"Acc"});
    bounce(At("\xF6"));
    bounce(At("Abc"));
    EXPECT_EQ(box->GetText(), "A\xF6");
}

TEST_F(OnScreenKeyboard, BackspaceRepeatsUntilTheFingerLeavesIt) {
    constexpr int kBackspace = 11;
    Create();
    box->TypeText("0123456789");
    Tap(At(kBackspace));
    EXPECT_EQ(box->GetText(), "012345678");
    Advance(100);
    Press(At(kBackspace));
    Advance(500);
    Release();
    EXPECT_EQ(box->GetText(), "012345");
    Advance(600);
    Press(At(kBackspace));
    desktop.SwitchToOtherProgram();
    Advance(1000);
    EXPECT_EQ(box->GetText(), "012345");
}

TEST_F(OnScreenKeyboard, PreviewsAHeldCharacterUnlessItIsForAPassword) {
    for (const bool password : {false, true}) {
        boxParams.password = password;
        Create();
        Press(At("g"));
        EXPECT_EQ(desktop.GetShownWindows().size(), password ? 1u : 2u);
        MoveTo({5, 390});
        Release();
        EXPECT_EQ(desktop.GetShownWindows().size(), 1u);
        EXPECT_EQ(box->GetText(), "");
    }
}

TEST_F(OnScreenKeyboard, KeepsItsLayoutAndTheUnlockingInTheSettingsFile) {
    const std::string folder =
        platform::TempFolder() + "/corvex-keyboard-" + std::to_string(platform::CurrentProcessId());
    ASSERT_TRUE(platform::MakeFolders(folder));
    params.settingsFile = folder + "/keyboard.ini";
    params.defaultLayout = OskLayout::Dvorak;
    WritePrivateProfileInt("OSK", "OskLanguage", 17, params.settingsFile);
    Create();
    TapKeys({"DV", "A-Z", "EN"});
    EXPECT_EQ(ReadProfileInt(params.settingsFile, "OSK", "OskLanguage", -1), 1);
    box->SetText("Mevrok");
    TapKeys({"Ok"});
    EXPECT_EQ(box->GetText(), "");
    EXPECT_TRUE(owner.notifications.empty());
    Create();
    TapKeys({"Fitaly", "EN", "FR", "DE", "DV", "A-Z", "Fitaly"});
    EXPECT_TRUE(platform::RemoveFolderTree(folder));
}

TEST_F(OnScreenKeyboard, DoneAndAbortReachAnOwnerThatDeletesIt) {
    params.showAbort = true;
    params.initialKey = "EN";
    std::vector<intptr_t> results;
    owner.onNotify = [&](CControlNotify& notify) {
        results.push_back(notify.value);
        keyboard.reset();
        return true;
    };
    Create();
    TapKeys({"Abort"});
    Create();
    box->SetFocus();
    HitKey(kKeyReturn);
    Create();
    keyboard->MoveFocus(-1 - 2 * Keys().GetItemCount());
    keyboard->PressFocusedKey();
    EXPECT_THAT(results, testing::ElementsAre(kOskAbort, kOskDone, kOskDone));
}

}  // namespace
}  // namespace nfgui
