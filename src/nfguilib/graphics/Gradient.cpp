#include "nfguilib/graphics/Gradient.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace nfgui {

void CGradient::SetSine(float frequency, float amplitude, float phase, int offset) {
    constexpr double kPi = std::numbers::pi, kPhaseOfMiddle = 0.53 * kPi;  // just past the crest
    for (int i = -kLength / 2; int16_t & value : profile_) {
        const double wave = std::sin(frequency * kPi * i++ / kLength + phase + kPhaseOfMiddle);
        value = static_cast<int16_t>((wave / 2 + 1) * amplitude * CMonoBuffer::kUnity - offset);
    }
}

void CGradient::SetRamp(Ramp ramp, bool mirrored) {
    const int length = mirrored ? kLength / 2 : kLength;
    const float slope = static_cast<float>(ramp.to - ramp.from) / static_cast<float>(length);
    for (int i = 0; i < length; ++i)
        profile_[static_cast<size_t>(i)] =
            static_cast<int16_t>(slope * static_cast<float>(i) + static_cast<float>(ramp.from));
    if (mirrored) std::copy_n(profile_.begin(), length, profile_.rbegin());
}

CMonoBuffer CGradient::Build(Size size, float down, float across) const {
    CMonoBuffer map;
    map.Create(size);
    ForEachRow(size, down, across,
               [&map](int y, std::span<const int16_t> light) { std::ranges::copy(light, map.Row(y)); });
    return map;
}

void CGradient::ForEachRow(Size size, float down, float across,
                           const std::function<void(int y, std::span<const int16_t> light)>& take) const {
    if (size.IsEmpty()) return;
    const double perColumn = double{across} * kLength / size.width, perRow = double{down} * kLength / size.height;
    std::vector<int> columnPositions;
    for (int x = 0; x < size.width; ++x)
        columnPositions.push_back(static_cast<int>((x - size.width / 2) * perColumn + kLength / 2));
    std::vector<int16_t> light(columnPositions.size());
    for (int y = 0; y < size.height; ++y) {
        const int rowShift = static_cast<int>(std::floor((y + 1 - (size.height + 1) / 2) * perRow));
        std::ranges::transform(columnPositions, light.begin(), [&](int position) {
            return profile_[static_cast<size_t>(std::clamp(position + rowShift, 0, kLength - 1))];
        });
        take(y, light);
    }
}

void CGradient::Shade(CBitmapDC& bitmap, const Rect& area, float down, float across) const {
    Build(area.GetSize(), down, across).Render(bitmap, area.Origin(), {.mode = MonoRenderMode::Modulate});
}

}  // namespace nfgui
