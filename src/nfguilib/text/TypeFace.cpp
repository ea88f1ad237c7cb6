#include "nfguilib/text/TypeFace.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <optional>

#include "fonts/Font.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

constexpr const char* kTahoma = "Tahoma";
constexpr const char* kArialNarrow = "Arial Narrow";
constexpr const char* kCourier = "Courier New";

constexpr int kSubpixels = platform::Font::kSubpixels;
constexpr int kTabStopCharacters = 8;

enum Trait : unsigned {
    kBold = 1,
    kNumerals = 2,  // mostly shows digits, and is lifted by its y offset
    kUnsmoothed = 4,
    kLinearScale = 8,  // grows with the display scale; the others grow a little faster
    kLowCell = 16,     // counts as two pixels lower than it is, to serve in flat boxes
    kThinShadow = 32,
};

struct KindRow {
    int height;
    unsigned traits = 0;
    const char* faceName = kTahoma;
    int width = 0;
    std::optional<FontQuality> fixedQuality;
};

constexpr KindRow kBoldRow{13, kBold, kTahoma, 0, FontQuality::Antialiased};

// clang-format off
constexpr KindRow kKinds[TypeFaceKind::kCount] = {
    /*  0 */ kBoldRow, {13}, kBoldRow,
    /*  3 */ {21}, {19}, {17}, {15}, {14},
    /*  8 */ {14, kLowCell, kArialNarrow, 0, FontQuality::Antialiased},
    /*  9 */ {10},
    /* 10 */ {9, kLinearScale}, {10, kLinearScale}, {11, kLinearScale},
    /* 13 */ {13, kLinearScale | kBold}, {16, kLinearScale | kBold}, {19, kLinearScale | kBold},
    /* 16 */ {22, kLinearScale | kBold},
    /* 17 */ {13, kBold},
    /* 18 */ {150, kNumerals}, {120, kNumerals}, {80, kNumerals}, {64, kNumerals}, {48, kNumerals},
    /* 23 */ {35, kNumerals}, {27, kNumerals}, {21, kNumerals}, {20, kNumerals},
    /* 27 */ {17, kBold}, {17, kNumerals},
    /* 29 */ {13, kUnsmoothed},
    /* 30 */ {14, kUnsmoothed, kCourier, -1}, {18, kUnsmoothed, kCourier, -1},
    /* 32 */ {11, kUnsmoothed}, {10, kUnsmoothed},
    /* 34 */ {14, kUnsmoothed}, {15, kUnsmoothed}, {17, kUnsmoothed}, {19, kUnsmoothed}, {21, kUnsmoothed},
    /* 39 */ {22, kBold | kThinShadow, kArialNarrow},
    /* 40 */ {20, kBold, "Verdana", 8},
    /* 41 */ {14, kBold, kArialNarrow, 0, FontQuality::ClearType},
    /* 42 */ kBoldRow,
    /* 43 */ {9, kLinearScale | kUnsmoothed}, {10, kLinearScale | kUnsmoothed}, {11, kLinearScale | kUnsmoothed},
    /* 46 */ {13, kLinearScale | kUnsmoothed | kBold},
    /* 47 */ {22, kUnsmoothed, "Palatino Linotype", -1},
    /* 48 */ {14, kNumerals}, {12, kNumerals}, {10, kNumerals},
};
// clang-format on

std::atomic<bool> useClearType{false};
std::atomic<float> fontWidthScale{1};

FontQuality QualityOf(const KindRow& row) {
    if (row.traits & kUnsmoothed) return FontQuality::NotAntialiased;
    return row.fixedQuality.value_or(useClearType ? FontQuality::ClearType : FontQuality::Antialiased);
}

// Calls visit(get glyph, x) for the characters of a line, with x in subpixels, and returns the width in pixels. A line
// feed shows as a space, and other control characters not at all.
template <class Visit>
int LayOutLine(const platform::Font& font, std::string_view line, Visit visit) {
    int64_t x = 0;
    for (size_t position = 0; position < line.size();) {
        const size_t start = position;
        const char32_t code = platform::NextCharacter(line, position);
        const char character = line[start] == '\n' ? ' ' : line[start];
        const auto getGlyph = [&](int subpixels) -> const platform::Glyph& {
            const bool isForeign = position > start + 1;  // Windows-1252 lacks it
            return isForeign ? font.GetForeignGlyph(code, subpixels) : font.GetGlyph(character, subpixels);
        };
        if (character == '\t') {
            const int tabWidth = std::max(kTabStopCharacters * font.GetGlyph('x').advance, 1);
            x += tabWidth - x % tabWidth;
        } else if (static_cast<unsigned char>(character) >= ' ') {
            visit(getGlyph, x);
            x += getGlyph(0).advance;
        }
    }
    return static_cast<int>((x + kSubpixels / 2) / kSubpixels);
}

