#include "stereogen/feed/StGenPlan.h"

#include <algorithm>
#include <cstdint>

namespace {

constexpr float kDecimatedBelow = 63000;
constexpr int kLengthStep = 32;  // of frames, in samples

}  // namespace

int StGen_CompositeFactor(float input_rate) {
    for (const int factor : {1, 2, 4}) {
        if (static_cast<float>(factor) * input_rate >= kLowestCompositeRate) return factor;
    }
    return 1;
}

FrameworkGeometry StGen_PlanRates(float input_rate, int output_factor, float chain_rate, int order) {
    FrameworkGeometry g{.order = order};
    while (input_rate / static_cast<float>(g.input_factor) >= kDecimatedBelow && g.input_factor < 4) {
        g.input_factor *= 2;
    }
    g.output_factor = std::min(g.input_factor * output_factor, 4);

    const int length = 1 << order;
    const float rate = input_rate / static_cast<float>(g.input_factor);
    g.decimated = g.chain = {length, length / 2, rate};

    // The chain's frame covers the same time as a frame of the input, in fewer samples.
    const auto whole_rate = static_cast<int64_t>(rate), samples = length * whole_rate;
    auto slower = static_cast<int64_t>(std::max(chain_rate, rate * 2 / 3));
    while (slower < whole_rate && (samples % slower != 0 || samples / slower % kLengthStep != 0)) ++slower;
    if (slower < whole_rate) {
        g.chain.rate = static_cast<float>(slower);
        g.decimated.length = static_cast<int>(samples / slower);
        g.decimated.overlap = g.decimated.length / 2;
    }
    return g;
}

void StGen_TransferSettings(const StGenSettings& settings, BlockSettings& block) {
    const ModeSettings& mode = settings.chain.mode;
    static_cast<BlockIdleSettings&>(block) = {};
    block.settings = settings.chain;
    block.encoder = {.pilot_level = mode.mono ? 0 : mode.pilot_level,
                     .rds_enabled = mode.rds_on,
                     .rds_level = mode.rds_level,
                     .mono = mode.mono,
                     .keep_subcarrier = mode.keep_subcarrier,
                     .mask_on = mode.full_clipper};
    block.affinity = settings.affinity;
}
