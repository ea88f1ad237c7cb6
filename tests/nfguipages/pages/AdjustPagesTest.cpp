#include <gmock/gmock.h>

#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/frames/PageLayoutItem.h"
#include "nfguipages/fixture/PageBench.h"

namespace nfgui {
namespace {

class AdjustPages : public CPageBench {
protected:
    AdjustPages() {
        UseTouch();
        Resize({640, 300});
    }
};

TEST_F(AdjustPages, ButtonsStepByTheRange) {
    const struct {
        int min, max, coarse, medium, fine;
    } cases[] = {{0, 999, 49, 0, 1}, {1000, 0, -50, -8, -1}, {0, 1000, 50, 8, 1}};
    CNfParameter& delay = *(adjusted = &tree["delay"]);
    for (const auto& each : cases) {
        delay.minValue = each.min;
        delay.maxValue = each.max;
        Open(Describe(PageKind::Adjust));
        EXPECT_EQ(page->GetItemCount(), each.medium != 0 ? 3 : 2);
        const auto stepOf = [&](const char* button) {
            const int before = delay.GetValue();
            ClickOn(button);
            return delay.GetValue() - before;
        };
        EXPECT_EQ(stepOf("adjust_normal_plus"), each.coarse);
        EXPECT_EQ(each.medium != 0 ? stepOf("adjust_medium_minus") : 0, -each.medium);
        EXPECT_EQ(stepOf("adjust_fine_plus"), each.fine);
    }
    SavePicture("adjust");
    const int before = delay.GetValue();
    Drag(page->GetItem(2)->GetRect().Centre(), page->GetItem(2)->GetRect().Centre() + Point{100, 0});
    EXPECT_EQ(delay.GetValue(), before + 5);
}

TEST_F(AdjustPages, TwoTapsOpenASliderWhoseLabelTellsBackupOrReason) {
    Open(Describe("basic"));
    Click(CentreOf("loudness"));
    EXPECT_EQ(adjusted, nullptr);
    Advance(1000);
    Tap(CentreOf("loudness"));
    Advance(200);
    Tap(CentreOf("loudness"));
    ASSERT_EQ(page->GetKind(), PageKind::Adjust);
    Advance(1000);
    ClickOn("adjust_normal_plus");
    EXPECT_EQ(Named("label_text").GetTextString(), "Backup setting: 50");

    tree["loudness"].SetForcedGray(true);
    ClickOn("adjust_normal_plus");
    EXPECT_EQ(tree["loudness"].GetValue(), 55);
    EXPECT_THAT(Named("label_text").GetTextString(), testing::StartsWith("Grayed out because: "));
    ClickOn("button_done");
    EXPECT_EQ(page->GetTitle().Get(0), "basic");
}

TEST_F(AdjustPages, ATapLaysTheChoicesOut) {
    Open(Describe("input"));
    Tap(CentreOf("mode"));
    ASSERT_EQ(page->GetKind(), PageKind::Adjust);
    const Rect choices = page->GetItem(0)->GetRect();
    Tap({choices.Right() - 20, choices.Bottom() - 20});
    SavePicture("adjust-choice");
    EXPECT_EQ(tree["mode"].GetValue(), 7);
}

TEST_F(AdjustPages, TextsAreTypedOnTheKeyboardThatSuitsThem) {
    const struct {
        const char* key;
        bool isMasked, isMultiLine;
        OskShift shift;
        const char* result;
    } cases[] = {{"name", false, false, OskShift::Automatic, "RADIO 12"},
                 {"notes", false, true, OskShift::Automatic, "one\ntwo 1234"},
                 {"secret", true, false, OskShift::Small, "hunter2 1234"}};
    Open(Describe("station"));
    SavePicture("touch-texts");
    for (const auto& each : cases) {
        Tap(CentreOf(each.key));
        SavePicture(std::string("entry-") + each.key);
        EXPECT_EQ(Named("edit").GetEditBoxParams()->password, each.isMasked);
        EXPECT_EQ(Named("osk").GetOnScreenKeyboardParams()->multiLine, each.isMultiLine);
        EXPECT_EQ(Named("osk").GetOnScreenKeyboardParams()->initialShift, each.shift);
        Type(" 1234");
        Advance(1000);
        EXPECT_NE(tree[each.key].GetValueText(), each.result);
        HitKey(kKeyReturn);
        EXPECT_EQ(tree[each.key].GetValueText(), each.result);
    }
}

}  // namespace
}  // namespace nfgui
