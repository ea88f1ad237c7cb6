#pragma once

#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/graphics/TransparentFrame.h"

namespace nfgui {

constexpr ControlKind kDisplayControlKind{6};

struct CDisplayControlParams : CUiControlParams {
    CDisplayControlParams() { elementId = Element::Field; }

    bool framed = true;
    bool highlighted = false;  // the frame shows that it is the chosen one
    bool presentAfterCreate = false;
};

// The surface of a picture that its owner paints, behind the rounded opening of a frame. At each redraw the owner gets
// CN_PAINTIMAGE and paints the control's rectangle of GetPhysicalBitmap; CN_IMAGERECT tells a new size. Clicks come as
// CN_PRESSED, CN_RELEASED, CN_DBLCLICK and CN_RCLICK. Smaller than its frame it draws nothing.
class CDisplayControl : public CUiControlBase {
public:
    void Create(const CDisplayControlParams& params);
    bool Redraw() override;
    void Redraw(bool present);
    void SetFrameFlag(bool highlighted) { params_.highlighted = highlighted; }  // from the next redraw on

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    void Layout();

    CDisplayControlParams params_;
    CTransparentFrame frame_;
    bool isReady_ = false;
};

}  // namespace nfgui
