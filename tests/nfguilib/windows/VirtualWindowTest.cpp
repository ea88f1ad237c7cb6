#include <map>
#include <thread>

#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/UiControlBase.h"

using namespace nfgui;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class VirtualWindow : public CGuiBench {
protected:
    // Writes what it is told into the story, as "name:word ".
    struct CProbe : CTitleBarWindow {
        bool OnMessage(const WindowMessage& message) override {
            static const std::map<WindowCode, std::string> kWords = {
                {GM_MOUSEENTER, "enter"}, {GM_MOUSELEAVE, "leave"}, {GM_MOUSEHOVER, "hover"}, {GM_CAPTURELOST, "lost"},
                {GM_LBUTTONDOWN, "down"}, {GM_LBUTTONUP, "up"},     {GM_REDRAW, "redraw"},    {GM_FOCUS, "focus"},
                {GM_TIMER, "timer"},      {GM_CHAR, "char"},        {GM_MOUSEWHEEL, "wheel"}};
            if (const auto* text = message.data.As<CStringAbbr>()) title = text->Variants;
            if (!kWords.contains(message.code)) return false;
            *story += name + ":" + kWords.at(message.code);
            if (!message.IsMouseButton() && message.value != 0) *story += std::to_string(message.value);
            const auto* wheel = message.data.As<WheelRecord>();
            const Point at = wheel ? wheel->position : message.GetPosition();
            if (wheel || message.IsMouseButton()) *story += "@" + std::to_string(at.x) + "," + std::to_string(at.y);
            *story += " ";
            return true;
        }
        void SetBackgrounds(const CBitmapDC& active, const CBitmapDC&) override { backgroundSize = active.GetSize(); }

        std::string* story = nullptr;
        std::vector<std::string> title;
        Size backgroundSize;
    };

    VirtualWindow() { OpenWindow(); }

    CProbe& Add(const std::string& name, const Rect& rect, CVirtualWindow* parent = nullptr) {
        CProbe& probe = *probes.emplace_back(std::make_unique<CProbe>());
        probe.name = name;
        probe.story = &story;
        probe.Create({.rect = rect, .parent = parent, .manager = &manager});
        return probe;
    }
    std::string TakeStory() { return std::exchange(story, ""); }

    std::string story;
    std::vector<std::unique_ptr<CProbe>> probes;
};

TEST_F(VirtualWindow, RoutesTheMouseToTheInnermostOldestWindow) {
    CProbe& frame = Add("frame", {100, 100, 200, 100});
    CProbe& a = Add("a", {10, 10, 50, 50}, &frame);
    Add("b", {70, 10, 50, 50}, &frame);
    Click({115, 112});
    EXPECT_EQ(TakeStory(), "frame:enter a:enter a:down@5,2 a:up@5,2 ");
    MoveTo({175, 112});
    MoveTo({5, 5});
    EXPECT_EQ(TakeStory(), "a:leave b:enter b:leave frame:leave ");

    Add("late", {100, 100, 200, 100});
    a.Send({GM_DISABLE, 1});
    owner.messages.clear();
    Click({115, 112});
    EXPECT_EQ(TakeStory(), "frame:enter late:enter a:enter ");
    a.Send({GM_SHOW, 0});
    desktop.PressMouse();
    EXPECT_EQ(TakeStory(), "a:leave frame:down@15,12 ");
    EXPECT_THAT(owner.TakeCodes(), IsEmpty());
}

TEST_F(VirtualWindow, AControlIsLeftAndEnteredAgainWithThePhysicalWindow) {
    Add("a", {0, 0, 50, 50});
    for (const int x : {5, -5, 5}) MoveTo({x, 5});
    EXPECT_EQ(TakeStory(), "a:enter a:leave a:enter ");
}

TEST_F(VirtualWindow, TheCaptureHoldsTheMouseUntilItIsReleasedOrLost) {
    CProbe& a = Add("a", {10, 10, 50, 50}, &Add("frame", {100, 100, 200, 100}));
    Add("b", {0, 0, 50, 50});
    const auto grab = [&] {
        Press({120, 120});
        a.SetCapture(true);
        story.clear();
    };
    grab();
    MoveTo({5, 5});
    TurnWheel(1);
    MoveTo({-20, 5});
    Advance(20);
    Release();
    EXPECT_EQ(TakeStory(), "a:wheel3@-105,-105 a:up@-130,-105 ");
    a.SetCapture(false);
    EXPECT_EQ(TakeStory(), "a:leave frame:leave ");

    const std::function<void()> endings[] = {[&] { desktop.SwitchToOtherProgram(); }, [&] { a.SetDisabled(true); }};
    for (const auto& ending : endings) {
        grab();
        ending();
        Release();
        EXPECT_THAT(TakeStory(), testing::StartsWith("a:lost "));
        EXPECT_FALSE(window.HasMouseCapture());
    }
    grab();
    a.Destroy();
    EXPECT_FALSE(window.HasMouseCapture());
}

