#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "nfdraw/BitmapDC.h"

namespace nfdraw {

// Decodes a PNG picture of any colour type and depth into a bitmap with straight (not premultiplied) alpha. The bytes
// may come from anywhere. After a failure the bitmap is what it was before.
class CReadPNG {
public:
    static constexpr int kMaxSidePixels = 8192;

    [[nodiscard]] bool LoadFromMemory(std::span<const uint8_t> png);
    [[nodiscard]] bool LoadFromMemory(std::string_view png);

    CBitmapDC& GetBitmap() { return bitmap_; }
    const CBitmapDC& GetBitmap() const { return bitmap_; }

private:
    CBitmapDC bitmap_;
};

}  // namespace nfdraw
