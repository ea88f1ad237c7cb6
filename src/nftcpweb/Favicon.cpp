#include "nftcpweb/Favicon.h"

#include <algorithm>

#include "newframeworklib/holdings/NfBitmap.h"
#include "nfdraw/StretchIcon.h"

namespace {

constexpr uint8_t kSide = 16;
constexpr size_t kFileBytes = 1150;
constexpr size_t kPixelsAt = 62;  // a mask follows the pixels; all zero, it hides nothing

// clang-format off
constexpr uint8_t kHeaders[] = {
    0, 0, 1, 0, 1, 0,                                               // an icon file with one picture:
    kSide, kSide, 0, 0, 1, 0, 32, 0, 0x68, 4, 0, 0, 22, 0, 0, 0,    // 32 bits a pixel, 1128 bytes from byte 22 on
    40, 0, 0, 0, kSide, 0, 0, 0, 2 * kSide, 0, 0, 0, 1, 0, 32, 0};  // its bitmap, whose height includes the mask's
// clang-format on

}  // namespace

std::vector<uint8_t> BuildFavicon(const CNfBitmap* picture) {
    using namespace nfdraw;
    std::vector<uint8_t> file(kFileBytes);
    const CBitmapDC source = picture ? picture->GetBitmap() : CBitmapDC();
    if (source.IsEmpty()) return file;
    CStretchIcon icon;
    icon.Build({0, 0, kSide, kSide}, source);

    // The file has the bottom row first, and colours that are not premultiplied.
    std::ranges::copy(kHeaders, file.begin());
    auto out = file.begin() + kPixelsAt;
    for (int y = kSide - 1; y >= 0; --y) {
        for (const Pixel pixel : std::span(icon.GetBitmap().Row(y), kSide)) {
            for (const int channel : {BlueOf(pixel), GreenOf(pixel), RedOf(pixel)})
                *out++ = static_cast<uint8_t>(SaturatedByte(channel * 255 / std::max(AlphaOf(pixel), 1)));
            *out++ = static_cast<uint8_t>(AlphaOf(pixel));
        }
    }
    return file;
}
