#include "nfguilib/windows/VirtualWindowManager.h"

#include <algorithm>
#include <utility>

#include "nfguilib/messages/ControlNotify.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/ToolTip.h"

namespace nfgui {
namespace {

constexpr int kHoverTimerId = 8865;
constexpr int kHoverTimerMs = 100;
constexpr Pixel kUnpaintedColour = 0x00FF00FF;
constexpr int kToolTipTypeFace = 5;
constexpr int kTestedToolTipTypeFace = 1;

}  // namespace

CVirtualWindowManager::CVirtualWindowManager() = default;

CVirtualWindowManager::~CVirtualWindowManager() {
    owner_ = nullptr;  // usually holds this manager, and is half gone
    DestroyAllWindows();
}

void CVirtualWindowManager::Create(const CVirtualWindowManagerParams& params) {
    const Watched self(this);
    DestroyAllWindows();
    if (!self) return;
    Attach(params);
    backBuffer_.Create(params.size);
}

void CVirtualWindowManager::Attach(const CVirtualWindowManagerParams& params) {
    params_ = params;
    physicalWindow_ = params.physicalWindow;
    owner_ = params.owner;
    if (physicalWindow_) physicalWindow_->SetMessageCallback(this);
}

void CVirtualWindowManager::DestroyAllWindows() {
    const Watched self(this);
    HideToolTipFor(toolTipOwner_);
    if (const Watched titleBar = std::exchange(titleBar_, nullptr)) {
        titleBar->Send({GM_DESTROY, 0, {}, this, kFromManager});
    }
    if (self) topWindows_.DestroyAll();
}

void CVirtualWindowManager::Resize(Size size) {
    params_.size = size;
    backBuffer_.Create(size);
    const CBitmapDC* const physicalBitmap = physicalWindow_ ? physicalWindow_->GetBitmap() : nullptr;
    if (physicalBitmap && physicalBitmap->GetSize() != size) physicalWindow_->SetBackBufferSize(size);
}

void CVirtualWindowManager::ResendSize() {
    if (!physicalWindow_) return;
    Rect rect = physicalWindow_->GetWindowRect();
    Send({GM_SIZE, 0, &rect, this});
}

// --- Codes -----------------------------------------------------------------------------------------------------------

bool CVirtualWindowManager::OnWindowMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_CREATE:
            return OnCreate(message);
        case GM_SIZE:
            return OnSize(message);
        case GM_SIZING:
        case GM_DOCKSIZING:
        case GM_EXITSIZEMOVE:
            return NotifyOwner(message);
        default:
            const Watched self(this);
            if (Route(message)) return true;
            if (self && owner_) owner_->Send(message);
            return false;
    }
}

// True when a window has consumed the code.
bool CVirtualWindowManager::Route(const WindowMessage& message) {
    const Watched self(this);
    if (message.code == GM_MOUSEMOVE || message.IsMouseButton()) return topWindows_.DispatchMouse(message, *this);
    switch (message.code) {
        case GM_MOUSEWHEEL:
            return OnWheel(message);
        case GM_MOUSEENTER:
            isLeaveDeferred_ = false;
            if (physicalWindow_) physicalWindow_->SetTimer(kHoverTimerId, kHoverTimerMs);
            break;
        case GM_MOUSELEAVE:
            OnMouseLeave(message);
            break;
        case GM_ACTIVATE:
            if (titleBar_) titleBar_->Send(message);
            if (self && message.value == 0) CancelCapture();
            break;
        case GM_MOVE:
            NotifyOwner(message);
            if (self && titleBar_) titleBar_->Send(message);
            break;
        case GM_TIMER:
            OnTimer(message);
            break;
        case GM_KEYUP:
        case GM_KEYDOWN:
        case GM_CHAR:
            // What is typed into an edit box must not also work as the owner's shortcut.
            return focusWindow_ && focusWindow_->Send(message);
        case GM_DESTROY:
            HideToolTipFor(toolTipOwner_);
            break;
        default:
            break;
    }
    return false;
}

