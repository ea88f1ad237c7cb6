#include "stereogen/modules/image/ChannelAligner.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kOffsetUnitHz = 47600;  // one unit of largest_delay turns this frequency by a radian: 3.344 us
constexpr float kHighestSearchedHz = 16000;
constexpr float kUsualFftSize = 4096;
constexpr float kSearchSteps[] = {0.0015f, 0.00225f, 0.003f};  // by search mode, at the usual size
constexpr float kSearchBelow = 0.003f, kSearchAbove = 0.0045f;
constexpr float kLargestTrustedRatio = 0.75f;

// Modulo half a turn, so that a channel of the wrong polarity has the same delay.
float half_turn_angle(std::complex<float> bin) {
    return std::abs(bin.real()) < 1e-12f ? kPi / 2 : std::atan(bin.imag() / bin.real());
}

template <class Value, size_t kSize>
void push_front(std::array<Value, kSize>& history, Value value) {
    std::shift_right(history.begin(), history.end(), 1);
    history.front() = value;
}

// Lets the correction leak away, and moves it one step towards what was found.
float track(AlignmentMemory& memory, std::optional<float> found, float speed, float slope_limit, int fft_size,
            float bin_hz) {
    const auto size = static_cast<float>(fft_size);
    if (memory.fft_size != 0) memory.offset_state *= static_cast<float>(memory.fft_size) / size;
    memory.fft_size = fft_size;

    float slope = memory.offset_state * std::pow(1 - size * speed * 0x1p-21f, size / kUsualFftSize);
    if (found) {
        const float step = speed * std::sqrt(size / kUsualFftSize) * bin_hz / kOffsetUnitHz;
        slope += std::clamp(*found - slope, -step, step);
        memory.detected_slope = *found;
    }
    memory.offset_state = std::clamp(slope, -slope_limit, slope_limit);

    memory.align_ran = memory.history_updated = true;
    memory.detected = found.has_value();
    memory.applied_slope = memory.offset_state;
    memory.slope_limit = slope_limit;
    push_front(memory.detected_history, memory.detected_slope);
    push_front(memory.detected_flag_history, memory.detected);
    push_front(memory.applied_history, memory.applied_slope);
    return memory.offset_state;
}

}  // namespace

void AlignmentMemory::clear_histories() {
    detected_history.fill(0);
    detected_flag_history.fill(false);
    applied_history.fill(kNotYet);
    history_updated = false;
}

void ChannelAligner::align(const PhaseCorrectionSettings& settings, float bin_hz, Bins left, Bins right,
                           Remembered<AlignmentMemory>& memory, BlockTurn turn) {
    const int fft_size = 2 * static_cast<int>(left.size());
    const int searched = std::min({fft_size / 2, kMostBins, static_cast<int>(kHighestSearchedHz / bin_hz)});
    const float slope_limit = settings.largest_delay * bin_hz / kOffsetUnitHz;
    compare(left.first(searched), right.first(searched));
    const std::optional<float> found = search(slope_limit, fft_size, searched);
    const float slope = track(*memory.visit(turn), found, settings.speed, slope_limit, fft_size, bin_hz);

    const std::complex<double> step = std::polar(1.0, -double{slope});
    std::complex<double> delay = 1;
    for (std::complex<float>& bin : left) {
        bin *= std::complex<float>(delay);
        delay *= step;
    }
}

// A bin counts as much as its weaker channel. One that holds no numbers doesn't count.
void ChannelAligner::compare(Bins left, Bins right) {
    for (size_t k = 0; k < left.size(); ++k) {
        const float weight = std::sqrt(std::min(std::norm(left[k]), std::norm(right[k])));
        const float difference = half_turn_angle(right[k]) - half_turn_angle(left[k]);
        const bool is_sound = std::isfinite(weight) && std::isfinite(difference);
        weight_[k] = is_sound ? weight : 0;
        phase_difference_[k] = is_sound ? difference : 0;
    }
}

// What is left of the phase differences with this correction. Half a turn is 2^16, so a 16-bit number wraps with it.
float ChannelAligner::error_of(float slope, int bins) const {
    constexpr float kStepsPerRadian = 65536 / kPi;
    float sum = 0;
    for (int k = 0; k < bins; ++k) {
        const float angle = static_cast<float>(k) * slope + phase_difference_[k];
        const auto wrapped = static_cast<int16_t>(static_cast<int32_t>(angle * kStepsPerRadian));
        sum += static_cast<float>(std::abs(wrapped)) * weight_[k];
    }
    return sum / kStepsPerRadian;
}

// The best slope is the deepest valley: its error is taken against the lower of the highest errors on either side.
std::optional<float> ChannelAligner::search(float slope_limit, int fft_size, int bins) {
    const float first = -(kSearchBelow + slope_limit);
    const float step = kSearchSteps[static_cast<int>(search_mode)] * kUsualFftSize / static_cast<float>(fft_size);
    const auto slope_at = [&](float candidate) { return first + candidate * step; };
    const int count =
        std::min(kMostCandidates, static_cast<int>(std::ceil((kSearchAbove + slope_limit - first) / step)));
    if (count < 3) return std::nullopt;
    for (int c = 0; c < count; ++c) errors_[c] = error_of(slope_at(static_cast<float>(c)), bins);

    constexpr float kLeastError = 1e-5f;
    int best = 1;
    for (int c = 1; c < count - 1; ++c) {
        const float before = *std::max_element(&errors_[0], &errors_[c]);
        const float after = *std::max_element(&errors_[c + 1], errors_.data() + count);
        ratios_[c] = errors_[c] / std::max(kLeastError, std::min(before, after));
        if (ratios_[c] < ratios_[best]) best = c;
    }
    if (ratios_[best] >= kLargestTrustedRatio) return std::nullopt;
    if (*std::max_element(&errors_[0], errors_.data() + count) < kLeastError) return 0;  // silence fits every slope
    if (best == 1 || best == count - 2) return slope_at(static_cast<float>(best));

    const float rise_before = ratios_[best - 1] - ratios_[best], rise_after = ratios_[best + 1] - ratios_[best];
    return slope_at(static_cast<float>(best - 1) + 2 * rise_before / (rise_before + rise_after));
}
