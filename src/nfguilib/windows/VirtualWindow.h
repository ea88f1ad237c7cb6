#pragma once

#include <new>
#include <string>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/messages/WindowMessage.h"
#include "nfguilib/windows/VirtualWindowList.h"

namespace nfgui {

class CPhysicalWindow;
class CVirtualWindowManager;

struct CVirtualWindowParams {
    Rect rect;                         // in the parent; without one, in the physical window
    CVirtualWindow* parent = nullptr;  // must have been created
    CVirtualWindowManager* manager = nullptr;
    bool visible = true;
    bool disabled = false;         // gets no clicks and no wheel
    bool dragMovesWindow = false;  // a left press drags the physical window
    bool tooltipsEnabled = true;
    bool takeChildToolTips = false;  // a child's tooltip text becomes this window's too
    bool debugPrint = false;
    CStringAbbr caption;
    std::string toolTipText;
};

// A rectangle inside a physical window that draws itself and gets the input meant for it.
//
// Ownership. Neither parent nor manager owns a window: hold it in a std::unique_ptr. It may be deleted at any moment on
// the GUI thread, also by a handler that it has called itself. It is then destroyed at once, but its destructor waits
// until the loop's next pass, so the code that is still running in it finds all its members. Therefore:
//   - let go of other objects (stop timers, unsubscribe, close popups) in an override of Destroy, which deleting
//     calls first (for a member by value, your destructor must); the destructor may run when they are gone;
//   - every operation here and in CUiControlBase does nothing on a destroyed window, but before using the skin, manager
//     or physical window after a call to your owner, ask IsCreated.
// A window that is a member by value is as safe as the window that holds it.
//
// Threads. Others may create, draw and present their own windows, and set timers, while the GUI thread waits for them.
class CVirtualWindow : public CWindowMessageCallback {
public:
    CVirtualWindow() = default;
    ~CVirtualWindow() override;

    // What makes `delete` wait for the running handlers. The plain form is only used when a constructor throws.
    static void* operator new(std::size_t size);
    static void operator delete(CVirtualWindow* window, std::destroying_delete_t);
    static void operator delete(void* memory);

    // Does nothing while it is created. A child starts with the picture that lies under it as its background.
    void Create(const CVirtualWindowParams& params);
    // Its timers, capture, focus and tooltip end, and its children are destroyed. It can be created again.
    virtual void Destroy();
    bool IsCreated() const { return params_.manager != nullptr; }

    // Handles rectangle, showing, disabling, tooltips and the routing to children, and hands on to OnMessage.
    bool OnWindowMessage(const WindowMessage& message) override;
    virtual void SetText(const std::string& /*text*/) {}

    // Null unless it is created.
    CVirtualWindowManager* GetManager() const { return params_.manager; }
    virtual CPhysicalWindow* GetPhysicalWindow();

    // --- Place and state. GM_SETRECT, GM_SHOW and GM_DISABLE change them before OnMessage sees the code --------------
    const CVirtualWindowParams& GetParams() const { return params_; }
    Rect GetRect() const { return params_.rect; }
    Size GetSize() const { return params_.rect.GetSize(); }
    Point GetOffset() const;  // in the physical window
    Rect GetScreenRect() const;
    Point GetCursorPosInWindow() const;
    bool HitTest(Point inWindow) const { return Rect::Of(GetSize()).Contains(inWindow); }
    bool IsVisible() const { return IsCreated() && params_.visible; }
    bool IsDisabled() const { return params_.disabled; }
    void SetDisabled(bool disabled) { params_.disabled = disabled; }
    static void SendEnableInput(CWindowMessageCallback& target, bool disabled) { target.Send({GM_DISABLE, disabled}); }
    CVirtualWindowList& GetChildren() { return children_; }

    // --- Drawing. Nothing is seen until it is presented --------------------------------------------------------------
    // The background, at the draw offset: a child's own bitmap, else the manager's back buffer.
    CBitmapDC* GetDrawBitmap();
    Point GetDrawOffset() const { return params_.parent ? Point{} : GetOffset(); }
    CBitmapDC* GetPhysicalBitmap() const;
    void CopyToPhysical();                          // from the draw bitmap
    void CopyToPhysical(const CBitmapDC& picture);  // from its top left corner
    void Present();

    // --- Input -------------------------------------------------------------------------------------------------------
    bool SetTimer(int timerId, int periodMs);  // GM_TIMER with that id; false when the manager has 1000 running
    void KillTimer(int timerId);
    void SetCapture(bool take);  // all mouse codes come here, until that or GM_CAPTURELOST
    bool HasCapture() const;
    void SetFocus();  // keys and the wheel come here
    bool HasFocus() const;
    void ShowCursor(bool show);

    // --- Tooltip -----------------------------------------------------------------------------------------------------
    void SetToolTipText(const std::string& text);  // shown when the pointer rests on the window
    const std::string& GetToolTipText() const { return params_.toolTipText; }
    void ShowToolTip(const std::string& text, bool force = false);  // force: although tooltips are off

    std::string name;  // for logs

protected:
    // True consumes the code before the window has handled it.
    virtual bool PreFilterMessage(const WindowMessage& /*message*/) { return false; }
    // For GM_REDRAW it is called before the children are told, and only while the window is visible.
    virtual bool OnMessage(const WindowMessage& /*message*/) { return false; }

    // To the physical window, and unless that marks it handled to the manager's owner.
    bool ForwardNotify(CControlNotify& notify);

private:
    bool HandleBuiltIn(const WindowMessage& message);
    void TakeBackground();

    CVirtualWindowParams params_;
    CVirtualWindowList children_{this};
    CBitmapDC background_;  // of a child
};

}  // namespace nfgui
