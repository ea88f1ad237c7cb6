#include "nfguilib/windows/VirtualWindowList.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/windows/VirtualWindow.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

constexpr int kRestingPixels = 4;  // a hand that rests still moves this much

// Never held while a window is called.
CSimpleMutex* ListMutex() {
    static CNeverDestroyed<CSimpleMutex> mutex("global vwl_mutex (virtualwindowlist)");
    return &mutex.Get();
}

WindowMessage Caused(const WindowMessage& cause, WindowCode code) {
    return {code, 0, {}, cause.sender, cause.level};
}

bool IsAt(const CVirtualWindow& window, Point point) {
    return window.IsVisible() && window.GetRect().Contains(point);
}

}  // namespace

void CVirtualWindowList::AddChild(CVirtualWindow& window) {
    const CGrabSimpleMutex grab(ListMutex());
    entries_.push_back({&window, &window});
}

void CVirtualWindowList::RemoveChild(CVirtualWindow& window) {
    const CGrabSimpleMutex grab(ListMutex());
    std::erase_if(entries_, [&](const Entry& entry) { return entry.address == &window; });
    if (hoverWindow_ == &window) hoverWindow_ = nullptr;
}

std::vector<Watched<CVirtualWindow>> CVirtualWindowList::GetWindows() const {
    const CGrabSimpleMutex grab(ListMutex());
    std::vector<Watched<CVirtualWindow>> windows;
    windows.reserve(entries_.size());
    for (const Entry& entry : entries_) windows.push_back(entry.window);
    return windows;
}

void CVirtualWindowList::DestroyAll() {
    const Watched self(this);
    // A handler may create more meanwhile.
    for (auto windows = GetWindows(); !windows.empty(); windows = GetWindows()) {
        for (const Watched<CVirtualWindow>& window : windows) {
            if (!window) continue;
            const CServing serving(*window);
            window->Destroy();
            if (window) window->CVirtualWindow::Destroy();  // in case an override has not
        }
        if (!self) return;
    }
}

CVirtualWindow* CVirtualWindowList::FindWindowAt(Point point) const {
    const CGrabSimpleMutex grab(ListMutex());
    const auto found = std::ranges::find_if(entries_, [&](const Entry& entry) { return IsAt(*entry.address, point); });
    return found == entries_.end() ? nullptr : found->window.Get();
}

bool CVirtualWindowList::SendToAll(const WindowMessage& message) {
    bool isHandled = false;
    for (const Watched<CVirtualWindow>& window : GetWindows()) {
        int result = 0;
        WindowMessage each = message;
        each.result = &result;
        if (window) isHandled = window->Send(each);
    }
    return isHandled;
}

bool CVirtualWindowList::DispatchMouse(const WindowMessage& message, CVirtualWindowManager& manager) {
    const Watched self(this);
    const Point point = message.GetPosition();
    const Point inPhysicalWindow = point + (parent_ ? parent_->GetOffset() : Point{});
    CVirtualWindow* const capture = manager.GetCaptureWindow();
    const Watched target(capture ? capture : FindWindowAt(point));
    const bool isTaken = target != nullptr;

    // While a control is dragged, nothing else lights up and it is not told that the pointer has left it.
    if (!capture) UpdateEnterLeave(message, point);
    if (!capture && self) SetHoverWindow(target);
    if (self) WatchRest(message);
    if (!target) return isTaken;

    if (message.IsMouseButton() && target->IsDisabled()) {
        // Disabled in the middle of a drag, it would hold the mouse for good.
        if (target->HasCapture() && GetMouseButtons() == 0) target->GetManager()->CancelCapture();
        return true;
    }
    WindowMessage relative = message;
    relative.value = PackPoint(inPhysicalWindow - target->GetOffset());
    target->Send(relative);
    return true;
}

void CVirtualWindowList::CheckHover(const WindowMessage& tick, bool allowsHover) {
    const Watched window = hoverWindow_;
    if (!window) return;
    if (rest_ && platform::TickCount() - rest_->startTick >= GetHoverDelayMs()) {
        rest_.reset();
        if (allowsHover && window->IsVisible() && GetMouseButtons() == 0) window->Send(Caused(tick, GM_MOUSEHOVER));
    }
    if (window) window->GetChildren().CheckHover(tick, allowsHover);
}

void CVirtualWindowList::Leave(const WindowMessage& message) {
    hoverWindow_ = nullptr;
    rest_.reset();
    UpdateEnterLeave(message, {});
}

// Every window under the point is entered, also one that an older one covers.
void CVirtualWindowList::UpdateEnterLeave(const WindowMessage& cause, std::optional<Point> point) {
    std::vector<std::pair<Watched<CVirtualWindow>, WindowCode>> changes;
    {
        const CGrabSimpleMutex grab(ListMutex());
        for (Entry& entry : entries_) {
            const bool isInside = point && IsAt(*entry.address, *point);
            if (std::exchange(entry.isPointerInside, isInside) == isInside) continue;
            changes.emplace(isInside ? changes.end() : changes.begin(), entry.window,
                            isInside ? GM_MOUSEENTER : GM_MOUSELEAVE);
        }
    }
    for (const auto& [window, code] : changes) {
        if (window) window->Send(Caused(cause, code));
    }
}

void CVirtualWindowList::SetHoverWindow(CVirtualWindow* window) {
    if (hoverWindow_ == window) return;
    hoverWindow_ = window;
    rest_ = {GetCursorPos(), platform::TickCount()};
}

void CVirtualWindowList::WatchRest(const WindowMessage& message) {
    if (message.IsMouseButton()) rest_.reset();
    if (!rest_) return;
    const Point cursor = GetCursorPos();
    const Point way = cursor - rest_->cursor;
    if (std::max(std::abs(way.x), std::abs(way.y)) > kRestingPixels) rest_ = {cursor, platform::TickCount()};
}

}  // namespace nfgui
