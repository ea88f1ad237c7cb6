#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "desktop/DesktopEvent.h"
#include "platform/threads/Clock.h"

namespace platform {

class CDesktop;

// 0xAARRGGBB, top row first, rows without padding.
struct Image {
    Size size;
    std::vector<uint32_t> pixels;
};

enum class CursorShape { Arrow, Hidden, Text, SizeAcross, SizeDown, SizeFalling, SizeRising };

struct Cursor {
    CursorShape shape = CursorShape::Arrow;
    std::shared_ptr<const Image> picture;  // shown instead of the shape; straight alpha
    Point hotSpot;

    bool operator==(const Cursor&) const = default;
};

enum class ScreenEdge { None, Left, Top, Right, Bottom };
enum class Coverage { Clear = 0, Partly = 1, Fully = 3 };

using WindowId = uint32_t;  // never used twice; 0 = none

struct WindowSetup {
    std::string title;
    Rect rect;
    WindowId owner = 0;    // the window stays above it
    bool isPopup = false;  // a menu or tooltip: above all others, never activated, not the window manager's business
    bool hasStandardFrame = false;
    bool hasTaskbarButton = true;
    bool hasAlpha = false;                             // its pixels are premultiplied and what lies below shows through
    std::function<void(const DesktopEvent&)> onEvent;  // may destroy the window
};

// One top-level window, without a frame and hidden at first. Calls answer at once: GetRect gives what SetRect was told,
// although the window manager has not heard of it yet. Should that decide otherwise, a Placed event follows.
//
// The window keeps what was presented and repairs itself when it is uncovered. All but Present is for the GUI thread.
// A plain CDesktopWindow is on no desktop and shows nothing: it stands in where there is no window.
class CDesktopWindow {
public:
    CDesktopWindow() = default;
    virtual ~CDesktopWindow();
    CDesktopWindow(const CDesktopWindow&) = delete;
    CDesktopWindow& operator=(const CDesktopWindow&) = delete;

    WindowId GetId() const { return id_; }
    Rect GetRect() const { return rect_; }
    bool IsShown() const { return isShown_; }  // minimised or not
    bool IsMinimised() const { return isMinimised_; }
    bool IsActive() const;
    virtual Coverage GetCoverage() const { return Coverage::Fully; }

    // Takes a block of a picture to that place in the window. It appears at the end of the loop's pass, together with
    // all other blocks. Any thread.
    void Present(std::span<const uint32_t> picture, Size pictureSize, const Rect& block, Point to);

    void SetRect(const Rect& rect);
    void Show(bool activate);  // also ends the minimised state
    void Hide();
    void Minimise();
    virtual void Activate() {}
    virtual void Raise() {}
    virtual void Lower() {}
    virtual void SetTopmost(bool /*on*/) {}
    virtual void SetTaskbarButton(bool /*on*/) {}
    // Takes a strip of the screen out of the work area, until this is called with ScreenEdge::None.
    virtual void ReserveStrip(ScreenEdge /*edge*/, const Rect& /*strip*/) {}

    virtual void SetTitle(const std::string& /*title*/) {}
    virtual void SetIcons(std::span<const Image> /*sizes*/) {}
    virtual void SetCursor(const Cursor& /*cursor*/) {}
    virtual void SetOpacity(int /*alpha*/) {}                  // 0 to 255
    virtual void SetHoles(std::span<const Rect> /*holes*/) {}  // parts that are neither seen nor clicked

    // All pointer input goes to the window that holds the capture. Without one, it stays with the window where a button
    // went down until all are up again.
    void SetCapture(bool take);
    bool HasCapture() const;

protected:
    CDesktopWindow(CDesktop& desktop, const WindowSetup& setup);

    virtual void ApplyRect() {}
    virtual void ApplyShown(bool /*activate*/) {}  // IsShown says which way
    virtual void ApplyMinimised() {}
    virtual void ApplyCapture(bool /*take*/) {}
    virtual void ApplyPixels(const Image& /*picture*/, std::span<const Rect> /*changed*/) {}

    // For what the window manager did.
    void AdoptRect(const Rect& rect);
    void AdoptMinimised(bool on) { isMinimised_ = on; }
    void MarkAllChanged();

    const WindowSetup setup_{};

private:
    friend class CDesktop;
    void MarkChanged(const Rect& area);
    void Flush();

    CDesktop* const desktop_ = nullptr;
    const WindowId id_ = 0;
    Rect rect_;
    bool isShown_ = false;
    bool isMinimised_ = false;

    std::mutex pictureMutex_;  // guards the rest
    Image picture_;
    std::vector<Rect> changed_;
    TickMs firstChangeTick_ = 0;
};

}  // namespace platform
