#pragma once

#include <bitset>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "desktop/DesktopWindow.h"
#include "desktop/EventLoop.h"
#include "desktop/MouseHook.h"

namespace platform {

struct Monitor {
    Rect area;
    Rect workArea;  // less the panels and docked windows
};

struct DesktopSettings {
    int dpi = 96;  // what the user chose for text, not the panel's physical density
    uint32_t doubleClickMs = 500;
    uint32_t caretBlinkMs = 530;
    int wheelLines = 3;  // for one notch
};

// For bits and rate, 0 means any.
struct DisplayMode {
    Size size;
    int bitsPerPixel = 0;
    int refreshHz = 0;
};

// The window that has the keyboard, of whatever program.
struct ForegroundWindow {
    Rect rect;
    bool isTopmost = false;
};

// What a GUI program needs of the screen that it runs on: windows, monitors, pointer, keyboard and clipboard, and the
// loop that serves them. There are two: the real one (sdl/SdlDesktop.h) and one in memory
// (idle/SimulatedDesktop.h). It outlives its windows. What CEventLoop does not open to others is for the GUI
// thread.
class CDesktop : public CEventLoop {
public:
    // Null when the system refuses; the reason is in GetErrorText.
    virtual std::unique_ptr<CDesktopWindow> CreateWindow(const WindowSetup& setup) = 0;
    virtual std::string GetErrorText() const { return {}; }

    virtual std::vector<Monitor> GetMonitors() const = 0;  // the primary one first
    // The one that holds most of the rectangle, else the closest; none when there is no monitor.
    std::optional<Monitor> GetNearestMonitor(const Rect& rect) const;
    std::optional<Monitor> GetNearestMonitor(Point point) const { return GetNearestMonitor(Rect::At(point, {1, 1})); }
    virtual std::optional<ForegroundWindow> GetForegroundWindow() const = 0;
    // The system's number of the first window that a program shows without an owner.
    virtual std::optional<uint64_t> FindMainWindowOfProcess(uint32_t /*processId*/) const { return std::nullopt; }
    // Of the primary monitor. False leaves it as it is.
    virtual bool SetDisplayMode(const DisplayMode& /*mode*/) { return false; }

    // Anywhere on the screen. While pointer input is handled they are as they were at that event.
    Point GetCursorPos() const { return GetPointer().position; }
    unsigned GetMouseButtons() const { return GetPointer().buttons; }  // MouseButtonBit
    void SetCursorPos(Point position);                                 // causes no event

    // One hook at a time; an empty one removes it. Windows get their input all the same. False when the system has no
    // such thing.
    bool SetMouseHook(MouseHook hook);

    // At this moment, also while the program has no window.
    virtual bool IsLeftShiftHeld() const { return IsKeyDown(kKeyShift); }

    // Of the input that this program's windows have been given so far.
    bool IsKeyDown(int key) const { return key >= 0 && key < kKeyCount && keysDown_[key]; }
    unsigned GetModifiers() const;  // ModifierBit
    std::optional<TickMs> GetLastInputTick() const { return lastInputTick_; }

    // With CR LF between lines.
    [[nodiscard]] bool SetClipboardText(const std::string& text);
    std::optional<std::string> GetClipboardText() const;

    void Flush() final;

    DesktopSettings settings;

protected:
    struct PointerState {
        Point position;
        unsigned buttons = 0;
    };

    virtual PointerState ReadPointer() const = 0;
    virtual void WarpPointer(Point position) = 0;
    virtual bool WriteClipboard(const std::string& utf8) = 0;
    virtual std::optional<std::string> ReadClipboard() const = 0;
    virtual bool WatchAllMice(bool /*on*/) { return true; }  // for the hook
    virtual void CollectInput() {}                           // queues what has arrived, without waiting

    void Queue(WindowId window, const DesktopEvent& event);
    void QueueKeyDown(WindowId window, const KeyRecord& key, unsigned modifiers);  // with its control character
    void QueueText(WindowId window, const std::string& utf8);
    void QueueForHook(const HookedMouseEvent& event);
    void QueueForAll(DesktopEvent::Kind kind);
    void EndSession();
    bool HasQueuedInput() const { return !queue_.empty(); }
    bool HasCapture() const { return capture_ != 0; }
    CDesktopWindow* FindWindow(WindowId id) const;
    const std::vector<CDesktopWindow*>& GetWindows() const { return windows_; }

private:
    friend class CDesktopWindow;
    static constexpr int kKeyCount = 256;

    struct QueuedEvent {
        WindowId window;
        DesktopEvent event;
    };

    WindowId Register(CDesktopWindow& window);
    void Unregister(CDesktopWindow& window);
    bool DispatchInput() final;
    bool IsOfOtherFinger(const DesktopEvent& event) const;
    bool IsOfShortcut(const DesktopEvent& event) const;
    void Follow(const QueuedEvent& queued);
    void FollowPointer(const DesktopEvent& event);
    PointerState GetPointer() const;

    std::vector<CDesktopWindow*> windows_;
    WindowId lastWindowId_ = 0;
    WindowId active_ = 0;
    WindowId capture_ = 0;
    std::deque<QueuedEvent> queue_;
    MouseHook mouseHook_;

    std::optional<Point> eventPosition_;  // while pointer input is handled
    unsigned eventButtons_ = 0;
    int fingerId_ = 0;           // the first finger that is down; no window hears of the others
    WindowId fingerWindow_ = 0;  // where it went down
    TickMs fingerTick_ = 0;      // when it was last heard of
    std::bitset<kKeyCount> keysDown_;
    std::optional<TickMs> lastInputTick_;
};

}  // namespace platform
