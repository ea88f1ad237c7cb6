#include "nfguilib/physical/WindowBench.h"

using namespace nfgui;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using PhysicalWindow = CWindowBench;

TEST_F(PhysicalWindow, AnswersAtOnceAndLeavesClosingToItsOwner) {
    window.SetMessageCallback(&owner);
    ASSERT_TRUE(window.Create({.rect = kWindowRect}));
    window.SetRect({10, 20, 200, 100});
    EXPECT_THAT(owner.TakeCodes(), ElementsAre(GM_CREATE, GM_MOVE, GM_SIZE));
    EXPECT_EQ(window.GetBitmap()->GetSize(), (Size{200, 100}));
    Shown(window).RequestClose();
    Shown(window).PlaceFromOutside({10, 20, 250, 100});
    EXPECT_EQ(window.GetWidth(), 250);
    window.PostDestroy();
    desktop.RunPending();
    EXPECT_THAT(owner.TakeCodes(), ElementsAre(GM_ACTIVATE, GM_FOCUS, GM_CLOSE, GM_SIZE, GM_DESTROY));
    EXPECT_THAT(desktop.GetShownWindows(), IsEmpty());

    desktop.refusesWindows = true;
    EXPECT_FALSE(window.Create({.rect = kWindowRect}));
    EXPECT_FALSE(window.SetTimer(1, 10));
}

TEST_F(PhysicalWindow, PresentsThroughItsBackBufferOrFromTheOwnersPicture) {
    Open({.fillBlue = true});
    CBitmapDC picture({20, 20});
    picture.Clear(0x00FF00);
    window.Present(picture, {0, 0, 5, 5}, {50, 60});
    EXPECT_EQ(GetShownColour({54, 64}), 0x00FF00u);
    EXPECT_EQ(GetShownColour({55, 64}), 0x0000FFu);
    EXPECT_EQ(window.GetBitmap()->GetPixel(54, 64), 0x00FF00u);

    window.Destroy();
    owner.onMessage = [&](const WindowMessage& message) {
        if (message.code == GM_PAINTSOURCE) message.data.As<PaintSource>()->bitmap = &picture;
        return false;
    };
    Open({.noBackBuffer = true});
    EXPECT_EQ(window.GetBitmap(), nullptr);
    EXPECT_EQ(GetShownColour({19, 19}), 0x00FF00u);
}

TEST_F(PhysicalWindow, CutsItsShapeOnlyWhereItIsToLook) {
    Open({.rect = {0, 0, 100, 40}});
    CBitmapDC picture({100, 40});
    picture.Clear(0xFF101010);
    const Rect corner = {97, 39, 3, 1}, edge = {50, 0, 2, 1}, middle = {50, 20, 1, 1};
    for (const Rect& part : {corner, edge, middle}) picture.FillRect(part, 0x00FF00FF);
    window.SetWindowShape(picture, std::nullopt, 8);
    EXPECT_THAT(Shown(window).holes, ElementsAre(corner));
    window.SetWindowShape(picture, 0x00FF00FF, -8);
    EXPECT_THAT(Shown(window).holes, ElementsAre(edge, corner));
    window.SetWindowShape(picture, 0x00FF00FF);
    EXPECT_THAT(Shown(window).holes, ElementsAre(edge, middle, corner));
}

TEST_F(PhysicalWindow, OverridesComeFirstExceptForButtons) {
    struct : CPhysicalWindowProcOverride, CPhysicalWindowMessageCallbackOverride {
        bool OnDesktopEvent(CPhysicalWindow&, const platform::DesktopEvent& event) override {
            buttons += event.IsButton();
            return true;
        }
        bool OnWindowMessageFirst(const WindowMessage& message) override { return message.code == GM_LBUTTONUP; }
        int buttons = 0;
    } first;
    Open();
    window.SetProcOverride(&first);
    window.SetMessageCallbackOverride(&first);
    Click({50, 50});
    HitKey('A');
    EXPECT_THAT(owner.TakeCodes(), ElementsAre(GM_LBUTTONDOWN));
    EXPECT_EQ(first.buttons, 1);  // the release was handled
    window.Destroy();
}

TEST_F(PhysicalWindow, TakesTheWindowsThatItOwnsWithIt) {
    Open();
    CPhysicalWindow owned, child;
    owned.Create({.parentHandle = window.GetHwnd(), .rect = {10, 10, 50, 50}});
    child.Create({.parentWindow = &window, .child = true, .rect = {10, 10, 50, 50}});
    window.SetPosition({300, 200});
    EXPECT_EQ(child.GetWindowRect(), (Rect{310, 210, 50, 50}));
    EXPECT_EQ(owned.GetWindowRect(), (Rect{10, 10, 50, 50}));
    window.Minimize();
    EXPECT_FALSE(owned.IsShownAndRootShown());
    window.Destroy();
    EXPECT_FALSE(owned.IsCreated() || child.IsCreated());
}

TEST_F(PhysicalWindow, EndsWhenAnotherProgramDestroysItEvenUnderABox) {
    Open();
    CPhysicalWindow box;
    box.Create({.parentHandle = window.GetHwnd(), .rect = {10, 10, 50, 50}});
    const CMouseBlock block(window);
    Shown(window).DestroyFromOutside();
    EXPECT_THAT(owner.TakeCodes({GM_CLOSE, GM_DESTROY}), ElementsAre(GM_CLOSE, GM_DESTROY));
    EXPECT_FALSE(window.IsCreated() || box.IsCreated());
}

