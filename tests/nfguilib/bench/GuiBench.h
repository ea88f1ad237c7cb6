#pragma once

#include <functional>
#include <memory>
#include <ostream>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "desktop/idle/SimulatedDesktop.h"
#include "nfguilib/controls/UiControlParams.h"
#include "nfguilib/messages/ControlNotify.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace platform {
void PrintTo(const Point& point, std::ostream* out);
void PrintTo(const Rect& rect, std::ostream* out);
}  // namespace platform

namespace nfgui {

// An owner that writes down what it is told. The data of codes and notifications is gone afterwards, so look at that in
// the two hooks, whose answers are the owner's.
class CRecordingOwner : public CWindowMessageCallback {
public:
    // What has come since the last call. Without a choice, all codes but timers and mouse tracking.
    std::vector<WindowCode> TakeCodes(const std::vector<WindowCode>& only = {});
    std::vector<NotifyKind> TakeKinds();

    bool OnWindowMessage(const WindowMessage& message) override;
    bool OnControlNotify(CControlNotify& notify) override;

    std::vector<WindowMessage> messages;
    std::vector<CControlNotify> notifications;
    std::function<bool(const WindowMessage&)> onMessage;
    std::function<bool(CControlNotify&)> onNotify;
};

// A simulated desktop with a user at it. Time stands still unless a test lets it pass, and every act returns when the
// program has dealt with it. For fingers, monitors and acts during a modal box, see `desktop`.
//
//     TEST_F(PushButton, Clicks) {
//         OpenWindow();
//         const auto button = std::make_unique<CPushButton>();
//         button->Create(MakeParams<CPushButtonParams>({10, 10, 80, 24}));
//         Click({20, 20});
//         EXPECT_THAT(owner.TakeKinds(), ElementsAre(CN_PRESSED, CN_RELEASED, CN_CLICKED));
//         SavePicture("push-button");
//     }
class CGuiBench : public testing::Test {
protected:
    static constexpr Rect kWindowRect = {100, 50, 400, 300};

    // Opens `window` with `manager`, `owner` and the ground of the skin, which is the default one unless set before.
    void OpenWindow(Size size = kWindowRect.GetSize());

    template <class Params = CUiControlParams>
    Params MakeParams(const Rect& rect) {
        Params params;
        params.manager = &manager;
        params.rect = rect;
        return params;
    }

    // Positions are in the window that the user works in: `window`, or one that the test has opened by itself.
    void WorkIn(CPhysicalWindow& other) { workWindow_ = &other; }
    Point OnScreen(Point position) const { return workWindow_->WindowToScreen(position); }
    void MoveTo(Point position) { desktop.MoveMouse(OnScreen(position)); }
    void Press(Point position, platform::MouseButtonBit button = kLeftButton);
    void Release(platform::MouseButtonBit button = kLeftButton) { desktop.ReleaseMouse(button); }
    // No time passes in these, so two clicks are no double-click.
    void Click(Point position, platform::MouseButtonBit button = kLeftButton);
    void Drag(Point from, Point to, int steps = 4);
    void Tap(Point position);
    void DoubleClick(Point position);  // takes 100 ms
    void TurnWheel(int notches) { desktop.TurnWheel(notches * platform::kWheelNotch); }

    void HitKey(int key, unsigned modifiers = 0);
    void Type(const std::string& utf8) { desktop.TypeText(utf8); }
    void Advance(uint32_t ms) { desktop.Advance(ms); }

    // What is on the screen, and so only what was presented. Without an area: around all windows, menus and tooltips.
    CBitmapDC TakeScreenshot(std::optional<Rect> onScreen = {});
    Pixel GetShownColour(Point position);  // 0xRRGGBB
    // Writes NAME.png into the folder that the environment variable GUI_PICTURES names, if it is set.
    void SavePicture(const std::string& name);
    platform::CSimulatedWindow& Shown(const CPhysicalWindow& which) { return *desktop.GetWindow(which.GetHwnd()); }

    platform::CSimulatedDesktop desktop;
    std::unique_ptr<CSkinBase> skin;
    const CGuiSession session{desktop};
    CRecordingOwner owner;
    CPhysicalWindow window;
    CVirtualWindowManager manager;

private:
    CPhysicalWindow* workWindow_ = &window;
};

}  // namespace nfgui
