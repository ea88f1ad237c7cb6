#include "nfguilib/layout/Proportional.h"

#include <algorithm>
#include <cstdint>
#include <numeric>

#include "nfguilib/layout/SplitRect.h"

namespace nfgui {

std::vector<int> DistributeLengths(std::vector<int> weights, int total, int minimum) {
    constexpr int kLiftingPasses = 3;  // lifting one shrinks the others, so it takes a few; a last pass only rescales
    std::vector<int> lengths = std::move(weights);
    for (int pass = 0; pass <= kLiftingPasses; ++pass) {
        const auto sum = static_cast<float>(std::accumulate(lengths.begin(), lengths.end(), int64_t{0}));
        for (int& length : lengths) {
            length = sum > 0 ? static_cast<int>(static_cast<float>(length) / sum * static_cast<float>(total)) : 0;
            if (pass < kLiftingPasses) length = std::max(length, minimum);
        }
    }
    return lengths;
}

void CLayout_Proportional::Arrange() {
    cells.assign(weights.size(), {});
    std::vector<int> shown = weights;
    std::erase_if(shown, [](int weight) { return weight < 1; });
    const int count = static_cast<int>(shown.size());
    Rect rest = vertical ? Transposed(rect) : rect;
    const int available = rest.width - gap * (count - 1);
    if (available < count) return;

    const std::vector<int> lengths = DistributeLengths(shown, available, minimumLength);
    size_t placed = 0;
    for (size_t i = 0; i < weights.size(); ++i) {
        if (weights[i] < 1) continue;
        const RectPair parts = SplitRectAcross(rest, lengths[placed], gap);
        const Rect cell = ++placed == lengths.size() ? rest : parts.first;
        cells[i] = vertical ? Transposed(cell) : cell;
        rest = parts.second;
    }
}

}  // namespace nfgui
