#include "stereogen/clip/rf/SlewLimiter.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float kFullModulation = 4096;
constexpr int kHalfOverlap = 256;  // a half is followed this far across the middle of the block

// The gain envelope rises across a cell towards its neighbours' excess.
void lower_cell(float* cell, const float* ratio, SlewLimiter::Lowering lowering) {
    const float before = std::max(1.0f, ratio[-1]), own = std::max(1.0f, ratio[0]), after = std::max(1.0f, ratio[1]);
    for (int i = 0; i < kCell; ++i) {
        const auto x = static_cast<float>(i);
        float excess = std::max({own, 1 + (x + 1) / kCell * (after - 1), 1 + (kCell - x) / kCell * (before - 1)});
        if (lowering != SlewLimiter::Lowering::full) excess = std::sqrt(excess);
        if (lowering == SlewLimiter::Lowering::root4) excess = std::sqrt(excess);
        cell[i] /= excess;
    }
}

}  // namespace

SlewLimiter::Lowering SlewLimiter::lowering_of(int pass, int passes) {
    const int first = passes <= 3 ? 100 : passes == 5 ? 4 : std::max(passes / 2, 5);
    if (pass < first) return Lowering::early;
    return pass == first ? Lowering::root4 : pass == first + 1 ? Lowering::root2 : Lowering::full;
}

void SlewLimiter::update_table(const Shape& shape) {
    if (shape == shape_) return;
    shape_ = shape;
    const float decay = std::pow(shape.passes < 6 ? 0.6f : 0.707f, static_cast<float>(std::max(shape.passes, 3)));
    const float budget = 0.9433963f * 0.325f / (decay + 1) * 5.2083333e-6f * shape.sample_rate * shape.speed;

    // The largest move in a direction whose size, weighted by the level half way, stays within the budget.
    const auto largest_step = [&](float level, float direction) {
        float size = 0.5f, change = 0.25f;
        for (int round = 0; round < 16; ++round, change /= 2) {
            const float half_way = std::abs(level + direction * size / 2);
            const float weight = std::pow((half_way + shape.floor) / (1 + shape.floor), shape.exponent);
            size += budget < weight * size ? -change : change;
        }
        return direction * size;
    };
    for (int i = 0; i < 2 * kCentre; ++i) {
        const float level = (static_cast<float>(i - kCentre) + 0.5f) / kStepsPerUnit;
        slew_step_table_[i] = {largest_step(level, -1), largest_step(level, 1)};
    }
    level_off_steep_rise();
}

// With a low floor a step that jumps across zero costs next to nothing, and the table jumps with it.
void SlewLimiter::level_off_steep_rise() {
    constexpr int kFirst = kCentre - kStepsPerUnit, kBackOff = 32;
    float steepest = 0;
    int position = 0;
    for (int i = 0; i < 2 * kStepsPerUnit; ++i) {
        const float rise = slew_step_table_[kFirst + i].up - slew_step_table_[kFirst + i - 1].up;
        if (rise > steepest) {
            steepest = rise;
            position = i;
        }
    }
    if (position <= kBackOff || steepest <= 0.01f) return;
    const float largest = slew_step_table_[kFirst + position - kBackOff].up;
    for (Step& step : slew_step_table_) step = {std::max(step.down, -largest), std::min(step.up, largest)};
}

void SlewLimiter::slew_clip_pass(BlockPart part, int block_order, float* composite, const float* limits,
                                 const RfExcess& excess, float extent, Lowering lowering) const {
    const int length = kCell << block_order;
    int margin = static_cast<int>(0.5f * (1 - extent) * static_cast<float>(length)) / kRangeGrid * kRangeGrid;
    if (part != kWholeBlock) margin = std::max(margin, kHalfOverlap);
    const int begin = part == kSecondHalf ? length / 2 - kHalfOverlap : margin;
    const int end = part == kFirstHalf ? length / 2 + kHalfOverlap : length - margin;
    if (end - begin < 4 * kCell) return;

    const PartRange own(part, block_order);
    const auto at = [&](int position) { return composite + kCell * own.begin + (position & (kCell * own.size - 1)); };
    const float slowness_per_ratio = 5.2083335e-5f * shape_.sample_rate;
    for (int position = begin; position < end; position += kCell) {
        const float* const ratio = excess.cells() + position / kCell;
        if (ratio[-1] <= 1 && ratio[0] <= 1 && ratio[1] <= 1) continue;
        if (lowering != Lowering::early) lower_cell(at(position), ratio, lowering);
        const float slowness = slowness_per_ratio * ratio[0];
        if (slowness > 1) follow(*at(position - 1), at(position), kFullModulation * limits[position / kCell], slowness);
    }
}

// The follower moves by a step of the table at most, or by 1 / slowness of the distance where that is more.
void SlewLimiter::follow(float level, float* cell, float limit, float slowness) const {
    const float to_index = kStepsPerUnit / (1.01f * limit), share = 1 / slowness;
    level = std::clamp(level, -limit, limit);
    for (int i = 0; i < kCell; ++i) {
        const float index = std::max<float>(-kStepsPerUnit, std::min<float>(kStepsPerUnit, to_index * level));
        const Step step = slew_step_table_[kCentre + static_cast<int>(index)];
        const float lagging = (cell[i] - level) * share;
        level = std::max(std::min(cell[i], level + std::max(step.up * limit, lagging)),
                         level + std::min(step.down * limit, lagging));
        cell[i] = level;
    }
}
