#include "nfguilib/graphics/MonoBuffer.h"

#include <algorithm>

#include "platform/signal/TargetClones.h"

namespace nfgui {
namespace {

using namespace nfdraw;

template <class Change>
Pixel EachChannel(Pixel pixel, Change change) {
    return MakePixel(AlphaOf(pixel), change(RedOf(pixel)), change(GreenOf(pixel)), change(BlueOf(pixel)));
}

Pixel Tinted(int alpha, const ChannelValues& factors, int value) {
    return MakePixel(alpha, factors.red * value >> 16, factors.green * value >> 16, factors.blue * value >> 16);
}

Pixel Modulated(Pixel pixel, int value) {
    return EachChannel(pixel, [value](int channel) { return channel * value >> 11; });
}

CORVEX_TARGET_CLONES __attribute__((flatten)) void RenderRow(Pixel* row, const int16_t* values, int count,
                                                             const CMonoRenderParams params) {
    const auto each = [&](auto render) {
        for (int x = 0; x < count; ++x) row[x] = render(row[x], values[x] * params.gain >> 8);
    };
    switch (params.mode) {
        case MonoRenderMode::Tint:
            return each([&](Pixel pixel, int value) { return Tinted(AlphaOf(pixel), params.factors, value); });
        case MonoRenderMode::Offset:
            return each([&offsets = params.offsets](Pixel pixel, int value) {
                return MakePixel(AlphaOf(pixel), offsets.red + value, offsets.green + value, offsets.blue + value);
            });
        case MonoRenderMode::Modulate:
            return each([](Pixel pixel, int value) { return Modulated(pixel, value); });
        case MonoRenderMode::Add:
            return each([](Pixel pixel, int value) {
                return EachChannel(pixel, [value](int channel) { return channel + (value >> 3); });
            });
        case MonoRenderMode::Table:
            return each([&](Pixel, int value) { return Tinted(params.tableAlpha, params.factors, value & ~15); });
    }
}

}  // namespace

void CMonoBuffer::Create(Size size) {
    size_ = size.IsEmpty() ? Size{} : size;
    values_.assign(static_cast<size_t>(size_.width) * static_cast<size_t>(size_.height), 0);
}

void CMonoBuffer::Render(CBitmapDC& target, Point to, const CMonoRenderParams& params, const Rect& from) const {
    if (std::min({to.x, to.y, from.x, from.y, params.maskOrigin.x, params.maskOrigin.y}) < 0) return;
    Rect block{0, 0, from.width > 0 ? from.width : size_.width, from.height > 0 ? from.height : size_.height};
    const auto clipTo = [&block](Size size, Point origin) {
        block = block.Intersection(Rect::At(Point{} - origin, size));
    };
    clipTo(size_, from.Origin());
    clipTo(target.GetSize(), to);
    const CBitmapDC* const mask = params.mode == MonoRenderMode::Modulate ? params.mask : nullptr;
    if (mask) clipTo(mask->GetSize(), params.maskOrigin);

    for (int y = 0; y < block.height; ++y) {
        Pixel* const row = target.Row(to.y + y) + to.x;
        const int16_t* const values = Row(from.y + y) + from.x;
        if (!mask) {
            RenderRow(row, values, block.width, params);
            continue;
        }
        const Pixel* const shape = mask->Row(params.maskOrigin.y + y) + params.maskOrigin.x;
        for (int x = 0; x < block.width; ++x)
            row[x] = Mixed(Modulated(row[x], values[x] * params.gain >> 8), row[x], AlphaOf(shape[x]));
    }
}

}  // namespace nfgui