bool CVirtualWindowManager::OnCreate(const WindowMessage& message) {
    const Watched self(this);
    // A saved state may have given the window another size.
    if (physicalWindow_ && physicalWindow_->GetWindowRect().GetSize() != backBuffer_.GetSize()) {
        Resize(physicalWindow_->GetWindowRect().GetSize());
    }
    backBuffer_.Clear(kUnpaintedColour);
    if (physicalWindow_ && !params_.title.IsEmpty()) physicalWindow_->SetTitleWhenDifferent(params_.title.Get(0));
    if (self) NotifyOwner({.code = GM_PRECREATE, .result = message.result});
    return self && NotifyOwner(message);
}

bool CVirtualWindowManager::OnSize(const WindowMessage& message) {
    const Watched self(this);
    if (const Rect* rect = message.data.As<Rect>()) Resize(rect->GetSize());
    const bool isHandled = NotifyOwner(message);
    if (self && params_.redrawOnSize) topWindows_.SendToAll({GM_REDRAW, 0, {}, this, kFromManager});
    if (self) NotifyOwner({GM_REDRAW});
    return isHandled;
}

// Never to the window under the pointer: a value must not change because the page was scrolled past it.
bool CVirtualWindowManager::OnWheel(const WindowMessage& message) {
    CVirtualWindow* const target = captureWindow_ ? captureWindow_ : focusWindow_;
    const WheelRecord* const wheel = message.data.As<WheelRecord>();
    if (!target || !wheel || target->IsDisabled() || !target->IsVisible()) return false;
    WheelRecord relative = {wheel->position - target->GetOffset(), wheel->notches};
    WindowMessage forTarget = message;
    forTarget.data = &relative;
    return target->Send(forTarget);
}

void CVirtualWindowManager::OnMouseLeave(const WindowMessage& message) {
    if (message.data) return;  // only a hover target of the owner's was left
    if (physicalWindow_) physicalWindow_->KillTimer(kHoverTimerId);
    isLeaveDeferred_ = captureWindow_ != nullptr;
    if (!isLeaveDeferred_) topWindows_.Leave(message);
}

void CVirtualWindowManager::OnTimer(const WindowMessage& message) {
    if (message.value == kHoverTimerId) {
        topWindows_.CheckHover(message, physicalWindow_ && physicalWindow_->SendsHover());
    } else if (const std::optional<CWindowTimers::Timer> timer = timers_.Find(static_cast<int>(message.value))) {
        timer->window->Send({GM_TIMER, timer->timerId, {}, this, kFromManager});
    }
}

bool CVirtualWindowManager::NotifyOwner(const WindowMessage& message) {
    return owner_ && owner_->Send(message.From(this, kFromManager));
}

void CVirtualWindowManager::NotifyPainted(CWindowMessageCallback& sender) {
    if (owner_) owner_->Send({GM_PAINTED, 0, {}, &sender, kFromManager});
}

bool CVirtualWindowManager::ForwardNotification(CControlNotify& notify) {
    if (notify.handled) return false;
    if (physicalWindow_ && physicalWindow_->SendNotify(notify)) return true;
    return owner_ && owner_->SendNotify(notify);
}

CPhysicalWindow* CVirtualWindowManager::GetPhysicalWindow() const {
    return physicalWindow_;
}

// --- Capture, focus and timers ---------------------------------------------------------------------------------------

void CVirtualWindowManager::SetCaptureWindow(CVirtualWindow& window, bool take) {
    if (take && window.GetManager() == this) {
        captureWindow_ = &window;
        if (physicalWindow_) physicalWindow_->SetMouseCapture(true);
    } else if (captureWindow_ == &window) {
        ReleaseCapture();
    }
}

void CVirtualWindowManager::CancelCapture() {
    const Watched self(this);
    CVirtualWindow* const window = captureWindow_;
    if (!window) return;
    window->Send({GM_CAPTURELOST, 0, {}, this, kFromManager});
    if (self && captureWindow_ == window) ReleaseCapture();
}

