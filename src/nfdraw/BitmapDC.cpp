#include "nfdraw/BitmapDC.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfdraw/Resample.h"

namespace nfdraw {
namespace {

Rect OrWhole(Rect area, const CBitmapDC& bitmap) {
    if (area.width <= 0) area.width = bitmap.GetWidth();
    if (area.height <= 0) area.height = bitmap.GetHeight();
    return area;
}

}  // namespace

CBitmapDC::CBitmapDC() = default;
CBitmapDC::CBitmapDC(Size size) {
    Create(size);
}
CBitmapDC::CBitmapDC(const CBitmapDC& other) : size_(other.size_), pixels_(other.pixels_) {}
CBitmapDC::CBitmapDC(CBitmapDC&& other) noexcept {
    *this = std::move(other);
}
CBitmapDC::~CBitmapDC() = default;

CBitmapDC& CBitmapDC::operator=(const CBitmapDC& other) {
    size_ = other.size_;
    pixels_ = other.pixels_;
    return *this;
}

CBitmapDC& CBitmapDC::operator=(CBitmapDC&& other) noexcept {
    size_ = std::exchange(other.size_, {});
    pixels_ = std::exchange(other.pixels_, {});
    return *this;
}

void CBitmapDC::Create(int width, int height) {
    if (Size{width, height} == size_) return Clear(0);
    Release();
    if (width <= 0 || height <= 0) return;
    pixels_.resize(static_cast<size_t>(width) * static_cast<size_t>(height));
    size_ = {width, height};
}

void CBitmapDC::Release() {
    *this = CBitmapDC();
}

Size CBitmapDC::ClipBlock(const CBitmapDC& source, const Rect& from, Point to) const {
    if (from.x < 0 || from.y < 0 || to.x < 0 || to.y < 0) return {};
    const Rect asked = OrWhole(from, source);
    const Size block{std::min({asked.width, source.GetWidth() - from.x, GetWidth() - to.x}),
                     std::min({asked.height, source.GetHeight() - from.y, GetHeight() - to.y})};
    return block.IsEmpty() ? Size{} : block;
}

void CBitmapDC::CopyRect(const CBitmapDC& source, const Rect& from, Point to) {
    const Size block = ClipBlock(source, from, to);
    const bool bottomFirst = &source == this && to.y > from.y;
    for (int i = 0; i < block.height; ++i) {
        const int y = bottomFirst ? block.height - 1 - i : i;
        std::memmove(Row(to.y + y) + to.x, source.Row(from.y + y) + from.x,
                     static_cast<size_t>(block.width) * sizeof(Pixel));
    }
}

CBitmapDC CBitmapDC::Cropped(const Rect& area) const {
    CBitmapDC part(area.GetSize());
    const Rect inside = area.Intersection(GetRect());
    if (!inside.IsEmpty()) part.CopyRect(*this, inside, inside.Origin() - area.Origin());
    return part;
}

bool CBitmapDC::StretchFrom(const CBitmapDC& source, Rect from, Rect to) {
    from = OrWhole(from, source).Intersection(source.GetRect());
    to = OrWhole(to, *this);
    const Rect visible = to.Intersection(GetRect());
    if (from.IsEmpty() || visible.IsEmpty()) return false;
    CopyRect(Resampled(source, from, to.GetSize(), ResampleFilter::Average), visible.Moved(Point{} - to.Origin()),
             visible.Origin());
    return true;
}

void CBitmapDC::Clear(Pixel colour) {
    std::ranges::fill(pixels_, colour);
}

void CBitmapDC::SetPixel(int x, int y, Pixel colour) {
    if (GetRect().Contains(Point{x, y})) Row(y)[x] = colour;
}

void CBitmapDC::FillRect(const Rect& area, Pixel colour) {
    Transform(area, [colour](Pixel) { return colour; });
}

void CBitmapDC::DrawPatternFrame(const Rect& area, Pixel colour, int mask, int threshold) {
    const Rect frame = area.Intersection(GetRect());
    for (int y = frame.y; y < frame.Bottom(); ++y) {
        Pixel* const row = Row(y) + frame.x;
        if (y == frame.y || y == frame.Bottom() - 1) {
            for (int x = 0; x < frame.width; ++x)
                if ((x & mask) < threshold) row[x] = colour;
        } else if ((y & mask) < threshold) {
            row[0] = row[frame.width - 1] = colour;
        }
    }
}

// The midpoint algorithm: walks one octant and fills the rows of all eight.
void CBitmapDC::FillCircle(Point centre, int radius, Pixel colour) {
    const auto fillRows = [&](int distance, int halfWidth) {
        DrawHLine(centre.x - halfWidth, centre.x + halfWidth, centre.y - distance, colour);
        DrawHLine(centre.x - halfWidth, centre.x + halfWidth, centre.y + distance, colour);
    };
    int x = 0, y = radius, decision = 1 - radius;
    do {
        if (decision < 0) {
            decision += 2 * x + 3;
        } else {
            decision += 2 * x + 5 - 2 * y;
            --y;
        }
        ++x;
        fillRows(y, x);
        fillRows(x, y);
    } while (x < y);
    fillRows(0, radius);
}

void CBitmapDC::SetAlpha(const Rect& area, int alpha) {
    Transform(area, [alpha](Pixel pixel) { return WithAlpha(pixel, alpha); });
}

void CBitmapDC::ScaleAlpha(const Rect& area, int factor) {
    if (factor == kFullLevel) return;
    Transform(area, [factor](Pixel pixel) { return WithAlpha(pixel, AlphaOf(pixel) * factor >> 8); });
}

void CBitmapDC::ScaleColour(const Rect& area, int red, int green, int blue) {
    if (red == kFullLevel && green == kFullLevel && blue == kFullLevel) return;
    Transform(area, [=](Pixel pixel) {
        return MakePixel(AlphaOf(pixel), RedOf(pixel) * red >> 8, GreenOf(pixel) * green >> 8,
                         BlueOf(pixel) * blue >> 8);
    });
}

void CBitmapDC::PremultiplyAlpha(const Rect& area) {
    Transform(area, [](Pixel pixel) { return Premultiplied(pixel); });
}

void CBitmapDC::EnsureMutex() {
    if (!mutex_) mutex_ = std::make_unique<CSimpleMutex>("CBitmapDC::Mutex");
}

void CBitmapDC::Lock() const {
    if (mutex_) mutex_->Lock("CBitmapDC::Lock");
}

void CBitmapDC::Unlock() const {
    if (mutex_) mutex_->Unlock();
}

// --- Idle: no program switches these on ---

bool CBitmapDC::TryLock() const {
    return !mutex_ || mutex_->TryLock("CBitmapDC::TryLock");
}

void CBitmapDC::FillCircleInBox(const Rect& box, Pixel colour) {
    FillCircle({box.x + (box.width >> 1), box.y + (box.height >> 1)}, (box.width + box.height) >> 2, colour);
}

void CBitmapDC::FillEllipse(Point centre, int radiusX, int radiusY, Pixel colour) {
    const auto squared = [](int64_t n) { return n * n; };
    const int64_t limit = squared(radiusX) * squared(radiusY);
    int halfWidth = radiusX;
    for (int row = 0; row <= std::max(radiusY, 0); ++row) {
        while (halfWidth > 0 && squared(radiusX) * squared(row) + squared(radiusY) * squared(halfWidth) > limit)
            --halfWidth;
        DrawHLine(centre.x - halfWidth, centre.x + halfWidth + 1, centre.y - row, colour);
        DrawHLine(centre.x - halfWidth, centre.x + halfWidth + 1, centre.y + row, colour);
    }
}

void CBitmapDC::AlphaToMask(int threshold) {
    Transform(GetRect(), [threshold](Pixel pixel) { return AlphaOf(pixel) > threshold ? ~Pixel{0} : kAlphaMask; });
}

void CBitmapDC::AddToPixels(const Rect& area, Pixel value) {
    Transform(area, [value](Pixel pixel) { return pixel + value; });
}

}  // namespace nfdraw
