#pragma once

#include <array>

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

enum class TransparentFrameMode {
    // frameA's alpha says where the ground shows, frameB lightens and darkens it there, and frameC lies over both when
    // the frame is highlighted. The skins' Field element is made for this: its states 0, 8 and 2.
    Relief = 0,
    // frameB's alpha says where the target shows through, and frameA lies over everything. No highlight.
    Window = 1,
};

// The frame pictures have straight alpha.
struct CTransparentFrameParams {
    const CBitmapDC* source = nullptr;  // the ground on which the frame lies
    const CBitmapDC* frameA = nullptr;
    const CBitmapDC* frameB = nullptr;
    const CBitmapDC* frameC = nullptr;  // may be absent
    Insets insets;                      // the width of the four strips, and the pictures' corners
    Rect sourceRect;                    // where the frame lies on the ground
    Point drawAt;                       // and where in the target of Draw
    TransparentFrameMode mode = TransparentFrameMode::Relief;
};

// The border of a live picture, composed once from the ground around it and laid over each new picture, so that the
// picture seems to lie behind a rounded opening. Only the four strips are touched.
class CTransparentFrame {
public:
    // Keeps none of the pointers. Without ground or one of the first two pictures, Draw does nothing.
    void Prepare(const CTransparentFrameParams& params);
    void Draw(CBitmapDC& target, bool highlighted) const;

    // 0 top, 1 bottom, 2 left, 3 right; from the frame's corner.
    Rect GetStrip(int index) const { return strips_.at(static_cast<size_t>(index)).rect; }

private:
    struct Strip {
        Rect rect;
        CBitmapDC normal;
        CBitmapDC highlight;  // in Window mode: the opening
    };

    std::array<Strip, 4> strips_;
    Point drawAt_;
    TransparentFrameMode mode_ = TransparentFrameMode::Relief;
};

}  // namespace nfgui
