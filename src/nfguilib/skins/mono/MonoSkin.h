#pragma once

#include "nfguilib/skins/common/PictureSkin.h"

namespace nfgui {

// For the small display of a front panel: flat black, white and grey, no title bar, one typeface of 11 pixels. Only the
// elements that a front panel shows have a look; every other one is a box with a red outline, which is meant to be
// noticed.
class CMonoSkin final : public CPictureSkin {
public:
    CMonoSkin();

    bool IsMono() const override { return true; }
    void DrawElement(const CSkinDrawParams& request) const override;
    void DrawWindowBackground(CSkinWindow& window, const CSkinWindowParams& params) const override;
    const CControlBitmapLib& GetFrame(Element element, Size size) const override;
    const CTypeFace* GetTypeFace(int /*kind*/, int /*height*/) const override { return &typeFace_; }
    CTitleBarMetrics GetTitleBarMetrics(Size window, Element frameStyle) const override;
    void GetMessageBoxMetrics(CMessageBoxMetrics& metrics) const override;

private:
    CTypeFace typeFace_;
};

}  // namespace nfgui
