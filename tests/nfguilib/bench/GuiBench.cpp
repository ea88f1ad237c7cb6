#include "nfguilib/bench/GuiBench.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "nfdraw/idle/WritePNG.h"
#include "nfguilib/skins/Skins.h"

namespace platform {

void PrintTo(const Point& point, std::ostream* out) {
    *out << "(" << point.x << ", " << point.y << ")";
}

void PrintTo(const Rect& rect, std::ostream* out) {
    *out << rect.width << " x " << rect.height << " at (" << rect.x << ", " << rect.y << ")";
}

}  // namespace platform

namespace nfgui {

std::vector<WindowCode> CRecordingOwner::TakeCodes(const std::vector<WindowCode>& only) {
    std::vector<WindowCode> codes;
    for (const WindowMessage& message : std::exchange(messages, {})) {
        const WindowCode code = message.code;
        const bool isNoise =
            code == GM_TIMER || code == GM_ERASEBKGND || (code >= GM_MOUSEENTER && code <= GM_MOUSEPOS);
        if (only.empty() ? !isNoise : std::ranges::count(only, code) > 0) codes.push_back(code);
    }
    return codes;
}

std::vector<NotifyKind> CRecordingOwner::TakeKinds() {
    std::vector<NotifyKind> kinds;
    for (const CControlNotify& notify : std::exchange(notifications, {})) kinds.push_back(notify.kind);
    return kinds;
}

bool CRecordingOwner::OnWindowMessage(const WindowMessage& message) {
    messages.push_back({message.code, message.value, {}, message.sender, message.level});
    const auto hook = onMessage;  // it may delete this owner
    return hook && hook(message);
}

bool CRecordingOwner::OnControlNotify(CControlNotify& notify) {
    notifications.push_back(notify);
    notifications.back().data = {};
    const auto hook = onNotify;
    return hook && hook(notify);
}

void CGuiBench::OpenWindow(Size size) {
    if (!skin) skin = SelectDefaultSkin();
    manager.Create({.size = size, .physicalWindow = &window, .owner = &owner, .skin = skin.get()});
    ASSERT_TRUE(window.Create({.skin = skin.get(), .rect = Rect::At(kWindowRect.Origin(), size)}));
    skin->DrawWindowBackground(manager, {});
    manager.PresentFrom(nullptr, Rect::Of(size));
    desktop.RunPending();
    owner.messages.clear();
}

void CGuiBench::Press(Point position, platform::MouseButtonBit button) {
    if (OnScreen(position) != GetCursorPos()) MoveTo(position);
    desktop.PressMouse(button);
}

void CGuiBench::Click(Point position, platform::MouseButtonBit button) {
    Press(position, button);
    Release(button);
}

void CGuiBench::Drag(Point from, Point to, int steps) {
    const Point start = OnScreen(from);  // the window may move
    const Point way = to - from;
    Press(from);
    for (int i = 1; i <= steps; ++i) desktop.MoveMouse(start + Point{way.x * i / steps, way.y * i / steps});
    Release();
}

void CGuiBench::Tap(Point position) {
    desktop.PressFinger(OnScreen(position));
    desktop.LiftFinger();
}

void CGuiBench::DoubleClick(Point position) {
    Click(position);
    Advance(100);
    desktop.PressMouse();
    desktop.ReleaseMouse();
}

void CGuiBench::HitKey(int key, unsigned modifiers) {
    std::vector<int> keys;
    if (modifiers & kControlBit) keys.push_back(kKeyControl);
    if (modifiers & kAltBit) keys.push_back(kKeyAlt);
    if (modifiers & kShiftBit) keys.push_back(kKeyShift);
    keys.push_back(key);
    // The last hit may have opened a box that is still open, and so not have come to its release.
    if (desktop.IsKeyDown(key)) desktop.ReleaseKey(key);
    for (const int each : keys) desktop.PressKey(each);
    std::for_each(keys.rbegin(), keys.rend(), [this](int each) { desktop.ReleaseKey(each); });
}

CBitmapDC CGuiBench::TakeScreenshot(std::optional<Rect> onScreen) {
    Rect all;
    for (const platform::CSimulatedWindow* shown : desktop.GetShownWindows()) all = all.Union(shown->GetRect());
    const platform::Image image = desktop.TakeScreenshot(onScreen.value_or(all));
    CBitmapDC bitmap(image.size);
    std::ranges::copy(image.pixels, bitmap.GetBits().begin());
    return bitmap;
}

Pixel CGuiBench::GetShownColour(Point position) {
    return TakeScreenshot(Rect::At(OnScreen(position), {1, 1})).GetPixel(0, 0) & nfdraw::kColourMask;
}

void CGuiBench::SavePicture(const std::string& name) {
    const char* const folder = std::getenv("GUI_PICTURES");
    if (!folder) return;
    EXPECT_EQ(nfdraw::CWritePNG::Write(std::string(folder) + "/" + name + ".png", TakeScreenshot()),
              nfdraw::CWritePNG::Result::Written);
}

}  // namespace nfgui
