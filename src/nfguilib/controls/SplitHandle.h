#pragma once

#include "nfguilib/controls/UiControlBase.h"

namespace nfgui {

// Around CN_DRAG, which comes whenever the position has changed. The value of all three is the position.
constexpr NotifyKind CN_DRAGSTART{25};
constexpr NotifyKind CN_DRAGEND{27};

struct CSplitHandleParams : CUiControlParams {
    float lineSpacing = 1;  // the gap between two lines of the grip, in line heights
    Insets gripMargins;
};

// A grip that is dragged up and down to move a split between two limits. It only reports; its owner moves things, the
// handle included. The split is kept as a ratio, so it keeps its proportion when the limits change.
class CSplitHandle : public CUiControlBase {
public:
    void Create(const CSplitHandleParams& params, bool present = false);  // again: takes the new rectangle
    void Close() { Destroy(); }
    bool Redraw() override;

    void SetRange(int minimum, int maximum);
    bool TakeRangeChanged();  // true once after the limits have changed
    void SetPosition(int position);
    int GetPosition() const;
    void SetRatio(double ratio);  // 0 to 1
    double GetRatio() const { return ratio_; }
    bool IsDragging() const { return HasCapture(); }

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    void BeginDrag();
    void Drag();

    CSplitHandleParams params_;
    double ratio_ = 0.5;
    int minimum_ = -1;
    int maximum_ = -1;
    bool isRangeChanged_ = false;
    int cursorYAtPress_ = 0;  // on the screen, since the handle moves
    int positionAtPress_ = 0;
    int lastNotified_ = 0;
};

}  // namespace nfgui
