#include "desktop/Desktop.h"

#include <algorithm>
#include <utility>

#include "platform/text/TextCodec.h"

namespace platform {
namespace {

using Kind = DesktopEvent::Kind;

// Another program that takes the mouse keeps us from seeing how a finger lifts. One that rests is never quite still.
bool IsFingerLost(TickMs lastHeardTick) {
    constexpr uint32_t kLostFingerMs = 2000;
    return TickCount() - lastHeardTick > kLostFingerMs;
}

// The common area; for rectangles that do not meet, minus the square of their distance.
int64_t Closeness(const Rect& a, const Rect& b) {
    const Rect common = a.Intersection(b);
    if (!common.IsEmpty()) return int64_t{common.width} * common.height;
    const int64_t dx = std::max({0, a.x - b.Right(), b.x - a.Right()});
    const int64_t dy = std::max({0, a.y - b.Bottom(), b.y - a.Bottom()});
    return -(dx * dx + dy * dy);
}

std::string WithLineEnds(const std::string& text, const char* lineEnd) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text.compare(i, 2, "\r\n") == 0) ++i;
        if (text[i] == '\n') {
            out += lineEnd;
        } else {
            out += text[i];
        }
    }
    return out;
}

}  // namespace

std::optional<Monitor> CDesktop::GetNearestMonitor(const Rect& rect) const {
    const std::vector<Monitor> monitors = GetMonitors();
    if (monitors.empty()) return {};
    return *std::ranges::max_element(monitors, {}, [&](const Monitor& each) { return Closeness(each.area, rect); });
}

CDesktop::PointerState CDesktop::GetPointer() const {
    if (eventPosition_) return {*eventPosition_, eventButtons_};
    PointerState state = ReadPointer();
    if (fingerId_ != 0) state.buttons |= kLeftButton;
    return state;
}

void CDesktop::SetCursorPos(Point position) {
    WarpPointer(position);
    // A tablet or a remote desktop may not have followed.
    if (eventPosition_) eventPosition_ = fingerId_ != 0 ? position : ReadPointer().position;
    // Moves from before the warp would look like a jump back.
    CollectInput();
    std::erase_if(queue_, [](const QueuedEvent& queued) {
        return queued.event.kind == Kind::PointerMove && queued.event.pointerId == kMousePointerId;
    });
}

unsigned CDesktop::GetModifiers() const {
    return (IsKeyDown(kKeyControl) ? kControlBit : 0u) | (IsKeyDown(kKeyAlt) ? kAltBit : 0u) |
           (IsKeyDown(kKeyShift) ? kShiftBit : 0u);
}

bool CDesktop::SetClipboardText(const std::string& text) {
    return WriteClipboard(Utf8FromText(WithLineEnds(text, "\n")));
}

std::optional<std::string> CDesktop::GetClipboardText() const {
    const std::optional<std::string> utf8 = ReadClipboard();
    if (!utf8) return {};
    return WithLineEnds(TextFromName(*utf8), "\r\n");
}

void CDesktop::Flush() {
    for (CDesktopWindow* window : windows_) window->Flush();
}

void CDesktop::Queue(WindowId window, const DesktopEvent& event) {
    // Of moves that follow each other only the last matters.
    if (event.kind == Kind::PointerMove && !queue_.empty()) {
        const QueuedEvent& last = queue_.back();
        if (last.window == window && last.event.kind == event.kind && last.event.pointerId == event.pointerId) {
            queue_.pop_back();
        }
    }
    queue_.push_back({window, event});
}

void CDesktop::QueueKeyDown(WindowId window, const KeyRecord& key, unsigned modifiers) {
    Queue(window, {.kind = Kind::KeyDown, .key = key, .modifiers = modifiers});
    const char character = ControlCharacterOf(key.key, modifiers);
    if (character != 0) Queue(window, {.kind = Kind::Character, .key = key, .character = character});
}

void CDesktop::QueueText(WindowId window, const std::string& utf8) {
    const std::string text = TextFromName(utf8);
    for (size_t position = 0; position < text.size();) {
        const auto character = static_cast<int>(NextCharacter(text, position));
        Queue(window, {.kind = Kind::Character, .character = character});
    }
}

void CDesktop::QueueForAll(Kind kind) {
    for (const CDesktopWindow* window : windows_) Queue(window->GetId(), {kind});
}

void CDesktop::EndSession() {
    QueueForAll(Kind::SessionEnding);
    Post([this] { Quit(0); });  // in the next pass, when the windows have heard it
}

CDesktopWindow* CDesktop::FindWindow(WindowId id) const {
    const auto found = std::ranges::find(windows_, id, &CDesktopWindow::GetId);
    return found == windows_.end() ? nullptr : *found;
}

