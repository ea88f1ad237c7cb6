#pragma once

#include "nfguilib/graphics/FrameScaler.h"
#include "nfguilib/skins/SkinIds.h"
#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

class CSkinBase;

struct CButtonFaceParams {
    const CSkinBase* skin = nullptr;
    Element elementId = Element::Default;  // its frame gives the margins
    Size size;

    bool hasImage = false;
    SkinPicture bitmapId = SkinPicture::None;
    float imageScale = 1;   // of the fitted size; a picture is never enlarged
    float imageAspect = 1;  // below 1 narrows it, above 1 flattens it

    CStringAbbr text;
    const CTypeFace* typeFace = nullptr;  // null: the skin's caption for `textHeight`
    int textHeight = 0;                   // 0: all there is
    bool greyed = false;                  // the first of these three that is set gives the colours
    bool highlighted = false;
    bool flagged = false;

    // HorizontalThreePart: the text stands left of a divider at `indicatorWidth`, the picture in the narrower part.
    FrameLayout faceLayout = FrameLayout::NineSlice;
    int indicatorWidth = 0;
};

// What a button-like control shows inside its frame: a picture at rest and pressed, and a caption.
class CButtonFace {
public:
    void Build(const CButtonFaceParams& params);

    const CBitmapDC& GetBitmap(bool pressed) const { return pressed ? pressed_ : normal_; }  // premultiplied
    // Build sets text, box, colours and typeface; the rest is the control's.
    CTextDrawParams& GetTextParams() { return text_; }
    const CTextDrawParams& GetTextParams() const { return text_; }
    Rect GetTextRect() const { return text_.box; }
    Insets GetMargins() const;  // around the text

private:
    void BuildPictures(const CButtonFaceParams& params, const Rect& area);

    CBitmapDC normal_;
    CBitmapDC pressed_;
    CTextDrawParams text_;
    Size size_;
};

}  // namespace nfgui
