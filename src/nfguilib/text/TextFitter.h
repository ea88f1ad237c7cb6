#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "nfguilib/text/TextDrawParams.h"

// What CDrawText does before it draws.
namespace nfgui {

// The pieces between the separators; a text without one is one piece.
std::vector<std::string_view> SplitAt(std::string_view text, char separator);
std::vector<std::string_view> SplitIntoWords(std::string_view line);

// Measures texts in one typeface, with or without room for a shadow.
struct CTextRuler {
    const CTypeFace& typeFace;
    bool shadow;

    Size Measure(std::string_view text) const;
    // As CDrawText::FitText.
    bool Wrap(const CStringAbbr& text, Size room, std::string& wrapped) const;
    // The line cut down to the width and ended with "..."; a number at its end is kept behind that.
    std::optional<std::string> Shorten(std::string_view line, int width, bool cutsWords) const;
};

struct FittedText {
    std::string text;
    const CTypeFace* typeFace = nullptr;
    int length = -1;  // which of the record's; -1 when wrapped
    bool shortened = false;
};

// Chooses the typeface and the length of a record's text, and wraps or shortens it. When nothing makes it fit, the
// result is the last thing tried.
FittedText FitTextToBox(const CTextDrawParams& params);

}  // namespace nfgui
