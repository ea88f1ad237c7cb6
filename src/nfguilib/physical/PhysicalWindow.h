#pragma once

#include <memory>
#include <optional>
#include <string>

#include "nfguilib/messages/AsyncMessageServer.h"
#include "nfguilib/messages/WindowMessage.h"
#include "nfguilib/physical/Monitors.h"
#include "nfguilib/physical/PhysicalWindowParams.h"
#include "nfguilib/physical/PhysicalWindowState.h"

namespace nfgui {

class CWindowCore;

// Sees the desktop's events before the window does; presses and releases only when the window left them unhandled.
class CPhysicalWindowProcOverride {
public:
    virtual bool OnDesktopEvent(CPhysicalWindow& window, const platform::DesktopEvent& event) = 0;

protected:
    ~CPhysicalWindowProcOverride() = default;
};

// Sees every code before the window's callback does; true keeps it from that.
class CPhysicalWindowMessageCallbackOverride {
public:
    virtual bool OnWindowMessageFirst(const WindowMessage& message) = 0;

protected:
    ~CPhysicalWindowMessageCallbackOverride() = default;
};

enum class SystemCommand { Minimise, Maximise, Restore, Close };

// A window on the desktop, with the back buffer that everything in it is drawn into. It turns the desktop's events into
// window codes for its callback, and is its own frame: it moves, sizes, maximises, docks and remembers its place.
//
// Operations send their codes before they return (Create GM_CREATE, SetRect GM_SIZE). Any handler may destroy or delete
// the window. Without a window, operations do nothing. All is for the GUI thread unless it says otherwise.
class CPhysicalWindow : public CWindowMessageCallback, public CAsyncMessageServer {
public:
    CPhysicalWindow();
    ~CPhysicalWindow() override;

    // --- Life --------------------------------------------------------------------------------------------------------
    // Set before Create; Destroy forgets them all. The two overrides must outlive the window or be cleared.
    void SetMessageCallback(CWindowMessageCallback* callback);
    void SetMessageCallbackOverride(CPhysicalWindowMessageCallbackOverride* first);
    void SetProcOverride(CPhysicalWindowProcOverride* first);
    void SetPlacementListener(CWindowMessageCallback* listener);  // gets GM_REDRAW after maximising and restoring

    bool Create(const CPhysicalWindowParams& params);  // true also when it exists already
    void Destroy();                                    // and the windows that it owns; it can be created again
    bool IsCreated() const { return GetHwnd() != 0; }
    WindowId GetHwnd() const;
    static CPhysicalWindow* FromHwnd(WindowId handle);
    const CPhysicalWindowParams& GetParams() const;

    bool Notify(WindowCode code, intptr_t value = 0, MessageData data = {}, int* result = nullptr);
    bool OnControlNotify(CControlNotify& notify) override;  // carries out the WindowCommands

    // --- Any thread --------------------------------------------------------------------------------------------------
    void PostClose();  // GM_CLOSE
    void PostDestroy();
    void PostSystemCommand(SystemCommand command);                       // what the user may not do is ignored
    bool PostInternalMessage(intptr_t value, intptr_t secondValue = 0);  // GM_POSTED

    // --- Pixels and timers; also for threads that build controls while the window stays as it is ---------------------
    CBitmapDC* GetBitmap();  // null with noBackBuffer; who writes to it holds its lock
    void Present();
    void Present(const Rect& area);
    void Present(const CBitmapDC& source, const Rect& from, Point to);  // through the back buffer
    bool SetTimer(int id, int periodMs);                                // GM_TIMER; a running one starts anew
    void KillTimer(int id);

    // --- Looks -------------------------------------------------------------------------------------------------------
    void SetBackBufferSize(Size size);  // clears it
    void ResizeBackBuffer() { SetBackBufferSize(GetWindowRect().GetSize()); }
    // Cuts out the pixels of the key colour, or without one those with alpha 0. They are looked for in the corner
    // squares of that size, for a negative size in a band of that width along the edges, for 0 everywhere.
    void SetWindowShape(const CBitmapDC& picture, std::optional<Pixel> keyColour, int cornerSize = 0);
    void SetTitleWhenDifferent(const std::string& title);  // sends GM_SETTEXT
    void SetCursor(const Cursor& cursor);
    void SetOverrideCursor(std::optional<Cursor> cursor);
    void ShowCursor(bool show);
    void SetCursorHiding(int delayMs, bool keepWhilePressed);  // as the parameters of those names

    // --- Showing -----------------------------------------------------------------------------------------------------
    void Show(bool show);
    bool IsShown() const;
    bool IsShownAndRootShown() const;  // and neither is minimised
    void SetFocus();
    void BringToForeground();
    void BringToTop();  // without activating it
    bool IsActiveCaption() const;
    void SetTaskbarButtonSaved(bool on);  // also the wish that is saved, and restored after docking
    bool IsTaskbarButtonWanted() const;
    void SetAutoClose(uint32_t delayMs);  // a new deadline for a window that is to close by itself

    // --- Placement ---------------------------------------------------------------------------------------------------
    Rect GetWindowRect() const { return GetParams().rect; }
    int GetWidth() const { return GetWindowRect().width; }
    int GetHeight() const { return GetWindowRect().height; }
    Point ScreenToWindow(Point onScreen) const { return onScreen - GetWindowRect().Origin(); }
    Point WindowToScreen(Point inWindow) const { return inWindow + GetWindowRect().Origin(); }

