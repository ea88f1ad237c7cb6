#pragma once

#include <optional>

#include "nfguilib/physical/PhysicalWindowParams.h"

namespace nfgui {

class CWindowCore;

// Which cursor a window shows: none, that of its border, the owner's override or its usual one, in this order.
class CWindowCursor {
public:
    explicit CWindowCursor(CWindowCore& core) : core_(core) {}

    void SetUsual(const Cursor& cursor);
    void SetOverride(std::optional<Cursor> cursor);
    void SetSizing(std::optional<CursorShape> shape);
    void Show(bool show);
    void SetHiding(int delayMs, bool keepWhilePressed);

    void OnOpened() { OnMouseInput(); }
    void OnMouseInput();
    void HideWhenIdle();

private:
    // The pointer as it was when the cursor was hidden for lack of input.
    struct Rest {
        Point position;
        unsigned buttons;
        bool operator==(const Rest&) const = default;
    };

    void Apply();

    CWindowCore& core_;
    std::optional<Cursor> override_;
    std::optional<CursorShape> sizing_;
    bool isHiddenByOwner_ = false;
    std::optional<Rest> rest_;
    platform::TickMs lastInputTick_ = 0;
};

}  // namespace nfgui
