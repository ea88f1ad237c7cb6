#include "stereogen/chain/ChainSlot.h"

#include <algorithm>
#include <cmath>

#include "nfcommonlib/data/numbers/NextRandom.h"

namespace {

constexpr int kRowFloats = ScratchPool::kRowFloats;

constexpr float kNoLowPassHz = 100000;
constexpr float kNoTopFrequencyHz = 99999;
constexpr float kTwoLimiterRunsBelowHz = 100;
constexpr float kSecondLimiterHz = 50;
constexpr float kLargestSample = 4e27f;

// While sum and difference are made of clipped channels, the channel with less headroom leaves some more.
float reduced_ceiling(float own, float other) {
    return own > other ? 1.0f : 0.75f;
}

}  // namespace

ProcessingChain::Slot::Slot(FrameworkBlock& framework_block, ChainMemory& chain_memory)
    : block(framework_block), memory(chain_memory) {}

void ProcessingChain::Slot::BeginBlock() {
    const BandFilterSettings& low_pass = settings.lowpass;
    const bool first = on.lowpass_alt1_on && low_pass.alt1_valid, second = on.lowpass_alt2_on && low_pass.alt2_valid;
    alternative_low_pass = first || second;
    low_pass_hz = first           ? low_pass.alt1_hz
                  : second        ? low_pass.alt2_hz
                  : on.lowpass_on ? low_pass.cut_off_hz
                                  : kNoLowPassHz;
    low_pass_in_use = low_pass_hz < kNoLowPassHz;
    sum_and_difference = on.ms_sum_diff_on;
    composite_clipped = false;
    pending_gain = 1;
    direction = false;
    listener.bind(block.record, 2);
    assistant.affinity = block.settings.affinity.all;
}

bool ProcessingChain::Slot::needs_incoming_copy() const {
    return on.copy_triggers || (low_pass_in_use && on.lowpass_copy_on);
}

bool ProcessingChain::Slot::uses_quadrature() const {
    return settings.clip.allow_quadrature > 0 && block.settings.encoder.rotate_allowed;
}

void ProcessingChain::Slot::RemoveEmphasis() {
    if (on.deemph_on) FilterEmphasis(de_emphasis, rows(), rows());
}

void ProcessingChain::Slot::Condition() {
    // Noise far below everything, the same for each run of the programme, keeps the modules away from exact silence.
    uint32_t random = block.number * 2654435761u + 1;
    for (int i = 0; i < length(); ++i) {
        random = NextRandom(random);
        const float noise = static_cast<float>(random >> 16) * 1.5258789e-14f;
        rows()[i] += noise;
        rows()[i + kRowFloats] += noise;
    }
    if (on.phase_rotator_on) Rotate();
    if (on.pre_filter_on && !settings.lowpass.lp_diff_listen) {
        FilterBand(rows(), {.cut_off_hz = std::max(16000.0f, low_pass_hz + 250)});
    }
    Scale(on.input_gain);
}

void ProcessingChain::Slot::LowPass(float* incoming_copy) {
    if (!low_pass_in_use) return;
    const bool listen_low = settings.lowpass.lp_diff_listen;
    const bool listen_high = settings.lowpass.hp_diff_listen && settings.lowpass.hp_on;
    BandFilterSettings band{.cut_off_hz = listen_high && !listen_low ? kNoLowPassHz : low_pass_hz,
                            .high_pass_hz = settings.lowpass.high_pass_hz,
                            .hp_on = settings.lowpass.hp_on && (listen_high || !listen_low),
                            .half_bin_edge = on.lp_slope_a};
    listener.begin(rows(), listen_low || listen_high);
    FilterBand(rows(), band);
    band.hp_on = false;
    if (incoming_copy) FilterBand(incoming_copy, band);
    listener.end(rows(), 1);

    if (!low_passes_directly()) return;
    FilterSecondLowPass(rows());
    if (incoming_copy) FilterSecondLowPass(incoming_copy);
}

void ProcessingChain::Slot::CleanSpectrum(float* incoming_copy, float copy_gain) {
    for (int i = 0; i < 2 * kRowFloats; ++i) incoming_copy[i] *= copy_gain;
    clip.spectral_pass(block.record, rows(), incoming_copy, {.level_1 = 1, .level_block = 1.125f, .level_2 = 1.25f});
}

void ProcessingChain::Slot::FilterSecondLowPass(float* target) {
    if (!on.lp_copy_filter_on || !low_pass_in_use) return;
    FilterBand(target, {.cut_off_hz = low_pass_hz + 500,
                        .high_pass_hz = settings.lowpass.high_pass_hz,
                        .hp_on = true,
                        .exact_bin = !on.lowpass_copy_on,
                        .one_bin_lower = on.lp_slope_c,
                        .half_bin_edge = on.lp_slope_a});
}

