#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <vector>

#include "nfdraw/Pixel.h"
#include "platform/graphics/Geometry.h"

class CSimpleMutex;

namespace nfdraw {

using platform::Insets;
using platform::Point;
using platform::Rect;
using platform::Size;

// A picture in memory: 32-bit pixels, top row first, rows without padding. Whether its colours are premultiplied by
// alpha is its owner's business. Every operation clips to the bitmap and is harmless on an empty one.
//
// No operation locks. Threads that share a bitmap call EnsureMutex once and bracket their work with Lock and Unlock.
class CBitmapDC {
public:
    CBitmapDC();
    explicit CBitmapDC(Size size);
    CBitmapDC(const CBitmapDC& other);  // copies and moves take the pixels; a lock stays with its object
    CBitmapDC(CBitmapDC&& other) noexcept;
    CBitmapDC& operator=(const CBitmapDC& other);
    CBitmapDC& operator=(CBitmapDC&& other) noexcept;
    ~CBitmapDC();

    // Every pixel is 0 afterwards; the memory is kept when the size stays. No area gives an empty bitmap.
    void Create(int width, int height);
    void Create(Size size) { Create(size.width, size.height); }
    void Release();

    int GetWidth() const { return size_.width; }
    int GetHeight() const { return size_.height; }
    int GetPixelCount() const { return size_.width * size_.height; }
    Size GetSize() const { return size_; }
    Rect GetRect() const { return Rect::Of(size_); }
    bool IsEmpty() const { return pixels_.empty(); }

    std::span<Pixel> GetBits() { return pixels_; }
    std::span<const Pixel> GetBits() const { return pixels_; }
    // The position must lie inside.
    Pixel* Row(int y) { return pixels_.data() + static_cast<ptrdiff_t>(y) * size_.width; }
    const Pixel* Row(int y) const { return pixels_.data() + static_cast<ptrdiff_t>(y) * size_.width; }
    Pixel GetPixel(int x, int y) const { return Row(y)[x]; }

    // Copying, alpha included. A width or height of 0 or less in `from` means the source's. Nothing is copied from or
    // to a negative position. The source may be this bitmap.
    void CopyFrom(const CBitmapDC& source) { *this = source; }
    void CopyRect(const CBitmapDC& source, const Rect& from, Point to);
    [[nodiscard]] CBitmapDC Cropped(const Rect& area) const;  // 0 where the area reaches beyond this bitmap
    // Copies and scales by averaging. A width or height of 0 or less means that bitmap's. False when nothing was drawn.
    bool StretchFrom(const CBitmapDC& source, Rect from, Rect to);

    // Shapes. The colour is stored as it is, not blended.
    void Clear(Pixel colour);
    void SetPixel(int x, int y, Pixel colour);
    void DrawHLine(int left, int right, int y, Pixel colour) { FillRect({left, y, right - left, 1}, colour); }
    void FillRect(const Rect& area, Pixel colour);
    void DrawFrame(const Rect& area, Pixel colour) { DrawPatternFrame(area, colour, 0, 1); }
    // An outline with a pixel wherever (position & mask) < threshold: 3 and 2 give two on, two off. Positions count
    // from the outline's left end and from the bitmap's top row.
    void DrawPatternFrame(const Rect& area, Pixel colour, int mask, int threshold);
    void FillCircle(Point centre, int radius, Pixel colour);

    // Channels. Factors count in 1/256 and results end at 255.
    void SetAlpha(const Rect& area, int alpha);
    void SetAlphaAll(int alpha) { SetAlpha(GetRect(), alpha); }
    void ScaleAlpha(const Rect& area, int factor);
    void ScaleAlphaAll(int factor) { ScaleAlpha(GetRect(), factor); }
    void ScaleColour(const Rect& area, int red, int green, int blue);
    void ScaleColour(int red, int green, int blue) { ScaleColour(GetRect(), red, green, blue); }
    void PremultiplyAlpha(const Rect& area);
    void PremultiplyAlpha() { PremultiplyAlpha(GetRect()); }

    // Replaces every pixel of the area by change(pixel).
    template <class Change>
    void Transform(const Rect& area, Change change) {
        const Rect clipped = area.Intersection(GetRect());
        for (int y = clipped.y; y < clipped.Bottom(); ++y) {
            Pixel* const row = Row(y) + clipped.x;
            for (int x = 0; x < clipped.width; ++x) row[x] = change(row[x]);
        }
    }

    // Replaces every pixel of a block by combine(source pixel, own pixel); the block is chosen as in CopyRect.
    template <class Combine>
    void CombineWith(const CBitmapDC& source, const Rect& from, Point to, Combine combine) {
        const Size block = ClipBlock(source, from, to);
        for (int y = 0; y < block.height; ++y) {
            const Pixel* const in = source.Row(from.y + y) + from.x;
            Pixel* const out = Row(to.y + y) + to.x;
            for (int x = 0; x < block.width; ++x) out[x] = combine(in[x], out[x]);
        }
    }

    // The lock is recursive. Without one, these do nothing.
    void EnsureMutex();
    void Lock() const;
    void Unlock() const;

    // --- Idle: no program switches these on ---
    [[nodiscard]] bool TryLock() const;  // true without a lock
    void FillRectXYWH(int x, int y, int width, int height, Pixel colour) { FillRect({x, y, width, height}, colour); }
    void FillBox(const Rect& area, Pixel colour) { FillRect(area, colour); }
    void FillBoxXYWH(int x, int y, int width, int height, Pixel colour) { FillRect({x, y, width, height}, colour); }
    void DrawPatternBorder(Pixel colour, int mask, int threshold) {
        DrawPatternFrame(GetRect(), colour, mask, threshold);
    }
    void FillCircleInBox(const Rect& box, Pixel colour);
    void FillEllipse(Point centre, int radiusX, int radiusY, Pixel colour);
    void AlphaToMask(int threshold);  // opaque white where alpha is above the threshold, else opaque black
    void AddToPixels(const Rect& area, Pixel value);  // as 32-bit words, with carries

private:
    Size ClipBlock(const CBitmapDC& source, const Rect& from, Point to) const;

    Size size_;
    std::vector<Pixel> pixels_;
    std::unique_ptr<CSimpleMutex> mutex_;
};

[[nodiscard]] inline CBitmapDC Premultiplied(CBitmapDC straight) {
    straight.PremultiplyAlpha();
    return straight;
}

// Holds a bitmap's lock, if it has one, for a scope.
class CGrabBitmap {
public:
    explicit CGrabBitmap(const CBitmapDC& bitmap) : bitmap_(bitmap) { bitmap_.Lock(); }
    ~CGrabBitmap() { bitmap_.Unlock(); }
    CGrabBitmap(const CGrabBitmap&) = delete;
    CGrabBitmap& operator=(const CGrabBitmap&) = delete;

private:
    const CBitmapDC& bitmap_;
};

}  // namespace nfdraw