TEST_F(PhysicalWindow, MayBeDeletedInAnyOfItsCodes) {
    const CPhysicalWindowParams params = {.rect = kWindowRect, .moveFromAnywhere = true, .borderSizing = true};
    int deletions = 0;
    for (int survived = 0; deletions == survived; ++survived) {
        auto mortal = std::make_unique<CPhysicalWindow>();
        CPhysicalWindow* const raw = mortal.get();
        int codesLeft = survived;
        owner.onMessage = [&](const WindowMessage&) {
            if (codesLeft-- == 0 && mortal) mortal.reset(), ++deletions;
            return false;
        };
        raw->SetMessageCallback(&owner);
        raw->Create(params);
        for (const Point grip : {Point{499, 349}, Point{200, 200}}) {
            desktop.MoveMouse(grip);
            desktop.PressMouse();
            desktop.MoveMouse(grip + Point{20, 20});
            Advance(10);
            desktop.ReleaseMouse();
        }
        if (mortal) mortal->Maximize();
        HitKey(kKeyReturn);
        if (mortal) mortal->Destroy();
        owner.onMessage = nullptr;
        ASSERT_THAT(desktop.GetShownWindows(), IsEmpty());
    }
    EXPECT_GT(deletions, 20);
}

TEST_F(PhysicalWindow, ClosesByItselfUnlessItOrItsMenuIsUsed) {
    Open({.autoCloseDelayMs = 1000});
    MoveTo({10, 10});
    Advance(1000);
    EXPECT_TRUE(window.IsCreated());
    Advance(50);
    EXPECT_FALSE(window.IsCreated());

    Open({.autoCloseDelayMs = 1000, .closeOnOutsideClick = true});
    CPhysicalWindow menu;
    menu.Create({.parentWindow = &window, .menuWindow = true, .rect = {110, 60, 50, 50}});
    Click({20, 20});
    Advance(5000);
    EXPECT_TRUE(window.IsCreated());
    Press({-20, -20});
    Advance(50);
    EXPECT_FALSE(window.IsCreated());
}

TEST_F(PhysicalWindow, HidesAnIdleCursor) {
    Open({.cursorHideDelayMs = 1000, .keepCursorWhilePressed = true});
    window.SetOverrideCursor(Cursor{CursorShape::Text});
    Press({50, 50});
    Advance(2000);
    EXPECT_EQ(Shown(window).cursor.shape, CursorShape::Text);
    Release();
    Advance(1050);
    EXPECT_EQ(Shown(window).cursor.shape, CursorShape::Hidden);
    MoveTo({51, 50});
    EXPECT_EQ(Shown(window).cursor.shape, CursorShape::Text);
}

TEST_F(PhysicalWindow, CursorHidingCanBeChangedWhileItIsOpen) {
    Open();
    MoveTo({50, 50});
    const std::pair<int, CursorShape> steps[] = {
        {1000, CursorShape::Hidden}, {0, CursorShape::Arrow}, {-1, CursorShape::Hidden}, {5000, CursorShape::Arrow}};
    for (const auto& [delayMs, shape] : steps) {
        window.SetCursorHiding(delayMs, false);
        Advance(1100);
        EXPECT_EQ(Shown(window).cursor.shape, shape) << delayMs;
    }
}

TEST_F(PhysicalWindow, StaysOnTopOfOtherTopmostWindowsThatAreNotInUse) {
    Open({.topmostLevel = TopmostLevel::KeptOnTop});
    CPhysicalWindow rival;
    rival.Create({.rect = kWindowRect, .topmostLevel = TopmostLevel::Topmost});
    Advance(100);
    EXPECT_EQ(window.IsWindowObscured(), platform::Coverage::Fully);
    desktop.SwitchToOtherProgram();
    Advance(50);
    EXPECT_EQ(window.IsWindowObscured(), platform::Coverage::Clear);
}

TEST_F(PhysicalWindow, ModalBlocksAddUpAndTheSessionsEndReachesThrough) {
    Open();
    auto lower = std::make_unique<CMouseBlock>(window);
    { const CMouseBlock upper(window); }
    Click({50, 50});
    Shown(window).RequestClose();
    EXPECT_THAT(owner.TakeCodes(), ElementsAre(GM_MOUSEMOVE));
    EXPECT_FALSE(window.BuildWindowState().isMouseBlocked);

    std::vector<int> keys;
    desktop.After(100, [&] { HitKey(kKeyEscape); });
    desktop.After(200, [&] { desktop.LogOut(); });
    EXPECT_FALSE(RunModalLoop([] { return false; }, [&](const KeyRecord& key) { keys.push_back(key.key); }));
    EXPECT_THAT(keys, ElementsAre(kKeyEscape));
    EXPECT_THAT(owner.TakeCodes(), ElementsAre(GM_KEYUP, GM_ENDSESSION));
    EXPECT_EQ(RunMessageLoop(), 0);
    window.Destroy();
    lower.reset();
    EXPECT_FALSE(window.IsMouseBlocked());
}

}  // namespace
