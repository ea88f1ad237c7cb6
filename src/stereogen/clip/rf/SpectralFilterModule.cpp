#include "stereogen/clip/rf/SpectralFilterModule.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <numbers>

#include "platform/signal/TargetClones.h"
#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/settings/GeneratorClipSettings.h"

namespace {

constexpr int kLongestSignal = kCell * 4096;
constexpr int kClearedCellsAround = 16;
constexpr int kWideStep = 8;

constexpr float kCarrierSteps = 1024;    // of the sine table for each sample
constexpr float kDeviationHz = 18750;    // 75 kHz over the 4 samples of a carrier cycle
constexpr float kLargestSteps = 1.0e6f;  // keeps the conversion to an integer defined
constexpr float kLeastMaskDb = 15;
constexpr float kShortFrameMarginDb = 1;

// With RF Bandwidth Control. The limiters take back only a part of each excess, so they aim below the mask. That costs
// loud programme 0.2 dB.
constexpr float kControlMarginDb = 1;

// Attenuation that the mask asks for, by the distance from the carrier.
float mask_db(float khz, float far_level_db) {
    if (khz <= 74 || khz > 170) return 0;
    if (khz <= 107.5f) return (khz - 74) * 15 / 33.5f;
    if (khz <= 124) return 15 + (khz - 107.5f) * 15 / 16.5f;
    if (khz <= 152.5f) return 30 + (khz - 124) * 10 / 28.5f;
    return far_level_db;
}

CORVEX_TARGET_CLONES void phase_steps(const float* __restrict composite, const float* __restrict weights, float scale,
                                      int32_t* __restrict steps, int count) {
    for (int i = 0; i < count; ++i) {
        const float step = kCarrierSteps - weights[i] * scale * composite[i];
        const float below = step < kLargestSteps ? step : kLargestSteps;
        steps[i] = static_cast<int32_t>(below > -kLargestSteps ? below : -kLargestSteps);
    }
}

CORVEX_TARGET_CLONES void apply_window(const float* __restrict signal, const float* __restrict window,
                                       float* __restrict frame, int size) {
    for (int i = 0; i < size; ++i) frame[i] = signal[i] * window[i];
}

// Powers are never negative, so their bits order them, and a search among integers vectorises.
CORVEX_TARGET_CLONES float largest_weighted_power(const float* __restrict spectrum, const float* __restrict weights,
                                                  int bins) {
    int32_t largest = 0;
    for (int k = 0; k < bins; ++k) {
        const float power = spectrum[2 * k] * spectrum[2 * k] + spectrum[2 * k + 1] * spectrum[2 * k + 1];
        largest = std::max(largest, std::bit_cast<int32_t>(power * weights[k]));
    }
    return std::bit_cast<float>(largest);
}

}  // namespace

SpectralFilterModule::SpectralFilterModule() : carriers_{AlignedFloats(kLongestSignal), AlignedFloats(kLongestSignal)} {
    set_fft_order(12);
    for (int k = 0; k < kSineSteps; ++k) {
        sine_table_[k] = static_cast<float>(std::sin(2 * std::numbers::pi * k / kSineSteps));
    }
}

void SpectralFilterModule::update_mask(const ChainBlockRecord& block, const GeneratorClipSettings& settings) {
    const float carrier_hz = 4 * block.sample_rate, far_level_db = settings.far_mask_level;
    const float reference_db = settings.mask_reference - (settings.rf_bandwidth_control ? kControlMarginDb : 0) -
                               (settings.short_mask ? kShortFrameMarginDb : 0);
    set_fft_order(block.fft_order);
    if (carrier_hz == sample_rate && far_level_db == mask_far_level_ && reference_db == mask_reference_) return;
    sample_rate = carrier_hz;
    mask_far_level_ = far_level_db;
    mask_reference_ = reference_db;
    build(short_);
    build(long_);
}

