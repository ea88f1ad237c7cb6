#pragma once

#include "nfguilib/skins/Skins.h"
#include "nfguilib/skins/common/LitSkin.h"

namespace nfgui {

// Grey faces on bright brushed metal; what is on takes the variant's accent colour. Its pictures are drawn in
// data/skins/glisseo.py.
class CGlisseoSkin final : public CLitSkin {
public:
    explicit CGlisseoSkin(GlisseoVariant variant);

    void DrawWindowBackground(CSkinWindow& window, const CSkinWindowParams& params) const override;
    const CControlBitmapLib& GetFrame(Element element, Size size) const override;
    void AdjustTextRect(const CTypeFace& typeFace, Rect& textRect) const override;
    CTitleBarMetrics GetTitleBarMetrics(Size window, Element frameStyle) const override;
    void GetMessageBoxMetrics(CMessageBoxMetrics& metrics) const override;

private:
    void DrawGeneral(const CElementJob& job) const override;
    void DrawScrollButton(const CElementJob& job) const override;
    CBitmapDC MakeGeneral(const CElementJob& job) const;
};

}  // namespace nfgui
