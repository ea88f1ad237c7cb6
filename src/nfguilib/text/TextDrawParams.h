#pragma once

#include <vector>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/text/TypeFace.h"

namespace nfgui {

enum class HorizontalAlign { Left = 0, Centre = 1, Right = 2 };
enum class VerticalAlign { Top = 0, Centre = 1, Bottom = 2 };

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
    bool multiLine = false;   // line feeds are honoured
    bool addLeading = false;  // moves the text by the typeface's y offset

    const CTypeFace* typeFace = nullptr;
    const CTypeFaceSource* skin = nullptr;            // the source of smaller typefaces
    std::vector<const CTypeFace*> fallbackTypeFaces;  // tried before the skin's

    TextColour textColour = 0xFFFFFF;
    TextColour shadowColour = 0;
    TextColour backgroundColour = 0x808080;
    bool shadow = true;
    bool transparent = true;  // else the box is filled with the background colour

    // Fitting.
    int horizontalMargin = kAutomaticMargin;  // width kept free, both sides together
    int marginRelaxations = 0;                // how often an automatic margin may be narrowed, at most twice
    bool shrink = true;                       // smaller typefaces may be used
    int typeFaceSteps = 4;                    // how many of them
    bool stepPerLength = false;               // a smaller typeface is better than a shorter length
    bool wrap = false;                        // words are wrapped into lines, unless the text has line feeds
    bool wrapWithBreaks = false;              // even then
    bool ellipsis = false;                    // a line that is too long ends in "..." instead of shrinking
    bool shrinkWithEllipsis = false;          // but shrinks first
    bool cutCharacters = false;               // the line is cut anywhere, not at the end of a word

    // Drawing: the first of the three special ways that is set counts.
    bool xorText = false;    // inverts the target
    bool alphaText = false;  // for a target whose alpha matters
    // A halo of this many pixels. The text colour and the halo's, the background colour, then count as Pixels, and the
    // halo's alpha is its opacity.
    int outlineWidth = 0;
    bool clip = true;           // nothing is drawn outside the box but the shadow
    bool debugOutline = false;  // shows the box

    // Results.
    int lineCount = 0;      // of MeasureText
    int chosenLength = -1;  // of DrawText; -1 when the text was wrapped or not drawn
    bool shortened = false;
};

}  // namespace nfgui
