#pragma once

#include <map>
#include <string>
#include <vector>

#include "desktop/Desktop.h"

namespace platform {

class CSimulatedDesktop;

// A window in memory. Its public fields are what a user would see of it.
class CSimulatedWindow final : public CDesktopWindow {
public:
    CSimulatedWindow(CSimulatedDesktop& desktop, const WindowSetup& setup);
    ~CSimulatedWindow() override;

    const WindowSetup& GetSetup() const { return setup_; }
    bool Covers(Point screenPoint) const;

    // What a window manager may do.
    void PlaceFromOutside(const Rect& rect);
    void RestoreFromOutside();
    void RequestClose();
    void DestroyFromOutside();

    Coverage GetCoverage() const override;
    void Activate() override;
    void Raise() override;
    void Lower() override;
    void SetTopmost(bool on) override { isTopmost = on; }
    void SetTaskbarButton(bool on) override { hasTaskbarButton = on; }
    void ReserveStrip(ScreenEdge edge, const Rect& strip) override;
    void SetTitle(const std::string& text) override { title = text; }
    void SetIcons(std::span<const Image> sizes) override { icons.assign(sizes.begin(), sizes.end()); }
    void SetCursor(const Cursor& shown) override { cursor = shown; }
    void SetOpacity(int alpha) override { opacity = alpha; }
    void SetHoles(std::span<const Rect> parts) override { holes.assign(parts.begin(), parts.end()); }

    std::string title;
    std::vector<Image> icons;
    Cursor cursor;
    std::vector<Rect> holes;
    int opacity = 255;
    bool isTopmost = false;
    bool hasTaskbarButton;
    Image screenPicture;
    int64_t flushedPixels = 0;  // how many were sent to the screen so far

private:
    friend class CSimulatedDesktop;
    void ApplyShown(bool activate) override;
    void ApplyMinimised() override;
    void ApplyCapture(bool take) override;
    void ApplyPixels(const Image& picture, std::span<const Rect> changed) override;

    CSimulatedDesktop& screen_;
    ScreenEdge stripEdge_ = ScreenEdge::None;
    Rect strip_;
};

// Idle in the programs; tests play the user on it. A desktop in memory with a clock of its own. While it exists,
// TickCount stands still except when the loop would sleep: then it jumps to the next timer. Each act of the user
// returns when the program has dealt with it, so one that opens a modal box needs the acts that close it scheduled
// beforehand, with After.
class CSimulatedDesktop final : public CDesktop {
public:
    explicit CSimulatedDesktop(Size screen = {1280, 800});
    ~CSimulatedDesktop() override;

    // --- Time --------------------------------------------------------------------------------------------------------
    void Advance(uint32_t ms);
    void After(uint32_t ms, Task act);

    // --- The user; positions are on the screen -----------------------------------------------------------------------
    void MoveMouse(Point to);
    void PressMouse(MouseButtonBit button = kLeftButton);
    void ReleaseMouse(MouseButtonBit button = kLeftButton);
    void TurnWheel(int delta);
    void WorkHookedMouse(const HookedMouseEvent& event);  // over another program: only the hook hears it
    void PressFinger(Point at, int finger = 0);
    void MoveFinger(Point to, int finger = 0);
    void LiftFinger(int finger = 0);
    void PressKey(int key);
    void ReleaseKey(int key);
    void TypeText(const std::string& utf8);  // characters without key events
    void SwitchToOtherProgram(const ForegroundWindow& window = {});
    void LogOut();

    // --- The machine -------------------------------------------------------------------------------------------------
    void SetMonitors(std::vector<Monitor> monitors);
    std::optional<std::string> clipboardUtf8;
    bool refusesWindows = false;
    bool ignoresWarps = false;  // as a tablet or a remote desktop does

    // --- What is to be seen ------------------------------------------------------------------------------------------
    std::vector<CSimulatedWindow*> GetShownWindows() const;  // from the bottom to the top
    CSimulatedWindow* GetWindow(WindowId id) const;
    CSimulatedWindow* GetWindowAt(Point point) const;
    Image TakeScreenshot(const Rect& area);

    std::unique_ptr<CDesktopWindow> CreateWindow(const WindowSetup& setup) override;
    std::string GetErrorText() const override { return "The simulated desktop refuses windows."; }
    std::vector<Monitor> GetMonitors() const override;
    std::optional<ForegroundWindow> GetForegroundWindow() const override;

private:
    friend class CSimulatedWindow;
    struct Finger {
        Point position;
        WindowId window;
        bool countsAsMouse = false;  // as on X, since a window has captured the mouse meanwhile
    };

    PointerState ReadPointer() const override { return mouse_; }
    void WarpPointer(Point position) override;
    bool WriteClipboard(const std::string& utf8) override;
    std::optional<std::string> ReadClipboard() const override { return clipboardUtf8; }
    void WaitForInput(uint32_t timeoutMs) override;

    WindowId GetIdAt(Point point) const;
    WindowId GetMouseWindow() const { return mouse_.buttons != 0 ? pressedWindow_ : GetIdAt(mouse_.position); }
    void SendFinger(DesktopEvent::Kind kind, int finger);
    void Send(WindowId window, const DesktopEvent& event);
    void FocusByClick(WindowId window);
    void MoveFocus(WindowId to);
    void PassFocusOn(const CSimulatedWindow& leaving);

    std::vector<Monitor> monitors_;
    std::vector<CSimulatedWindow*> stack_;  // from the bottom, regardless of topmost
    WindowId focus_ = 0;
    std::optional<ForegroundWindow> otherProgram_;
    PointerState mouse_;
    WindowId pressedWindow_ = 0;
    std::map<int, Finger> fingers_;
    unsigned modifiers_ = 0;
    TickMs elapsedMs_ = 0;
};

}  // namespace platform