TEST_F(VirtualWindow, KeysAndTheWheelFollowTheFocus) {
    CProbe& a = Add("a", {0, 0, 50, 50});
    CProbe& b = Add("b", {10, 10, 50, 50}, &Add("frame", {100, 100, 200, 100}));
    owner.onMessage = [&](const WindowMessage& message) {
        if (message.code == GM_FOCUSCHANGED) {
            story += (message.value ? "+" : "-") + message.data.As<CVirtualWindow>()->name + " ";
        }
        return false;
    };
    MoveTo({5, 5});
    TurnWheel(1);
    a.SetFocus();
    b.SetFocus();
    Type("A");
    TurnWheel(-1);
    probes.pop_back();
    Type("B");
    EXPECT_EQ(TakeStory(), "a:enter +a a:focus1 -a a:focus2 +b b:focus1 b:char65 b:wheel-3@-105,-105 -b ");
}

TEST_F(VirtualWindow, RedrawsParentsFirstAndDestroysChildrenWithThem) {
    CProbe& frame = Add("frame", {0, 0, 100, 100});
    CProbe& hidden = Add("hidden", {0, 0, 10, 10}, &frame);
    CProbe& inner = Add("inner", {0, 0, 10, 10}, &hidden);
    Add("b", {0, 0, 10, 10}, &frame);
    hidden.Send({GM_SHOW, 0});
    frame.Send({GM_REDRAW, 1});
    EXPECT_EQ(TakeStory(), "frame:redraw1 b:redraw ");
    probes.front().reset();
    EXPECT_FALSE(inner.IsCreated());
}

TEST_F(VirtualWindow, LendsAThousandTimers) {
    CProbe& a = Add("a", {});
    CProbe& b = Add("b", {});
    EXPECT_TRUE(a.SetTimer(7, 10) && a.SetTimer(7, 30) && b.SetTimer(7, 20));
    Advance(45);
    EXPECT_EQ(TakeStory(), "b:timer7 a:timer7 b:timer7 ");
    for (int id = 100; id < 1098; ++id) ASSERT_TRUE(b.SetTimer(id, 1));
    EXPECT_FALSE(a.SetTimer(8, 10));
    b.Destroy();
    a.KillTimer(7);
    EXPECT_TRUE(a.SetTimer(8, 100));
    Advance(100);
    EXPECT_EQ(TakeStory(), "a:timer8 ");
}

TEST_F(VirtualWindow, TheOwnerHearsCodesOnTheirLevels) {
    window.Destroy();
    owner.messages.clear();
    CStringAbbr title;
    title.SetN(2, "Long title", "Short");
    manager.Create(
        {.size = {400, 300}, .title = title, .physicalWindow = &window, .owner = &owner, .skin = skin.get()});
    window.Create({.rect = kWindowRect, .show = false});
    window.SetRect({0, 0, 500, 300});
    std::vector<std::pair<int, int>> heard;
    for (const WindowMessage& message : owner.messages) heard.emplace_back(message.code, message.level);
    EXPECT_EQ(heard, (decltype(heard){{GM_SETTEXT, 0},
                                      {GM_PRECREATE, 1},
                                      {GM_CREATE, 1},
                                      {GM_MOVE, 1},
                                      {GM_MOVE, 0},
                                      {GM_SIZE, 1},
                                      {GM_REDRAW, 1}}));
    EXPECT_EQ(manager.GetBackBuffer().GetWidth(), 500);

    // The skin attaches the title bar, which makes its strip the window's caption.
    CProbe& bar = Add("bar", {});
    manager.OfferTitleBar(&bar);
    skin->DrawWindowBackground(manager, {.titleBar = true});
    window.SetTitleWhenDifferent("Other");
    manager.UpdateTitleBar();
    EXPECT_THAT(bar.title, ElementsAre("Other", "Short"));
    EXPECT_GT(bar.backgroundSize.height, 10);
    EXPECT_EQ(bar.GetRect(), (Rect{0, 0, 500, manager.GetTitleBarHeight()}));
    window.Show(true);
    DoubleClick({200, 8});
    EXPECT_TRUE(window.IsMaximized());
}

TEST_F(VirtualWindow, WorkersBuildControlsWhileTheWindowIsPainted) {
    constexpr int kWorkers = 8, kEach = 25;
    std::vector<std::unique_ptr<CUiControlBase>> controls(kWorkers * kEach);
    std::atomic<int> built = 0;
    const auto rectOf = [](int i) { return Rect{i % 20 * 20, i / 20 * 30, 20, 30}; };
    std::vector<std::jthread> workers;
    for (int worker = 0; worker < kWorkers; ++worker) {
        workers.emplace_back([&, worker] {
            for (int i = worker; i < kWorkers * kEach; i += kWorkers, ++built) {
                controls[i] = std::make_unique<CUiControlBase>();
                controls[i]->Create({MakeParams(rectOf(i)), ControlKind::Other});
                controls[i]->Redraw();
                controls[i]->Present();
                EXPECT_TRUE(controls[i]->SetTimer(1, 1000));
            }
        });
    }
    for (int i = 0; i < 50 && built < kWorkers * kEach; ++i) {
        manager.PresentAll();
        desktop.RunPending();
    }
    workers.clear();
    const CBitmapDC byWorkers = TakeScreenshot();
    for (const auto& control : controls) control->Redraw();
    manager.PresentAll();
    EXPECT_TRUE(std::ranges::equal(byWorkers.GetBits(), TakeScreenshot().GetBits()));
    EXPECT_EQ(manager.GetTopWindows().GetWindows().size(), controls.size());
}

}  // namespace
