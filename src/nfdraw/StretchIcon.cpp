#include "nfdraw/StretchIcon.h"

#include <algorithm>

#include "nfdraw/GuiUtil.h"

namespace nfdraw {
namespace {

// The size at which the picture is drawn. Gives a box that lacks a side the one that suits the picture.
Size FitKeepingAspect(Rect& box, Size picture, float scale) {
    const double across = static_cast<double>(box.width) / picture.width;
    const double down = static_cast<double>(box.height) / picture.height;
    const double fit = box.width <= 0 ? down : box.height <= 0 ? across : std::min(across, down);
    const auto scaled = [](int length, double factor) {
        constexpr double kRoundingSlack = 1e-6;  // length x (box / length) must come out as box
        return static_cast<int>(length * factor + kRoundingSlack);
    };
    if (box.width <= 0) box.width = scaled(picture.width, fit);
    if (box.height <= 0) box.height = scaled(picture.height, fit);
    const double factor = std::min(scale * fit, 1.0);
    return {scaled(picture.width, factor), scaled(picture.height, factor)};
}

}  // namespace

void CStretchIcon::Build(const Rect& box, const CBitmapDC& source, const StretchIconOptions& options) {
    CBitmapDC picture = source.Cropped(options.from.IsEmpty() ? source.GetRect() : options.from);
    box_ = box;
    if (picture.IsEmpty()) return bitmap_.Create(box.GetSize());

    const Size size = options.keepAspect ? FitKeepingAspect(box_, picture.GetSize(), options.scale) : box.GetSize();
    const int marginX = (box_.width - size.width) / 2, marginY = (box_.height - size.height) / 2;

    picture.ScaleAlphaAll(std::min(options.level, kFullLevel));
    picture.PremultiplyAlpha();
    bitmap_.Create(box_.GetSize());
    // A scale above 1 may make the picture larger than the box, which then shows its middle.
    CBitmapDC scaled(box_.Shrunk({marginX, marginY, marginX, marginY}).GetSize());
    Resize(picture, scaled, {}, {});
    bitmap_.CopyRect(scaled, {std::max(-marginX, 0), std::max(-marginY, 0)},
                     {std::max(marginX, 0), std::max(marginY, 0)});
}

void CStretchIcon::Draw(CBitmapDC& target) const {
    CGuiUtil::Blit(target, box_.Origin(), bitmap_);
}

void CStretchIcon::Resize(const CBitmapDC& source, CBitmapDC& target, Rect from, Rect to, ResampleFilter filter) {
    if (from.width < 1 && from.height < 1) from = source.GetRect();
    if (to.width < 1 && to.height < 1) to = target.GetRect();
    if (to.width >= 2 && to.height >= 2) CGuiUtil::ResampleBitmap(source, target, from, to, filter);
}

}  // namespace nfdraw
