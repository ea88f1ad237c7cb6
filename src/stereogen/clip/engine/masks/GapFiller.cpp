#include "stereogen/clip/engine/masks/GapFiller.h"

#include "platform/signal/TargetClones.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr int kLevels = 32;

// With the values rounded to 32nds of top: the lowest of those levels that at least `wanted` values do not exceed.
CORVEX_TARGET_CLONES float quantile(const float* values, int count, float top, int wanted) {
    const float to_level = kLevels / top;
    int low = 0, high = kLevels;
    while (low < high) {
        const int middle = (low + high) / 2;
        const float bound = static_cast<float>(middle) + 0.5f;
        int within = 0;
        for (int i = 0; i < count; ++i) within += values[i] * to_level < bound;
        if (within >= wanted) {
            high = middle;
        } else {
            low = middle + 1;
        }
    }
    return static_cast<float>(low) * top / kLevels;
}

// 0 for quiet treble, which stays untouched, up to 1 for loud: for mean magnitudes of 5000 to 10000.
float treble_loudness(const BlockFormat& format, const float* mask) {
    const int end = format.half();
    const int begin = vec::round_up_to_8(static_cast<int>(8000.0 * end / std::max(8000.0f, format.sample_rate)));
    if (begin >= end) return 1;
    return vec::unit(0.0002f * vec::sum(mask + begin, end - begin) / static_cast<float>(end - begin) - 1);
}

// The weights are those of the neighbours at the distances 1 to 3.
CORVEX_TARGET_CLONES void raise_bins(float* __restrict mask, const float* before, const float* floors, int count,
                                     std::array<float, 3> weights, float step, float max_rise) {
    for (int k = 0; k < count; ++k) {
        float wanted = vec::lesser(floors[k], before[k]);
        for (int distance = 1; distance <= 3; ++distance) {
            const float neighbour = vec::greater(before[k - distance], before[k + distance]);
            wanted = vec::greater(wanted, vec::lesser(floors[k], neighbour) * weights[distance - 1]);
        }
        const float strength = vec::lesser(static_cast<float>(k + 1) * step, 1);
        mask[k] = vec::bounded(wanted * strength, before[k], (1 + strength * max_rise) * before[k]);
    }
}

}  // namespace

// Tuning, see Clip.h. The whole block fills a hole up to the level of the quiet bins around it, and by 4.6 dB at most.
// Its frames go 8 and 12 times as high, so that there the neighbours of a hole decide, and short ones add up to 6 dB.
GapFiller::Plan GapFiller::plan_for(const BlockFormat& format) const {
    const float frames = context_.settings.gap_gain_frames, block = context_.settings.gap_gain_block;
    const int size = format.size(), end = format.half();
    const bool whole_block = size == context_.format.size();
    Plan plan{.start = size / 32, .end = end, .step = 0.05f, .margin = 8, .reach = 3, .max_rise = 0, .gain = 0};
    if (size == 4096) {
        plan.max_rise = std::sqrt(0.5f * block);
        plan.gain = block;
    } else if (size == 1024) {
        plan.max_rise = std::sqrt(0.5f * frames);
        plan.gain = 8 * frames;
        if (!whole_block) plan.start = size / 64;
    } else if (size == 256) {
        plan.max_rise = std::sqrt(frames);
        plan.gain = 12 * frames;
        if (!whole_block) {
            plan.step = 0.1f;
            plan.margin = 2;
            plan.reach = 1;
        }
    }
    return plan;
}

void GapFiller::fill_threshold_gaps(const BlockFormat& format, float* mask, float scale) {
    Plan plan = plan_for(format);
    plan.gain *= scale * treble_loudness(format, mask);
    if (!(plan.gain >= 0.01f)) return;
    const int bands = measure_floors(plan, mask);
    cap_floors(bands);
    smooth_floors(bands);
    fill(plan, bands, mask);
}

// A band's floor is the level of its quietest fifth, less where a peak towers over it.
int GapFiller::measure_floors(const Plan& plan, const float* mask) {
    int band = 0;
    for (int centre = plan.start; centre <= plan.end; centre += plan.band_width(band++)) {
        const int first = 3 * centre / 4, last = std::min(plan.end, 4 * centre / 3);
        const float peak = std::max(1.0f, vec::largest(mask + first, last - first + 1));
        const float quiet = quantile(mask + first, last - first + 1, peak, (last - first) / 5);
        const float reduction = 0.2f * context_.settings.gap_floor_reduction * std::max(0.0f, peak - 8 * quiet);
        gap_floors_[band] = vec::greater(quiet - reduction, 0);
    }
    return band;
}

// Going down from the treble, no floor may rise above both the one before it and the median of all.
void GapFiller::cap_floors(int bands) {
    const float highest = vec::largest(gap_floors_.data(), bands);
    if (highest <= 0) return;
    decltype(gap_floors_) occupied;
    const auto occupied_end = std::copy_if(gap_floors_.begin(), gap_floors_.begin() + bands, occupied.begin(),
                                           [](float floor) { return floor > 1; });
    const auto count = static_cast<int>(occupied_end - occupied.begin());
    const float median = quantile(occupied.data(), count, highest, count / 2);

    int occupied_so_far = 0;
    float cap = 0;
    for (int band = bands - 1; band >= 0; --band) {
        float& floor = gap_floors_[band];
        if (floor > 1 && ++occupied_so_far == 2) cap = std::max(floor, median);
        if (band < 4) floor = std::min(floor, 1.25f * gap_floors_[band + 1]);
        if (occupied_so_far < 2) continue;
        floor = std::min(floor, cap);
        cap = std::max(floor, median);
    }
}

void GapFiller::smooth_floors(int bands) {
    for (int band = 0; band < 3; ++band) gap_floors_[band] *= 0.25f * static_cast<float>(band + 1);
    for (int band = 1; band < bands - 1; ++band) {
        gap_floors_[band] = std::min(gap_floors_[band], std::max(gap_floors_[band - 1], gap_floors_[band + 1]));
    }
}

void GapFiller::fill(const Plan& plan, int bands, float* mask) {
    const int first = std::max(plan.start, plan.margin), end = plan.end - plan.margin + 1;
    float* const floors = floor_by_bin_;
    for (int band = 0, begin = first; begin < end; begin += plan.band_width(band++)) {
        const int width = plan.band_width(band);
        const float from = plan.gain * gap_floors_[band], to = plan.gain * gap_floors_[std::min(band + 1, bands - 1)];
        const float step = (to - from) / static_cast<float>(width);
        for (int i = 0; i < std::min(width, end - begin); ++i) floors[begin + i] = from + step * static_cast<float>(i);
    }
    std::copy_n(mask, plan.end + 1, &before_[0]);
    // cos(pi / 4); cos(pi / 8) and on in steps of pi / 8
    constexpr std::array kNear = {0.70710677f, 0.0f, 0.0f}, kFar = {0.9238795f, 0.70710677f, 0.38268343f};
    raise_bins(mask + first, before_ + first, floors + first, end - first, plan.reach == 1 ? kNear : kFar, plan.step,
               plan.max_rise);
}
