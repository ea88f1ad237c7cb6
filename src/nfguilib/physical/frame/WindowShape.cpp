#include "nfguilib/physical/frame/WindowShape.h"

#include <cstdlib>

namespace nfgui {

std::vector<Rect> FindShapeHoles(const CBitmapDC& picture, std::optional<Pixel> keyColour, int cornerSize) {
    const auto [width, height] = picture.GetSize();
    std::vector<Rect> holes;
    const auto scan = [&](int y, int left, int right) {
        for (int x = left; x < right; ++x) {
            const Pixel pixel = picture.GetPixel(x, y);
            if (keyColour ? pixel != *keyColour : nfdraw::AlphaOf(pixel) != 0) continue;
            if (holes.empty() || holes.back().y != y || holes.back().Right() != x) holes.push_back({x, y, 0, 1});
            ++holes.back().width;
        }
    };

    const int depth = std::abs(cornerSize);
    const bool scansAll = depth == 0 || 2 * depth > width || 2 * depth > height;
    for (int y = 0; y < height; ++y) {
        const bool isOuterRow = y < depth || y >= height - depth;
        if (scansAll || (isOuterRow && cornerSize < 0)) {
            scan(y, 0, width);
        } else if (isOuterRow || cornerSize < 0) {
            scan(y, 0, depth);
            scan(y, width - depth, width);
        }
    }
    return holes;
}

}  // namespace nfgui
