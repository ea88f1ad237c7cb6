#include "nfmenuguilib/items/NfMenuChoices.h"

#include <cstdint>

namespace nfgui {

std::optional<int> StepThroughChoices(int current, int steps, int count, const std::function<bool(int)>& isGrey) {
    if (steps == 0) return std::nullopt;
    const int64_t start = current < 0 && steps < 0 ? count : current;
    for (int64_t index = start + steps; index >= 0 && index < count; index += steps) {
        if (!isGrey(static_cast<int>(index))) return static_cast<int>(index);
    }
    return std::nullopt;
}

}  // namespace nfgui
