#include "desktop/idle/SimulatedDesktop.h"

#include <algorithm>

namespace platform {
namespace {

using Kind = DesktopEvent::Kind;

constexpr uint32_t kWallpaper = 0xFF30363C;
constexpr uint32_t kOpaque = 0xFF000000;

std::vector<CSimulatedWindow*> TopmostFirst(std::vector<CSimulatedWindow*> windows) {
    std::ranges::reverse(windows);
    return windows;
}

unsigned ModifierOf(int key) {
    return key == kKeyControl ? kControlBit : key == kKeyAlt ? kAltBit : key == kKeyShift ? kShiftBit : 0u;
}

Rect WithoutStrip(const Rect& area, ScreenEdge edge, const Rect& strip) {
    return Rect::FromEdges(
               edge == ScreenEdge::Left ? strip.Right() : area.x, edge == ScreenEdge::Top ? strip.Bottom() : area.y,
               edge == ScreenEdge::Right ? strip.x : area.Right(), edge == ScreenEdge::Bottom ? strip.y : area.Bottom())
        .Intersection(area);
}

uint32_t PremultipliedOver(uint32_t top, uint32_t bottom) {
    uint32_t out = kOpaque;
    for (const int shift : {0, 8, 16}) {
        out |= std::min(255u, (top >> shift & 255) + (bottom >> shift & 255) * (255 - (top >> 24)) / 255) << shift;
    }
    return out;
}

}  // namespace

CSimulatedWindow::CSimulatedWindow(CSimulatedDesktop& desktop, const WindowSetup& setup)
    : CDesktopWindow(desktop, setup), title(setup.title), hasTaskbarButton(setup.hasTaskbarButton), screen_(desktop) {
    screen_.stack_.push_back(this);
}

CSimulatedWindow::~CSimulatedWindow() {
    ReserveStrip(ScreenEdge::None, {});
    std::erase(screen_.stack_, this);
    screen_.PassFocusOn(*this);
}

bool CSimulatedWindow::Covers(Point screenPoint) const {
    const Point inside = screenPoint - GetRect().Origin();
    return GetRect().Contains(screenPoint) &&
           std::ranges::none_of(holes, [&](const Rect& hole) { return hole.Contains(inside); });
}

void CSimulatedWindow::PlaceFromOutside(const Rect& rect) {
    AdoptRect(rect);
    screen_.Send(GetId(), {Kind::Placed});
}

void CSimulatedWindow::RestoreFromOutside() {
    AdoptMinimised(false);
    MarkAllChanged();
    Activate();
    screen_.Send(GetId(), {Kind::Restored});
}

void CSimulatedWindow::RequestClose() {
    screen_.Send(GetId(), {Kind::CloseRequested});
}

void CSimulatedWindow::DestroyFromOutside() {
    screen_.Send(GetId(), {Kind::Destroyed});
}

Coverage CSimulatedWindow::GetCoverage() const {
    Coverage coverage = Coverage::Clear;
    for (const CSimulatedWindow* other : TopmostFirst(screen_.GetShownWindows())) {
        if (other == this) return coverage;
        if (other->GetRect().Contains(GetRect())) break;
        if (!other->GetRect().Intersection(GetRect()).IsEmpty()) coverage = Coverage::Partly;
    }
    return Coverage::Fully;
}

void CSimulatedWindow::Activate() {
    if (!IsShown() || setup_.isPopup) return;
    Raise();
    screen_.MoveFocus(GetId());
}

void CSimulatedWindow::Raise() {
    std::erase(screen_.stack_, this);
    screen_.stack_.push_back(this);
    for (CSimulatedWindow* other : std::vector(screen_.stack_)) {
        if (other->setup_.owner == GetId()) other->Raise();
    }
}

void CSimulatedWindow::Lower() {
    std::erase(screen_.stack_, this);
    screen_.stack_.insert(screen_.stack_.begin(), this);
}

void CSimulatedWindow::ReserveStrip(ScreenEdge edge, const Rect& strip) {
    if (edge == stripEdge_ && strip == strip_) return;
    stripEdge_ = edge;
    strip_ = strip;
    screen_.QueueForAll(Kind::MonitorsChanged);
}

void CSimulatedWindow::ApplyShown(bool activate) {
    if (!IsShown()) return screen_.PassFocusOn(*this);
    Raise();
    if (activate) Activate();
}

void CSimulatedWindow::ApplyMinimised() {
    screen_.PassFocusOn(*this);
}

void CSimulatedWindow::ApplyCapture(bool take) {
    for (auto& [number, finger] : screen_.fingers_) finger.countsAsMouse |= take;
}

void CSimulatedWindow::ApplyPixels(const Image& picture, std::span<const Rect> changed) {
    screenPicture.size = picture.size;
    screenPicture.pixels.resize(picture.pixels.size());
    for (const Rect& area : changed) {
        flushedPixels += area.width * area.height;
        for (int y = area.y; y < area.Bottom(); ++y) {
            const ptrdiff_t start = ptrdiff_t{y} * picture.size.width + area.x;
            std::copy_n(picture.pixels.begin() + start, area.width, screenPicture.pixels.begin() + start);
        }
    }
}

CSimulatedDesktop::CSimulatedDesktop(Size screen) : monitors_{{Rect::Of(screen), Rect::Of(screen)}} {
    StopTicksForTest(true);
    mouse_.position = {screen.width - 1, screen.height - 1};
}

CSimulatedDesktop::~CSimulatedDesktop() {
    DropTasks();
    SetTickOffsetForTest(0);
    StopTicksForTest(false);
}

void CSimulatedDesktop::Advance(uint32_t ms) {
    RunUntil([] { return false; }, ms);
    RunPending();
}

void CSimulatedDesktop::After(uint32_t ms, Task act) {
    const auto timer = std::make_shared<TimerId>();
    *timer = StartTimer(ms, [this, timer, act = std::move(act)] {
        StopTimer(*timer);
        act();
    });
}

void CSimulatedDesktop::WaitForInput(uint32_t timeoutMs) {
    if (HasQueuedInput()) return;
    if (timeoutMs == kForever) {
        wake_.Wait();  // only another thread can bring more
    } else {
        SetTickOffsetForTest(elapsedMs_ += timeoutMs);
    }
}

void CSimulatedDesktop::MoveMouse(Point to) {
    const WindowId before = GetMouseWindow();
    mouse_.position = to;
    if (before != GetMouseWindow()) Queue(before, {Kind::PointerLeft});
    Send(GetMouseWindow(), {Kind::PointerMove, to});
}

void CSimulatedDesktop::PressMouse(MouseButtonBit button) {
    pressedWindow_ = GetMouseWindow();
    mouse_.buttons |= button;
    FocusByClick(pressedWindow_);
    Send(pressedWindow_, {.kind = Kind::PointerDown, .position = mouse_.position, .button = button});
}

void CSimulatedDesktop::ReleaseMouse(MouseButtonBit button) {
    const WindowId window = GetMouseWindow();
    mouse_.buttons &= ~button;
    Send(window, {.kind = Kind::PointerUp, .position = mouse_.position, .button = button});
}

void CSimulatedDesktop::TurnWheel(int delta) {
    Send(GetMouseWindow(), {.kind = Kind::Wheel, .position = mouse_.position, .wheelDelta = delta});
}

void CSimulatedDesktop::WorkHookedMouse(const HookedMouseEvent& event) {
    QueueForHook(event);
    RunPending();
}

void CSimulatedDesktop::PressFinger(Point at, int finger) {
    fingers_[finger] = {at, GetIdAt(at)};
    FocusByClick(GetIdAt(at));
    SendFinger(Kind::PointerDown, finger);
}

void CSimulatedDesktop::MoveFinger(Point to, int finger) {
    fingers_.at(finger).position = to;
    SendFinger(Kind::PointerMove, finger);
}

void CSimulatedDesktop::LiftFinger(int finger) {
    SendFinger(Kind::PointerUp, finger);
}

void CSimulatedDesktop::PressKey(int key) {
    modifiers_ |= ModifierOf(key);
    QueueKeyDown(focus_, {.key = key, .repeatCount = IsKeyDown(key) ? 2 : 1}, modifiers_);
    RunPending();
}

void CSimulatedDesktop::ReleaseKey(int key) {
    modifiers_ &= ~ModifierOf(key);
    Send(focus_, {.kind = Kind::KeyUp, .key = {.key = key}, .modifiers = modifiers_});
}

void CSimulatedDesktop::TypeText(const std::string& utf8) {
    QueueText(focus_, utf8);
    RunPending();
}

void CSimulatedDesktop::SwitchToOtherProgram(const ForegroundWindow& window) {
    MoveFocus(0);
    otherProgram_ = window;
    RunPending();
}

void CSimulatedDesktop::LogOut() {
    Post([this] { EndSession(); });
    RunPending();
}

void CSimulatedDesktop::SetMonitors(std::vector<Monitor> monitors) {
    monitors_ = std::move(monitors);
    QueueForAll(Kind::MonitorsChanged);
    RunPending();
}

std::vector<CSimulatedWindow*> CSimulatedDesktop::GetShownWindows() const {
    std::vector<CSimulatedWindow*> shown = stack_;
    std::erase_if(shown, [](const CSimulatedWindow* window) { return !window->IsShown() || window->IsMinimised(); });
    std::ranges::stable_sort(
        shown, {}, [](const CSimulatedWindow* window) { return window->setup_.isPopup ? 2 : int{window->isTopmost}; });
    return shown;
}

CSimulatedWindow* CSimulatedDesktop::GetWindow(WindowId id) const {
    return static_cast<CSimulatedWindow*>(FindWindow(id));
}

CSimulatedWindow* CSimulatedDesktop::GetWindowAt(Point point) const {
    for (CSimulatedWindow* window : TopmostFirst(GetShownWindows())) {
        if (window->Covers(point)) return window;
    }
    return nullptr;
}

Image CSimulatedDesktop::TakeScreenshot(const Rect& area) {
    Flush();
    Image shot = {area.GetSize(), std::vector<uint32_t>(static_cast<size_t>(area.width) * area.height, kWallpaper)};
    for (const CSimulatedWindow* window : GetShownWindows()) {
        const Rect rect = window->GetRect();
        const Rect common = rect.Intersection(area);
        for (int y = common.y; y < common.Bottom(); ++y) {
            for (int x = common.x; x < common.Right(); ++x) {
                if (!window->Covers({x, y})) continue;
                const uint32_t pixel = window->screenPicture.pixels[(y - rect.y) * rect.width + x - rect.x];
                uint32_t& shown = shot.pixels[(y - area.y) * area.width + x - area.x];
                shown = window->setup_.hasAlpha ? PremultipliedOver(pixel, shown) : pixel | kOpaque;
            }
        }
    }
    return shot;
}

std::unique_ptr<CDesktopWindow> CSimulatedDesktop::CreateWindow(const WindowSetup& setup) {
    return refusesWindows ? nullptr : std::make_unique<CSimulatedWindow>(*this, setup);
}

std::vector<Monitor> CSimulatedDesktop::GetMonitors() const {
    std::vector<Monitor> monitors = monitors_;
    for (Monitor& monitor : monitors) {
        for (const CSimulatedWindow* window : stack_) {
            if (!monitor.area.Contains(window->strip_.Centre())) continue;
            monitor.workArea = WithoutStrip(monitor.workArea, window->stripEdge_, window->strip_);
        }
    }
    return monitors;
}

std::optional<ForegroundWindow> CSimulatedDesktop::GetForegroundWindow() const {
    const CSimulatedWindow* window = GetWindow(focus_);
    return window ? ForegroundWindow{window->GetRect(), window->isTopmost} : otherProgram_;
}

void CSimulatedDesktop::WarpPointer(Point position) {
    if (!ignoresWarps) mouse_.position = position;
}

bool CSimulatedDesktop::WriteClipboard(const std::string& utf8) {
    clipboardUtf8 = utf8;
    return true;
}

WindowId CSimulatedDesktop::GetIdAt(Point point) const {
    const CSimulatedWindow* window = GetWindowAt(point);
    return window ? window->GetId() : 0;
}

void CSimulatedDesktop::SendFinger(Kind kind, int finger) {
    const Finger contact = fingers_.at(finger);
    if (contact.window != 0 && !FindWindow(contact.window)) return;  // as on X, its window has taken it along
    if (contact.countsAsMouse) return Send(contact.window, {kind, contact.position});
    Send(contact.window, {kind, contact.position, kMousePointerId + 1 + finger, PointerType::Touch});
}

void CSimulatedDesktop::Send(WindowId window, const DesktopEvent& event) {
    Queue(window, event);
    RunPending();
}

void CSimulatedDesktop::FocusByClick(WindowId window) {
    if (HasCapture()) return;  // the window manager does not see the click
    if (window == 0) return MoveFocus(0);
    if (CSimulatedWindow* clicked = GetWindow(window)) clicked->Activate();
}

void CSimulatedDesktop::MoveFocus(WindowId to) {
    if (to == focus_) return;
    Queue(focus_, {Kind::Deactivated});
    Queue(to, {Kind::Activated});
    focus_ = to;
}

void CSimulatedDesktop::PassFocusOn(const CSimulatedWindow& leaving) {
    if (focus_ != leaving.GetId()) return;
    WindowId next = 0;
    for (const CSimulatedWindow* window : GetShownWindows()) {
        if (!window->setup_.isPopup) next = window->GetId();
    }
    MoveFocus(next);
}

}  // namespace platform
