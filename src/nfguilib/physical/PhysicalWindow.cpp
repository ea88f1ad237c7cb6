#include "nfguilib/physical/PhysicalWindow.h"

#include <future>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/ControlNotify.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"
#include "nfguilib/physical/frame/WindowShape.h"
#include "nfguilib/physical/input/OpenMenu.h"
#include "nfguilib/physical/input/PointerAPI.h"

namespace nfgui {

// --- Life ------------------------------------------------------------------------------------------------------------

CPhysicalWindow::CPhysicalWindow() : core_(std::make_shared<CWindowCore>(*this)) {
    backBuffer_.EnsureMutex();
}

CPhysicalWindow::~CPhysicalWindow() {
    Destroy();
    core_->ForgetWindow();
}

void CPhysicalWindow::SetMessageCallback(CWindowMessageCallback* callback) {
    core_->callback = callback;
}
void CPhysicalWindow::SetMessageCallbackOverride(CPhysicalWindowMessageCallbackOverride* first) {
    core_->callbackOverride = first;
}
void CPhysicalWindow::SetProcOverride(CPhysicalWindowProcOverride* first) {
    core_->procOverride = first;
}
void CPhysicalWindow::SetPlacementListener(CWindowMessageCallback* listener) {
    core_->placement.listener = listener;
}

bool CPhysicalWindow::Create(const CPhysicalWindowParams& params) {
    return Core()->Open(params);
}
void CPhysicalWindow::Destroy() {
    Core()->Close();
}
WindowId CPhysicalWindow::GetHwnd() const {
    return core_->Native().GetId();
}
const CPhysicalWindowParams& CPhysicalWindow::GetParams() const {
    return core_->params;
}

CPhysicalWindow* CPhysicalWindow::FromHwnd(WindowId handle) {
    for (const CWindowCore::Pointer& core : CWindowCore::GetAllOpen()) {
        if (core->Native().GetId() == handle) return core->GetWindow();
    }
    return nullptr;
}

bool CPhysicalWindow::Notify(WindowCode code, intptr_t value, MessageData data, int* result) {
    return Core()->Notify(code, value, data, result);
}

bool CPhysicalWindow::OnControlNotify(CControlNotify& notify) {
    const bool isChoice = notify.kind == CN_CLICKED || notify.kind == CN_SELECTED;
    const bool isCommandSource = notify.kindCode == ControlKind::PushButton ||
                                 notify.kindCode == ControlKind::DropListMenu ||
                                 notify.kindCode == ControlKind::PopupMenu;
    if (!isChoice || !isCommandSource) return false;
    // All are posted: the control is still in the middle of its click, and holds the capture perhaps.
    switch (notify.userData) {
        case kCommandMinimise:
            PostSystemCommand(SystemCommand::Minimise);
            break;
        case kCommandMaximise:
            PostSystemCommand(IsMaximized() ? SystemCommand::Restore : SystemCommand::Maximise);
            break;
        case kCommandRestore:
            PostSystemCommand(SystemCommand::Restore);
            break;
        case kCommandClose:
            PostSystemCommand(SystemCommand::Close);
            break;
        case kCommandBringHere:
            PostTask([this] { BringHere(); });
            break;
        case kCommandDock:
            PostTask([this] { Redock(); });
            break;
        case kCommandFullScreen:
            PostTask([this] { Maximize(MaximiseMode::WholeMonitor); });
            break;
        default:
            return false;
    }
    notify.handled = true;
    return true;
}

// --- Any thread. Tasks run only while the window exists --------------------------------------------------------------

void CPhysicalWindow::PostClose() {
    PostTask([this] { Notify(GM_CLOSE); });
}

void CPhysicalWindow::PostDestroy() {
    PostTask([this] { Destroy(); });
}

void CPhysicalWindow::PostSystemCommand(SystemCommand command) {
    PostTask([this, command] { Core()->RunSystemCommand(command); });
}

bool CPhysicalWindow::PostInternalMessage(intptr_t value, intptr_t secondValue) {
    return PostTask([this, value, secondValue] { Notify(GM_POSTED, value, &secondValue); });
}

// --- Pixels and timers -----------------------------------------------------------------------------------------------

CBitmapDC* CPhysicalWindow::GetBitmap() {
    return core_->GetBitmap();
}
void CPhysicalWindow::Present() {
    Present(backBuffer_.GetRect());
}
void CPhysicalWindow::Present(const Rect& area) {
    core_->Present(backBuffer_, area, area.Origin());
}
void CPhysicalWindow::Present(const CBitmapDC& source, const Rect& from, Point to) {
    core_->Present(source, from, to);
}
bool CPhysicalWindow::SetTimer(int id, int periodMs) {
    return core_->SetTimer(id, periodMs);
}
void CPhysicalWindow::KillTimer(int id) {
    core_->KillTimer(id);
}

// --- Looks -----------------------------------------------------------------------------------------------------------

void CPhysicalWindow::SetBackBufferSize(Size size) {
    core_->SetBackBufferSize(size);
}

void CPhysicalWindow::SetWindowShape(const CBitmapDC& picture, std::optional<Pixel> keyColour, int cornerSize) {
    if (picture.GetHeight() < std::abs(cornerSize)) return;
    core_->Native().SetHoles(FindShapeHoles(picture, keyColour, cornerSize));
}

void CPhysicalWindow::SetTitleWhenDifferent(const std::string& title) {
    if (!IsCreated() || title == core_->params.title) return;
    core_->params.title = title;
    core_->Native().SetTitle(title);
    CStringAbbr text;
    text = title;
    Notify(GM_SETTEXT, 0, &text);
}

void CPhysicalWindow::SetCursor(const Cursor& cursor) {
    core_->cursor.SetUsual(cursor);
}
void CPhysicalWindow::SetOverrideCursor(std::optional<Cursor> cursor) {
    core_->cursor.SetOverride(std::move(cursor));
}
void CPhysicalWindow::ShowCursor(bool show) {
    core_->cursor.Show(show);
}
void CPhysicalWindow::SetCursorHiding(int delayMs, bool keepWhilePressed) {
    core_->cursor.SetHiding(delayMs, keepWhilePressed);
}

// --- Showing ---------------------------------------------------------------------------------------------------------

void CPhysicalWindow::Show(bool show) {
    Core()->Show(show);
}
bool CPhysicalWindow::IsShown() const {
    return core_->Native().IsShown();
}

bool CPhysicalWindow::IsShownAndRootShown() const {
    CWindowCore::Pointer root = core_;
    while (root->GetOwner()) root = root->GetOwner();
    return IsShown() && !IsMinimized() && root->Native().IsShown() && !root->Native().IsMinimised();
}

void CPhysicalWindow::SetFocus() {
    DebugPrintf("SetFocus_DbgTrace %x\n", GetHwnd());
    if (!IsActiveCaption()) core_->Native().Activate();
}

void CPhysicalWindow::BringToForeground() {
    DebugPrintf("SetForegroundWindow\n");
    core_->Native().Activate();
}

void CPhysicalWindow::BringToTop() {
    core_->Native().Raise();
}
bool CPhysicalWindow::IsActiveCaption() const {
    return core_->Native().IsActive();
}
void CPhysicalWindow::SetTaskbarButtonSaved(bool on) {
    core_->placement.SetTaskbarButtonSaved(on);
}
bool CPhysicalWindow::IsTaskbarButtonWanted() const {
    return core_->placement.IsTaskbarButtonWanted();
}
void CPhysicalWindow::SetAutoClose(uint32_t delayMs) {
    core_->housekeeping.SetAutoClose(delayMs);
}

// --- Placement -------------------------------------------------------------------------------------------------------

void CPhysicalWindow::SetRect(const Rect& rect) {
    Core()->placement.SetRect(rect);
}
void CPhysicalWindow::SetPosition(Point position) {
    Core()->placement.MoveTo(position);
}

void CPhysicalWindow::Maximize(MaximiseMode mode, std::optional<Rect> restoreRect) {
    Core()->placement.Maximize(mode, restoreRect);
}
void CPhysicalWindow::Restore() {
    Core()->placement.Restore();
}
void CPhysicalWindow::BringHere() {
    Core()->placement.BringHere();
}
void CPhysicalWindow::SetPositionLocked(bool locked) {
    core_->placement.isLocked = locked;
}
void CPhysicalWindow::SetBorderZones(int borderSize, int cornerSize) {
    core_->params.borderSize = borderSize;
    core_->params.cornerSize = cornerSize;
}

bool CPhysicalWindow::IsMaximized() const {
    return core_->placement.IsMaximised() && !IsMinimized();
}
bool CPhysicalWindow::IsMinimized() const {
    return core_->Native().IsMinimised();
}
bool CPhysicalWindow::IsNormal() const {
    return core_->placement.IsNormal();
}

bool CPhysicalWindow::IsMinimizedOrMaximized() const {
    return !IsPositionLocked() && !IsNormal();
}
bool CPhysicalWindow::IsPositionLocked() const {
    return core_->placement.isLocked;
}
bool CPhysicalWindow::CanMaximize() const {
    return GetParams().maximisable && IsNormal() && !IsPositionLocked();
}
bool CPhysicalWindow::CanMinimize() const {
    return GetParams().minimisable && !IsMinimized() && !core_->docking.IsDocked() &&
           core_->placement.HasTaskbarButton();
}
bool CPhysicalWindow::CanMove() const {
    return GetParams().movable && IsNormal() && !IsPositionLocked();
}
bool CPhysicalWindow::HasSizingBorder() const {
    return GetParams().borderSizing && IsNormal() && !IsPositionLocked();
}

unsigned CPhysicalWindow::GetMonitorEdgeFlags() const {
    return core_->placement.GetMonitorEdges();
}
unsigned CPhysicalWindow::GetCornerMask() const {
    return core_->placement.GetCornerMask();
}

// --- Docking and the saved state -------------------------------------------------------------------------------------

void CPhysicalWindow::Redock() {
    Core()->docking.Redock();
}
ScreenEdge CPhysicalWindow::GetDockEdge() const {
    return core_->docking.GetEdge();
}
DockChoice CPhysicalWindow::NearestDockEdge(const Rect& rect) const {
    return core_->docking.ChooseEdge(rect);
}

std::optional<PhysicalWindowState> CPhysicalWindow::ReadWindowState(const CPhysicalWindowParams& params) {
    if (!IsCreated()) core_->params = params;
    return Core()->stateKeeper.Read();
}

void CPhysicalWindow::SaveWindowState() {
    core_->stateKeeper.Save();
}

// --- Pointer ---------------------------------------------------------------------------------------------------------

void CPhysicalWindow::SetCaptionRect(std::optional<Rect> rect) {
    core_->input.captionRect = rect;
}
void CPhysicalWindow::BeginMove() {
    Core()->easyMove.Begin();
}
void CPhysicalWindow::SetMouseCapture(bool take) {
    core_->Native().SetCapture(take);
}
void CPhysicalWindow::HandOffPointer(CPhysicalWindow& target) {
    core_->input.HandOffTo(target.core_);
}

bool CPhysicalWindow::IsPointerTouchOrPen(PointerType device) {
    return CPointerAPI::IsActive() && (device == PointerType::Touch || device == PointerType::Pen);
}

void CPhysicalWindow::SetMouseBlocked(bool blocked) {
    core_->params.mouseBlocked = blocked;
}

bool CPhysicalWindow::IsMouseBlocked() const {
    return core_->input.IsBlocked();
}
Point CPhysicalWindow::GetCursorClientPos() const {
    return ScreenToWindow(GetCursorPos());
}
bool CPhysicalWindow::SendsHover() const {
    return core_->tracking.sendsHover;
}

bool CPhysicalWindow::IsMenuOpen() {
    return OpenMenu::IsOpen();
}

CMouseBlock::CMouseBlock(CPhysicalWindow& window) : core_(window.core_) {
    ++window.core_->input.blockCount;
    window.SetMouseCapture(false);  // or the clicks meant for the box would come here, and be ignored
}

CMouseBlock::~CMouseBlock() {
    if (const CWindowCore::Pointer core = core_.lock()) --core->input.blockCount;
}

// --- Idle: no program switches these on ------------------------------------------------------------------------------

void CPhysicalWindow::NotifyAllWindows(WindowCode code) {
    for (const CWindowCore::Pointer& core : CWindowCore::GetAllOpen()) core->Notify(code);
}

int CPhysicalWindow::SendInternalMessage(intptr_t value, intptr_t secondValue) {
    int result = 0;
    if (Desktop().IsGuiThread()) {
        Notify(GM_POSTED, value, &secondValue, &result);
        return result;
    }
    // The promise goes with the task, and that ends the wait whether the task has run or was dropped.
    auto done = std::make_shared<std::promise<void>>();
    const std::future<void> isDone = done->get_future();
    PostTask([&, done = std::move(done)] { Notify(GM_POSTED, value, &secondValue, &result); });
    isDone.wait();
    return result;
}

void CPhysicalWindow::Invalidate() {
    core_->Invalidate();
}

void CPhysicalWindow::ClearWindowShape() {
    core_->Native().SetHoles({});
}

void CPhysicalWindow::SetWindowAlpha(int alpha) {
    core_->Native().SetOpacity(alpha);
}

void CPhysicalWindow::SetVerbose(bool on) {
    core_->params.verbose = on;
}

platform::Coverage CPhysicalWindow::IsWindowObscured() const {
    const platform::Coverage coverage = core_->Native().GetCoverage();
    DebugPrintf("IsWindowObscured returning %i\n", static_cast<int>(coverage));
    return coverage;
}

void CPhysicalWindow::SetTopmostLevel(TopmostLevel level) {
    core_->placement.SetTopmostLevel(level);
}

void CPhysicalWindow::SetTaskbarButton(bool on) {
    core_->placement.SetTaskbarButton(on);
}

void CPhysicalWindow::CancelAutoClose() {
    core_->housekeeping.CancelAutoClose();
}

Rect CPhysicalWindow::GetWorkArea() const {
    const std::optional<Monitor> monitor = GetMonitorRects(GetWindowRect());
    return monitor ? monitor->workArea.Moved(Point{} - monitor->area.Origin()) : Rect{};
}

void CPhysicalWindow::RestoreRect() {
    Core()->placement.SetRect(core_->placement.GetRestoreRect());
}

void CPhysicalWindow::PlaceInWorkArea(unsigned placementFlags) {
    Core()->placement.FitToMonitor(placementFlags);
}

void CPhysicalWindow::ReapplyMaximize() {
    Core()->placement.ReapplyMaximize();
}

void CPhysicalWindow::Minimize() {
    Core()->placement.Minimize();
}

void CPhysicalWindow::SetMovable(bool on) {
    core_->params.movable = on;
}

void CPhysicalWindow::SetBorderSizing(bool on) {
    core_->params.borderSizing = on;
}

bool CPhysicalWindow::Dock(ScreenEdge edge, std::optional<Rect> restoreRect) {
    return Core()->docking.Dock(edge, restoreRect);
}

void CPhysicalWindow::Undock() {
    Core()->docking.Undock();
}

void CPhysicalWindow::SetTopmostWhenDocked(bool on) {
    core_->params.topmostWhenDocked = on;
    core_->placement.ApplyTopmost();
}

PhysicalWindowState CPhysicalWindow::BuildWindowState() const {
    return core_->stateKeeper.Build();
}

bool CPhysicalWindow::ApplyWindowState(const PhysicalWindowState& state) {
    return Core()->stateKeeper.Apply(state);
}

void CPhysicalWindow::SetStateDirty() {
    core_->stateKeeper.SetDirty();
}

void CPhysicalWindow::SetUserValue1(int32_t value) {
    core_->stateKeeper.SetUserValue(0, value);
}

void CPhysicalWindow::SetUserValue2(int32_t value) {
    core_->stateKeeper.SetUserValue(1, value);
}

int32_t CPhysicalWindow::GetUserValue1() const {
    return core_->stateKeeper.GetUserValue(0);
}

int32_t CPhysicalWindow::GetUserValue2() const {
    return core_->stateKeeper.GetUserValue(1);
}

SizingBorder CPhysicalWindow::HitTestBorder(Point inWindow) const {
    return core_->borderDrag.HitTest(inWindow);
}

bool CPhysicalWindow::HasMouseCapture() const {
    return core_->Native().HasCapture();
}

bool CPhysicalWindow::IsCursorInside() const {
    return core_->input.IsCursorInside();
}

void CPhysicalWindow::StartMouseTracking() {
    core_->tracking.Start();
}

void CPhysicalWindow::StopMouseTracking() {
    core_->tracking.Stop();
}

void CPhysicalWindow::SetSendHover(bool on) {
    core_->tracking.sendsHover = on;
}

bool CPhysicalWindow::CloseMenuIfOutside() {
    return OpenMenu::CloseIfOutside();
}

void CPhysicalWindow::ResetMenuClickEat() {
    OpenMenu::ResetClickEat();
}

}  // namespace nfgui
