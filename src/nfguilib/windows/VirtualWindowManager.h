#pragma once

#include <memory>
#include <string>

#include "nfguilib/skins/SkinRecords.h"
#include "nfguilib/windows/ToolTipParams.h"
#include "nfguilib/windows/VirtualWindow.h"
#include "nfguilib/windows/WindowTimers.h"

namespace nfgui {

class CSkinBase;
class CToolTip;
struct OffMonitorEdges;

// A title bar, as the manager and the skin see it.
class CTitleBarWindow : public CVirtualWindow {
public:
    virtual void SetBackgrounds(const CBitmapDC& active, const CBitmapDC& inactive) = 0;
};

struct CVirtualWindowManagerParams {
    Size size;
    CStringAbbr title;
    CPhysicalWindow* physicalWindow = nullptr;
    CWindowMessageCallback* owner = nullptr;
    const CSkinBase* skin = nullptr;  // outlives the windows
    Element frameStyle = Element::Default;
    bool redrawOnSize = false;  // all top windows get GM_REDRAW after GM_SIZE
};

// Stands between a physical window and the virtual windows in it: it routes mouse, keys and timers to them, and keeps
// what they share, which is capture, focus, the tooltip and the background. Create it before the physical window.
//
// Its owner gets from the manager (kFromManager) GM_PRECREATE, GM_CREATE, GM_MOVE, GM_SIZE and then GM_REDRAW,
// GM_SIZING, GM_DOCKSIZING, GM_EXITSIZEMOVE, GM_FOCUSCHANGED and GM_PAINTED. All else that no window has consumed, and
// GM_MOVE a second time, comes as the physical window sent it (kFromPhysicalWindow). Any handler may delete the
// manager.
class CVirtualWindowManager : public CWindowMessageCallback, public CSkinWindow {
public:
    CVirtualWindowManager();
    ~CVirtualWindowManager() override;

    void Create(const CVirtualWindowManagerParams& params);  // destroys the windows that it has
    void Attach(const CVirtualWindowManagerParams& params);  // keeps them, and the back buffer
    void DestroyAllWindows();
    void Resize(Size size);  // clears the back buffer
    void ResendSize();       // as if the physical window had just got its size

    bool OnWindowMessage(const WindowMessage& message) override;
    bool NotifyOwner(const WindowMessage& message);
    void NotifyPainted(CWindowMessageCallback& sender);
    bool ForwardNotification(CControlNotify& notify);

    CPhysicalWindow* GetPhysicalWindow() const;
    const CSkinBase* GetSkin() const { return params_.skin; }
    Size GetSize() const { return params_.size; }
    CVirtualWindowList& GetTopWindows() { return topWindows_; }
    CVirtualWindow* FindWindowAt(Point point) const { return topWindows_.FindWindowAt(point); }

    // --- Capture and focus -------------------------------------------------------------------------------------------
    void SetCaptureWindow(CVirtualWindow& window, bool take);
    void CancelCapture();  // with GM_CAPTURELOST
    CVirtualWindow* GetCaptureWindow() const { return captureWindow_; }
    void SetFocusWindow(CVirtualWindow* window);
    void ClearFocus();  // only the owner is told
    CVirtualWindow* GetFocusWindow() const { return focusWindow_; }
    void ShowCursor(bool show);

    // --- Pixels ------------------------------------------------------------------------------------------------------

    // The window's ground without controls. They take their background from it and draw into the physical window's.
    CBitmapDC& GetBackBuffer() override { return backBuffer_; }
    void PresentFrom(const CBitmapDC* source, const Rect& area);  // null: the back buffer
    void PresentRect(const Rect& area);                           // of the physical window's
    void PresentAll();
    void SetWindowShape(Pixel keyColour, int cornerSize) override;
    void ClearWindowShape();
    bool IsMaximised() const override;
    unsigned GetCornerMask() const override;
    unsigned GetMonitorEdges() const override;

    // --- Title bar ---------------------------------------------------------------------------------------------------
    // The one that the skin attaches or leaves off each time that it draws the window's ground.
    void OfferTitleBar(CTitleBarWindow* titleBar) { offeredTitleBar_ = titleBar; }
    void AttachTitleBar(bool attached) override;
    void SetTitleBackgrounds(const CBitmapDC& active, const CBitmapDC& inactive) override;
    void SetTitleBar(CVirtualWindow* titleBar);  // tells it the title, and the physical window the caption
    void UpdateTitleBar();                       // places and redraws it too
    int GetTitleBarHeight() const;

    // --- The tooltip. Its owner is only compared; skin, typeface and bounds may be left out --------------------------
    void ShowToolTip(const CVirtualWindow* owner, CToolTipParams request);
    void ShowToolTipText(const CVirtualWindow* owner, const std::string& text, Point onScreen,
                         ToolTipAnchor anchor = ToolTipAnchor::TopLeft);
    void HideToolTipFor(const CVirtualWindow* owner);
    void ChangeToolTip(const CVirtualWindow& owner, const std::string& from,
                       const std::string& to);  // if that is shown
    // Where it would leave the monitor, without showing it.
    OffMonitorEdges TestToolTip(CToolTipParams request) const;
    OffMonitorEdges TestToolTipText(const std::string& text, Point onScreen, ToolTipAnchor anchor) const;

private:
    friend class CVirtualWindow;

    bool ArmTimer(CVirtualWindow& window, int timerId, int periodMs);
    void ReleaseTimer(const CVirtualWindow& window, std::optional<int> timerId);  // none: all
    bool ForgetWindow(const CVirtualWindow& window);                              // true when it had the focus

    bool Route(const WindowMessage& message);
    bool OnCreate(const WindowMessage& message);
    bool OnSize(const WindowMessage& message);
    bool OnWheel(const WindowMessage& message);
    void OnMouseLeave(const WindowMessage& message);
    void OnTimer(const WindowMessage& message);
    void ReleaseCapture();
    CTitleBarMetrics GetTitleBarMetrics() const;
    void CompleteRequest(CToolTipParams& request, int typeFaceKind) const;

    CVirtualWindowManagerParams params_;  // physical window and owner are used through the two below
    Watched<CPhysicalWindow> physicalWindow_;
    Watched<CWindowMessageCallback> owner_;
    CBitmapDC backBuffer_;
    CVirtualWindowList topWindows_;
    CWindowTimers timers_;
    Watched<CTitleBarWindow> offeredTitleBar_;
    Watched<CVirtualWindow> titleBar_;
    CVirtualWindow* captureWindow_ = nullptr;  // a window that is destroyed is forgotten as both
    CVirtualWindow* focusWindow_ = nullptr;
    bool isLeaveDeferred_ = false;  // the pointer left the physical window during a capture
    std::unique_ptr<CToolTip> toolTip_;
    const CVirtualWindow* toolTipOwner_ = nullptr;
};

}  // namespace nfgui
