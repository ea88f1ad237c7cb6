#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

// Measures, fits and draws the text of a CTextDrawParams. It has no state, and any thread may call it.
class CDrawText {
public:
    CDrawText() = delete;

    // Holds the target's lock while it draws. A box below 2 x 2 pixels shows nothing.
    static void DrawText(CBitmapDC& target, CTextDrawParams& params);

    // The size of a text in the record's typeface, shadow included.
    static Size GetTextSize(const CTextDrawParams& params, std::string_view text);
    // The same, written into the record's box and line count. Without a text: the record's longest length.
    static void MeasureText(CTextDrawParams& params, std::string_view text);
    static void MeasureText(CTextDrawParams& params) { MeasureText(params, params.text.Get(0)); }

    // Wraps the longest length that can be wrapped into the room. False when none can: `wrapped` then holds the
    // shortest, with "..." where the room ends.
    static bool FitText(const CTextDrawParams& params, const CTypeFace* typeFace, Size room, std::string& wrapped);

    // Two spaces in a row give an empty word; a space at the end gives none.
    static std::vector<std::string_view> SplitWords(std::string_view line);
};

// Idle. A label that is drawn once and then laid over many pictures: white with a black shadow, premultiplied.
class CTextBuffer {
public:
    // The record's longest length, aligned in a bitmap of the box's size. Nothing is fitted.
    void Render(const CTextDrawParams& params);
    const CBitmapDC& GetBitmap() const { return bitmap_; }

private:
    CBitmapDC bitmap_;
};

}  // namespace nfgui
