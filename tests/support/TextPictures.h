#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "nfdraw/BitmapDC.h"

// Small bitmaps written as rows of text: a pixel is the code of its character, and '.' is 0.
using TextPicture = std::vector<std::string>;

inline nfdraw::CBitmapDC BitmapOf(const TextPicture& rows) {
    nfdraw::CBitmapDC bitmap({static_cast<int>(rows[0].size()), static_cast<int>(rows.size())});
    for (int y = 0; const std::string& row : rows)
        std::ranges::transform(row, bitmap.Row(y++), [](char mark) { return mark == '.' ? 0 : mark; });
    return bitmap;
}

inline TextPicture TextOf(const nfdraw::CBitmapDC& bitmap) {
    TextPicture rows;
    for (int y = 0; y < bitmap.GetHeight(); ++y) {
        std::string& row = rows.emplace_back(bitmap.Row(y), bitmap.Row(y) + bitmap.GetWidth());
        std::ranges::replace(row, '\0', '.');
    }
    return rows;
}

inline nfdraw::CBitmapDC FilledBitmap(platform::Size size, nfdraw::Pixel colour) {
    nfdraw::CBitmapDC bitmap(size);
    bitmap.Clear(colour);
    return bitmap;
}

inline bool SamePixels(const nfdraw::CBitmapDC& a, const nfdraw::CBitmapDC& b) {
    return a.GetSize() == b.GetSize() && std::ranges::equal(a.GetBits(), b.GetBits());
}

// The smallest rectangle around the pixels that differ from the ground.
inline platform::Rect InkOf(const nfdraw::CBitmapDC& bitmap, nfdraw::Pixel ground = 0) {
    platform::Rect ink;
    for (int y = 0; y < bitmap.GetHeight(); ++y)
        for (int x = 0; x < bitmap.GetWidth(); ++x)
            if (bitmap.GetPixel(x, y) != ground) ink = ink.Union({x, y, 1, 1});
    return ink;
}
