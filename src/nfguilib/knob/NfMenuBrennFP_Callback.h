#pragma once

namespace nfgui {

// How detents become turns. The accelerated modes pass on only a part of a quick run, and nothing of a slow one.
enum class MenuWheelMode { EveryDetent = 0, Accelerated = 1, SlowAccelerated = 2 };

// Whoever is worked with a front panel's knob, which can be pushed in four directions, pressed and turned. Called on
// the GUI thread.
class CNfMenuBrennFP_Callback {
public:
    virtual void OnKnobLeft() = 0;
    virtual void OnKnobRight() = 0;
    virtual void OnKnobUp() = 0;
    virtual void OnKnobDown() = 0;
    virtual void OnKnobPress() = 0;
    virtual void OnKnobTurn(int steps, bool geared) = 0;  // geared: still to be reduced by the receiver's gear
    virtual MenuWheelMode GetWheelMode() = 0;
    virtual int GetRepeatInterval() = 0;  // ticks of 30 ms between the repetitions of a held push

    virtual void OnKnobLeftReleased() {}
    virtual void OnKnobRightReleased() {}
    virtual void OnKnobUpReleased() {}
    virtual void OnKnobDownReleased() {}
    virtual void OnKnobPressReleased() {}

    virtual bool GetIndicatorState() { return false; }  // of the panel's lamp

protected:
    ~CNfMenuBrennFP_Callback() = default;
};

}  // namespace nfgui