void ProcessingChain::Slot::FilterBeforeClipper() {
    if (!low_passes_directly()) FilterSecondLowPass(rows());
    if (on.rotator_late_on) Rotate();
    if (on.side_eq_on) FilterEmphasis(pre_emphasis, rows(), rows());
}

void ProcessingChain::Slot::ClipChannels() {
    if (on.stereo_pre_on) {
        using CleanUp = MultipathStereo::CleanUp;
        early_image.process(block.record, rows(),
                            on.stereo_pre_copy && !on.stereo_pre_nocopy ? CleanUp::plain : CleanUp::none);
    }
    if (on.cl_eq_on && !on.lowpass_alt1_on && !on.lowpass_alt2_on) FilterOwnEmphasis(clip_equaliser, on.cl_eq_param);
    if (on.alt_eq_on && alternative_low_pass) FilterOwnEmphasis(clip_pre_emphasis, on.alt_eq_hold);
    if (!on.multipath_on) {
        if (sum_and_difference) Matrix(1);
        return;
    }
    if (on.multipath_pre_on) {
        listener.begin(rows(), settings.multipath.diff_out);
        image.process(block.record, rows(), MultipathStereo::CleanUp::strong);
        listener.end(rows(), 1);
    }

    float make_up = 1;  // for the power limiter's headroom; taken back behind the clipper
    if (on.bs412_on) {
        const float level = settings.mpx_power.level;
        make_up = 75 / std::max(0.0001f, 75 - (75 - level) * on.bs412_composite_share);
        Scale(make_up);
    } else {
        Scale((on.bass_protect_drive + 1) * (alternative_low_pass ? 1 : on.multipath_gain) *
              (sum_and_difference ? 0.5f : 1.0f));
    }
    if (sum_and_difference) {
        RunClipper(false);
        Matrix(1);
    }
    RunClipper(true);
    if (make_up > 1) {
        Scale(1 / make_up);
        if (block.encoder.quad_used) {
            float* const quadrature = block.encoder.quadrature();
            for (int i = 0; i < block.encoder.fft_size; ++i) quadrature[i] /= make_up;
        }
    }
}

void ProcessingChain::Slot::RunClipper(bool final_run) {
    clip.stereo_limit = on.clip_trim_a;
    clip.stereo_limit_gain = on.clip_hold;
    clip.mode_enable = on.clip_trim_b;
    clip.full_passes = on.clip_trim_b && on.eq_bypass_mode;
    clip.engine_flag = on.clip_drive;
    clip.blend = on.clip_reference;
    clip.ceiling_positive = final_run ? on.wl : reduced_ceiling(on.wl, on.wr);
    clip.ceiling_negative = final_run ? on.wr : reduced_ceiling(on.wr, on.wl);
    clip.reduced = on.level_module_lock;
    clip.unity_ceiling_ch1 = final_run && on.ms_sum_diff_on;
    clip.top_frequency = low_pass_hz;
    clip.top_frequency_on = low_pass_hz < kNoTopFrequencyHz;
    clip.emphasis_divide = on.side_eq_on;
    clip.emphasis_mode = settings.side.mode;

    composite_clipped =
        final_run && on.clip_composite_mode && on.clip_composite_on && block.encoder.settings.composite_on;
    clip.multicore_process({.record = block.record,
                            .memory = final_run ? memory.final_clip : memory.first_clip,
                            .encoder = composite_clipped ? &block.encoder : nullptr,
                            .assistant = on.clip_multicore_on ? &assistant : nullptr,
                            .oversample = on.clip_composite_on},
                           rows());
}

void ProcessingChain::Slot::LowPassAgain() {
    if (!on.end_filter_on && !alternative_low_pass) return;
    FilterBand(rows(), {.cut_off_hz = std::min(low_pass_hz + 100, block.record.sample_rate / 2),
                        .taper_start_hz = alternative_low_pass ? low_pass_hz : -1});
}

