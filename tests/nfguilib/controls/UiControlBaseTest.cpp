#include <gmock/gmock.h>

#include "nfcommonlib/timers/GuiTimer.h"
#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/UiControlBase.h"

using namespace nfgui;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Fills the face in one colour and remembers where the lamp went.
struct CFlatSkin : CSkinBase {
    static constexpr Pixel kFace = 0x4080C0;
    void DrawElement(const CSkinDrawParams& request) const override {
        if (request.elementId == Element::Lamp) lamp = *request.rect;
        if (request.elementId == Element::Button) request.target->FillRect(*request.rect, kFace);
    }
    mutable Rect lamp;
};

// Carries on after each notification, as real controls do.
struct CClicker : CUiControlBase, CGuiTimer_Handler {
    explicit CClicker(const CUiControlParams& params) {
        Create({params, ControlKind::PushButton});
        timer.SetHandler(this);
    }
    ~CClicker() override {
        if (onFreed) onFreed();
    }
    bool OnMessage(const WindowMessage& message) override {
        if (message.code == GM_LBUTTONDOWN) Act();
        return false;
    }
    void OnGuiTimer(CGuiTimer*) override { Act(); }
    void Act() {
        SetCapture(true);
        Notify({CN_PRESSED});
        history.push_back("still here");
        SetTimer(1, 10);
        if (Redraw()) Present();
        Notify({CN_CLICKED});
    }
    using CUiControlBase::look_;

    CGuiTimer timer;
    std::vector<std::string> history;
    std::function<void()> onFreed;
};

class UiControlBase : public CGuiBench {
protected:
    UiControlBase() {
        skin = std::make_unique<CFlatSkin>();
        OpenWindow();
    }
    std::unique_ptr<CClicker> Make(const Rect& rect) { return std::make_unique<CClicker>(MakeParams(rect)); }
};

TEST_F(UiControlBase, DrawsThroughAllItsParentsAndIsSeenOnlyWhenPresented) {
    CVirtualWindow outer, inner;
    outer.Create({.rect = {100, 100, 100, 100}, .manager = &manager});
    inner.Create({.rect = {10, 10, 50, 50}, .parent = &outer});
    CUiControlParams params = MakeParams({5, 5, 20, 20});
    params.parent = &inner;
    CClicker control(params);
    EXPECT_TRUE(control.Redraw());
    EXPECT_NE(GetShownColour({115, 115}), CFlatSkin::kFace);
    manager.PresentAll();
    EXPECT_EQ(GetShownColour({115, 115}), CFlatSkin::kFace);
    EXPECT_EQ(GetShownColour({134, 134}), CFlatSkin::kFace);
    EXPECT_NE(GetShownColour({114, 115}), CFlatSkin::kFace);
    EXPECT_NE(GetShownColour({135, 134}), CFlatSkin::kFace);
    control.Send({GM_SHOW, 0});
    EXPECT_FALSE(control.Redraw());
}

TEST_F(UiControlBase, PlacesTheIndicator) {
    constexpr FrameLayout kDivided = FrameLayout::HorizontalThreePart;
    const std::tuple<Size, ControlLook, Rect> cases[] = {
        {{12, 12}, {}, {0, 0, 12, 12}},
        {{4, 4}, {}, {-3, -3, 10, 10}},
        {{60, 40}, {}, {14, 4, 32, 32}},
        {{60, 40}, {.stateFlags = DrawFlag::kPressed}, {15, 5, 32, 32}},
        {{20, 60}, {.indicatorAspect = 0.5}, {2, 14, 16, 32}},
        {{20, 60}, {.indicatorAspect = 2}, {2, 22, 16, 16}},
        {{100, 20}, {.labelMode = kDivided, .labelThreshold = 80}, {83, 3, 14, 14}},
    };
    for (const auto& [size, look, expected] : cases) {
        const auto control = Make(Rect::Of(size));
        control->look_ = look;
        control->look_.hasIndicator = true;
        control->Redraw();
        EXPECT_EQ(static_cast<CFlatSkin&>(*skin).lamp, expected);
    }
}

TEST_F(UiControlBase, NotifiesItsTargetElseTheWindowThenTheOwner) {
    CUiControlParams params = MakeParams({0, 0, 20, 20});
    params.userData = 42;
    CClicker plain(params);
    plain.Notify({.kind = CN_CLICKED, .handled = true});
    plain.Notify({CN_CLICKED, 5});
    ASSERT_EQ(owner.notifications.size(), 1u);
    const CControlNotify got = std::exchange(owner.notifications, {})[0];
    EXPECT_EQ(std::tuple(got.value, got.userData, got.kindCode, got.sender),
              std::tuple(5, 42, ControlKind::PushButton, &plain));

    params.userData = kCommandClose;
    CClicker(params).Notify({CN_CLICKED});
    desktop.RunPending();
    EXPECT_THAT(owner.TakeCodes(), ElementsAre(GM_CLOSE));

    auto target = std::make_unique<CRecordingOwner>();
    plain.SetNotifyTarget(target.get());
    plain.Notify({CN_HOLD});
    EXPECT_THAT(target->TakeKinds(), ElementsAre(CN_HOLD));
    target.reset();
    plain.Notify({CN_HOLD});
    EXPECT_THAT(owner.TakeKinds(), IsEmpty());
}

TEST_F(UiControlBase, AsksItsOwnerForHelpAtPointsInside) {
    const auto control = Make({10, 10, 20, 20});
    owner.onNotify = [](CControlNotify& notify) { return notify.data.As<COnlineHelpContent>()->answered = true; };
    COnlineHelpContent help;
    int result = 0;
    const auto ask = [&](Point point) {
        return control->Send({.code = GM_HELPQUERY, .value = PackPoint(point), .data = &help, .result = &result});
    };
    EXPECT_FALSE(ask({5, 15}));
    EXPECT_TRUE(ask({29, 15}));
    EXPECT_EQ(result, 1);
    EXPECT_FALSE(ask({29, 15}));  // answered already
    EXPECT_THAT(owner.TakeKinds(), ElementsAre(CN_HELP));
}

TEST_F(UiControlBase, MayBeDeletedInsideItsOwnNotification) {
    for (const bool byTimer : {false, true}) {
        auto control = Make({10, 10, 20, 20});
        bool isFreed = false;
        control->onFreed = [&] { isFreed = true; };
        owner.onNotify = [&](CControlNotify&) {
            control.reset();
            Advance(5);  // a modal box
            EXPECT_FALSE(isFreed);
            return true;
        };
        if (byTimer) control->timer.Start(50);
        byTimer ? Advance(60) : Press({15, 15});
        EXPECT_TRUE(isFreed);
        EXPECT_THAT(owner.TakeKinds(), ElementsAre(CN_PRESSED));
        EXPECT_FALSE(window.HasMouseCapture());
        EXPECT_NE(GetShownColour({15, 15}), CFlatSkin::kFace);
        Release();
    }
}

}  // namespace
