#pragma once

#include <initializer_list>
#include <map>
#include <string_view>

#include "nfguilib/graphics/Gradient.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/skins/common/FrameSet.h"

namespace nfgui {

// What all skins share: frames, symbols and single pictures from data/skins, and the ground of menus.
class CPictureSkin : public CSkinBase {
public:
    CSkinBitmap GetBitmap(SkinPicture picture, Size available) const override;
    void DrawPopupBackground(CSkinWindow& window, const CControlBitmapLib& frame) const override;

protected:
    // `symbols` names the strip of square symbols.
    CPictureSkin(CFrameSet frames, std::string_view symbols, Ramp popupLight);

    // Gives a picture another bitmap, or leaves out the edges of the one that it has.
    void SetPicture(SkinPicture picture, CBitmapDC bitmap, const Rect& block);
    void TrimPicture(SkinPicture picture, const Insets& edges);

    const CFrameSet frames_;

private:
    struct SinglePicture {
        CBitmapDC bitmap;
        Rect block;
    };

    const CBitmapDC symbols_;
    std::map<SkinPicture, SinglePicture> pictures_;
    const Ramp popupLight_;
};

// A pair of colours that are written as 0xRRGGBB.
TextColourPair RgbPair(uint32_t text, uint32_t shadow = 0);

}  // namespace nfgui
