#include "glisseo/math/SineTable.h"

#include <cmath>
#include <memory>
#include <numbers>

const SineTable& SineTable::Get() {
    static const std::unique_ptr<const SineTable> table = [] {
        auto built = std::make_unique<SineTable>();
        for (size_t i = 0; i < kLength; ++i) {
            const double angle = 2 * std::numbers::pi * static_cast<double>(i) / kLength;
            built->sine[i] = static_cast<float>(std::sin(angle));
            built->cosine[i] = static_cast<float>(std::cos(angle));
        }
        return built;
    }();
    return *table;
}
