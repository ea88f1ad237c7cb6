#pragma once

#include "nfguilib/controls/UiControlBase.h"

namespace nfgui {

// In units of the owner's, such as rows.
struct CScrollBarControlParams : CUiControlParams {
    int total = 5;
    int page = 3;      // visible at once; also the step of a press on the track
    int position = 0;  // the first that is visible
    bool interactive = true;
    bool horizontal = false;
    float minThumbFraction = 0.15f;
};

// A track with a thumb. Reports CN_SCROLLSTART, CN_SCROLLPOS for every change and CN_SCROLLEND, with the position as
// their value.
class CScrollBarControl : public CUiControlBase {
public:
    void Create(const CScrollBarControlParams& params);
    void Close() { Destroy(); }
    bool Redraw() override;
    void Relayout(bool present);

    // None of these reports, or moves a thumb that is being dragged.
    void SetScrollInfo(int position, int page, int total, bool present);  // clamps the position
    void SetPosition(int position) { params_.position = position; }       // Relayout shows these two
    void SetPageAndTotal(int page, int total);

    int GetPosition() const { return params_.position; }  // during a drag, as at its start
    int PixelToPosition(int thumbOffset) const;
    int ThumbToPosition() const { return PixelToPosition(thumbOffset_); }
    CScrollBarControlParams& GetControlParams() { return params_; }

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    void SetTotal(int total) { SetPageAndTotal(params_.page, total); }
    void ClampPosition();

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    enum class Activity { Idle, Dragging, Paging };

    int GetRange() const;
    int GetTravel() const { return track_.width - thumbLength_; }
    Rect Along(const Rect& rect) const;  // turns a vertical bar's rectangles into those of a horizontal one, and back
    void Layout();
    int PositionAt(int coordinate) const;

    void OnPress(int coordinate);
    void OnMove(int coordinate);
    void OnRelease();
    void PageToDesired();
    void MoveTo(int position);
    void ReportPosition(int position);

    CScrollBarControlParams params_;
    Rect track_;  // as if horizontal
    int thumbLength_ = 0;
    int thumbOffset_ = 0;
    Activity activity_ = Activity::Idle;
    int grabOffset_ = 0;  // the pointer's coordinate less the thumb's offset
    int desiredPosition_ = 0;
    int reportedPosition_ = 0;
};

}  // namespace nfgui
