#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

namespace signals {

struct CompositeRecipe {
    int rate = 192000;
    double seconds = 1;
    double toneHz = 1000, toneLevel = 0.8;  // 1 is 100 % modulation
    double pilotHz = 19000, pilotPhase = 0;
};

// A textbook composite in 24 bits: a tone in the left channel, and 9 % of pilot.
inline std::vector<int32_t> LeftOnlyComposite(const CompositeRecipe& recipe) {
    constexpr double kFullModulation = 8126464, kTwoPi = 2 * std::numbers::pi;
    std::vector<int32_t> composite(static_cast<size_t>(recipe.seconds * recipe.rate));
    for (size_t i = 0; i < composite.size(); ++i) {
        const double seconds = static_cast<double>(i) / recipe.rate;
        const double pilot = kTwoPi * recipe.pilotHz * seconds + recipe.pilotPhase;
        const double left = recipe.toneLevel * std::sin(kTwoPi * recipe.toneHz * seconds);
        composite[i] =
            static_cast<int32_t>(kFullModulation * (left / 2 * (1 + std::sin(2 * pilot)) + 0.09 * std::sin(pilot)));
    }
    return composite;
}

}  // namespace signals
