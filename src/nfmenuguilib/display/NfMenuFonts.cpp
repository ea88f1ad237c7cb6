#include "nfmenuguilib/display/NfMenuFonts.h"

#include <algorithm>
#include <cmath>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfgui {
namespace {

constexpr int kLeastFontLinePixels = 14;
constexpr int kLeastHeaderPixels = 16;
constexpr int kLeastSmallPixels = 13;
constexpr int kLeastSmoothedPixels = 20;  // smaller letters are sharper without
constexpr int kMonoPixels = 11;
constexpr const char* kNarrowFace = "Arial Narrow";

FontSpec ColourFont(const char* face, int height, bool bold) {
    return {.faceName = face,
            .height = height,
            .bold = bold,
            .quality = height < kLeastSmoothedPixels ? FontQuality::NotAntialiased : FontQuality::Antialiased};
}

FontSpec MonoFont(int height) {
    return {.faceName = "Small Fonts", .height = height, .quality = FontQuality::NotAntialiased};
}

}  // namespace

void CNfMenuFonts::CreateForColour(int listHeight, int lineHeight, bool isBold) {
    const int headerHeight = static_cast<int>(listHeight / 12.0 * std::pow(CDPI::GetScale(), 0.667));
    header.CreateFont(ColourFont("Arial", std::max(headerHeight, kLeastHeaderPixels), true));
    bold = header;
    small.CreateFont(ColourFont(kNarrowFace, std::max(listHeight / 25, kLeastSmallPixels), isBold));

    const int height = std::max(static_cast<int>(lineHeight * 0.3 + 10), kLeastFontLinePixels);
    DebugPrintf("tfh=%i\n", height);
    line.CreateFont(ColourFont(kNarrowFace, height, isBold));
    for (smallerCount_ = 0; smallerCount_ < kMostSmaller; ++smallerCount_) {
        const int smallerHeight = height * (9 - smallerCount_) / 10;
        if (smallerHeight < kLeastFontLinePixels) break;
        smaller_[smallerCount_].CreateFont(ColourFont(kNarrowFace, smallerHeight, isBold));
    }
}

void CNfMenuFonts::CreateForMono(int lineCount) {
    const int height = lineCount == 3 ? 13 : lineCount == 4 ? 12 : kMonoPixels;
    line.CreateFont(MonoFont(height));
    header.CreateFont(MonoFont(std::min(height, 12)));
    bold = header;
    small.CreateFont(MonoFont(kMonoPixels));
    smaller_[0] = small;
    smallerCount_ = height > kMonoPixels ? 1 : 0;
}

const CTypeFace* CNfMenuFonts::GetFirstSmaller() const {
    return smallerCount_ > 0 ? smaller_ : &line;
}

const CTypeFace* CNfMenuFonts::GetSmallerTypeFace(const CTypeFace* typeFace) const {
    for (int index = 0; index < smallerCount_; ++index) {
        if (smaller_[index].GetHeight() < GetTypeFaceHeight(typeFace)) return &smaller_[index];
    }
    return nullptr;
}

void CNfMenuFonts::AdjustTextRect(const CTypeFace& typeFace, Rect& textRect) const {
    if (&typeFace == &line && line.GetHeight() == 14 && textRect.height == 13) textRect = textRect.Moved({0, -1});
}

}  // namespace nfgui
