#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/buttons/RadioButtons.h"
#include "nfguilib/controls/pictures/BitmapControl.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr Rect kRect = {20, 20, 100, 30};
constexpr Point kInside = {40, 30}, kOutside = {200, 200};

class Buttons : public CGuiBench {
protected:
    void SetUp() override { OpenWindow(); }
    std::vector<NotifyKind> TakeKinds() {
        std::vector<NotifyKind> kinds = owner.TakeKinds();
        std::erase(kinds, CN_DRAG);
        return kinds;
    }

    CPushButtonParams params = MakeParams<CPushButtonParams>(kRect);
    std::unique_ptr<CPushButton> button = std::make_unique<CPushButton>();
};

TEST_F(Buttons, APressFollowsThePointerOutAndBack) {
    button->Create(params);
    Press(kInside);
    MoveTo(kOutside);
    MoveTo(kInside);
    Release();
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_PRESSED, CN_PRESSCANCEL, CN_PRESSED, CN_RELEASED, CN_CLICKED));
    Drag(kInside, kOutside);
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_PRESSED, CN_PRESSCANCEL));

    Press(kInside);
    desktop.SwitchToOtherProgram();
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_PRESSED, CN_PRESSCANCEL));
    EXPECT_FALSE(button->GetLook().stateFlags & DrawFlag::kPressed);
}

TEST_F(Buttons, ALatchFlipsOnAClickAndStaysOnAfterAHold) {
    params.buttonMode = ButtonMode::Toggle;
    params.toggleBehaviour = ToggleBehaviour::LocalLatch;
    params.holdTimeMs = 500;
    button->Create(params);
    Click(kInside);
    Advance(1000);
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_CLICKED));
    EXPECT_TRUE(button->GetLook().stateFlags & DrawFlag::kLatched);

    button->SetFocus();
    for (const int key : {kKeySpace, kKeyReturn}) {
        const bool before = button->GetToggleState();
        HitKey(key);
        EXPECT_THAT(TakeKinds(), ElementsAre(CN_CLICKED));
        EXPECT_NE(button->GetToggleState(), before);
    }

    Press(kInside);
    Advance(600);
    Release();
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_HOLD));
    EXPECT_TRUE(button->GetToggleState() && button->IsHoldLatched());
    EXPECT_EQ(button->GetLook().stateFlags & (DrawFlag::kOn | DrawFlag::kLatched), DrawFlag::kOn);
}

TEST_F(Buttons, SpaceFlipsACheckButtonUnlessItIsGrayedOrLocked) {
    params.buttonMode = ButtonMode::Check;
    button->Create(params);
    button->SetFocus();
    HitKey(kKeyReturn);
    EXPECT_FALSE(button->GetToggleState());
    HitKey(kKeySpace);
    EXPECT_TRUE(button->GetToggleState());
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_PRESSED, CN_RELEASED, CN_CLICKED, CN_PRESSED, CN_RELEASED, CN_CLICKED));

    button->Send({GM_SETGRAYED, 1});
    HitKey(kKeySpace);
    EXPECT_TRUE(button->GetToggleState());
    TakeKinds();
    button->Send({GM_DISABLE, 1});
    HitKey(kKeySpace);
    EXPECT_THAT(TakeKinds(), IsEmpty());
}

TEST_F(Buttons, LockedInMidPressTheyReportNeitherHoldNorClick) {
    params.holdTimeMs = 500;
    button->Create(params);
    Press(kInside);
    button->Send({GM_DISABLE, 1});
    Advance(600);
    Release();
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_PRESSED, CN_PRESSCANCEL));

    button->Send({GM_DISABLE, 0});
    button->SetFocus();
    desktop.PressKey(kKeySpace);
    button->Send({GM_DISABLE, 1});
    desktop.ReleaseKey(kKeySpace);
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_PRESSED, CN_PRESSCANCEL));
}

