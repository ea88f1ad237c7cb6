#pragma once

namespace nfgui {

class CNfMenu;

// For a knob that does not look as if it could be pushed: whoever keeps turning it where that does nothing is told how
// to get on.
class CKnobHint {
public:
    CKnobHint(int mode, bool isMono) : mode_(mode), isMono_(isMono) {}  // mode: 0 off; 2 and 3 for lower screens

    bool IsOn() const { return mode_ != 0; }
    void OnIdleTurn(CNfMenu& tree, int steps);
    void Forget();  // a little, twice a second

private:
    const int mode_;
    const bool isMono_;
    int stepSum_ = 0;
};

}  // namespace nfgui
