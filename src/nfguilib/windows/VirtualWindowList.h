#pragma once

#include <optional>
#include <vector>

#include "nfguilib/messages/WindowMessage.h"
#include "platform/threads/Clock.h"

namespace nfgui {

class CVirtualWindow;
class CVirtualWindowManager;

// The children of a window, or the top windows of a manager, in the order of their creation. It routes mouse codes to
// them and tells them when the pointer enters, rests and leaves. Any of its calls may end with the list changed or
// gone.
class CVirtualWindowList : public CWatchable {
public:
    explicit CVirtualWindowList(const CVirtualWindow* parent = nullptr) : parent_(parent) {}

    // Any thread.
    void AddChild(CVirtualWindow& window);
    void RemoveChild(CVirtualWindow& window);
    std::vector<Watched<CVirtualWindow>> GetWindows() const;

    void DestroyAll();
    CVirtualWindow* FindWindowAt(Point point) const;  // of those that overlap, the oldest
    bool SendToAll(const WindowMessage& message);     // the answer of the last

    // For moves and buttons; true when a window was there to take it.
    bool DispatchMouse(const WindowMessage& message, CVirtualWindowManager& manager);
    void CheckHover(const WindowMessage& tick, bool allowsHover);
    void Leave(const WindowMessage& message);

private:
    struct Entry {
        Watched<CVirtualWindow> window;
        const CVirtualWindow* address;  // valid as long as the entry, since a window that is destroyed leaves
        bool isPointerInside = false;
    };
    struct Rest {
        Point cursor;
        platform::TickMs startTick;
    };

    void UpdateEnterLeave(const WindowMessage& cause, std::optional<Point> point);
    void SetHoverWindow(CVirtualWindow* window);
    void WatchRest(const WindowMessage& message);

    const CVirtualWindow* const parent_;
    std::vector<Entry> entries_;  // under the lock that all lists share
    Watched<CVirtualWindow> hoverWindow_;
    std::optional<Rest> rest_;  // while a hover is still to come
};

}  // namespace nfgui