    void SetRect(const Rect& rect);
    void SetPosition(Point position);  // snaps
    void Maximize(MaximiseMode mode = MaximiseMode::WorkArea, std::optional<Rect> restoreRect = {});
    void Restore();
    void BringHere();  // under the cursor, where it stays until the next click
    void SetPositionLocked(bool locked);
    void SetBorderZones(int borderSize, int cornerSize);  // as the parameters of those names

    bool IsMaximized() const;  // or about to be; a minimised window is not
    bool IsMinimized() const;
    bool IsNormal() const;                // neither of these, nor docked
    bool IsMinimizedOrMaximized() const;  // or docked: there is something to restore
    bool IsPositionLocked() const;
    bool CanMaximize() const;
    bool CanMinimize() const;
    bool CanMove() const;
    bool HasSizingBorder() const;  // all round, at this moment
    // While maximised or docked: the MonitorEdge bits of the sides that lie on the monitor's, and the corners that
    // touch none (1 top left, 2 top right, 4 bottom left, 8 bottom right). Else 0.
    unsigned GetMonitorEdgeFlags() const;
    unsigned GetCornerMask() const;

    // --- Docking: the window takes a strip of the work area, as a panel does -----------------------------------------
    void Redock();  // at its edge, else at the nearest
    ScreenEdge GetDockEdge() const;
    DockChoice NearestDockEdge(const Rect& rect) const;
    DockChoice GetNearestDockEdge() const { return NearestDockEdge(GetWindowRect()); }

    // --- The saved state ---------------------------------------------------------------------------------------------
    // Reads the state, fits it to today's monitors and applies it. Before Create it takes the parameters to come.
    std::optional<PhysicalWindowState> ReadWindowState(const CPhysicalWindowParams& params);
    void SaveWindowState();

    // --- Pointer -----------------------------------------------------------------------------------------------------
    void SetCaptionRect(std::optional<Rect> rect);  // a press there drags the window, a double-click maximises it
    void BeginMove();                               // until the left button is released
    void SetMouseCapture(bool take);
    // The finger that is down on this window goes on in that one, where it is a new press. The target gets the mouse
    // capture, and gives it up when the finger lifts.
    void HandOffPointer(CPhysicalWindow& target);
    static bool IsPointerTouchOrPen(PointerType device);
    void SetMouseBlocked(bool blocked);
    bool IsMouseBlocked() const;  // by that, its parameters or a CMouseBlock
    Point GetCursorClientPos() const;
    bool SendsHover() const;

    // --- The menu window that is open, of which there is one at most -------------------------------------------------
    static bool IsMenuOpen();

    // For the window menu: its last entry is "Exit" instead of "Close".
    void SetCloseLabelExit(bool on) { closeLabelExit_ = on; }
    bool HasCloseLabelExit() const { return closeLabelExit_; }

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    static void NotifyAllWindows(WindowCode code);
    int SendInternalMessage(intptr_t value, intptr_t secondValue = 0);  // waits for the handler's result
    void Invalidate();                                                  // presents all in the loop's next pass
    void ClearWindowShape();
    void SetWindowAlpha(int alpha);  // 0 to 255
    void SetVerbose(bool on);
    platform::Coverage IsWindowObscured() const;
    void SetTopmostLevel(TopmostLevel level);
    void SetTaskbarButton(bool on);
    void CancelAutoClose();    // of its parent windows too
    Rect GetWorkArea() const;  // of its monitor, from that monitor's corner
    void RestoreRect();
    void PlaceInWorkArea(unsigned placementFlags = kPlaceInWorkArea);  // moves it onto a monitor, as at its opening
    void ReapplyMaximize();
    void Minimize();
    void SetMovable(bool on);
    void SetBorderSizing(bool on);
    bool Dock(ScreenEdge edge, std::optional<Rect> restoreRect = {});
    void Undock();
    void SetTopmostWhenDocked(bool on);
    PhysicalWindowState BuildWindowState() const;
    bool ApplyWindowState(const PhysicalWindowState& state);
    void SetStateDirty();
    void SetUserValue1(int32_t value);
    void SetUserValue2(int32_t value);
    int32_t GetUserValue1() const;
    int32_t GetUserValue2() const;
    SizingBorder HitTestBorder(Point inWindow) const;
    bool HasMouseCapture() const;
    bool IsCursorInside() const;  // the first column and row outside count
    void StartMouseTracking();
    void StopMouseTracking();
    void SetSendHover(bool on);        // off: no GM_MOUSEHOVER and no tooltips
    static bool CloseMenuIfOutside();  // true when the press that closed it is to be swallowed
    static void ResetMenuClickEat();

private:
    friend class CMouseBlock;
    friend class CWindowCore;

    // By value, so that the core outlives a call in which a handler deletes the window.
    std::shared_ptr<CWindowCore> Core() const { return core_; }

    std::shared_ptr<CWindowCore> core_;  // a new one after each Destroy
    CBitmapDC backBuffer_;
    bool closeLabelExit_ = false;
};

// Keeps the mouse from a window for as long as it lives, as a modal box does. Blocks add up, are never saved, and do
// not mind when the window goes first.
class CMouseBlock {
public:
    explicit CMouseBlock(CPhysicalWindow& window);
    ~CMouseBlock();
    CMouseBlock(const CMouseBlock&) = delete;
    CMouseBlock& operator=(const CMouseBlock&) = delete;

private:
    const std::weak_ptr<CWindowCore> core_;
};

}  // namespace nfgui
