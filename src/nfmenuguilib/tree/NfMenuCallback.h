#pragma once

#include "nfmenuguilib/tree/NfMenuBase.h"

namespace nfgui {

enum class MenuEvent {
    Focused = 0,
    Entered = 1,
    Left = 2,
    BecameCurrent = 3,
    Input = 4,  // a key or a turn has arrived; without an item
};

// What a menu tree tells and asks its window.
class CNfMenuCallback {
public:
    virtual void OnMenuEvent(MenuEvent /*event*/, CNfMenu& /*menu*/, CNfMenuBase* /*item*/) {}
    virtual bool AcceptsGestures() { return true; }  // with false, the keys of a sequence are ordinary keys
    virtual void OnGesture(CNfMenu& /*menu*/, int /*index*/) {}
    virtual bool AcceptsInput() { return true; }  // asked after MenuEvent::Input
    // True keeps the turn from the focused item.
    virtual bool OnTurnHook(CNfMenu& /*menu*/, CNfMenuBase* /*current*/, CNfMenuBase* /*focused*/, int /*steps*/,
                            bool /*geared*/) {
        return false;
    }
    virtual bool GetIndicatorState() { return false; }

protected:
    ~CNfMenuCallback() = default;
};

}  // namespace nfgui
