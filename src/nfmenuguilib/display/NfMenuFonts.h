#pragma once

#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

// The typefaces of a menu display. Each keeps its address when they are made anew for another layout.
class CNfMenuFonts final : public CTypeFaceSource {
public:
    void CreateForColour(int listHeight, int lineHeight, bool isBold);
    void CreateForMono(int lineCount);

    const CTypeFace* GetFirstSmaller() const;  // the line's own when there is none
    const CTypeFace* GetSmallerTypeFace(const CTypeFace* typeFace) const override;
    void AdjustTextRect(const CTypeFace& typeFace, Rect& textRect) const override;

    CTypeFace line;
    CTypeFace header;
    CTypeFace bold;
    CTypeFace small;

private:
    static constexpr int kMostSmaller = 5;

    CTypeFace smaller_[kMostSmaller];  // for texts that don't fit, the largest first
    int smallerCount_ = 0;
};

}  // namespace nfgui
