#include "nfguivis/meters/objects/FlexMetersScale.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace nfgui {
namespace {

// Keeps a tick that lies exactly on a pixel, or on an end of the scale, from being rounded away.
constexpr double kSlack = 1e-4;

}  // namespace

std::vector<CFlexMeters_GradationObject::Tick> CFlexMeters_GradationObject::GetTicks() const {
    std::vector<Tick> ticks;
    if (!(labelStep > 0) || range == 0) return ticks;
    const int ticksPerLabel = std::max(subdivisions, 1);
    const double step = static_cast<double>(labelStep) / ticksPerLabel;
    const bool descends = top > bottom;
    const double direction = descends ? -1 : 1;
    const double first = std::trunc(top / step + std::copysign(kSlack, top));
    const int room = length + extraLength - (horizontal ? 0 : textOffset);
    for (int i = 0; i <= length; ++i) {
        const double value = (first + direction * i) * step + 0.0;  // the sum has no negative zero
        if ((value - bottom) * direction > kSlack) break;
        const double fromFullEnd = descends != (horizontal && reverse) ? valueOffset - value : valueOffset + value;
        const double distance = fromFullEnd / range * length;
        const double pixel = std::trunc((horizontal ? length - distance : distance) + kSlack);
        if (pixel >= 0 && pixel < room) {
            ticks.push_back({static_cast<int>(pixel), static_cast<float>(value), i % ticksPerLabel == 0});
        }
    }
    return ticks;
}

std::string CFlexMeters_GradationObject::FormatLabel(float value) const {
    if (conversionBase != 0) value = std::pow(conversionBase, value / conversionDivisor) * conversionMultiplier;
    if (showsMagnitude) value = std::fabs(value);
    char label[48];
    std::snprintf(label, sizeof label, showsPlusSign && value != 0 ? "%+.*f" : "%.*f", labelStep < 1 ? 1 : 0, value);
    return label;
}

Rect CFlexMeters_GradationObject::Draw(const FlexCanvas& canvas) {
    const Rect inMeter = GetPart(-std::min(leadIn, offset), length + extraLength);
    if (drawnOffset_ == valueOffset || inMeter.IsEmpty()) return {};
    drawnOffset_ = valueOffset;
    const Rect area = inMeter.Moved(canvas.origin);
    if (canvas.background) {
        canvas.bitmap.CopyRect(*canvas.background, inMeter, area.Origin());
    } else {
        canvas.bitmap.FillRect(area, backgroundColour | nfdraw::kAlphaMask);
    }
    const Point start = GetRect().Origin() + canvas.origin;
    const int edge = thickness - 1 + tickOffset;
    for (const Tick& tick : GetTicks()) {
        if (tick.isLabelled) DrawLabel(canvas.bitmap, start, area, tick);
        const Point at = start + (horizontal ? Point{tick.pixel, edge} : Point{edge, tick.pixel});
        const Pixel colour = tick.isLabelled ? majorTickColour : minorTickColour;
        if (showsTicks && area.Contains(at)) canvas.bitmap.SetPixel(at.x, at.y, colour | nfdraw::kAlphaMask);
    }
    return inMeter;
}

void CFlexMeters_GradationObject::DrawLabel(CBitmapDC& target, Point start, const Rect& clip, const Tick& tick) const {
    const std::string label = FormatLabel(tick.value);
    if (horizontal && TypeFaceOrDefault(text.font).GetTextWidth(label) > tick.pixel) return;
    const int column = align == HorizontalAlign::Left     ? 0
                       : align == HorizontalAlign::Centre ? thickness / 2
                                                          : thickness - 1;
    const Point anchor = horizontal ? Point{tick.pixel, thickness - labelIndent - 2}
                                    : Point{column - labelIndent, tick.pixel + textOffset};
    DrawBaselineText(target, start + anchor, align, label, text, clip);
}

}  // namespace nfgui