WindowId CDesktop::Register(CDesktopWindow& window) {
    windows_.push_back(&window);
    return ++lastWindowId_;
}

void CDesktop::Unregister(CDesktopWindow& window) {
    std::erase(windows_, &window);
    if (capture_ == window.GetId()) capture_ = 0;
    // No system reports how a finger lifts whose window has gone.
    if (fingerId_ != 0 && fingerWindow_ == window.GetId()) {
        fingerId_ = 0;
        eventButtons_ &= ~kLeftButton;
    }
}

bool CDesktop::SetMouseHook(MouseHook hook) {
    mouseHook_ = std::move(hook);
    return WatchAllMice(mouseHook_ != nullptr);
}

void CDesktop::QueueForHook(const HookedMouseEvent& event) {
    Post([this, event] {
        if (const MouseHook hook = mouseHook_) hook(event);  // a copy, since it may remove itself
    });
}

bool CDesktop::DispatchInput() {
    eventPosition_.reset();  // this may be an inner loop
    CollectInput();
    const size_t count = queue_.size();
    for (size_t i = 0; i < count && !queue_.empty(); ++i) {
        const QueuedEvent queued = queue_.front();
        queue_.pop_front();
        if (IsOfOtherFinger(queued.event)) continue;
        Follow(queued);
        if (IsOfShortcut(queued.event)) continue;
        const bool isCaptured = capture_ != 0 && queued.event.IsPointerInput();
        if (const CDesktopWindow* window = FindWindow(isCaptured ? capture_ : queued.window)) {
            const auto onEvent = window->setup_.onEvent;  // outlives the window
            if (onEvent) onEvent(queued.event);
        }
        eventPosition_.reset();
    }
    return count > 0;
}

bool CDesktop::IsOfOtherFinger(const DesktopEvent& event) const {
    const bool isFree = fingerId_ == 0 || IsFingerLost(fingerTick_);
    const bool isFirst = event.kind == Kind::PointerDown && isFree;
    return event.IsPointerInput() && event.pointerId != kMousePointerId && event.pointerId != fingerId_ && !isFirst;
}

// A key that is pressed with Alt or Ctrl types nothing, although some desktops send its character all the same.
bool CDesktop::IsOfShortcut(const DesktopEvent& event) const {
    return event.kind == Kind::Character && event.character >= ' ' && (GetModifiers() & (kAltBit | kControlBit)) != 0;
}

// Keeps the state of focus, keys and pointer in step with the events, so that handlers see it as it was at theirs.
void CDesktop::Follow(const QueuedEvent& queued) {
    const DesktopEvent& event = queued.event;
    if (event.IsPointerInput()) {
        if (event.kind == Kind::PointerDown && event.pointerId != kMousePointerId) fingerWindow_ = queued.window;
        FollowPointer(event);
        lastInputTick_ = TickCount();
    } else if (event.kind == Kind::KeyDown || event.kind == Kind::KeyUp) {
        keysDown_[kKeyControl] = event.modifiers & kControlBit;
        keysDown_[kKeyAlt] = event.modifiers & kAltBit;
        keysDown_[kKeyShift] = event.modifiers & kShiftBit;
        if (event.key.key > 0 && event.key.key < kKeyCount) keysDown_[event.key.key] = event.kind == Kind::KeyDown;
        lastInputTick_ = TickCount();
    } else if (event.kind == Kind::Activated) {
        active_ = queued.window;
    } else if (event.kind == Kind::Deactivated && active_ == queued.window) {
        active_ = 0;
        const bool staysHere = !queue_.empty() && queue_.front().event.kind == Kind::Activated &&
                               FindWindow(queue_.front().window) != nullptr;
        if (!staysHere) keysDown_.reset();  // they are released elsewhere
    }
}

void CDesktop::FollowPointer(const DesktopEvent& event) {
    if (event.pointerId != kMousePointerId) {
        fingerId_ = event.kind == Kind::PointerUp ? 0 : event.pointerId;
        fingerTick_ = TickCount();
    } else if (event.IsButton() && IsFingerLost(fingerTick_)) {
        fingerId_ = 0;
    }
    if (event.kind == Kind::PointerDown) eventButtons_ |= event.button;
    if (event.kind == Kind::PointerUp) eventButtons_ &= ~event.button;
    // A release that another program got must not leave the button down for good.
    if (event.kind == Kind::PointerMove && eventButtons_ != 0 && fingerId_ == 0 && queue_.empty()) {
        eventButtons_ &= ReadPointer().buttons;
    }
    eventPosition_ = event.position;
}

}  // namespace platform
