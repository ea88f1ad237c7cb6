#include "nfguilib/controls/buttons/PushButton.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/physical/PhysicalWindow.h"

namespace nfgui {
namespace {

constexpr int kHoldTimerId = 777;

}  // namespace

void CPushButton::Create(const CPushButtonParams& params) {
    if (IsCreated()) return;
    params_ = params;
    isOn_ = params.initialToggle;
    pressState_ = PressState::Idle;
    isHoldLatched_ = isSpaceHeld_ = isRightPressed_ = false;
    faceKey_.reset();
    const bool isCheck = params.buttonMode == ButtonMode::Check;
    if (isCheck && params.indicatorValue == 0) params_.hasImage = true;

    CUiControlBase::Create({params_, ControlKind::PushButton});
    look_.stateFlags = params.initialFlags;
    look_.hasIndicator = isCheck && params.indicatorValue != 0;
    look_.caption = &face_.GetTextParams();
    Redraw(params.drawOnCreate);
}

// --- Look ------------------------------------------------------------------------------------------------------------

bool CPushButton::Redraw() {
    UpdateLook();
    if (!IsVisible()) return false;
    const FaceKey key = {GetShownBitmapId(), params_.highlightDifferent && isOn_ != params_.referenceToggle,
                         params_.text};
    if (faceKey_ != key) CreateGraphics(key);
    SetIcon(params_.hasImage ? &face_.GetBitmap(look_.Has(DrawFlag::kPressed)) : nullptr);
    return CUiControlBase::Redraw();
}

void CPushButton::Redraw(bool present) {
    if (Redraw() && present) Present();
}

SkinPicture CPushButton::GetShownBitmapId() const {
    const bool isShown = params_.buttonMode == ButtonMode::Push || params_.indicatorValue != 0 || isOn_;
    return isShown ? params_.bitmapId : SkinPicture::None;
}

void CPushButton::UpdateLook() {
    const bool isToggle = params_.buttonMode == ButtonMode::Toggle;
    const bool isLatch = isToggle && params_.toggleBehaviour == ToggleBehaviour::LocalLatch;
    look_.SetFlag(DrawFlag::kPressed, IsPressed() && !params_.noPressedLook);
    look_.SetFlag(DrawFlag::kLatched, isLatch && isOn_ && !IsPressed() && !isHoldLatched_);
    if (!isToggle) look_.SetFlag(DrawFlag::kOn, params_.onLook);
    if (!IsPressed()) {  // a switch changes its look when it is let go
        if (isToggle) look_.SetFlag(DrawFlag::kOn, isOn_);
        look_.indicatorFlags = isOn_ ? params_.indicatorValue : 0;
    } else if (isToggle && isOn_) {
        look_.SetFlag(DrawFlag::kSheen, false);
    }
    look_.drawLevel = look_.Has(DrawFlag::kHovered) ? kFullLevel : params_.drawLevel;
}

// The caption keeps the left part, and the lamp or picture gets a square at the right.
void CPushButton::DivideFace() {
    const bool isDivided =
        params_.buttonMode == ButtonMode::Check || params_.labelMode == FrameLayout::HorizontalThreePart;
    if (!isDivided || params_.text.IsEmpty()) return;
    const Size size = GetSize();
    const int wanted =
        params_.indicatorSize != 0 ? params_.indicatorSize : static_cast<int>(size.width * params_.indicatorFraction);
    const int side = static_cast<int>(std::min(size.height, wanted) * params_.aspect);
    look_.labelMode = FrameLayout::HorizontalThreePart;
    look_.labelThreshold = std::max(size.width - side + 1, 0);
}

void CPushButton::CreateGraphics(const FaceKey& key) {
    if (params_.debugPrint) {
        DebugPrintf("CPushButton::CreateGraphics() bitmap_resource_id=%i\n", static_cast<int>(params_.bitmapId));
    }
    DivideFace();
    CTextDrawParams& caption = face_.GetTextParams();
    caption.horizontalAlign = params_.textAlign;
    caption.lines = params_.textLines;
    caption.fit = params_.textFit;
    face_.Build({.skin = &GetSkin(),
                 .elementId = look_.elementId,
                 .size = GetSize(),
                 .hasImage = params_.hasImage,
                 .bitmapId = key.picture,
                 .imageScale = params_.imageScale,
                 .imageAspect = params_.aspect,
                 .text = key.text,
                 .typeFace = params_.typeFace,
                 .textHeight = params_.textSize,
                 .greyed = IsDimmed(),
                 .flagged = key.isFlagged,
                 .faceLayout = look_.labelMode,
                 .indicatorWidth = look_.labelThreshold});
    faceKey_ = key;
}

// --- Presses. The owner may destroy the button in every notification, after which the rest does nothing --------------

void CPushButton::SetPressState(PressState state, MessageData data) {
    const PressState before = std::exchange(pressState_, state);
    if (state == before) return;
    const bool endsLatchPress = HasLocalLatch() && before == PressState::Pressed;
    if (endsLatchPress && (state == PressState::Released || state == PressState::Held)) {
        isHoldLatched_ = state == PressState::Held;
        isOn_ = isHoldLatched_ || !isOn_;
    }
    // Drawn first: the owner may take its time, or open a box.
    Redraw(true);
    if (HasLocalLatch() && !(endsLatchPress && state == PressState::Held)) return;
    const NotifyKind kind = state == PressState::Pressed     ? CN_PRESSED
                            : state == PressState::Cancelled ? CN_PRESSCANCEL
                            : state == PressState::Held      ? CN_HOLD
                                                             : CN_RELEASED;
    Notify({.kind = kind, .data = data});
}

void CPushButton::CompleteClick(ClickBy by) {
    const bool isSwitch = params_.buttonMode != ButtonMode::Push;
    const bool flips = isSwitch && params_.toggleBehaviour == ToggleBehaviour::FlipOnClick && !IsGrayed();
    if (flips && by != ClickBy::Return) isOn_ = !isOn_;  // Return answers a dialog, and leaves its switches as they are
    const Watched self(this);
    SetPressState(PressState::Released);
    if (self) Notify({CN_CLICKED});
}

void CPushButton::CancelPress() {
    isSpaceHeld_ = false;
    KillTimer(kHoldTimerId);
    SetCapture(false);
    if (IsPressed()) SetPressState(PressState::Cancelled);
}

void CPushButton::OnPress(const WindowMessage& message) {
    pressState_ = PressState::Idle;
    if (params_.dragsWindow) return GetPhysicalWindow()->BeginMove();
    const Watched self(this);
    SetCapture(true);
    SetFocus();
    if (!self) return;
    if (params_.holdTimeMs != 0) {
        pressDevice_ = message.GetDevice();
        if (!SetTimer(kHoldTimerId, params_.holdTimeMs)) {
            DebugPrintf("starting hold timer FAILED\n");
        } else if (params_.debugPrint) {
            DebugPrintf("starting hold timer: %i ms\n", params_.holdTimeMs);
        }
    }
    SetPressState(PressState::Pressed, message.data);
}

void CPushButton::OnMove(const WindowMessage& message) {
    const Watched self(this);
    if (!HasCapture() || Notify({.kind = CN_DRAG, .value = message.value}) || !self || !HasCapture()) return;
    SetPressState(HitTest(message.GetPosition()) ? PressState::Pressed : PressState::Cancelled, message.data);
}

void CPushButton::OnRelease(Point point) {
    KillTimer(kHoldTimerId);
    if (!HasCapture()) return;
    SetCapture(false);
    if (HitTest(point)) {
        CompleteClick(ClickBy::Pointer);
    } else {
        SetPressState(PressState::Cancelled);
    }
}

// True for a key that works the button, which is then no shortcut of its owner.
bool CPushButton::OnKeyDown(int key) {
    if (IsDisabled() || !IsVisible() || (key != kKeyReturn && key != kKeySpace)) return false;
    const Watched self(this);
    isSpaceHeld_ = key == kKeySpace;
    SetPressState(PressState::Pressed);
    if (self && key == kKeyReturn) CompleteClick(ClickBy::Return);
    return true;
}

void CPushButton::OnKeyUp(int key) {
    if (!std::exchange(isSpaceHeld_, false)) return;
    if (key == kKeySpace && !IsDisabled()) {
        CompleteClick(ClickBy::Space);
    } else {
        CancelPress();
    }
}

bool CPushButton::OnMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_LBUTTONDOWN:
        case GM_LBUTTONDBLCLK:
            OnPress(message);
            break;
        case GM_MOUSEMOVE:
            OnMove(message);
            break;
        case GM_LBUTTONUP:
            OnRelease(message.GetPosition());
            break;
        case GM_RBUTTONDOWN:
            isRightPressed_ = !HasCapture();
            [[fallthrough]];
        case GM_CAPTURELOST:
            CancelPress();
            break;
        case GM_RBUTTONUP:
            if (std::exchange(isRightPressed_, false)) Notify({CN_RCLICK});
            break;
        case GM_FOCUS:
            if (params_.focusRing && look_.SetFlag(DrawFlag::kFocusRing, message.value == 1)) Redraw(true);
            if (message.value != 1 && isSpaceHeld_) CancelPress();
            break;
        case GM_TIMER:
            if (message.value != kHoldTimerId) break;
            if (IsDisabled()) {  // since the press
                CancelPress();
                break;
            }
            KillTimer(kHoldTimerId);
            SetCapture(false);
            if (IsPressed()) SetPressState(PressState::Held, &pressDevice_);
            break;
        case GM_KEYDOWN:
            return OnKeyDown(static_cast<int>(message.value));
        case GM_KEYUP:
            OnKeyUp(static_cast<int>(message.value));
            break;
        case GM_MOUSEWHEEL: {
            const bool wasPressed = IsPressed();
            if (!Notify({.kind = CN_WHEEL, .value = message.value, .data = message.data}) || !wasPressed) break;
            message.SetResult(1);
            return true;
        }
        case GM_MOUSEENTER:
        case GM_MOUSELEAVE:
            if (params_.debugPrint && message.code == GM_MOUSELEAVE) DebugPrintf("CPushButton::mouseleave!\n");
            look_.SetFlag(DrawFlag::kHovered, message.code == GM_MOUSEENTER);
            Redraw(true);
            break;
        case GM_MOUSEHOVER:  // shows the tooltip, and leaves the face as it is
            break;
        default:
            OnSetting(message);
    }
    return false;
}

// The face depends on every setting, and is built again at the next drawing.
void CPushButton::OnSetting(const WindowMessage& message) {
    faceKey_.reset();
    switch (message.code) {
        case GM_SETBITMAPID:
            params_.bitmapId = static_cast<SkinPicture>(message.value);
            break;
        case GM_SETTEXTSIZE:
            params_.textSize = static_cast<int>(message.value);
            break;
        case GM_SETTYPEFACE:
            params_.typeFace = message.data.As<CTypeFace>();
            break;
        case GM_SETTEXT:
            if (const auto* text = message.data.As<CStringAbbr>()) params_.text = *text;
            [[fallthrough]];
        case GM_DISABLE:
        case GM_SETGRAYED:
            return Redraw(true);
        case GM_SHOW:
            return Redraw(false);
        case GM_REDRAW:
            return Redraw(message.value != 0);
        default:
            break;
    }
}

}  // namespace nfgui
