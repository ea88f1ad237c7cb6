#include "nfguilib/windows/VirtualWindow.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

// From the cursor, so that the tooltip is clear of its arrow.
constexpr Point kToolTipOffset = {8, 24};

void Free(CVirtualWindow* window) {
    void* const memory = dynamic_cast<void*>(window);
    window->~CVirtualWindow();
    ::operator delete(memory);
}

}  // namespace

CVirtualWindow::~CVirtualWindow() {
    CVirtualWindow::Destroy();
}

void* CVirtualWindow::operator new(std::size_t size) {
    return ::operator new(size);
}

void CVirtualWindow::operator delete(void* memory) {
    ::operator delete(memory);
}

void CVirtualWindow::operator delete(CVirtualWindow* window, std::destroying_delete_t) {
    window->Destroy();
    window->CVirtualWindow::Destroy();  // in case an override has not
    if (!window->IsBeingServed()) return Free(window);
    window->Retire(std::shared_ptr<CVirtualWindow>(window, Free));
}

void CVirtualWindow::Create(const CVirtualWindowParams& params) {
    if (IsCreated()) return;
    params_ = params;
    if (params.parent) params_.manager = params.parent->GetManager();
    if (!IsCreated()) {
        params_.parent = nullptr;
    } else if (params.parent) {
        TakeBackground();
        params.parent->children_.AddChild(*this);
    } else {
        params.manager->GetTopWindows().AddChild(*this);
    }
}

void CVirtualWindow::Destroy() {
    if (!IsCreated()) return;
    // The manager's owner hears when the focus is lost, and may delete anything.
    const Watched self(this);
    const CServing serving(*this);
    children_.DestroyAll();
    if (!self || !IsCreated()) return;
    CVirtualWindowManager& manager = *std::exchange(params_.manager, nullptr);
    CVirtualWindow* const parent = std::exchange(params_.parent, nullptr);
    (parent ? parent->children_ : manager.GetTopWindows()).RemoveChild(*this);
    if (manager.ForgetWindow(*this)) manager.NotifyOwner({GM_FOCUSCHANGED, 0, this});
}

bool CVirtualWindow::OnWindowMessage(const WindowMessage& message) {
    if (!IsCreated()) return false;
    const Watched self(this);
    const CServing serving(*this);
    if (PreFilterMessage(message)) return true;
    if (!self || !IsCreated()) return false;
    if (message.code == GM_REDRAW && !IsVisible()) return false;
    if (HandleBuiltIn(message)) return true;
    if (!self || !IsCreated()) return false;
    const bool isHandled = OnMessage(message);
    if (self && message.code == GM_REDRAW) children_.SendToAll({GM_REDRAW, 0, {}, this, kFromManager});
    return isHandled;
}

// True when a child has consumed the code.
bool CVirtualWindow::HandleBuiltIn(const WindowMessage& message) {
    const Watched self(this);
    switch (message.code) {
        case GM_LBUTTONDOWN:
            if (CPhysicalWindow* window = GetPhysicalWindow(); window && params_.dragMovesWindow) window->BeginMove();
            [[fallthrough]];
        case GM_MOUSEMOVE:
        case GM_LBUTTONUP:
        case GM_RBUTTONDOWN:
        case GM_RBUTTONUP:
        case GM_LBUTTONDBLCLK:
        case GM_RBUTTONDBLCLK:
            return self && IsCreated() && !HasCapture() && children_.DispatchMouse(message, *GetManager());
        case GM_MOUSELEAVE:
            children_.Leave(message);
            if (self && IsCreated() && !params_.toolTipText.empty() && !HitTest(GetCursorPosInWindow())) {
                GetManager()->HideToolTipFor(this);
            }
            break;
        case GM_MOUSEHOVER:
            ShowToolTip(params_.toolTipText);
            break;
        case GM_SETRECT:
            if (const Rect* rect = message.data.As<Rect>()) params_.rect = *rect;
            if (params_.debugPrint) DebugPrintf("virtualwindow setrect bgoffset %i %i\n", GetOffset().x, GetOffset().y);
            break;
        case GM_RESIZEBUFFER:
            if (params_.parent) TakeBackground();
            break;
        case GM_SHOW:
            params_.visible = message.value != 0;
            break;
        case GM_DISABLE:
            params_.disabled = message.value != 0;
            break;
        default:
            break;
    }
    return false;
}