void ProcessingChain::Slot::LimitPeaks() {
    const bool pre_gain = on.composite_pre_gain_on && !on.clip_composite_mode;
    if (on.composite_on && !sum_and_difference) {
        if (pre_gain) {
            Scale(on.composite_pre_gain * (1 - on.composite_mix));
            pending_gain = 1 / (1 - on.composite_mix);
        }
        const bool composite = on.clip_composite_mode || pre_gain;
        const float frequency_hz = settings.composite.frequency_hz;
        listener.begin(rows(), settings.composite.diff_out);
        RunPeakLimiter(on.wl, on.wr, composite, frequency_hz);
        if (frequency_hz < kTwoLimiterRunsBelowHz) {
            FilterBand(rows(), {.cut_off_hz = low_pass_hz + 500});
            if (on.multipath_on && peak_limiter.rotate_flag) block.encoder.FilterQuadrature(3);
            RunPeakLimiter(on.wl, on.wr, composite, kSecondLimiterHz);
        }
        listener.end(rows(), 1);
    }
    if (sum_and_difference) {
        Matrix(0.5f);
        if (on.composite_on) {
            RunPeakLimiter(reduced_ceiling(on.wl, on.wr), reduced_ceiling(on.wr, on.wl), false, kSecondLimiterHz);
        }
        if (on.multipath_on && !on.bs412_on && on.ms_double_on) Scale(2);
    }
    if (on.alt_eq_on && alternative_low_pass) FilterOwnEmphasis(clip_de_emphasis, on.alt_eq_hold);
}

void ProcessingChain::Slot::RunPeakLimiter(float positive, float negative, bool composite, float frequency_hz) {
    peak_limiter.oversample = on.composite_shaping;
    peak_limiter.positive_scale = positive;
    peak_limiter.negative_scale = negative;
    peak_limiter.rotate_flag = uses_quadrature();
    peak_limiter.process(block.scratch[0], block.record, rows(), band_filter, 2, composite,
                         sum_and_difference ? nullptr : &block.encoder, direction, frequency_hz);
}

// One bad number would spread over the whole spectrum.
void ProcessingChain::Slot::Guard() {
    for (int i = 0; i < 2 * kRowFloats; ++i) {
        if (!(std::abs(rows()[i]) < kLargestSample)) rows()[i] = 0;
    }
}

void ProcessingChain::Slot::Finish() {
    Scale(on.output_gain * pending_gain);
    if (!on.output_filter_on) return;
    // Either the output or what the feed gets back is filtered.
    float* const spare = block.spare_rows.data();
    output_filter.iir_wanted = on.eq_bypass_mode && on.eq_sum_on;
    if (on.output_filter_keep_dry) {
        block.dry_rows = spare;
        std::copy_n(rows(), 2 * kRowFloats, spare);
        FilterEmphasis(output_filter, rows(), rows());
    } else {
        block.feed_rows = spare;
        FilterEmphasis(output_filter, rows(), spare);
    }
}

void ProcessingChain::Slot::Scale(float gain) {
    if (gain == 1) return;
    for (int i = 0; i < 2 * kRowFloats; ++i) rows()[i] *= gain;
}

void ProcessingChain::Slot::Matrix(float scale) {
    for (int i = 0; i < length(); ++i) {
        const float first = rows()[i], second = rows()[i + kRowFloats];
        rows()[i] = (first + second) * scale;
        rows()[i + kRowFloats] = (first - second) * scale;
    }
}

void ProcessingChain::Slot::FilterBand(float* target, const BandFilterSettings& band) {
    band_filter.own_settings = band;
    band_filter.sample_rate = block.record.sample_rate;
    band_filter.set_fft_order(block.record.fft_order);
    band_filter.ShapeFrames(block.scratch[0], target, 2, direction);
}

void ProcessingChain::Slot::ConfigureEmphasis(EmphasisFilter& filter) const {
    filter.shelf_75us = on.eq_mode_b;
    filter.custom_tau = !on.eq_bypass_mode && !on.eq_mode_b && on.eq_mode_a;
    filter.tau_us = on.eq_hold;
    filter.sample_rate = block.record.sample_rate;
    filter.set_fft_order(block.record.fft_order);
}

void ProcessingChain::Slot::FilterEmphasis(EmphasisFilter& filter, const float* from, float* to) {
    ConfigureEmphasis(filter);
    filter.compute_response();
    for (const int row : {0, kRowFloats}) filter.filter_channel(from + row, to + row);
}

void ProcessingChain::Slot::FilterOwnEmphasis(EmphasisFilter& filter, float tau_us) {
    ConfigureEmphasis(filter);
    filter.shelf_75us = false;
    filter.custom_tau = true;
    filter.tau_us = tau_us;
    filter.compute_response();
    for (const int row : {0, kRowFloats}) filter.filter_channel(rows() + row, rows() + row);
}

void ProcessingChain::Slot::Rotate() {
    rotator.sample_rate = block.record.sample_rate;
    rotator.set_fft_order(block.record.fft_order);
    rotator.update_table();
    rotator.rotate_channels(block.scratch[0], rows(), 2, direction);
}
