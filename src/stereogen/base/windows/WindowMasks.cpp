#include "stereogen/base/windows/WindowMasks.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/Windows.h"

namespace {

constexpr int kSlackFloats = 320;
constexpr float kLeastWindow = 1e-10f;

// Short frames have steeper edges, so their inverse windows need higher floors.
struct Floors {
    float floor;
    float soft;
};
Floors floors_of(int order) {
    if (order <= 8) return {0.2f, 0.5f};
    if (order == 9) return {0.1f, 0.35f};
    if (order == 10) return {0.05f, 0.15f};
    if (order == 11) return {0.0375f, 0.05f};
    return {0.025f, 0.033f};
}

// An area of six pool buffers for the length of an update.
class BigBuffer {
public:
    BigBuffer(ScratchPool& pool, const char* label, int first)
        : pool_(pool), label_(label), first_(first), data_(pool.claimbigf(label, first, kCount)) {}
    ~BigBuffer() {
        if (data_) pool_.releasebigf(label_, first_, kCount);
    }
    BigBuffer(const BigBuffer&) = delete;
    BigBuffer& operator=(const BigBuffer&) = delete;
    float* get() const { return data_; }

private:
    static constexpr int kCount = 6;
    ScratchPool& pool_;
    const char* label_;
    int first_;
    float* data_;
};

// Frames that overlap by more than half, but not by exactly three quarters: the squared window no longer adds up by
// itself. It is blended towards the complementary crossfade and levelled over all frames that meet at a sample.
void level_uneven_overlap(const ChainBlockRecord& geometry, float blend, float* shape, float* smooth,
                          const float* crossfade, float* gain) {
    const int n = geometry.block_total;
    const float overlap = 2.0f * static_cast<float>(geometry.overlap_count) / static_cast<float>(n) - 0.5f;
    const float power = std::pow(overlap, blend);
    for (int i = 0; i < n; ++i) shape[i] = std::pow(shape[i], power * blend) * std::pow(crossfade[i], 1 - blend);
    for (int i = 0; i < n; ++i) {
        float sum = 0;
        for (int k = -3; k <= 3; ++k) {
            const int j = i + k * geometry.hop;
            if (j >= 0 && j < n) sum += shape[j];
        }
        gain[i] = 1.5f / sum;
    }
    for (int i = 0; i < n; ++i) {
        smooth[i] *= std::sqrt(gain[i]);
        shape[i] *= gain[i];
    }
}

}  // namespace

WindowMasks::WindowMasks(Kind kind, int longest) : capacity(longest) {
    const std::size_t single = static_cast<std::size_t>(longest) + kSlackFloats;
    const std::size_t pairs = 2 * static_cast<std::size_t>(longest) + kSlackFloats;
    if (kind == Kind::small) {
        memory_ = AlignedFloats(3 * single);
        window = memory_.data();
        shape_over_window = window + single;
        inv_window = shape_over_window + single;
        return;
    }
    memory_ = AlignedFloats(3 * pairs + 9 * single);
    float* next = memory_.data();
    for (float** array : {&inv_window_pairs, &window_floor_pairs, &window_pairs}) {
        *array = next;
        next += pairs;
    }
    for (float** array : {&window, &shape_over_window, &inv_window, &inv_window_soft, &inv_window_raw, &window_edged,
                          &inv_window_edged, &overlap_gain, &overlap_gain_soft}) {
        *array = next;
        next += single;
    }
}

bool WindowMasks::update(const ChainBlockRecord& geometry, bool wide) {
    const int n = geometry.block_total;
    const int overlap = geometry.overlap_count;
    const Geometry wanted{n, overlap, geometry.ring_offset, geometry.fft_order, wide};
    if (wanted == built_for_) return true;

    const BigBuffer shape_buffer(*geometry.pool, "WindowMasks::window_shape", 0);
    const BigBuffer smooth_buffer(*geometry.pool, "WindowMasks::window_shape_smooth", 6);
    const BigBuffer gain_buffer(*geometry.pool, "WindowMasks::multiply_at_this_spot", 12);
    const BigBuffer crossfade_buffer(*geometry.pool, "WindowMasks::crossfade", 18);
    float* const shape = shape_buffer.get();
    float* const smooth = smooth_buffer.get();
    if (!shape || !smooth || !gain_buffer.get() || !crossfade_buffer.get()) return false;
    built_for_ = wanted;

    const Floors floors = floors_of(geometry.fft_order);
    floor = floors.floor;
    const bool heavy = n < 2 * overlap;
    const bool irregular = heavy && n != 4 * geometry.hop;
    const int fade = std::min(n / 2, overlap);
    crossfade_window(shape, n, fade, heavy);
    fade_window(smooth, n, fade);

    float offset = heavy ? 0.001f : 0.0f;
    if (irregular) {
        const float depth = 2.0f * static_cast<float>(overlap) / static_cast<float>(n) - 1.0f;
        const float blend = 0.5f - 0.5f * std::cos(std::numbers::pi_v<float> * std::min(1.0f, depth * 2.8284f));
        crossfade_window(crossfade_buffer.get(), n, fade, false);
        level_uneven_overlap(geometry, blend, shape, smooth, crossfade_buffer.get(), gain_buffer.get());
        offset *= blend;
    }

    const float shape_gain = heavy ? 2.0f / 3.0f : 1.0f;
    const auto write_pair = [](float* pairs, int i, float value) { pairs[2 * i] = pairs[2 * i + 1] = value; };
    for (int i = 0; i < n / 2; ++i) {
        const float t = smooth[i] * (1 - offset) + offset;
        const float floored = (1 - floor) * t + floor;
        for (const int j : {i, n - 1 - i}) {
            window[j] = t;
            shape_over_window[j] = shape[i] / t * shape_gain;
            inv_window[j] = 1 / floored;
            if (!window_pairs) continue;
            write_pair(inv_window_pairs, j, 1 / floored);
            write_pair(window_floor_pairs, j, floored);
            write_pair(window_pairs, j, t);
            inv_window_soft[j] = 1 / (t * (1 - floors.soft) + floors.soft);
            inv_window_raw[j] = inv_window_edged[j] = 1 / std::max(t, kLeastWindow);
            window_edged[j] = t;
        }
    }
    window_sum = std::accumulate(window, window + n, 0.0f);
    if (!window_pairs) return true;
    for (float* array : {window_edged, inv_window_edged}) fade_half_ends(array, n, geometry.fft_order, wide, 1);
    normalise_overlap(geometry, offset);
    return true;
}

void WindowMasks::normalise_overlap(const ChainBlockRecord& geometry, float offset) {
    const int n = geometry.block_total;
    const int start = n - geometry.ring_offset;
    const bool heavy = n < 2 * geometry.overlap_count;
    const float least = 0.5f * floor * floor / (heavy ? 1 + offset : 1);
    const auto weight = [this, n](int i) { return i < n ? window[i] * shape_over_window[i] : 0.0f; };
    std::fill_n(overlap_gain, start, 1.0f);
    std::fill_n(overlap_gain_soft, start, 1.0f);
    for (int i = start; i < n; ++i) {
        float sum = weight(i);
        if (heavy) sum += weight(i + geometry.hop) + weight(i + 2 * geometry.hop);
        overlap_gain[i] = 1 / sum;
        overlap_gain_soft[i] = (1 + least) / (sum + least);
    }
}
