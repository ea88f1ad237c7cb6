#include <cmath>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/adjust/ProgressAdjustBar.h"

namespace nfgui {
namespace {

constexpr Rect kBarRect = {50, 100, 200, 30};
constexpr Point kOnBar = {80, 115};

class AdjustBar : public CGuiBench {
protected:
    AdjustBar() {
        OpenWindow();
        params.text = "%.0f %%";
        owner.onNotify = [this](CControlNotify& notify) {
            const auto* info = notify.data.As<CAdjustBarValueInfo>();
            if (info && info->changed) reported.push_back(info->value);
            if (info && info->final) ++finalCount;
            if (notify.kind == CN_CLICKED) clicks.push_back(notify.value);
            return false;
        };
    }

    void Create() {
        bar = std::make_unique<CProgressAdjustBar>();
        bar->Create(params);
    }

    // As a mouse moves: from wherever the cursor is.
    void Push(int pixels, int times, uint32_t pauseMs = 10) {
        for (int i = 0; i < times; ++i) {
            desktop.MoveMouse(GetCursorPos() + Point{pixels, 0});
            Advance(pauseMs);
        }
    }

    bool IsCursorShown() { return Shown(window).cursor.shape != CursorShape::Hidden; }

    CProgressAdjustBarParams params = MakeParams<CProgressAdjustBarParams>(kBarRect);
    std::unique_ptr<CProgressAdjustBar> bar;
    std::vector<float> reported;
    std::vector<intptr_t> clicks;
    int finalCount = 0;
};

TEST(AdjustScale, EveryValueSurvivesItsPosition) {
    for (const AdjustScale& scale : {AdjustScale{}, AdjustScale{-24, 12, 10}, AdjustScale{20, 20000, 1},
                                     AdjustScale{0, 100000, 1}, AdjustScale{-1, 1, 1000}, AdjustScale{0, 7, 1, 100}}) {
        const auto steps = static_cast<float>(scale.steps);
        for (float step = scale.minimum * steps; step <= scale.maximum * steps; ++step) {
            ASSERT_EQ(scale.ValueAt(scale.PositionOf(step / steps)), step / steps) << "up to " << scale.maximum;
        }
    }
}

TEST(AdjustScale, OddInputStaysInRange) {
    const AdjustScale usual;
    EXPECT_EQ(usual.ValueAt(usual.PositionOf(1e30f)), 100);
    EXPECT_EQ(usual.ValueAt(usual.PositionOf(-5)), 0);
    EXPECT_EQ(usual.ValueAt(usual.PositionOf(NAN)), 0);
    const AdjustScale point{3, 3};
    EXPECT_EQ(point.ValueAt(point.PositionOf(8)), 3);
    EXPECT_FALSE(std::signbit(AdjustScale{-10, 10}.ValueAt(-1)));
}

TEST(DragAccelerator, RareMovesAndShiftTakeSmallerSteps) {
    struct Case {
        float pixels;
        uint32_t intervalMs;
        bool fine;
        float stepFactor;
    };
    for (const Case& each : {Case{4, 10, false, 128}, Case{4, 10, true, 12}, Case{-1, 25, false, 32},
                             Case{1, 150, false, 2}, Case{1, 151, false, 1}}) {
        CDragAccelerator accelerator;
        float perPixel = 0;
        for (uint32_t i = 0; i < 30; ++i)
            perPixel = accelerator.AddMove(each.pixels, 1, each.fine, i * each.intervalMs);
        EXPECT_NEAR(perPixel, each.stepFactor * std::log(std::abs(each.pixels) + 0.5f), 0.01) << each.stepFactor;
    }
}

TEST_F(AdjustBar, MouseDragHidesTheCursorAndPutsItBack) {
    Create();
    Press(kOnBar);
    EXPECT_FALSE(IsCursorShown());
    for (int i = 0; i < 100; ++i) desktop.MoveMouse(GetCursorPos() - Point{0, 20});  // past the bar's height
    EXPECT_EQ(bar->GetValue(), 50);
    Push(-40, 100);  // much further than the screen is wide
    EXPECT_EQ(bar->GetValue(), 0);
    Push(5, 30);
    ASSERT_GT(bar->GetValue(), 10);
    desktop.MoveMouse(GetCursorPos() + Point{20, 0});  // and no tick before the release
    Release();

    EXPECT_EQ(reported.back(), bar->GetValue());
    EXPECT_EQ(finalCount, 1);
    EXPECT_TRUE(IsCursorShown());
    EXPECT_EQ(GetCursorPos(), OnScreen(kOnBar));
}

TEST_F(AdjustBar, PointerThatCannotBeParkedDragsDirectly) {
    desktop.ignoresWarps = true;
    Create();
    Press(kOnBar);
    desktop.MoveMouse(GetCursorPos() + Point{1, 50});
    EXPECT_TRUE(IsCursorShown());
    Push(10, 5);
    EXPECT_EQ(bar->GetValue(), 75);  // a quarter of the width
    desktop.PressKey(kKeyShift);
    Push(10, 5);  // the first move is the new anchor
    Release();
    EXPECT_EQ(reported.back(), 77);
}

TEST_F(AdjustBar, RightButtonCancelsADragAndOtherwiseIsReported) {
    params.reportRelease = true;
    params.releaseHistory = 50;
    Create();
    Press(kOnBar);
    Push(5, 20);
    Advance(200);
    ASSERT_GT(reported.back(), 50);
    desktop.PressMouse(kRightButton);
    Release(kRightButton);
    Push(5, 5);
    Release();
    EXPECT_EQ(reported.back(), 50);
    EXPECT_TRUE(IsCursorShown());
    EXPECT_TRUE(clicks.empty());
    EXPECT_EQ(std::ranges::count(owner.TakeKinds(), CN_RCLICK), 0);

    Click(kOnBar, kRightButton);
    EXPECT_EQ(std::ranges::count(owner.TakeKinds(), CN_RCLICK), 1);
}

TEST_F(AdjustBar, TwitchOfALiftingFingerIsUndone) {
    params.releaseHistory = 100;
    params.reportRelease = true;
    Create();
    Point finger = OnScreen(kOnBar);
    const auto slide = [&](int times) {
        for (int i = 0; i < times; ++i) {
            finger.x += 6;
            desktop.MoveFinger(finger);
            Advance(10);
        }
    };
    desktop.PressFinger(finger);
    slide(12);
    Advance(300);
    const float meant = bar->GetValue();
    slide(3);
    ASSERT_GT(meant, 50);
    ASSERT_GT(reported.back(), meant);
    desktop.LiftFinger();
    EXPECT_EQ(reported.back(), meant);
    EXPECT_EQ(clicks, std::vector<intptr_t>{kLongPress | kMovedPress});
}

TEST_F(AdjustBar, DoubleTapRestoresTheValueOnce) {
    params.reportRelease = params.alwaysDirect = true;
    Create();
    const auto sloppyTap = [this] {
        Drag(kOnBar, kOnBar + Point{8, 0});
        Advance(200);
        return bar->GetValue();
    };
    EXPECT_EQ(sloppyTap(), 54);
    EXPECT_EQ(sloppyTap(), 50);
    EXPECT_EQ(reported.back(), 50);
    EXPECT_EQ(sloppyTap(), 54);
    EXPECT_EQ(sloppyTap(), 58);
    EXPECT_EQ(clicks, (std::vector<intptr_t>{0, kDoublePress, 0, kDoublePress}));
}

TEST_F(AdjustBar, WheelAdjustsOrGoesToTheOwner) {
    Create();
    Click(kOnBar);
    TurnWheel(2);
    EXPECT_EQ(reported, std::vector<float>{56});
    bar->GetControlParams().wheelEnabled = false;
    TurnWheel(-1);
    EXPECT_EQ(bar->GetValue(), 56);
    EXPECT_EQ(owner.notifications.back().kind, CN_WHEEL);
    EXPECT_EQ(owner.notifications.back().value, -3);
}

TEST_F(AdjustBar, GrayedOrLockedBarIsNotDragged) {
    for (const WindowCode code : {GM_SETGRAYED, GM_DISABLE}) {
        Create();
        bar->Send({code, 1});
        Press(kOnBar);
        Push(5, 20);
        Release();
        MoveTo(kOnBar);
        TurnWheel(3);
        EXPECT_EQ(bar->GetValue(), 50);
        EXPECT_TRUE(IsCursorShown());
    }
}

TEST_F(AdjustBar, ShowsTheValueAsFillAndAsTheOwnersText) {
    params.text.SetN(2, "Drive %.1f %s%n", "%.0f");  // a format may be hostile
    Create();
    EXPECT_TRUE(bar->GetShownText().Get(0).starts_with("Drive 50.0"));
    const Point probe = {kBarRect.x + 160, kBarRect.y + 8};
    const Pixel empty = GetShownColour(probe);
    bar->SetValue(75);
    EXPECT_EQ(GetShownColour(probe), empty);
    bar->SetValue(85);
    EXPECT_NE(GetShownColour(probe), empty);
    EXPECT_TRUE(reported.empty());

    // An owner that corrects the value inside the report.
    owner.onNotify = [this](CControlNotify& notify) {
        auto& info = *notify.data.As<CAdjustBarValueInfo>();
        info.text = info.value > 90 ? "too much" : "enough";
        if (info.value > 90) bar->SetValue(90);
        return true;
    };
    bar->SetValue(99);
    EXPECT_EQ(bar->GetShownText().Get(0), "enough");
}

TEST_F(AdjustBar, ValueToolTipStandsAboveWhileItIsHeld) {
    params.valueToolTip = true;
    Create();
    Press(kOnBar);
    Advance(100);
    EXPECT_EQ(desktop.GetShownWindows().size(), 1u);
    Push(5, 30);
    ASSERT_EQ(desktop.GetShownWindows().size(), 2u);
    EXPECT_LE(desktop.GetShownWindows().back()->GetRect().Bottom(), bar->GetScreenRect().y);
    Release();
    EXPECT_EQ(desktop.GetShownWindows().size(), 1u);
}

TEST_F(AdjustBar, MayBeDeletedInAnyReportAndGivesTheCursorBack) {
    params.reportRelease = params.valueToolTip = true;
    int reportsToLive = 0;
    for (int lifetime = 1; reportsToLive <= 0; ++lifetime) {
        owner.onNotify = {};
        Create();
        reportsToLive = lifetime;
        owner.onNotify = [&](CControlNotify&) {
            if (--reportsToLive == 0) bar.reset();
            return true;
        };
        Press(kOnBar);
        Push(5, 4, 50);
        Release();
        ASSERT_TRUE(IsCursorShown()) << lifetime;
        ASSERT_FALSE(window.HasMouseCapture());
        ASSERT_EQ(desktop.GetShownWindows().size(), 1u);
    }
}

}  // namespace
}  // namespace nfgui
