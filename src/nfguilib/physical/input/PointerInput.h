#pragma once

#include <memory>
#include <optional>

#include "nfguilib/messages/WindowCodes.h"
#include "platform/threads/Clock.h"

namespace nfgui {

class CWindowCore;

// Turns mouse and finger into one stream of mouse codes, with the toolkit's own double-click.
// On the way it closes the open menu and starts the drags that move and size the window.
class CPointerInput {
public:
    explicit CPointerInput(CWindowCore& core) : core_(core) {}

    bool OnPointerEvent(const platform::DesktopEvent& event);  // true when somebody has handled it
    void HandOffTo(std::shared_ptr<CWindowCore> target);       // with the next input; nothing while no button is held
    bool IsBlocked() const;
    bool IsCursorInside() const;

    std::optional<Rect> captionRect;
    int blockCount = 0;

private:
    using Event = platform::DesktopEvent;

    struct Press {
        platform::TickMs tick;
        Point position;
        platform::MouseButtonBit button;
    };

    bool BeginHandOff(const Event& event);
    bool OnDown(const Event& event);
    bool OnUp(const Event& event);
    void OnMouseMove(const Event& event);
    void OnMouseWheel(const Event& event);
    bool OnLButtonDown(const Event& event);
    bool OnLButtonDblClk(const Event& event);
    bool OnLButtonUp(const Event& event);
    bool CompletesDoubleClick(const Event& event);
    bool IsEatenByMenu(const Event& event);
    void FollowContact(const Event& event);
    bool Send(WindowCode code, const Event& event, bool withDevice = false);
    bool IsInCaption(const Event& event) const;
    Point InWindow(const Event& event) const;

    CWindowCore& core_;
    std::optional<Press> firstClick_;
    int wheelRemainder_ = 0;  // in 1/120 line
    std::weak_ptr<CWindowCore> handOffTarget_;
};

}  // namespace nfgui