TEST_F(Buttons, MayBeDeletedInEachOfTheirNotifications) {
    for (const NotifyKind fatal : {CN_PRESSED, CN_DRAG, CN_RELEASED, CN_CLICKED}) {
        button = std::make_unique<CPushButton>();
        button->Create(params);
        owner.onNotify = [&](CControlNotify& notify) {
            if (notify.kind == fatal) button.reset();
            return false;
        };
        Drag(kInside, kInside + Point{8, 0}, 1);
        EXPECT_EQ(owner.TakeKinds().back(), fatal);
        EXPECT_FALSE(window.HasMouseCapture());
    }
}

TEST_F(Buttons, ARadioGroupKeepsOneSelected) {
    auto group = MakeParams<CRadioButtonsParams>({0, 0, 400, 300});
    group.allowDeselect = true;
    CRadioButtons radio;
    radio.Create(group);
    params.buttonMode = ButtonMode::Toggle;
    radio.AddButton(params);
    params.rect.y = 100;
    radio.AddButton(params);
    radio.SetSelection(1);

    Press(kInside);
    EXPECT_TRUE(radio.GetButton(0)->GetToggleState() && radio.GetButton(1)->GetToggleState());
    Release();
    EXPECT_EQ(radio.GetSelection(), 0);
    EXPECT_FALSE(radio.GetButton(1)->GetToggleState());
    Click(kInside);
    EXPECT_EQ(owner.notifications.back().value, -1);
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_CHOICE, CN_CHOICE));
}

TEST_F(Buttons, APictureIsFittedAndTakesPressesOnlyWhereItIsOpaque) {
    CBitmapDC red({60, 60}), blue({60, 60});
    red.Clear(0xFFFF0000);
    blue.Clear(0xFF0000FF);
    auto picture = MakeParams<CBitmapControlParams>(kRect);
    picture.image = &red;
    picture.pressedImage = &blue;
    picture.trackImageRect = true;
    picture.imageRect = {20, 20, 20, 20};
    Rect tracked;
    owner.onNotify = [&](CControlNotify& notify) {
        if (notify.kind == CN_IMAGERECT) tracked = *notify.data.As<Rect>();
        return false;
    };
    CBitmapControl control;
    control.Create(picture);
    EXPECT_EQ(tracked, (Rect{45, 10, 10, 10}));
    control.GetControlParams().trackImageRect = false;
    TakeKinds();

    Click(kInside);
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_LBUTTONUP));
    Press(kRect.Centre());
    EXPECT_EQ(GetShownColour(kRect.Centre()), 0x0000FFu);
    Release();
    EXPECT_EQ(GetShownColour(kRect.Centre()), 0xFF0000u);
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_PRESSED, CN_LBUTTONDOWN, CN_LBUTTONUP, CN_CLICKED, CN_RELEASED));
}

TEST_F(Buttons, APlainPictureReportsEveryPress) {
    CBitmapControl control;
    control.Create(MakeParams<CBitmapControlParams>(kRect));
    Drag(kInside, kOutside);
    Click(kInside);
    EXPECT_THAT(TakeKinds(), ElementsAre(CN_PRESSED, CN_LBUTTONDOWN, CN_PRESSED, CN_LBUTTONDOWN, CN_LBUTTONUP));
}

TEST_F(Buttons, ALabelShowsItsTwoTextsInTheColoursOfItsState) {
    auto label = MakeParams<CStaticTextControlParams>(kRect);
    label.textBuffer.text = "";
    label.transparent = label.fillBackground = label.highlightLook = label.grayed = true;
    label.fillColour = 0x123456;
    CStaticTextControl control;
    control.Create(label);
    const auto countInk = [&](int x) {
        const CBitmapDC half = TakeScreenshot(Rect::At(OnScreen({x, kRect.y}), {kRect.width / 2, kRect.height}));
        return std::ranges::count_if(half.GetBits(), [](Pixel pixel) { return (pixel & 0xFFFFFF) != 0x123456; });
    };
    control.SetTexts({}, "dB");
    EXPECT_EQ(countInk(kRect.x), 0);
    EXPECT_GT(countInk(kRect.Centre().x), 0);
    EXPECT_EQ(control.GetTextBuffer().textColour, skin->GetColours().text.dimmed.text);
}

}  // namespace
}  // namespace nfgui
