#include "nfguivis/meters/objects/FlexMetersBar.h"

#include <algorithm>

namespace nfgui {
namespace {

constexpr int kFallSteps = 16;

constexpr std::pair<Pixel, Pixel> kDefaultRamps[] = {
    {0xFF0000, 0xFF726F}, {0xFF0000, 0xFF726F}, {0xFF0000, 0xFF726F}, {0x0000FF, 0x00726F},
    {0x00FF00, 0x000000}, {0x202020, 0x404040}, {0x202020, 0x404040}, {0x202020, 0x404040},
};

void BuildColours(CFlexMeters_BarObject::Colours& colours, const CFlexMeters_BarObject::Colours* model, int length,
                  bool horizontal) {
    const auto build = [&](CFlexMeters_Gradient& gradient, const CFlexMeters_Gradient* same) {
        gradient.horizontal = horizontal;
        gradient.BuildOrCopy(length, same);
    };
    for (size_t i = 0; i < colours.gradients.size(); ++i) {
        build(colours.gradients[i], model ? &model->gradients[i] : nullptr);
    }
    build(colours.background, model ? &model->background : nullptr);
}

}  // namespace

CFlexMeters_BarObject::CFlexMeters_BarObject() {
    levels[0].value = 100;
    for (size_t i = 0; i < kLevelCount; ++i) levels[i].gradientIndex = i;
    for (size_t i = 0; i < normal.gradients.size(); ++i) {
        normal.gradients[i].stops = {{kDefaultRamps[i].first, 0}, {kDefaultRamps[i].second, kFullScale}};
    }
    normal.background.stops = highlight.background.stops = {GradientStop{}};
}

void CFlexMeters_BarObject::Prepare(const CFlexMeters_Object* previous) {
    Invalidate();
    if (hasExternalGradients) return;
    const auto* const model = dynamic_cast<const CFlexMeters_BarObject*>(previous);
    BuildColours(normal, model ? &model->normal : nullptr, length, horizontal);
    BuildColours(highlight, model ? &model->highlight : nullptr, length, horizontal);
}

int CFlexMeters_BarObject::LevelToPixel(int level) const {
    if (level < 0) return -1;
    level = std::min(level, kFullScale);
    return (GrowsTowardsStart() ? kFullScale - level : level) * length / kFullScale;
}

Rect CFlexMeters_BarObject::Draw(const FlexCanvas& canvas) {
    if (thickness <= 0) return {};
    const Picture picture = Compose();
    if (picture == drawn_) return {};
    drawn_ = picture;
    for (const Span& span : picture) PaintSpan(canvas, span);
    return GetRect();
}

const CFlexMeters_Gradient* CFlexMeters_BarObject::PickGradient(const CFlexMeters_Gradient* external,
                                                                size_t ownIndex) const {
    if (hasExternalGradients) return external;
    return ownIndex < GetColours().gradients.size() ? &GetColours().gradients[ownIndex] : nullptr;
}

CFlexMeters_BarObject::Picture CFlexMeters_BarObject::Compose() {
    Picture picture;
    int highest = 0;
    int edge = LevelToPixel(0);
    const auto extendTo = [&edge](int pixel, const CFlexMeters_Gradient* gradient, Bevel bevel) {
        const Span span{std::min(edge, pixel), std::max(edge, pixel), gradient, 0, bevel};
        edge = pixel;
        return span;
    };
    for (size_t i = 0; i < kLevelCount; ++i) {
        const Level& level = levels[i];
        const int wanted = std::clamp(level.value, -1, kFullScale) * kFallSteps;
        falling_[i] = level.fallRate == 0 ? wanted : std::max(wanted, falling_[i] - level.fallRate);
        const int shown = falling_[i] / kFallSteps;
        if (shown < highest) continue;
        highest = shown;
        picture[i] = extendTo(LevelToPixel(shown), PickGradient(level.external, level.gradientIndex), level.bevel);
    }
    picture[kLevelCount] =
        extendTo(LevelToPixel(kFullScale), hasExternalGradients ? externalBackground : &GetColours().background,
                 backgroundBevel);
    picture[kLevelCount + 1] = PlacePeakLine();
    return picture;
}

// Just beyond its level, and pushed back into the bar at full scale.
CFlexMeters_BarObject::Span CFlexMeters_BarObject::PlacePeakLine() const {
    const int pixel = LevelToPixel(peakLine.value);
    if (pixel < 0) return {};
    const int wanted = static_cast<int>(static_cast<float>(thickness) * peakLine.sizeFactor);
    const int size = std::max(std::min(wanted, peakLine.maxLength), peakLine.minLength);
    const int from = GrowsTowardsStart() ? std::max(pixel - size, 0) : std::min(pixel + 1, length - size);
    if (GrowsTowardsStart() ? from + size >= length : from < 0) return {};
    return {from, from + size, PickGradient(peakLine.external, static_cast<size_t>(peakLine.gradientIndex)),
            peakLine.solidColour, peakLine.bevel};
}

void CFlexMeters_BarObject::PaintSpan(const FlexCanvas& canvas, const Span& span) const {
    const Rect block = GetPart(span.from, span.to).Moved(canvas.origin).Intersection(canvas.bitmap.GetRect());
    if (block.IsEmpty()) return;
    const bool hasGradient = span.gradient && span.gradient->GetCount() >= span.to;
    if (!hasGradient) {
        canvas.bitmap.FillRect(block, span.colour | nfdraw::kAlphaMask);
    } else {
        const Pixel* const ramp = span.gradient->GetPixels().data();
        const Point inBar = block.Origin() - canvas.origin - GetRect().Origin();
        for (int row = 0; row < block.height; ++row) {
            Pixel* const out = canvas.bitmap.Row(block.y + row) + block.x;
            if (horizontal) {
                std::copy_n(ramp + inBar.x, block.width, out);
            } else {
                std::fill_n(out, block.width, ramp[inBar.y + row]);
            }
        }
    }
    if (!flat && (hasGradient || span.colour != 0)) DrawBevel(canvas.bitmap, block, span.bevel, horizontal);
}

}  // namespace nfgui
