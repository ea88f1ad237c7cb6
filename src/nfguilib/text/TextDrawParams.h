#pragma once

#include <vector>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/text/TextStyle.h"
#include "nfguilib/text/TypeFace.h"

namespace nfgui {

// What text drawing asks of a skin.
class CTypeFaceSource {
public:
    virtual ~CTypeFaceSource() = default;

    // The next smaller typeface of the family; null after the last.
    virtual const CTypeFace* GetSmallerTypeFace(const CTypeFace* typeFace) const = 0;
    // Moves the text's rectangle by a pixel where the typeface would sit badly in one of that height.
    virtual void AdjustTextRect(const CTypeFace& /*typeFace*/, Rect& /*textRect*/) const {}
};

// A text, its box, and how the one is made to fit the other. Owners keep the record and change what differs.
struct CTextDrawParams {
    static constexpr int kAutomaticMargin = -1;

    CTextDrawParams() { text = "CTextBuffer"; }

    CStringAbbr text;  // the longest length that fits is drawn
    Rect box;
    Point offset;  // added to the box when drawing; skins set it to the element's corner
    HorizontalAlign horizontalAlign = HorizontalAlign::Centre;
    VerticalAlign verticalAlign = VerticalAlign::Centre;

    const CTypeFace* typeFace = nullptr;
    const CTypeFaceSource* skin = nullptr;  // the source of smaller typefaces

    TextInk ink = TextInk::Plain;
    TextColour textColour = 0xFFFFFF;
    TextColour shadowColour = 0;
    bool shadow = true;
    bool debugOutline = false;  // shows the box

    TextLines lines = TextLines::One;
    TextFit fit = TextFit::Shrink;
    bool cutsWords = false;                   // a shortened line ends anywhere, not at the end of a word
    int horizontalMargin = kAutomaticMargin;  // width kept free, both sides together

    // Results.
    int lineCount = 0;      // of MeasureText
    int chosenLength = -1;  // of DrawText; -1 when the text was wrapped or not drawn
    bool shortened = false;

    // --- Idle: no program sets these, so their defaults hold ---
    std::vector<const CTypeFace*> fallbackTypeFaces;  // tried before the skin's
    int typeFaceSteps = 4;                            // how many smaller typefaces may be tried
    bool stepPerLength = false;                       // a smaller typeface is better than a shorter length
    int marginRelaxations = 0;                        // how often an automatic margin may be narrowed, at most twice
    bool addLeading = false;                          // moves the text by the typeface's y offset
    bool transparent = true;                          // else the box is filled with the background colour
    TextColour backgroundColour = 0x808080;
    int outlineWidth = 0;
    bool clip = true;  // nothing is drawn outside the box but the shadow
};

}  // namespace nfgui