void CVirtualWindowManager::ReleaseCapture() {
    captureWindow_ = nullptr;
    if (physicalWindow_) physicalWindow_->SetMouseCapture(false);
    if (std::exchange(isLeaveDeferred_, false)) topWindows_.Leave({GM_MOUSELEAVE});
}

void CVirtualWindowManager::SetFocusWindow(CVirtualWindow* window) {
    if (window == focusWindow_ || (window && window->GetManager() != this)) return;
    const Watched self(this);
    const Watched next(window);
    if (const Watched previous(focusWindow_); previous) {
        ClearFocus();
        if (self && previous) previous->Send({GM_FOCUS, kFocusLost, {}, this, kFromManager});
    }
    // Where a handler has given the focus to another window meanwhile, that holds.
    if (!self || !next || focusWindow_ || next->GetManager() != this) return;
    focusWindow_ = next;
    NotifyOwner({GM_FOCUSCHANGED, 1, window});
    if (self && next && focusWindow_ == next) next->Send({GM_FOCUS, 1, {}, this, kFromManager});
}

void CVirtualWindowManager::ClearFocus() {
    if (CVirtualWindow* const window = std::exchange(focusWindow_, nullptr)) NotifyOwner({GM_FOCUSCHANGED, 0, window});
}

void CVirtualWindowManager::ShowCursor(bool show) {
    if (physicalWindow_) physicalWindow_->ShowCursor(show);
}

bool CVirtualWindowManager::ArmTimer(CVirtualWindow& window, int timerId, int periodMs) {
    const std::optional<int> lentId = timers_.Lend(window, timerId);
    if (lentId && physicalWindow_ && physicalWindow_->SetTimer(*lentId, periodMs)) return true;
    ReleaseTimer(window, timerId);
    return false;
}

void CVirtualWindowManager::ReleaseTimer(const CVirtualWindow& window, std::optional<int> timerId) {
    for (const int lentId : timers_.TakeBack(&window, timerId)) {
        if (physicalWindow_) physicalWindow_->KillTimer(lentId);
    }
}

// Calls nobody, so that the window is out of everything before any handler runs.
bool CVirtualWindowManager::ForgetWindow(const CVirtualWindow& window) {
    ReleaseTimer(window, {});
    HideToolTipFor(&window);
    if (captureWindow_ == &window) {
        isLeaveDeferred_ = false;
        ReleaseCapture();
    }
    if (focusWindow_ != &window) return false;
    focusWindow_ = nullptr;
    return true;
}

// --- Pixels ----------------------------------------------------------------------------------------------------------

void CVirtualWindowManager::PresentFrom(const CBitmapDC* source, const Rect& area) {
    if (physicalWindow_) physicalWindow_->Present(source ? *source : backBuffer_, area, area.Origin());
}

void CVirtualWindowManager::PresentRect(const Rect& area) {
    if (physicalWindow_) physicalWindow_->Present(area);
}

void CVirtualWindowManager::PresentAll() {
    PresentRect(Rect::Of(params_.size));
}

void CVirtualWindowManager::SetWindowShape(Pixel keyColour, int cornerSize) {
    if (physicalWindow_) physicalWindow_->SetWindowShape(backBuffer_, keyColour, cornerSize);
}

void CVirtualWindowManager::ClearWindowShape() {
    if (physicalWindow_) physicalWindow_->ClearWindowShape();
}

bool CVirtualWindowManager::IsMaximised() const {
    return physicalWindow_ && physicalWindow_->IsMaximized();
}

unsigned CVirtualWindowManager::GetCornerMask() const {
    return physicalWindow_ ? physicalWindow_->GetCornerMask() : 0;
}

unsigned CVirtualWindowManager::GetMonitorEdges() const {
    return physicalWindow_ ? physicalWindow_->GetMonitorEdgeFlags() : 0;
}

// --- Title bar -------------------------------------------------------------------------------------------------------

void CVirtualWindowManager::AttachTitleBar(bool attached) {
    SetTitleBar(attached ? offeredTitleBar_.Get() : nullptr);
}

