#pragma once

#include <string>
#include <string_view>

#include "nfguilib/graphics/Drawing.h"

namespace platform {
class Font;
}

namespace nfgui {

// 0x00BBGGRR: red and blue stand the other way round than in a Pixel. SwapRedBlue turns one into the other.
using TextColour = uint32_t;

// Typefaces are asked for by kind, a row of the table in TypeFace.cpp. These are the kinds with a role of their own.
namespace TypeFaceKind {
constexpr int kBold = 0;
constexpr int kCaption = 1;      // a skin picks from this family by the height of the control
constexpr int kNarrow = 8;       // the smallest caption but one
constexpr int kMessage = 26;     // text of a message box
constexpr int kUnsmoothed = 29;  // picked by height as well
constexpr int kFixedPitch = 30;
constexpr int kLarge = 42;  // picked by height as well, up to numerals that fill a display
constexpr int kCount = 51;
}  // namespace TypeFaceKind

enum class FontQuality { NotAntialiased = 3, Antialiased = 4, ClearType = 5 };  // ClearType is smoothed in grey too

struct FontSpec {
    std::string faceName;
    int height = 0;  // of the character cell: ascent plus descent
    bool bold = false;
    FontQuality quality = FontQuality::Antialiased;
    int width = 0;  // of the average character; 0: the face's own, negative: the same, whatever the width scale
};

// One font in one size and style. Once created it may be used by any number of threads. Texts are Windows-1252.
class CTypeFace {
public:
    void CreateKind(int kind, float scale = 1);  // at the present display scale
    void CreateFont(FontSpec spec);
    void DeleteFont() { font_ = nullptr; }

    int GetKind() const { return kind_; }  // -1 when not made from the table
    int GetHeight() const { return height_; }
    int GetShadowOffset() const { return shadowOffset_; }
    int GetYOffset() const { return yOffset_; }  // lifts numerals, which have no descent, to the middle of their cell
    const FontSpec& GetSpec() const { return spec_; }  // as it was asked of the system

    // One line, in which tabs are expanded; no shadow, no fitting. CDrawText does the rest.
    int GetLineHeight() const;
    int GetTextWidth(std::string_view line) const;
    // `at` is the top left corner of the first cell. The target's alpha stays as it is.
    void DrawLine(CBitmapDC& target, Point at, std::string_view line, Pixel colour, const Rect& clip) const;

private:
    const platform::Font& GetFont() const;

    const platform::Font* font_ = nullptr;
    FontSpec spec_;
    int kind_ = -1;
    int height_ = 15;
    int shadowOffset_ = 1;
    int yOffset_ = 0;
};

// What stands in where no typeface is given: 15 pixels high.
const CTypeFace& TypeFaceOrDefault(const CTypeFace* typeFace);
inline int GetTypeFaceHeight(const CTypeFace* typeFace) {
    return TypeFaceOrDefault(typeFace).GetHeight();
}
inline int GetTypeFaceShadow(const CTypeFace* typeFace) {
    return TypeFaceOrDefault(typeFace).GetShadowOffset();
}

// False when none of the fonts is installed, and all text stays blank.
[[nodiscard]] bool AreFontsInstalled();

// Settings of the process, for the typefaces that are created afterwards.
void InitClearType(std::string_view commandLine);  // option "cleartype"; off without it
void SetClearType(bool on);
void SetFontWidthScale(float scale);  // below 1 for a panel whose pixels are wider than high
float GetFontWidthScale();
int ScaleFontWidth(int height, int width, FontQuality quality);

}  // namespace nfgui
