#include "nfguilib/controls/adjust/ProgressAdjustBar.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/Monitors.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"
#include "platform/text/Format.h"

namespace nfgui {
namespace {

using platform::TickCount;
using platform::TickMs;

// While the bar is held it is drawn and reported at this pace, however often the pointer moves.
constexpr int kTickTimerId = 73;
constexpr int kTickMs = 10;
constexpr int kReleaseHistoryPerTick = 5;

constexpr float kUsualHalfRange = 65536;
constexpr float kAlwaysFineRange = 1000;
constexpr int kWheelLinesPerHalfRange = 50;
constexpr float kMovedPressPixels = 50;
constexpr TickMs kSlipMs = 200;  // a press this short that has moved the bar this little was meant as a tap
constexpr int kSlipPositions = 8000;

constexpr int kParkAboveBottomPixels = 10;

constexpr TickMs kToolTipDelayMs = 150;
constexpr int kToolTipGapPixels = 8;
constexpr int kToolTipTypeFace = 3;

bool IsShiftHeld() {
    return (GetModifierKeys() & kShiftBit) != 0;
}

double DirectPositionsPerPixel(const AdjustScale& scale, DirectScale mode, int width, bool fine) {
    const double coarse = 2.0 * scale.halfRange / std::max(width, 1);
    if (mode == DirectScale::Width) return fine ? coarse * 0.1 : coarse;
    const double range = std::max<double>(scale.maximum - scale.minimum, 0.01);
    const double finest = std::min(scale.halfRange / range * 0.1, coarse * 0.5);
    return mode == DirectScale::Fine ? finest : std::pow((std::pow(finest, 0.1) + std::pow(coarse, 0.1)) / 2, 10);
}

float SpeedNormaliser(const CProgressAdjustBarParams& params, const AdjustScale& scale) {
    const float factor = kUsualHalfRange / static_cast<float>(scale.halfRange);
    return !params.normaliseSpeed || (params.normaliseUpOnly && factor < 1) ? 1 : factor;
}

void CopyArea(CBitmapDC& target, const CBitmapDC& source, const Rect& area) {
    if (!area.IsEmpty()) target.CopyRect(source, area, area.Origin());
}

}  // namespace

CProgressAdjustBar::~CProgressAdjustBar() {
    CProgressAdjustBar::Destroy();
}

void CProgressAdjustBar::Create(const CProgressAdjustBarParams& params) {
    if (IsCreated()) return;
    params_ = params;
    if (params.startCentred) params_.value = (params.maximum - params.minimum) * 0.5f + params.minimum;
    position_ = GetScale().PositionOf(params_.value);
    hasUnreportedChange_ = false;
    CUiControlBase::Create({params_, ControlKind::AdjustBar});
    const CServing serving(*this);
    Refresh(params_.drawOnCreate);
}

void CProgressAdjustBar::Destroy() {
    EndPress();
    CUiControlBase::Destroy();
}

void CProgressAdjustBar::SetValue(float value) {
    if (!IsCreated() || (value == GetValue() && GetLookKey().reference == shownKey_.reference)) return;
    position_ = GetScale().PositionOf(value);
    hasUnreportedChange_ = false;
    const CServing serving(*this);
    Refresh(true);
}

AdjustScale CProgressAdjustBar::GetScale() const {
    return {params_.minimum, params_.maximum, params_.steps, std::max(params_.halfRange, 1)};
}

CProgressAdjustBar::LookKey CProgressAdjustBar::GetLookKey() const {
    LookKey key{look_.stateFlags, params_.bitmapId};
    if (params_.highlightDifferent) key.reference = params_.reference;
    return key;
}

void CProgressAdjustBar::MoveTo(int position) {
    if (std::exchange(position_, position) != position) hasUnreportedChange_ = true;
}

// --- Showing the value -----------------------------------------------------------------------------------------------

void CProgressAdjustBar::Refresh(bool present, Value value) {
    if (!IsCreated()) return;
    shownKey_ = GetLookKey();
    CAdjustBarValueInfo info{.changed = std::exchange(hasUnreportedChange_, false),
                             .final = value == Value::Final,
                             .value = GetValue(),
                             .formats = &params_.text,
                             .bar = this};
    // The formats come from the engine, and so are not trusted to printf.
    for (const std::string& format : params_.text.Variants) info.text.Add(platform::FormatValue(format, info.value));

    const unsigned count = ++refreshCount_;
    Notify({.kind = CN_VALUETEXT, .value = kAdjustBarRefresh, .data = &info});
    if (!IsCreated() || refreshCount_ != count) return;  // the owner has set another value, which is shown already

    BuildFace(info.text);
    if (press_ && press_->isToolTipShown) ShowValueToolTip();
    if (Redraw() && present) Present();
}

void CProgressAdjustBar::BuildFace(const CStringAbbr& text) {
    face_.Build({.skin = &GetSkin(),
                 .elementId = look_.elementId,
                 .size = GetSize(),
                 .hasImage = params_.hasImage,
                 .bitmapId = params_.bitmapId,
                 .text = text,
                 .typeFace = params_.typeFace,
                 .textHeight = params_.textSize,
                 .greyed = IsDimmed(),
                 .flagged = IsModified(),
                 .faceLayout = params_.labelMode,
                 .indicatorWidth = params_.labelThreshold});
    CTextDrawParams& caption = face_.GetTextParams();
    caption.lines = params_.textLines;
    caption.fit = params_.textFit;
    SetIcon(params_.hasImage ? &face_.GetBitmap(press_.has_value()) : nullptr);
}

// The whole face is drawn empty and filled, and cut together at the value.
bool CProgressAdjustBar::Redraw() {
    if (!IsVisible() || GetSize().IsEmpty()) return false;
    const AdjustScale scale = GetScale();
    const Rect room = Rect::Of(GetSize()).Shrunk(GetSkin().GetFrame(look_.elementId, GetSize()).indicator);
    const auto columnOf = [&](int position) {
        return room.x + static_cast<int>(scale.FractionAt(position) * static_cast<float>(room.width));
    };
    const int referenceX = IsModified() ? columnOf(scale.PositionOf(params_.reference)) : CSkinDrawParams::kNoIndicator;
    const uint32_t filledFlags = DrawFlag::kOn | (IsDimmed() ? DrawFlag::kSecondOn : DrawFlag::kBright) |
                                 (press_ ? DrawFlag::kLight : 0) | (params_.fillFlag ? DrawFlag::kLatched : 0);
    const int filledWidth = columnOf(position_) + (press_ ? 1 : 0);  // a pressed face lies a pixel to the right

    bitmap_ = DrawLayer(0, referenceX);
    CopyArea(bitmap_, DrawLayer(filledFlags, referenceX), {0, 0, filledWidth, GetSize().height});
    if (!levels.empty()) DrawLevels(DrawLayer(DrawFlag::kWarning, referenceX), room);
    CopyToPhysical(bitmap_);
    return true;
}

CBitmapDC CProgressAdjustBar::DrawLayer(uint32_t extraFlags, int referenceX) {
    const bool isOpaque = IsDisabled() || look_.Has(DrawFlag::kPressed | DrawFlag::kHovered);
    CBitmapDC layer(GetSize());
    GetSkin().DrawElement({.target = &layer,
                           .rect = layer.GetRect(),
                           .alphaTarget = look_.alphaTarget,
                           .elementId = look_.elementId,
                           .drawFlags = look_.stateFlags | extraFlags,
                           .drawLevel = isOpaque ? kFullLevel : params_.drawLevel,
                           .dimmed = IsDimmed(),
                           .background = GetDrawBitmap(),
                           .backgroundOrigin = GetDrawOffset(),
                           .overlay = look_.icon,
                           .caption = face_.GetTextRect().IsEmpty() ? nullptr : &face_.GetTextParams(),
                           .layoutMode = look_.labelMode,
                           .layoutExtent = look_.labelThreshold,
                           .indicator = referenceX});
    return layer;
}

void CProgressAdjustBar::DrawLevels(const CBitmapDC& layer, const Rect& room) {
    const int count = static_cast<int>(levels.size());
    const int pitch = static_cast<int>(room.height * 0.8 / count);
    const int gap = std::min(std::max(room.height / 10, 1), pitch / 3);
    int top = room.y + (room.height - (count * pitch - gap)) / 2;
    for (const int level : levels) {
        const int edge = (levelsInverted ? UINT8_MAX - level : level) * room.width / UINT8_MAX;
        const Rect bar = {room.x, top, room.width, pitch - gap};
        CopyArea(bitmap_, layer,
                 bar.Shrunk(levelsInverted ? Insets{.left = edge} : Insets{.right = room.width - edge}));
        top += pitch;
    }
}

// Above the bar, else left of it, else right. A sample text decides, so that the tooltip stays put as the value
// changes.
void CProgressAdjustBar::PlaceValueToolTip() {
    const Rect bar = GetScreenRect();
    const auto place = [this](Point position, ToolTipAnchor anchor) {
        valueToolTip_ = {.text = "Hello World!",
                         .position = position,
                         .anchor = anchor,
                         .typeFace = GetSkin().GetTypeFace(kToolTipTypeFace),
                         .closeOnMove = false};
        return GetManager()->TestToolTip(valueToolTip_);
    };
    if (!place({bar.Centre().x, bar.y - kToolTipGapPixels}, ToolTipAnchor::Bottom).top) return;
    if (!place({bar.x, bar.Centre().y}, ToolTipAnchor::Right).left) return;
    place({bar.Right(), bar.Centre().y}, ToolTipAnchor::Left);
}

void CProgressAdjustBar::ShowValueToolTip() {
    if (!std::exchange(press_->isToolTipShown, true)) PlaceValueToolTip();
    valueToolTip_.text = GetShownText().GetLongestText() + (IsModified() ? " (M)" : "");
    GetManager()->ShowToolTip(this, valueToolTip_);
}

// --- Input -----------------------------------------------------------------------------------------------------------

bool CProgressAdjustBar::OnMessage(const WindowMessage& message) {
    bool needsRefresh = false;
    switch (message.code) {
        case GM_LBUTTONDBLCLK:
            Notify({CN_DBLCLICK});
            [[fallthrough]];
        case GM_LBUTTONDOWN:
            OnPress(message);
            break;
        case GM_MOUSEMOVE:
            OnMove(message.GetPosition());
            return false;
        case GM_TIMER:
            OnTick();
            break;
        case GM_LBUTTONUP:
        case GM_CAPTURELOST:
            OnRelease();
            break;
        case GM_RBUTTONDOWN:
        case GM_RBUTTONDBLCLK:
        case GM_RBUTTONUP:
            OnRightButton(message.code != GM_RBUTTONUP);
            break;
        case GM_MOUSEWHEEL:
            OnWheel(message);
            break;
        case GM_MOUSEENTER:
            if (!IsDisabled()) look_.SetFlag(DrawFlag::kHovered, true);
            break;
        case GM_MOUSELEAVE:
            look_.SetFlag(DrawFlag::kHovered, false);
            break;
        default:
            needsRefresh = OnSetting(message);
    }
    if (needsRefresh || hasUnreportedChange_ || GetLookKey() != shownKey_) {
        Refresh(message.code != GM_SHOW && (message.code != GM_REDRAW || message.value != 0));
    }
    return message.code == GM_MOUSEWHEEL;
}

// True when it asks for a refresh.
bool CProgressAdjustBar::OnSetting(const WindowMessage& message) {
    switch (message.code) {
        case GM_SETBITMAPID:
            params_.bitmapId = static_cast<SkinPicture>(message.value);
            return false;
        case GM_SETTEXTSIZE:
            params_.textSize = static_cast<int>(message.value);
            return false;
        case GM_SETTYPEFACE:
            params_.typeFace = message.data.As<const CTypeFace>();
            return false;
        case GM_SHOW:
            return IsVisible();
        case GM_DISABLE:
        case GM_SETGRAYED:
        case GM_REDRAW:
            return true;
        default:
            return false;
    }
}

void CProgressAdjustBar::OnPress(const WindowMessage& message) {
    SetFocus();  // the manager's owner hears of it, and may delete the bar
    if (!IsCreated() || (press_ && press_->mode == DragMode::ParkedCursor)) return;

    const bool isMouse = message.GetDevice() == PointerType::Mouse || message.GetDevice() == PointerType::Unknown;
    DragMode mode = isMouse ? DragMode::ParkedCursor : DragMode::Relative;
    if (params_.alwaysDirect) mode = params_.relativeDirect ? DragMode::Relative : DragMode::Direct;
    press_ = Press{.mode = mode,
                   .tick = TickCount(),
                   .startPosition = position_,
                   .startCursor = GetCursorPos(),
                   .anchor = message.GetPosition(),
                   .anchorPosition = position_};
    accelerator_.Reset();
    releaseFilter_.Begin(params_.releaseHistory / kReleaseHistoryPerTick, position_);
    doubleTap_.OnPress(position_, press_->tick);

    look_.SetFlag(DrawFlag::kPressed, true);
    GetManager()->HideToolTipFor(this);
    SetTimer(kTickTimerId, kTickMs);
    SetCapture(true);
    if (mode == DragMode::ParkedCursor) ParkCursor();

    CAdjustBarValueInfo info{.value = GetValue(), .bar = this};
    Notify({.kind = CN_VALUETEXT, .value = kAdjustBarPress, .data = &info});
}

// In the other half of the monitor, so that a cursor which has not followed can be told from one that has.
void CProgressAdjustBar::ParkCursor() {
    const Point cursor = press_->startCursor;
    const std::optional<Monitor> monitor = GetMonitorRects(cursor);
    const Rect area = monitor ? monitor->area : GetScreenRect();
    press_->anchor = {area.Centre().x, cursor.y < area.Centre().y ? area.Bottom() - kParkAboveBottomPixels : area.y};
    ShowCursor(false);
    SetCursorPos(press_->anchor);
}

void CProgressAdjustBar::OnMove(Point point) {
    if (!press_ || !HasCapture() || params_.noDrag || IsGrayed() || IsDisabled()) return;
    if (press_->mode == DragMode::Direct) return DragDirectly(point);
    if (press_->mode == DragMode::Relative) {
        DragRelatively(point);
        press_->anchor = point;
        return;
    }
    const Point cursor = GetCursorPos();
    // One that is nearer to the press than to where it was parked has not followed: a tablet, or a remote desktop.
    if (std::abs(cursor.y - press_->startCursor.y) < std::abs(cursor.y - press_->anchor.y)) {
        DebugPrintf("ABSOLUTE MOUSE CURSOR\n");
        press_->mode = params_.relativeDirect ? DragMode::Relative : DragMode::Direct;
        press_->anchor = point;
        press_->anchorPosition = position_;
        return ShowCursor(true);
    }
    DragRelatively(cursor);
    if (cursor != press_->anchor) SetCursorPos(press_->anchor);
}

void CProgressAdjustBar::DragDirectly(Point point) {
    const AdjustScale scale = GetScale();
    const bool isFine = IsShiftHeld() || (params_.normaliseSpeed && scale.maximum - scale.minimum > kAlwaysFineRange);
    if (std::exchange(press_->isFine, isFine) != isFine) {
        press_->anchor = point;
        press_->anchorPosition = position_;
    }
    const double perPixel = DirectPositionsPerPixel(scale, params_.directScale, GetSize().width, isFine);
    MoveTo(scale.Clamp(press_->anchorPosition + std::trunc((point.x - press_->anchor.x) * perPixel)));
}

void CProgressAdjustBar::DragRelatively(Point point) {
    const AdjustScale scale = GetScale();
    const float pixels = static_cast<float>(point.x - press_->anchor.x) / CDPI::GetScale();
    press_->travelledPixels += std::abs(pixels);
    const float perPixel = accelerator_.AddMove(pixels, params_.speed, IsShiftHeld(), TickCount());
    MoveTo(scale.Clamp(perPixel * SpeedNormaliser(params_, scale) * pixels + static_cast<float>(position_)));
}

void CProgressAdjustBar::OnTick() {
    if (!press_) return;
    releaseFilter_.Add(position_);
    const bool wantsToolTip = params_.valueToolTip && !IsGrayed() && !press_->isToolTipShown;
    if (wantsToolTip && TickCount() - press_->tick > kToolTipDelayMs) ShowValueToolTip();
}

void CProgressAdjustBar::OnRelease() {
    if (!press_) return;
    DebugPrintf("ProgressAdjustBar ButtonUp\n");
    const Press press = *press_;
    const TickMs lengthMs = TickCount() - press.tick;
    if (releaseFilter_.HasEnoughSamples()) {
        const bool isSlip = lengthMs < kSlipMs && std::abs(position_ - press.startPosition) < kSlipPositions;
        MoveTo(releaseFilter_.FindRestingPosition().value_or(isSlip ? press.startPosition : position_));
    }
    intptr_t flags = 0;
    if (lengthMs >= params_.holdTimeMs) flags |= kLongPress;
    if (press.travelledPixels >= kMovedPressPixels) flags |= kMovedPress;
    if (params_.reportRelease && doubleTap_.OnRelease(TickCount())) flags |= kDoublePress;
    if (flags == kDoublePress) MoveTo(doubleTap_.TakeSavedPosition().value_or(position_));

    EndPress();
    // The value first: for the click the owner may open a box on it, or delete the bar.
    Refresh(true, Value::Final);
    int reportedMs = static_cast<int>(lengthMs);
    if (params_.reportRelease) Notify({.kind = CN_CLICKED, .value = flags, .data = &reportedMs});
}

void CProgressAdjustBar::OnRightButton(bool isDown) {
    const bool wasPressed = std::exchange(isRightPressed_, isDown && !press_);
    if (!isDown && wasPressed && !press_) Notify({CN_RCLICK});
    if (!isDown || !press_) return;
    MoveTo(press_->startPosition);
    EndPress();
    Refresh(true, Value::Final);
}

void CProgressAdjustBar::OnWheel(const WindowMessage& message) {
    message.SetResult(1);
    if (press_) return;
    if (!params_.wheelEnabled) {
        Notify({.kind = CN_WHEEL, .value = message.value, .data = message.data});
        return;
    }
    if (IsGrayed()) return;
    const AdjustScale scale = GetScale();
    const int perLine = std::max(scale.halfRange / kWheelLinesPerHalfRange, 1);
    MoveTo(scale.Clamp(position_ + static_cast<double>(message.value) * perLine));
}

void CProgressAdjustBar::EndPress() {
    const std::optional<Press> press = std::exchange(press_, std::nullopt);
    if (!press || !IsCreated()) return;
    look_.SetFlag(DrawFlag::kPressed, false);
    KillTimer(kTickTimerId);
    if (press->isToolTipShown) GetManager()->HideToolTipFor(this);
    if (press->mode == DragMode::ParkedCursor) {
        SetCursorPos(press->startCursor);
        ShowCursor(true);
    }
    // Letting go of the capture may deliver a leave, whose refresh must not report the last change ahead of the
    // release.
    const bool hasChange = std::exchange(hasUnreportedChange_, false);
    SetCapture(false);
    hasUnreportedChange_ = hasChange;
}

}  // namespace nfgui