void CVirtualWindowManager::SetTitleBackgrounds(const CBitmapDC& active, const CBitmapDC& inactive) {
    if (offeredTitleBar_) offeredTitleBar_->SetBackgrounds(active, inactive);
}

void CVirtualWindowManager::SetTitleBar(CVirtualWindow* titleBar) {
    titleBar_ = titleBar;
    if (!physicalWindow_) return;
    physicalWindow_->SetPlacementListener(titleBar);
    if (!titleBar) return physicalWindow_->SetCaptionRect({});
    physicalWindow_->SetCaptionRect(Rect{0, 0, params_.size.width, GetTitleBarMetrics().titleHeight});

    CStringAbbr title;
    title.Variants = params_.title.Variants;
    title.Variants.resize(std::max<size_t>(title.Variants.size(), 1));
    title.Variants.front() = physicalWindow_->GetParams().title;
    titleBar->Send({GM_SETTEXT, 0, &title, this, kFromManager});
}

void CVirtualWindowManager::UpdateTitleBar() {
    const Watched titleBar = titleBar_;
    Rect rect = {0, 0, params_.size.width, GetTitleBarHeight()};
    SetTitleBar(titleBar);
    if (titleBar) titleBar->Send({GM_SETRECT, 0, &rect, this, kFromManager});
    if (titleBar) titleBar->Send({GM_REDRAW, 0, {}, this, kFromManager});
}

int CVirtualWindowManager::GetTitleBarHeight() const {
    if (!titleBar_) return 0;
    const CTitleBarMetrics metrics = GetTitleBarMetrics();
    return metrics.titleHeightOverride != 0 ? metrics.titleHeightOverride : metrics.titleHeight;
}

CTitleBarMetrics CVirtualWindowManager::GetTitleBarMetrics() const {
    return params_.skin ? params_.skin->GetTitleBarMetrics(params_.size, params_.frameStyle) : CTitleBarMetrics{};
}

// --- Tooltip ---------------------------------------------------------------------------------------------------------

void CVirtualWindowManager::ShowToolTip(const CVirtualWindow* owner, CToolTipParams request) {
    if (!physicalWindow_ || !physicalWindow_->IsCreated()) return;
    if (!toolTip_) toolTip_ = std::make_unique<CToolTip>();
    toolTipOwner_ = owner;
    CompleteRequest(request, kToolTipTypeFace);
    toolTip_->Show(request);
}

void CVirtualWindowManager::ShowToolTipText(const CVirtualWindow* owner, const std::string& text, Point onScreen,
                                            ToolTipAnchor anchor) {
    ShowToolTip(owner, {.text = text, .position = onScreen, .anchor = anchor});
}

void CVirtualWindowManager::HideToolTipFor(const CVirtualWindow* owner) {
    if (!toolTip_ || toolTipOwner_ != owner) return;
    toolTipOwner_ = nullptr;
    toolTip_->Hide();
}

void CVirtualWindowManager::ChangeToolTip(const CVirtualWindow& owner, const std::string& from, const std::string& to) {
    if (toolTip_ && toolTipOwner_ == &owner) toolTip_->Change(from, to);
}

OffMonitorEdges CVirtualWindowManager::TestToolTip(CToolTipParams request) const {
    CompleteRequest(request, kTestedToolTipTypeFace);
    return CToolTip::TestFit(request);
}

OffMonitorEdges CVirtualWindowManager::TestToolTipText(const std::string& text, Point onScreen,
                                                       ToolTipAnchor anchor) const {
    return TestToolTip({.text = text, .position = onScreen, .anchor = anchor});
}

void CVirtualWindowManager::CompleteRequest(CToolTipParams& request, int typeFaceKind) const {
    request.skin = params_.skin;
    if (!request.typeFace && params_.skin) request.typeFace = params_.skin->GetTypeFace(typeFaceKind);
    if (request.bounds || !physicalWindow_) return;
    if (const auto monitor = GetMonitorRects(physicalWindow_->GetWindowRect())) request.bounds = monitor->area;
}

}  // namespace nfgui
