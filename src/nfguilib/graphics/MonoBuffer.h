#pragma once

#include <cstdint>
#include <vector>

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

// How a map of intensities gets into a bitmap. All but Table keep the bitmap's alpha.
enum class MonoRenderMode {
    Tint,      // channel = factor x value / 65536
    Offset,    // channel = offset + value
    Modulate,  // channel x value / kUnity
    Add,       // channel + value / 8
    Table,     // like Tint in steps of 16, with an alpha of its own
};

struct ChannelValues {
    int red = 0;
    int green = 0;
    int blue = 0;
};

struct CMonoRenderParams {
    MonoRenderMode mode = MonoRenderMode::Tint;
    ChannelValues factors{8000, 8000, 8000};
    ChannelValues offsets{80, 80, 80};
    int tableAlpha = 0;
    int gain = kFullLevel;            // of the values
    const CBitmapDC* mask = nullptr;  // Modulate acts by this picture's alpha
    Point maskOrigin;
};

// A map of light intensities, one for each pixel.
class CMonoBuffer {
public:
    static constexpr int kUnity = 2048;

    void Create(Size size);  // all 0; no area gives an empty map
    void Free() { Create({}); }

    Size GetSize() const { return size_; }
    int16_t* Row(int y) { return values_.data() + static_cast<ptrdiff_t>(y) * size_.width; }
    const int16_t* Row(int y) const { return values_.data() + static_cast<ptrdiff_t>(y) * size_.width; }

    // Clips to the target, the map and the mask; draws nothing at a negative position. A width or height of 0 in `from`
    // means the map's.
    void Render(CBitmapDC& target, Point to, const CMonoRenderParams& params, const Rect& from = {}) const;

private:
    Size size_;
    std::vector<int16_t> values_;
};

}  // namespace nfgui
