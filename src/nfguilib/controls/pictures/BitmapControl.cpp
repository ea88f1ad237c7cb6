#include "nfguilib/controls/pictures/BitmapControl.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfdraw/StretchIcon.h"

namespace nfgui {
namespace {

constexpr int kDimmedLevel = 210;

int Scaled(int length, double factor) {
    constexpr double kRoundingSlack = 1e-6;
    return static_cast<int>(length * factor + kRoundingSlack);
}

}  // namespace

void CBitmapControl::Create(const CBitmapControlParams& params) {
    if (IsCreated()) return;
    params_ = params;
    imageRect_ = reportedImageRect_ = {};
    isPressed_ = false;
    heldButtons_ = 0;
    CUiControlBase::Create({params, ControlKind::Bitmap, Element::Plain});
    Redraw();
}

// --- Look ------------------------------------------------------------------------------------------------------------

// Where it reaches beyond the control, its middle is seen.
Rect CBitmapControl::PlacePicture(Size picture) const {
    const Size room = GetSize();
    Size size = picture;
    if (params_.scaleToFit) {
        double across = static_cast<double>(room.width) / picture.width;
        double down = static_cast<double>(room.height) / picture.height;
        if (params_.keepAspect) across = down = std::min(across, down);
        if (!params_.allowEnlarge) {
            across = std::min(across, 1.0);
            down = std::min(down, 1.0);
        }
        const double stretch = params_.aspect > 0 ? std::sqrt(params_.aspect) : 1;
        size = {Scaled(picture.width, across * stretch), Scaled(picture.height, down / stretch)};
    }
    const auto offset = [this](int spare, bool stays) {
        return spare < 0 || (params_.centre && !stays) ? spare / 2 : 0;
    };
    return Rect::At({offset(room.width - size.width, params_.noHorizontalCentre),
                     offset(room.height - size.height, params_.noVerticalCentre)},
                    size);
}

void CBitmapControl::ComposePicture(const CBitmapDC& source) {
    const Rect place = PlacePicture(source.GetSize());
    if (place.IsEmpty()) return;
    CBitmapDC picture = params_.premultiplyImage ? Premultiplied(source) : source;
    if (place.GetSize() != picture.GetSize()) {
        CBitmapDC scaled(place.GetSize());
        nfdraw::CStretchIcon::Resize(picture, scaled, {}, {});
        picture = std::move(scaled);
    }
    shown_ = picture.Cropped(bitmap_.GetRect().Moved(Point{} - place.Origin()));
    CGuiUtil::Blit(bitmap_, {}, shown_);

    const double across = static_cast<double>(place.width) / source.GetWidth();
    const double down = static_cast<double>(place.height) / source.GetHeight();
    const Rect& part = params_.imageRect;
    imageRect_ = Rect::FromEdges(Scaled(part.x, across), Scaled(part.y, down), Scaled(part.Right(), across),
                                 Scaled(part.Bottom(), down))
                     .Moved(place.Origin());
}

bool CBitmapControl::Redraw() {
    if (!IsVisible()) return false;
    bitmap_ = GetDrawBitmap()->Cropped(Rect::At(GetDrawOffset(), GetSize()));
    shown_.Release();
    const CBitmapDC* const source = isPressed_ && params_.pressedImage ? params_.pressedImage : params_.image;
    if (source && !source->IsEmpty() && !bitmap_.IsEmpty()) ComposePicture(*source);
    if (params_.dimmed) bitmap_.ScaleColour(kDimmedLevel, kDimmedLevel, kDimmedLevel);
    if (!params_.trackImageRect) {
        CopyToPhysical(bitmap_);
        return true;
    }
    const Watched self(this);
    underImageRect_ = bitmap_.Cropped(imageRect_);
    if (std::exchange(reportedImageRect_, imageRect_) != imageRect_)
        Notify({.kind = CN_IMAGERECT, .data = &imageRect_});
    if (self) RepaintImageRect();
    return self;
}

void CBitmapControl::RepaintImageRect() {
    const Watched self(this);
    bitmap_.CopyRect(underImageRect_, {}, imageRect_.Origin());
    PaintImageRecord record = {bitmap_, imageRect_};
    Notify({.kind = CN_PAINTIMAGE, .data = &record});
    if (self) CopyToPhysical(bitmap_);
}

bool CBitmapControl::IsTransparentAt(Point point) const {
    return shown_.GetRect().Contains(point) && nfdraw::AlphaOf(shown_.GetPixel(point.x, point.y)) == 0;
}

// --- Input -----------------------------------------------------------------------------------------------------------

void CBitmapControl::SetPressState(PressState state) {
    const bool pressed = state == PressState::Press;
    const bool hasChanged = std::exchange(isPressed_, pressed) != pressed;
    const Watched self(this);
    if (hasChanged && Redraw()) Present();
    constexpr NotifyKind kKinds[] = {CN_PRESSED, CN_RELEASED, CN_PRESSCANCEL, CN_DBLCLICK};
    if (self && (hasChanged || state == PressState::DoubleClick)) Notify({kKinds[static_cast<int>(state)]});
}

void CBitmapControl::OnLeftDown(const WindowMessage& message) {
    const Watched self(this);
    if (params_.pressedImage) {
        if (heldButtons_ & kRightButton) return SetCapture(false);
        if (IsTransparentAt(message.GetPosition())) return;
        heldButtons_ |= kLeftButton;
        SetCapture(true);
        SetFocus();
    }
    if (self) SetPressState(message.code == GM_LBUTTONDBLCLK ? PressState::DoubleClick : PressState::Press);
    if (self && !params_.pressedImage) isPressed_ = false;  // it takes no capture, and may not hear of the release
    if (self) Notify({CN_LBUTTONDOWN, message.value});
}

void CBitmapControl::OnLeftUp(const WindowMessage& message) {
    const Watched self(this);
    const bool isButtonHeld = params_.pressedImage && HasCapture();
    const bool isClick = isButtonHeld && heldButtons_ == kLeftButton && HitTest(message.GetPosition());
    heldButtons_ &= ~kLeftButton;
    isButtonHeld ? SetCapture(false) : DebugPrintf("no capture!\n");
    Notify({CN_LBUTTONUP, message.value});
    if (self && isClick) Notify({CN_CLICKED});
    if (self && isButtonHeld) SetPressState(PressState::Release);
}

void CBitmapControl::OnRightButton(bool isDown) {
    if (isDown && (heldButtons_ & kLeftButton)) {
        heldButtons_ = 0;
        SetCapture(false);
        return SetPressState(PressState::Release);
    }
    const bool isClick = !isDown && HasCapture() && heldButtons_ == kRightButton;
    heldButtons_ = isDown ? kRightButton : heldButtons_ & ~kRightButton;
    if (isDown || isClick) SetCapture(isDown);
    if (isClick) Notify({CN_RCLICK});
}

bool CBitmapControl::OnMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_LBUTTONDOWN:
        case GM_LBUTTONDBLCLK:
            OnLeftDown(message);
            return true;
        case GM_MOUSEMOVE:
            if (!HasCapture() || heldButtons_ != kLeftButton) break;
            SetPressState(HitTest(message.GetPosition()) ? PressState::Press : PressState::Cancel);
            break;
        case GM_LBUTTONUP:
            OnLeftUp(message);
            break;
        case GM_RBUTTONDOWN:
        case GM_RBUTTONUP:
            OnRightButton(message.code == GM_RBUTTONDOWN);
            break;
        case GM_CAPTURELOST:
            heldButtons_ = 0;
            SetPressState(PressState::Cancel);
            break;
        case GM_REDRAW:
            if (Redraw() && message.value) Present();
            break;
        case GM_PAINTSOURCE:
            if (PaintSource* const source = message.data.As<PaintSource>()) source->bitmap = &bitmap_;
            break;
        default:
            break;
    }
    return false;
}

}  // namespace nfgui
