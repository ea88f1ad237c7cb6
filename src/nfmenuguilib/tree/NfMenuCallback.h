#pragma once

#include "nfmenuguilib/tree/NfMenuBase.h"

// The two ends of a menu tree: the knob that drives it, and the window that it reports to.
namespace nfgui {

class CNfMenuBrennFP_Callback {
public:
    virtual void OnKnobLeft() = 0;
    virtual void OnKnobRight() = 0;
    virtual void OnKnobUp() = 0;
    virtual void OnKnobDown() = 0;
    virtual void OnKnobPress() = 0;
    virtual void OnKnobTurn(int steps, bool geared) = 0;
    virtual MenuWheelMode GetWheelMode() = 0;
    virtual int GetRepeatInterval() = 0;  // of a held button, in ticks of the input

    virtual void OnKnobLeftReleased() {}
    virtual void OnKnobRightReleased() {}
    virtual void OnKnobUpReleased() {}
    virtual void OnKnobDownReleased() {}
    virtual void OnKnobPressReleased() {}

    virtual bool GetIndicatorState() = 0;

protected:
    ~CNfMenuBrennFP_Callback() = default;
};

enum class MenuEvent {
    Focused = 0,
    Entered = 1,
    Left = 2,
    BecameCurrent = 3,
    Input = 4,  // a key or a turn has arrived; without an item
};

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
