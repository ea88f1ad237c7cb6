#pragma once

#include "nfguilib/skins/common/LitSkin.h"

namespace nfgui {

// The default look: a dark instrument set into a brushed blue-grey plate. Blue can be touched, yellow is chosen.
class CBrennSkin final : public CLitSkin {
public:
    CBrennSkin();

    void DrawWindowBackground(CSkinWindow& window, const CSkinWindowParams& params) const override;
    const CControlBitmapLib& GetFrame(Element element, Size size) const override;
    Size GetElementSize(Element element) const override;
    void AdjustTextRect(const CTypeFace& typeFace, Rect& textRect) const override;
    CTitleBarMetrics GetTitleBarMetrics(Size window, Element frameStyle) const override;
    void GetMessageBoxMetrics(CMessageBoxMetrics& metrics) const override;

private:
    void DrawGeneral(const CElementJob& job) const override;
    CBitmapDC MakeGeneral(const CElementJob& job, const CControlBitmapLib& frame, bool withIndicator) const;
    static CBitmapDC MakeFace(const CElementJob& job, const CControlBitmapLib& frame);
    const CBitmapDC& GetPointer(const CElementJob& job, const CControlBitmapLib& frame) const;
};

}  // namespace nfgui