void SpectralFilterModule::build(Analyser& analyser) const {
    const int size = 1 << analyser.order;
    const float centre = static_cast<float>(size - 1) / 2;
    float window_sum = 0;
    for (int i = 0; i < size; ++i) {
        const float x = (static_cast<float>(i) - centre) / (analyser.width_per_hz * sample_rate * centre);
        analyser.window[i] = std::exp(-0.5f * x * x);
        window_sum += analyser.window[i];
    }
    for (int k = 0; k < size / 2; ++k) {
        const float khz = std::abs(static_cast<float>(4 * k) / static_cast<float>(size) - 1) * sample_rate * 0.001f;
        const float db = mask_db(khz, mask_far_level_);
        const float allowed = std::pow(10.0f, (mask_reference_ - db) * 0.05f) * window_sum / 2;
        analyser.bin_weight[k] = db < kLeastMaskDb ? 0 : 1 / (allowed * allowed);
    }
}

// A half is continued across the middle of the block by a frame. It is circular, so these samples are its own.
SpectralFilterModule::Range SpectralFilterModule::modulate(const Measurement& measurement, int frame_size,
                                                           float* carrier) const {
    const int length = kCell * fft_size;
    int margin = static_cast<int>((1 - measurement.extent) * 0.5f * static_cast<float>(length));
    margin = margin / kRangeGrid * kRangeGrid;
    if (measurement.part != kWholeBlock) margin = std::max(margin, frame_size);
    const Range range{measurement.part == kSecondHalf ? length / 2 - frame_size : margin,
                      measurement.part == kFirstHalf ? length / 2 + frame_size : length - margin};

    constexpr int kChunk = 128;  // divides every range
    const PartRange own(measurement.part, fft_order);
    uint32_t phase = 0;
    for (int start = range.begin; start < range.end; start += kChunk) {
        const int source = kCell * own.begin + (start & (kCell * own.size - 1));
        alignas(64) int32_t steps[kChunk];
        phase_steps(measurement.composite + source, measurement.weights + source, kDeviationHz / sample_rate, steps,
                    kChunk);
        for (int i = 0; i < kChunk; ++i) {
            carrier[start + i] = sine_table_[phase % kSineSteps];
            phase += static_cast<uint32_t>(steps[i]);
        }
    }
    return range;
}

template <class Mark>
void SpectralFilterModule::measure(const Analyser& analyser, const Measurement& measurement, RfExcess& excess,
                                   Mark&& mark) {
    const int size = 1 << analyser.order;
    float* const carrier = carriers_[PartRange(measurement.part, fft_order).memory].data();
    const Range range = modulate(measurement, size, carrier);
    float* const cells = excess.cells();
    std::fill(cells + std::max(0, range.begin / kCell - kClearedCellsAround),
              cells + range.end / kCell + kClearedCellsAround, RfExcess::kNone);

    const int step =
        (measurement.dense ? analyser.dense_step : analyser.step) + (measurement.wide_step ? kWideStep : 0);
    const int offset = measurement.dense ? 0 : analyser.dense_step * (measurement.phase % analyser.phases);
    alignas(64) float frame[kLongestFrame], spectrum[kLongestFrame + 2];
    for (int start = range.begin + offset; start + size <= range.end; start += step) {
        apply_window(carrier + start, analyser.window.data(), frame, size);
        ForwardFft(frame, spectrum, analyser.order);
        const float power = largest_weighted_power(spectrum, analyser.bin_weight.data(), size / 2);
        if (power > 1) mark(cells + start / kCell, std::sqrt(power));
    }
}

void SpectralFilterModule::measure_short(const Measurement& measurement, RfExcess& excess) {
    measure(short_, measurement, excess, [](float* cells, float ratio) {
        for (int j = 0; j < 8; ++j) cells[j] = std::max(cells[j], ratio);
    });
}

void SpectralFilterModule::measure_long(const Measurement& measurement, RfExcess& excess) {
    constexpr float kFromCentre[] = {7, 6, 5, 4, 3, 2, 1, 0, 0, 0, 1, 2, 3, 4, 5, 6};
    constexpr float kLeastWeight = 0.3f;
    const float height = measurement.spread / 2 + 0.5f;
    measure(long_, measurement, excess, [&](float* cells, float ratio) {
        for (const float distance : kFromCentre) {
            const float weight = std::min(1.0f, height - distance * 2 / 15);
            if (weight > kLeastWeight) *cells = std::max(*cells, ratio * weight);
            ++cells;
        }
    });
}