CPhysicalWindow* CVirtualWindow::GetPhysicalWindow() {
    return IsCreated() ? GetManager()->GetPhysicalWindow() : nullptr;
}

Point CVirtualWindow::GetOffset() const {
    return params_.rect.Origin() + (params_.parent ? params_.parent->GetOffset() : Point{});
}

Rect CVirtualWindow::GetScreenRect() const {
    const CPhysicalWindow* const window = IsCreated() ? GetManager()->GetPhysicalWindow() : nullptr;
    return Rect::At(window ? window->WindowToScreen(GetOffset()) : GetOffset(), GetSize());
}

Point CVirtualWindow::GetCursorPosInWindow() const {
    return GetCursorPos() - GetScreenRect().Origin();
}

CBitmapDC* CVirtualWindow::GetDrawBitmap() {
    return IsCreated() && !params_.parent ? &GetManager()->GetBackBuffer() : &background_;
}

CBitmapDC* CVirtualWindow::GetPhysicalBitmap() const {
    CPhysicalWindow* const window = IsCreated() ? GetManager()->GetPhysicalWindow() : nullptr;
    return window ? window->GetBitmap() : nullptr;
}

void CVirtualWindow::CopyToPhysical() {
    CopyToPhysical(params_.parent ? background_ : GetDrawBitmap()->Cropped(GetRect()));
}

void CVirtualWindow::CopyToPhysical(const CBitmapDC& picture) {
    CBitmapDC* const target = GetPhysicalBitmap();
    if (!target || !IsVisible()) return;
    const Point offset = GetOffset();
    const Rect area = Rect::At(offset, GetSize()).Intersection(target->GetRect());
    if (area.IsEmpty()) return;
    const CGrabBitmap grab(*target);
    target->CopyRect(picture, area.Moved(Point{} - offset), area.Origin());
}

void CVirtualWindow::Present() {
    if (IsVisible()) GetManager()->PresentRect(Rect::At(GetOffset(), GetSize()));
}

void CVirtualWindow::TakeBackground() {
    const CBitmapDC* const source = GetPhysicalBitmap();
    if (!source) return background_.Create(GetSize());
    const CGrabBitmap grab(*source);
    background_ = source->Cropped(Rect::At(GetOffset(), GetSize()));
}

bool CVirtualWindow::SetTimer(int timerId, int periodMs) {
    return IsCreated() && GetManager()->ArmTimer(*this, timerId, periodMs);
}

void CVirtualWindow::KillTimer(int timerId) {
    if (IsCreated()) GetManager()->ReleaseTimer(*this, timerId);
}

void CVirtualWindow::SetCapture(bool take) {
    if (IsCreated()) GetManager()->SetCaptureWindow(*this, take);
}

bool CVirtualWindow::HasCapture() const {
    return IsCreated() && GetManager()->GetCaptureWindow() == this;
}

void CVirtualWindow::SetFocus() {
    if (IsCreated()) GetManager()->SetFocusWindow(this);
}

bool CVirtualWindow::HasFocus() const {
    return IsCreated() && GetManager()->GetFocusWindow() == this;
}

void CVirtualWindow::ShowCursor(bool show) {
    if (IsCreated()) GetManager()->ShowCursor(show);
}

void CVirtualWindow::SetToolTipText(const std::string& text) {
    if (params_.parent && params_.parent->params_.takeChildToolTips) params_.parent->SetToolTipText(text);
    if (IsCreated()) GetManager()->ChangeToolTip(*this, params_.toolTipText, text);
    params_.toolTipText = text;
}

void CVirtualWindow::ShowToolTip(const std::string& text, bool force) {
    if (!IsCreated() || text.empty() || !(params_.tooltipsEnabled || force)) return;
    const Point nearCursor = GetCursorPos() + kToolTipOffset;
    GetManager()->ShowToolTipText(this, text, {nearCursor.x, std::max(nearCursor.y, GetScreenRect().Bottom())});
}

bool CVirtualWindow::ForwardNotify(CControlNotify& notify) {
    return IsCreated() && GetManager()->ForwardNotification(notify);
}

}  // namespace nfgui
