#include "stereogen/clip/engine/bands/IntermodulationMeter.h"

#include "stereogen/clip/engine/base/VectorMath.h"

IntermodulationSums& IntermodulationSums::operator+=(const IntermodulationSums& other) {
    clean += other.clean;
    alone += other.alone;
    together += other.together;
    added_alone += other.added_alone;
    added_together += other.added_together;
    return *this;
}

float IntermodulationSums::ratio() const {
    const float lost_alone = std::max(0.0f, 1 - (1 + alone) / (1 + clean));
    const float lost_together = std::max(0.0f, 1 - (1 + together) / (1 + clean));
    return lost_together > 0 ? (1 + added_together) / (1 + added_alone) * lost_alone / lost_together : 0;
}

IntermodulationMeter::BassLoad IntermodulationMeter::bass_load() const {
    const int size = context_.format.size();
    const float* const bass = bands_.bass;
    const auto magnitude = [=](int i) { return std::abs(bass[i]); };
    return {.mean = vec::sum_of(size, magnitude) / vec::sum(context_.ceiling, size),
            .peak = vec::largest_of(size, 0, magnitude)};
}

IntermodulationSums IntermodulationMeter::measure(BassLoad load) {
    const BlockFormat& format = context_.format;
    const float level = std::max(0.0f, kClipFullScale - load.mean);
    clipper_.clip_copy_to_ceiling(bands_.mid, alone_, context_.ceiling, level);
    vec::add(bands_.bass, bands_.mid, together_, format.size());
    clipper_.clamp(together_, context_.ceiling, level);
    format.forward(bands_.mid, clean_);
    format.forward(alone_, alone_);
    format.forward(together_, together_);

    IntermodulationSums sums;
    const int end = vec::round_up_to_8(format.nearest_bin(3000));
    for (int k = vec::round_up_to_8(format.nearest_bin(1000)); k < end; ++k) {
        const float clean = vec::magnitude(clean_, k);
        const float alone = vec::magnitude(alone_, k), together = vec::magnitude(together_, k);
        sums += {clean, alone, together, vec::greater(alone - clean, 0), vec::greater(together - clean, 0)};
    }
    return sums;
}