void DrawGlyph(CBitmapDC& target, const platform::Glyph& glyph, Point cell, Pixel colour, const Rect& clip) {
    const Rect ink = glyph.ink.Moved(cell);
    const Rect shown = ink.Intersection(clip);
    for (int y = shown.y; y < shown.Bottom(); ++y) {
        const uint8_t* const coverage = glyph.coverage.data() + (y - ink.y) * ink.width + (shown.x - ink.x);
        Pixel* const row = target.Row(y) + shown.x;
        for (int x = 0; x < shown.width; ++x)
            if (coverage[x] != 0) row[x] = nfdraw::Mixed(colour, row[x], coverage[x]);
    }
}

}  // namespace

void CTypeFace::CreateKind(int kind, float scale) {
    const KindRow& row = kind >= 0 && kind < TypeFaceKind::kCount ? kKinds[kind] : kBoldRow;
    const float displayFactor = row.traits & kLinearScale ? CDPI::GetScale() : std::pow(CDPI::GetScale(), 1.1f);
    CreateFont({.faceName = row.faceName,
                .height = static_cast<int>(scale * displayFactor * static_cast<float>(row.height)),
                .bold = (row.traits & kBold) != 0,
                .quality = QualityOf(row),
                .width = row.width > 0 ? static_cast<int>(displayFactor * static_cast<float>(row.width)) : row.width});
    kind_ = kind;
    if (row.traits & kNumerals) yOffset_ = static_cast<int>(-(height_ * 0.07));
    if (row.traits & kLowCell) height_ -= 2;
    if (row.traits & kThinShadow) shadowOffset_ = 1;
}

void CTypeFace::CreateFont(FontSpec spec) {
    spec.width = ScaleFontWidth(spec.height, spec.width, spec.quality);
    if (spec.height <= 10 && EqualNoCase(spec.faceName, kTahoma)) spec.faceName = "Small Fonts";
    if (spec.height < 22 && EqualNoCase(spec.faceName, kArialNarrow)) spec.width = 0;
    font_ = &platform::Font::Get(
        {spec.faceName, spec.height, spec.width, spec.bold, spec.quality != FontQuality::NotAntialiased});
    kind_ = -1;
    height_ = spec.height;
    shadowOffset_ = std::clamp(height_ / 11, 1, 2);
    yOffset_ = 0;
    spec_ = std::move(spec);
}

const platform::Font& CTypeFace::GetFont() const {
    return font_ ? *font_ : *TypeFaceOrDefault(nullptr).font_;
}

int CTypeFace::GetLineHeight() const {
    return GetFont().GetCellHeight();
}

int CTypeFace::GetTextWidth(std::string_view line) const {
    return LayOutLine(GetFont(), line, [](const auto&, int64_t) {});
}

void CTypeFace::DrawLine(CBitmapDC& target, Point at, std::string_view line, Pixel colour, const Rect& clip) const {
    const Rect visible = clip.Intersection(target.GetRect());
    LayOutLine(GetFont(), line, [&](const auto& getGlyph, int64_t x) {
        const Point cell{at.x + static_cast<int>(x / kSubpixels), at.y};
        DrawGlyph(target, getGlyph(static_cast<int>(x % kSubpixels)), cell, colour, visible);
    });
}

const CTypeFace& TypeFaceOrDefault(const CTypeFace* typeFace) {
    if (typeFace) return *typeFace;
    static const CTypeFace kDefault = [] {
        CTypeFace made;
        made.CreateFont({.faceName = kTahoma, .height = 15, .width = -1});
        return made;
    }();
    return kDefault;
}

bool AreFontsInstalled() {
    return platform::Font::Get({kTahoma, 15}).IsAvailable();
}

void InitClearType(std::string_view commandLine) {
    SetClearType(GetOptionInt(commandLine, "cleartype", -1) == 1);
}
void SetClearType(bool on) {
    useClearType = on;
}
void SetFontWidthScale(float scale) {
    fontWidthScale = scale;
}
float GetFontWidthScale() {
    return fontWidthScale;
}

int ScaleFontWidth(int height, int width, FontQuality quality) {
    const float scale = fontWidthScale;
    if (width < 0) return 0;
    if (scale == 1) return width;
    if (width > 0) return static_cast<int>(static_cast<float>(width) * scale);
    const int derived = static_cast<int>(static_cast<float>(height) * scale * 0.45);
    return quality == FontQuality::ClearType || derived > 3 ? derived : 0;
}

}  // namespace nfgui
