#pragma once

#include "nfguilib/controls/UiControlBase.h"

namespace nfgui {

// The pictures must outlive the control.
struct CBitmapControlParams : CUiControlParams {
    const CBitmapDC* image = nullptr;
    bool premultiplyImage = false;  // the pictures have straight alpha
    bool scaleToFit = true;
    bool keepAspect = true;
    bool centre = true;

    // --- Idle: no program switches these on ---
    const CBitmapDC* pressedImage = nullptr;  // makes it a button, which takes no press where it is transparent
    bool trackImageRect = false;              // the owner paints into this part of the picture
    Rect imageRect;
    bool dimmed = false;
    bool allowEnlarge = false;
    bool noHorizontalCentre = false;
    bool noVerticalCentre = false;
};

struct PaintImageRecord {
    CBitmapDC& bitmap;
    Rect rect;
};

// A picture. Reports CN_LBUTTONDOWN and CN_LBUTTONUP (value: the packed position), CN_PRESSED, CN_DBLCLICK and
// CN_RCLICK; as a button also CN_PRESSCANCEL, CN_CLICKED and CN_RELEASED. When it tracks a part: CN_IMAGERECT (data:
// Rect) when that has moved, and CN_PAINTIMAGE (data: PaintImageRecord).
class CBitmapControl : public CUiControlBase {
public:
    enum class PressState { Press = 0, Release = 1, Cancel = 2, DoubleClick = 3 };

    void Create(const CBitmapControlParams& params);
    bool Redraw() override;
    void SetPressState(PressState state);
    CBitmapControlParams& GetControlParams() { return params_; }

    // --- Idle: no program switches these on ---
    void RepaintImageRect();  // lets the owner paint its part anew; presents nothing

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    Rect PlacePicture(Size picture) const;
    void ComposePicture(const CBitmapDC& source);
    bool IsTransparentAt(Point point) const;
    void OnLeftDown(const WindowMessage& message);
    void OnLeftUp(const WindowMessage& message);
    void OnRightButton(bool isDown);

    CBitmapControlParams params_;
    CBitmapDC shown_;  // the picture as it lies in the control
    Rect imageRect_;
    Rect reportedImageRect_;
    CBitmapDC underImageRect_;
    bool isPressed_ = false;
    unsigned heldButtons_ = 0;
};

}  // namespace nfgui
