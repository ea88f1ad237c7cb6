#include "stereogen/clip/engine/bands/BassAnalyser.h"

#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"

void BassAnalyser::cut_midbass(const float* spectrum) {
    room_.measure(spectrum);
    band_fade(context_.format, spectrum, bands_.midbass, BandEdges::below(bands_.mid_edge_hz(), 800));
}

void BassAnalyser::analyse_bass() {
    split_bass();
    shape_ceiling();
    const bool new_hit = envelope_.enabled() && remember_bass();
    bass_clip_factor = room_.lowest();
    bass_clip_factor_lifted = room_.lowest() + (new_hit ? let_punch_pass() : 0);
}

void BassAnalyser::split_bass() {
    const float split_hz = context_.settings.bass_split_high_hz;
    const float end_hz = std::min(context_.format.order < 12 ? 500.0f : 450.0f, split_hz + 100);
    bass_dc_only = band_limit(context_.format, bands_.midbass, bands_.bass, BandEdges::below(split_hz, end_hz));
    vec::subtract(bands_.midbass, bands_.bass, bands_.midbass, context_.format.size());
}

void BassAnalyser::shape_ceiling() {
    const ClipCoreSettings& settings = context_.settings;
    const int size = context_.format.size();
    const float* const ceiling = context_.ceiling;
    float* const image = bass_clip_image;
    const float cap = std::max(settings.clip_threshold, (1 + settings.clip_threshold) / 2);
    if (settings.light_mode) return flatten_ceiling(cap);  // idle
    fit_.fit_bass_level(bands_.bass, room_.lowest(), level_lowest_);
    const float* const levels = level_lowest_;
    const float lowest = room_.lowest();
    for (int i = 0; i < size; ++i) {
        image[i] = vec::bounded(levels[i] / kClipFullScale, lowest * ceiling[i], cap * ceiling[i]);
    }
    if (room_.segments() > 2) follow_segments(cap);
}

// Raises the ceiling towards the highest factor where the mids are quiet for three segments in a row.
void BassAnalyser::follow_segments(float cap) {
    constexpr int kLength = BassRoom::kSegmentSamples;
    fit_.fit_bass_level(bands_.bass, room_.highest(), level_highest_);
    const float highest = kClipFullScale * room_.highest();
    const float *const ceiling = context_.ceiling, *const low = level_lowest_, *const high = level_highest_;
    float* const image = bass_clip_image;

    const int last = room_.segments() - 1;
    const auto least_of_three = [&](int segment, int direction) {
        const auto beyond = [&](int steps) {
            return room_.allowance(std::clamp(segment + steps * direction, 0, last));
        };
        return std::min({beyond(0), beyond(1), beyond(2)});
    };
    for (int segment = 0; segment <= last; ++segment) {
        const float from = least_of_three(segment, segment == 0 ? 1 : -1);
        const float to = least_of_three(segment, segment == last ? -1 : 1);
        for (int k = 0; k < kLength; ++k) {
            const int i = segment * kLength + k;
            const float allowance = vec::mix(from, to, static_cast<float>(k) / kLength);
            const float level = vec::mix(low[i], vec::lesser(high[i], highest * ceiling[i]), allowance);
            image[i] = vec::bounded(level / kClipFullScale, image[i], cap * ceiling[i]);
        }
    }
}

bool BassAnalyser::remember_bass() {
    const int size = context_.format.size();
    const float *const bass = bands_.bass, *const image = bass_clip_image;
    float* const excess = excess_;
    for (int i = 0; i < size; ++i) excess[i] = vec::greater(std::abs(bass[i]) - kClipFullScale * image[i], 0);
    const float rms = std::sqrt(vec::energy(bass, size));

    const auto history = context_.memory->bass.visit(context_.block_record->turn);
    envelope_.advance(history->excess, excess);

    auto& levels = history->bass_rms_history;
    const int length = std::ssize(levels), newest = history->bass_rms_index;
    levels[newest] = rms;
    history->bass_rms_index = (newest + 1) % length;
    const int blocks = std::clamp(BlockFormat::kMaxSize / size, 1, 15);
    float recent = 1, older = 1;
    for (int age = 0; age < 2 * blocks; ++age) {
        (age < blocks ? recent : older) += levels[(newest - age + length) % length];
    }
    return recent > 1.125f * older;
}

// Lets through what the bass exceeds its ceiling by more than it did a moment ago.
float BassAnalyser::let_punch_pass() {
    const ClipCoreSettings& settings = context_.settings;
    float largest = 0;
    for (int i = 0; i < context_.format.size(); ++i) {
        const float ceiling = context_.ceiling[i];
        const float new_excess = excess_[i] - envelope_.delayed()[i] * ceiling;
        if (!(new_excess > 0)) continue;
        float& image = bass_clip_image[i];
        const float wanted = vec::bounded(settings.punch_threshold * ceiling - image, 0, new_excess / kClipFullScale);
        const float held_back = std::max(0.0f, (settings.clip_threshold * ceiling - image) * settings.punch_slope);
        // Below 0 where a hit exceeds the ceiling only a little. That lowers it by up to 0.05, which nobody hears.
        const float lift = wanted - held_back;
        image += lift;
        largest = std::max(largest, lift * std::min(4.0f, context_.bass_weight[i]));
    }
    return largest;
}

void BassAnalyser::flatten_ceiling(float cap) {
    const int size = context_.format.size();
    std::copy_n(context_.ceiling, size, &bass_clip_image[0]);
    vec::scale(bass_clip_image, std::min(cap, (room_.highest() + room_.lowest()) / 2), size);
}
