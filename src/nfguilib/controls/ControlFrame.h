#pragma once

#include "nfguilib/controls/UiControlBase.h"

namespace nfgui {

// A skin element that holds other controls: make it their parent.
class CControlFrame : public CUiControlBase {
public:
    void Create(const CUiControlParams& params);

    Rect GetClientRect() const;  // the room inside the element, from the frame's corner
    CUiControlParams& GetControlParams() { return params_; }

protected:
    bool PreFilterMessage(const WindowMessage& message) override;
    bool OnMessage(const WindowMessage& message) override;

private:
    CUiControlParams params_;
};

}  // namespace nfgui
