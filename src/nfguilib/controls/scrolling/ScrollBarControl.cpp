#include "nfguilib/controls/scrolling/ScrollBarControl.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

constexpr int kRepeatTimerId = 1;
constexpr int kFirstRepeatMs = 250;
constexpr int kRepeatMs = 100;

}  // namespace

void CScrollBarControl::Create(const CScrollBarControlParams& params) {
    if (IsCreated()) return;
    params_ = params;
    activity_ = Activity::Idle;
    CUiControlBase::Create({params, ControlKind::ScrollBar, Element::ScrollTrack});
    Redraw();
}

// --- Position --------------------------------------------------------------------------------------------------------

int CScrollBarControl::GetRange() const {
    return std::max(params_.total - params_.page, 0);
}

void CScrollBarControl::SetScrollInfo(int position, int page, int total, bool present) {
    position = std::max(std::min(position, total - page), 0);
    if (position == params_.position && page == params_.page && total == params_.total) return;
    params_.position = position;
    SetPageAndTotal(page, total);
    Relayout(present);
}

void CScrollBarControl::SetPageAndTotal(int page, int total) {
    params_.page = page;
    params_.total = total;
}

void CScrollBarControl::ClampPosition() {
    params_.position = std::clamp(params_.position, 0, GetRange());
}

int CScrollBarControl::PixelToPosition(int thumbOffset) const {
    return GetTravel() > 0 ? static_cast<int>(static_cast<double>(thumbOffset) / GetTravel() * GetRange() + 0.5) : 0;
}

// The one that puts the thumb's middle there.
int CScrollBarControl::PositionAt(int coordinate) const {
    return PixelToPosition(std::clamp(coordinate - track_.x - thumbLength_ / 2, 0, GetTravel()));
}

// --- Look ------------------------------------------------------------------------------------------------------------

Rect CScrollBarControl::Along(const Rect& rect) const {
    return params_.horizontal ? rect : Transposed(rect);
}

void CScrollBarControl::Layout() {
    const Rect whole = Rect::Of(GetSize());
    track_ = Along(whole.Shrunk(GetSkin().GetFrame(Element::ScrollTrack, GetSize()).contentMargins));
    track_.width = std::max(track_.width, 0);

    const double visibleShare = params_.total < 1 ? 1 : static_cast<double>(params_.page) / params_.total;
    const double share = std::min(std::max<double>(visibleShare, params_.minThumbFraction), 1.0);
    const int thumbEnds = GetSkin().GetFrame(Element::ScrollThumb, GetSize()).nineSlice.Vertical();
    thumbLength_ =
        std::min(std::max({static_cast<int>(track_.width * share), thumbEnds, Along(whole).height}), track_.width);

    if (activity_ == Activity::Dragging) return;
    const int64_t position = std::clamp(params_.position, 0, GetRange());
    thumbOffset_ = GetRange() > 0 ? static_cast<int>(position * GetTravel() / GetRange()) : 0;
}

bool CScrollBarControl::Redraw() {
    if (!IsCreated()) return false;
    Layout();
    if (!IsVisible()) return false;
    Compose();
    const Rect thumb = Along({track_.x + thumbOffset_, track_.y, thumbLength_, track_.height});
    if (!thumb.IsEmpty()) {
        GetSkin().DrawElement(
            {.target = &bitmap_, .rect = thumb, .elementId = Element::ScrollThumb, .drawFlags = look_.stateFlags});
    }
    CopyToPhysical(bitmap_);
    return true;
}

void CScrollBarControl::Relayout(bool present) {
    if (Redraw() && present) Present();
}

// --- Input. Each reports last, since the owner may delete the bar ----------------------------------------------------

bool CScrollBarControl::OnMessage(const WindowMessage& message) {
    if (message.code == GM_REDRAW) Relayout(message.value != 0);
    if (message.code == GM_FOCUS) look_.SetFlag(DrawFlag::kOn, message.value == 1);
    if (!params_.interactive) return false;

    const int coordinate = params_.horizontal ? message.GetPosition().x : message.GetPosition().y;
    switch (message.code) {
        case GM_LBUTTONDOWN:
        case GM_LBUTTONDBLCLK:
            OnPress(coordinate);
            break;
        case GM_MOUSEMOVE:
            OnMove(coordinate);
            break;
        case GM_LBUTTONUP:
        case GM_CAPTURELOST:
            OnRelease();
            break;
        case GM_TIMER:
            SetTimer(kRepeatTimerId, kRepeatMs);
            PageToDesired();
            break;
        case GM_MOUSEWHEEL:
            if (activity_ != Activity::Idle) break;
            message.SetResult(1);
            reportedPosition_ = params_.position;
            MoveTo(params_.position - static_cast<int>(message.value));
            return true;
        default:
            break;
    }
    return false;
}

void CScrollBarControl::OnPress(int coordinate) {
    const Watched self(this);
    SetCapture(true);
    reportedPosition_ = params_.position;
    Notify({CN_SCROLLSTART, params_.position});
    if (self) SetFocus();
    if (!self || !HasCapture()) return;

    grabOffset_ = coordinate - thumbOffset_;
    if (grabOffset_ >= track_.x && grabOffset_ < track_.x + thumbLength_) {
        activity_ = Activity::Dragging;
        look_.SetFlag(DrawFlag::kPressed, true);
        return Relayout(true);
    }
    activity_ = Activity::Paging;
    desiredPosition_ = PositionAt(coordinate);
    SetTimer(kRepeatTimerId, kFirstRepeatMs);
    PageToDesired();
}

void CScrollBarControl::OnMove(int coordinate) {
    if (activity_ == Activity::Paging) desiredPosition_ = PositionAt(coordinate);
    if (activity_ != Activity::Dragging) return;
    const int offset = std::clamp(coordinate - grabOffset_, 0, GetTravel());
    if (std::exchange(thumbOffset_, offset) == offset) return;
    Relayout(true);
    ReportPosition(ThumbToPosition());
}

// A pixel of a long list's thumb is many rows, so the position is taken from the thumb only where that was moved.
void CScrollBarControl::OnRelease() {
    const Activity ended = std::exchange(activity_, Activity::Idle);
    if (ended == Activity::Idle) return;
    if (ended == Activity::Dragging) params_.position = reportedPosition_;
    KillTimer(kRepeatTimerId);
    SetCapture(false);
    look_.SetFlag(DrawFlag::kPressed, false);
    Relayout(true);
    Notify({CN_SCROLLEND, params_.position});
}

void CScrollBarControl::PageToDesired() {
    DebugPrintf("CScrollBarControl::PageToDesired: %i\n", desiredPosition_);
    const int step = std::max(params_.page, 1);
    MoveTo(std::clamp(desiredPosition_, params_.position - step, params_.position + step));
}

void CScrollBarControl::MoveTo(int position) {
    params_.position = std::clamp(position, 0, GetRange());
    Relayout(true);
    ReportPosition(params_.position);
}

void CScrollBarControl::ReportPosition(int position) {
    if (std::exchange(reportedPosition_, position) != position) Notify({CN_SCROLLPOS, position});
}

}  // namespace nfgui
