#pragma once

#include <map>
#include <tuple>

#include "nfguilib/skins/SkinBase.h"
#include "nfmenuguilib/tree/NfMenuScreen.h"

namespace nfgui {

// The ground of a line, premultiplied, and the room for the text in it.
struct CNfMenuBitmap {
    CBitmapDC picture;
    Rect textArea;
};

struct CNfMenuGraphicsSetup {
    const CSkinBase* skin = nullptr;
    Size lineSize;
    float scale = 1;  // below 1 for pixels that are wider than high
    Element element = Element::Button;
    int styleIndex = 0;
};

// One style of the menu's lines on a colour skin: its indent, its text colours and the frames of all kinds of line.
class CNfMenuGraphics {
public:
    void Setup(const CNfMenuGraphicsSetup& setup);

    int GetLeftOffset() const;
    Rect GetTextRect() const;  // what the indent leaves of a line; frames have this size
    TextColourPair GetColours(const CNfMenuLineContent& content) const;

    // Drawn when it is first asked for.
    const CNfMenuBitmap& GetFrame(const CNfMenuLineContent& content);
    // A bar that is all empty or all full, with the mark of the content's reference.
    CNfMenuBitmap DrawBar(const CNfMenuLineContent& content, bool full) const;
    int BarPosition(float fraction) const;  // the column in a frame; -1 for a negative fraction

private:
    CNfMenuBitmap DrawFrame(const CNfMenuLineContent& content) const;

    CNfMenuGraphicsSetup setup_;
    std::map<std::tuple<MenuLineKind, bool, bool, bool>, CNfMenuBitmap>
        frames_;  // by kind, ticked, inactive and focused
};

}  // namespace nfgui
