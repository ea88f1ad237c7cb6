#include "nfguilib/physical/WindowCore.h"

#include <random>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/input/OpenMenu.h"

namespace nfgui {
namespace {

using platform::DesktopEvent;
using Kind = DesktopEvent::Kind;

constexpr Pixel kBlue = 0x000000FF;
constexpr Pixel kRedMask = 0x00FF0000;

// Windows open and close on the GUI thread only, so this needs no lock.
std::vector<CWindowCore*>& OpenWindows() {
    static CNeverDestroyed<std::vector<CWindowCore*>> windows;
    return windows.Get();
}

// A press of Return or Space is one click, however long it lasts and whatever opens meanwhile. It goes on typing.
bool IsRepeatedClick(const KeyRecord& key) {
    return key.repeatCount > 1 && (key.key == kKeyReturn || key.key == kKeySpace);
}

Rect CentredOn(Point centre, Size size) {
    return Rect::At(centre - Point{size.width / 2, size.height / 2}, size);
}

}  // namespace

bool CWindowCore::Open(const CPhysicalWindowParams& newParams) {
    if (IsOpen()) return true;
    params = newParams;
    CPhysicalWindow* const owner =
        params.parentWindow ? params.parentWindow : CPhysicalWindow::FromHwnd(params.parentHandle);
    owner_ = owner && owner->IsCreated() ? owner->core_ : nullptr;
    stateKeeper.ReadOnce();
    params.rect = ChooseFirstRect();
    if (params.menuWindow) OpenMenu::CloseForNewMenu();
    if (!window_ || !MakeNative()) return false;

    OpenWindows().push_back(this);
    window_->OpenForMessages();
    FillBackBuffer();
    cursor.OnOpened();
    placement.OnOpened();
    Notify(GM_CREATE);

    if (!IsPopup()) stateKeeper.ApplyAtOpening();
    placement.FitToMonitor(params.placementFlags);
    ShowFirstTime();
    housekeeping.OnOpened();
    return IsOpen();
}

Rect CWindowCore::ChooseFirstRect() const {
    const Size size = params.rect.GetSize();
    if (const std::optional<Rect> saved = stateKeeper.GetSavedRect()) return *saved;
    if (params.centreOnCursorMonitor) {
        const std::optional<Monitor> monitor = GetMonitorRects(GetCursorPos());
        return CentredOn(monitor ? monitor->area.Centre() : GetCursorPos(), size);
    }
    if (params.centreRect) return CentredOn(params.centreRect->Centre(), size);
    return IsChild() ? params.rect.Moved(GetOwner()->params.rect.Origin()) : params.rect;
}

bool CWindowCore::MakeNative() {
    const Pointer owner = GetOwner();
    native_ = Desktop().CreateWindow({
        .title = params.title,
        .rect = params.rect,
        .owner = owner ? owner->Native().GetId() : 0,
        .isPopup = IsPopup(),
        .hasStandardFrame = params.standardFrame,
        .hasTaskbarButton = placement.HasTaskbarButton(),
        .hasAlpha = params.perPixelAlpha,
        .onEvent = [this](const DesktopEvent& event) { shared_from_this()->OnEvent(event); },
    });
    if (!native_) {
        DebugPrintf("WINDOW CREATION FAILED: %s\n", Desktop().GetErrorText().c_str());
        return false;
    }
    if (!params.icons.empty()) native_->SetIcons(params.icons);
    return true;
}

void CWindowCore::FillBackBuffer() {
    SetBackBufferSize(params.rect.GetSize());
    CBitmapDC* const bitmap = GetBitmap();
    if (!bitmap) return;
    if (params.fillBlue) {
        bitmap->Clear(kBlue);
    } else if (params.initialPicture) {
        bitmap->CopyRect(*params.initialPicture, Rect::At(params.initialPictureOrigin, bitmap->GetSize()), {});
    } else {
        std::minstd_rand noise;
        for (Pixel& pixel : bitmap->GetBits()) pixel = noise() & kRedMask;
    }
}

void CWindowCore::ShowFirstTime() {
    if (!IsOpen()) return;
    if (params.menuWindow) OpenMenu::Remember(*this);
    placement.ApplyTopmost();
    if (!params.show && !IsPopup()) return;
    if (params.noActivate) DebugPrintf("********** NO ACTIVATE *******\n");
    Show(true);
    if (params.activateOnShow && !Native().IsMinimised()) Native().Activate();
}

void CWindowCore::Close() {
    if (!IsOpen() || std::exchange(isClosing_, true)) return;
    stateKeeper.Save();
    OpenMenu::Forget(*this);
    for (const Pointer& owned : GetOwned()) owned->Close();
    Notify(GM_DESTROY);

    std::erase(OpenWindows(), this);
    native_.reset();
    for (const auto& [id, timer] : std::exchange(timers_, {})) Desktop().StopTimer(timer);
    if (CPhysicalWindow* const window = std::exchange(window_, nullptr)) {
        window->CloseForMessages();
        window->core_ = std::make_shared<CWindowCore>(*window);
        window->core_->params = params;
    }
}

std::vector<CWindowCore::Pointer> CWindowCore::GetAllOpen() {
    std::vector<Pointer> all;
    for (CWindowCore* core : OpenWindows()) all.push_back(core->shared_from_this());
    return all;
}

std::vector<CWindowCore::Pointer> CWindowCore::GetOwned() const {
    std::vector<Pointer> owned = GetAllOpen();
    std::erase_if(owned, [this](const Pointer& core) { return core->GetOwner().get() != this; });
    return owned;
}

platform::CDesktopWindow& CWindowCore::Native() const {
    static CNeverDestroyed<platform::CDesktopWindow> absent;
    return native_ ? *native_ : absent.Get();
}

bool CWindowCore::Notify(WindowCode code, intptr_t value, MessageData data, int* result) {
    int unusedResult = 0;
    const WindowMessage message = {code, value, data, window_, kFromPhysicalWindow, result ? result : &unusedResult};
    if (window_ && callbackOverride && callbackOverride->OnWindowMessageFirst(message)) return true;
    return window_ && callback && callback->Send(message);
}

void CWindowCore::Post(std::function<void(CWindowCore&)> task) {
    if (window_) window_->PostTask([this, task = std::move(task)] { task(*shared_from_this()); });
}

bool CWindowCore::SetTimer(int id, int periodMs) {
    if (!IsOpen()) return false;
    const std::scoped_lock lock(timerMutex_);
    Desktop().StopTimer(timers_[id]);
    timers_[id] = Desktop().StartTimer(std::max(periodMs, 1), [this, id] { shared_from_this()->OnTimer(id); });
    return true;
}

void CWindowCore::KillTimer(int id) {
    const std::scoped_lock lock(timerMutex_);
    if (const auto timer = timers_.extract(id)) Desktop().StopTimer(timer.mapped());
}

void CWindowCore::OnTimer(int id) {
    if (id == TIMER_HOUSEKEEPING) return housekeeping.OnTick();
    if (id == TIMER_TRACKMOUSE) tracking.Step();
    Notify(GM_TIMER, id);
}

void CWindowCore::RunSystemCommand(SystemCommand command) {
    if (input.IsBlocked()) return;
    switch (command) {
        case SystemCommand::Minimise:
            DebugPrintf("SC_MINIMIZE\n");
            return placement.Minimize();
        case SystemCommand::Maximise:
            DebugPrintf("SC_MAXIMIZE\n");
            return placement.Maximize(MaximiseMode::WorkArea);
        case SystemCommand::Restore:
            DebugPrintf("SC_RESTORE\n");
            return placement.Restore();
        case SystemCommand::Close:
            DebugPrintf("SC_CLOSE\n");
            Notify(GM_CLOSE);
    }
}

void CWindowCore::OnEvent(const DesktopEvent& event) {
    if (params.verbose) {
        DebugPrintf("event %i at %i, %i\n", static_cast<int>(event.kind), event.position.x, event.position.y);
    }
    const auto offer = [&] { return window_ && procOverride && procOverride->OnDesktopEvent(*window_, event); };
    if (!event.IsButton() && offer()) return;
    if (!HandleEvent(event) && event.IsButton()) offer();
}

bool CWindowCore::HandleEvent(const DesktopEvent& event) {
    switch (event.kind) {
        case Kind::PointerDown:
        case Kind::PointerMove:
        case Kind::PointerUp:
        case Kind::Wheel:
            return input.OnPointerEvent(event);
        case Kind::PointerLeft:
            easyMove.Move();  // after a pointer that was faster than the window
            tracking.Step();
            break;
        case Kind::KeyDown:
            if (!IsRepeatedClick(event.key) && !OpenMenu::TakesKeyDown(event.key.key)) OnKey(GM_KEYDOWN, event);
            break;
        case Kind::KeyUp:
            OnKey(GM_KEYUP, event);
            break;
        case Kind::Character:
            if (!OpenMenu::TakesCharacter(event.character) && input.blockCount == 0)
                Notify(GM_CHAR, event.character, &event.key);
            break;
        case Kind::Activated:
            Notify(GM_ACTIVATE, 1);
            Notify(GM_FOCUS, 1);
            break;
        case Kind::Deactivated:
            OnDeactivated();
            Notify(GM_FOCUS, 0);
            break;
        case Kind::Placed:
            placement.OnPlacedFromOutside();
            break;
        case Kind::Minimised:
            stateKeeper.SetDirty();
            break;
        case Kind::Restored:
            placement.OnRestoredFromOutside();
            break;
        case Kind::CloseRequested:
            RunSystemCommand(SystemCommand::Close);
            break;
        case Kind::Destroyed:
            Notify(GM_CLOSE);  // its owner has no choice, but may save first
            Close();
            break;
        case Kind::MonitorsChanged:
            placement.OnMonitorsChanged();
            break;
        case Kind::SessionEnding:
            Notify(GM_ENDSESSION);
            break;
    }
    return true;
}

void CWindowCore::OnKey(WindowCode code, const DesktopEvent& event) {
    // Keys with Alt are the desktop's.
    if ((event.modifiers & (kAltBit | kControlBit)) == kAltBit) {
        if (code == GM_KEYDOWN && event.key.key == kKeySpace) OpenWindowMenu();
        return;
    }
    if (code == GM_KEYDOWN) {
        OfferKeyToModalLoop(event.key);
        if (input.blockCount > 0) return;  // a modal box is asking
    }
    Notify(code, event.key.key, &event.key);
}

void CWindowCore::OpenWindowMenu() {
    const auto openMenu = params.openWindowMenu;  // outlives the window
    if (IsOpen() && openMenu && !input.IsBlocked()) openMenu(GetCursorPos());
}

void CWindowCore::OnDeactivated() {
    easyMove.End();
    borderDrag.End();
    OpenMenu::CloseIfOutside();
    if (!OpenMenu::IsOpen()) Notify(GM_ACTIVATE, 0);
}

void CWindowCore::SetBackBufferSize(Size size) {
    if (CBitmapDC* const bitmap = GetBitmap()) {
        const CGrabBitmap grab(*bitmap);
        bitmap->Create(size);
    }
}

void CWindowCore::Present(const CBitmapDC& source, const Rect& from, Point to) {
    if (!IsOpen() || from.IsEmpty()) return;
    CBitmapDC* const bitmap = GetBitmap();
    const CGrabBitmap grab(bitmap ? *bitmap : source);
    if (bitmap && bitmap != &source) bitmap->CopyRect(source, from, to);
    native_->Present(source.GetBits(), source.GetSize(), from, to);
}

void CWindowCore::Paint() {
    Notify(GM_ERASEBKGND);
    PaintSource source = {GetBitmap()};
    if (params.noBackBuffer) Notify(GM_PAINTSOURCE, 0, &source);
    if (source.bitmap && IsOpen()) Present(*source.bitmap, source.bitmap->GetRect(), {});
}

void CWindowCore::Invalidate() {
    if (!IsOpen() || isPaintPosted_.exchange(true)) return;
    Post([](CWindowCore& core) {
        core.isPaintPosted_ = false;
        core.Paint();
    });
}

void CWindowCore::Show(bool show) {
    if (!show) return Native().Hide();
    if (Native().IsShown()) return;
    Paint();
    Native().Show(!params.noActivate);
    placement.OnShown();
}

}  // namespace nfgui
