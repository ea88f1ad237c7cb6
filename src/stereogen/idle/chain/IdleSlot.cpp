#include "stereogen/idle/chain/IdleSlot.h"

#include <algorithm>
#include <complex>

#include "stereogen/idle/modules/stereo/ChannelLayout.h"

namespace {

constexpr int kRowFloats = ScratchPool::kRowFloats;

constexpr float kIncomingCopyGain = 1.125f;
constexpr float kNoLowPassHz = 100000;
constexpr float kTwoLimiterRunsBelowHz = 100;

// While sum and difference are made of clipped channels, the channel with less headroom leaves some more.
float reduced_ceiling(float own, float other) {
    return own > other ? 1.0f : 0.75f;
}

}  // namespace

IdleSlot::IdleSlot(FrameworkBlock& block, ChainMemory& memory, IdleChainMemory& idle_memory)
    : ChainSlot(block, memory), shared_(idle_memory) {}

void IdleSlot::AddNoiseFloor() {
    composite_clipped_ = false;
    pending_gain_ = 1;
    listener_.bind(block.record, 2);
    assistant_.affinity = block.settings.affinity.all;
    if (on.assist_threads) assistant_.start_thread();

    if (on.de_emphasis) FilterEmphasis(de_emphasis_, rows(), rows());
    ChainSlot::AddNoiseFloor();
    if (on.rotate_before_dynamics) Rotate();
    if (on.pre_filter && !settings.lowpass.hear_removed_treble) {
        FilterBand(rows(), {.cut_off_hz = std::max(16000.0f, on.low_pass_hz + 250)});
    }
    Scale(settings.input_gain);
}

void IdleSlot::LowPass() {
    if (!on.clean_up && !(low_pass_in_use() && on.clean_up_low_pass)) return ProcessDynamics(nullptr);
    const ScratchBuffer copy(block.pool, "incoming_copy");
    if (copy) std::copy_n(rows(), 2 * kRowFloats, copy.get());
    ProcessDynamics(copy.get());
}

// What these stages add to the spectrum is found by comparing with the copy, if there is one.
void IdleSlot::ProcessDynamics(float* incoming_copy) {
    FilterLowPass(incoming_copy);
    block.enter(kDynamicsStage, "Chain_HQ PC 412-1");
    float gain = 1;  // that is to be expected
    if (on.limit_power) {
        block.wait_until_left(kRegulationStage);  // it goes by that block's regulation
        gain = shared_.power_limiter.gain();
        ChangePairs([this](std::complex<float>* samples) {
            ConfigureEmphasis(power_pre_emphasis_);
            ConfigureEmphasis(power_de_emphasis_);
            shared_.power_limiter.preemph_measure = on.power_minds_emphasis;
            shared_.power_limiter.limit_block(
                settings.mpx_power, block.record,
                {block.scratch[0], spectrum_.data(), power_pre_emphasis_, power_de_emphasis_}, samples);
        });
    }
    if (on.protect_bass) {
        if (!on.limit_power) gain = BassProtection::boost_gain(settings.bass);
        ChangePairs([this](std::complex<float>* samples) {
            shared_.bass_protection.level_offset = on.drive - 1;
            shared_.bass_protection.process(settings.bass, block.scratch[0], block.record, spectrum_.data(), samples);
        });
    }
    if (!incoming_copy) return;
    for (int i = 0; i < 2 * kRowFloats; ++i) incoming_copy[i] *= kIncomingCopyGain * gain;
    clip.spectral_pass(block.record, rows(), incoming_copy, {.level_1 = 1, .level_block = 1.125f, .level_2 = 1.25f});
}

void IdleSlot::FilterLowPass(float* incoming_copy) {
    if (!low_pass_in_use()) return;
    const bool high_pass = settings.mode.high_pass_filter, hear_treble = settings.lowpass.hear_removed_treble;
    const bool hear_bass = settings.lowpass.hear_removed_bass && high_pass;
    BandFilterSettings band{.cut_off_hz = hear_bass && !hear_treble ? kNoLowPassHz : on.low_pass_hz,
                            .high_pass_hz = settings.lowpass.high_pass_hz,
                            .hp_on = high_pass && (hear_bass || !hear_treble),
                            .half_bin_edge = settings.lowpass.half_bin_edge};
    listener_.begin(rows(), hear_treble || hear_bass);
    FilterBand(rows(), band);
    band.hp_on = false;
    if (incoming_copy) FilterBand(incoming_copy, band);
    listener_.end(rows(), 1);

    if (!low_passes_directly()) return;
    FilterSecondLowPass(rows());
    if (incoming_copy) FilterSecondLowPass(incoming_copy);
}

void IdleSlot::FilterSecondLowPass(float* target) {
    if (!on.second_low_pass || !low_pass_in_use()) return;
    FilterBand(target, {.cut_off_hz = on.low_pass_hz + 500,
                        .high_pass_hz = settings.lowpass.high_pass_hz,
                        .hp_on = true,
                        .half_bin_edge = settings.lowpass.half_bin_edge,
                        .exact_bin = !on.clean_up_low_pass,
                        .one_bin_lower = settings.lowpass.one_bin_lower});
}

void IdleSlot::PreEmphasise() {
    block.enter(kRegulationStage, "Chain_HQ PC 412-2");
    if (!low_passes_directly()) FilterSecondLowPass(rows());
    if (on.rotate_behind_dynamics) Rotate();
    if (on.emphasis) FilterEmphasis(pre_emphasis, rows(), rows());
    if (on.limit_power) {
        ChangePairs([this](std::complex<float>* samples) {
            shared_.power_limiter.regulate_block(settings.mpx_power, block.record, samples);
        });
    }
    block.leave(kClipStage, "Chain_HQ PC C/L");
}

void IdleSlot::CorrectPhase() {
    if (on.early_image) {
        using CleanUp = MultipathStereo::CleanUp;
        early_image_.process(block.record, rows(), on.clean_early_image ? CleanUp::plain : CleanUp::none);
    }
    if (on.clipper_de_emphasis_us > 0 && !settings.output_kind.composite && !on.left_right) {
        FilterOwnEmphasis(clip_equaliser_, on.clipper_de_emphasis_us);
    }
    if (on.clipper_emphasis && on.output_low_pass) {
        FilterOwnEmphasis(clip_pre_emphasis_, settings.output_kind.clipper_emphasis_us);
    }
    if (!on.image || !settings.clipper_on) return;
    listener_.begin(rows(), settings.multipath.diff_out);
    image_.process(block.record, rows());
    listener_.end(rows(), 1);
}

void IdleSlot::ClipComposite() {
    if (!settings.clipper_on) {
        if (on.sum_and_difference) Matrix(1);
        return;
    }
    float make_up = 1;  // for the power limiter's headroom; taken back behind the clipper
    if (on.limit_power) {
        make_up = 75 / std::max(0.0001f, 75 - (75 - settings.mpx_power.level) * (1 / on.programme_share));
        Scale(make_up);
    } else {
        Scale(on.drive * (on.output_low_pass ? 1 : settings.clipper_gain) * (on.sum_and_difference ? 0.5f : 1.0f));
    }
    if (on.sum_and_difference) {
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

void IdleSlot::RunClipper(bool final_run) {
    const float positive = on.ceiling_positive, negative = on.ceiling_negative;
    IdleClip& clip = idle_clip_;
    clip.stereo_limit = on.rf_mask;
    clip.stereo_limit_gain = on.clip_level;
    clip.mode_enable = on.own_emphasis || on.receiver_emphasis;
    clip.full_passes = on.receiver_emphasis;
    clip.engine_flag = on.clip_dc;
    clip.blend = on.carriers;
    clip.ceiling_positive = final_run ? positive : reduced_ceiling(positive, negative);
    clip.ceiling_negative = final_run ? negative : reduced_ceiling(negative, positive);
    clip.reduced = settings.less_effort;
    clip.unity_ceiling_ch1 = final_run && on.sum_and_difference;
    clip.top_frequency = on.low_pass_hz;
    clip.pre_emphasis = on.emphasis ? settings.pre_emphasis.mode : EmphasisSettings::kNone;

    composite_clipped_ = final_run && on.composite && on.oversample_clipper && block.settings.encoder_on;
    clip.multicore_process({.record = block.record,
                            .memory = final_run ? memory.final_clip : shared_.first_clip,
                            .encoder = composite_clipped_ ? &block.encoder : nullptr,
                            .assistant = on.assist_threads ? &assistant_ : nullptr,
                            .oversample = on.oversample_clipper},
                           rows());
}

void IdleSlot::LowPassAgain() {
    if (!settings.lowpass.main_on && !on.output_low_pass) return;
    FilterBand(rows(), {.cut_off_hz = std::min(on.low_pass_hz + 100, block.record.sample_rate / 2),
                        .taper_start_hz = on.output_low_pass ? on.low_pass_hz : -1});
}

void IdleSlot::LimitPeaks() {
    const float positive = on.ceiling_positive, negative = on.ceiling_negative;
    const bool pre_gain = on.peak_gain != 1 && !on.composite;
    if (settings.composite.on && !on.sum_and_difference) {
        if (pre_gain) {
            Scale(on.peak_gain * on.programme_share);
            pending_gain_ = 1 / on.programme_share;
        }
        const bool composite = on.composite || pre_gain;
        const float frequency_hz = settings.composite.frequency_hz;
        listener_.begin(rows(), settings.composite.diff_out);
        RunPeakLimiter(positive, negative, composite);
        if (frequency_hz < kTwoLimiterRunsBelowHz) {
            FilterBand(rows(), {.cut_off_hz = on.low_pass_hz + 500});
            if (settings.clipper_on && uses_quadrature()) block.encoder.FilterQuadrature(3);
            RunPeakLimiter(positive, negative, composite);
        }
        listener_.end(rows(), 1);
    }
    if (on.sum_and_difference) {
        Matrix(0.5f);
        if (settings.composite.on) {
            RunPeakLimiter(reduced_ceiling(positive, negative), reduced_ceiling(negative, positive), false);
        }
        if (settings.clipper_on && !on.limit_power) Scale(2);
    }
    if (on.clipper_emphasis && on.output_low_pass) {
        FilterOwnEmphasis(clip_de_emphasis_, settings.output_kind.clipper_emphasis_us);
    }
}

void IdleSlot::RunPeakLimiter(float positive, float negative, bool composite) {
    peak_limiter.positive_scale = positive;
    peak_limiter.negative_scale = negative;
    if (composite) {
        peak_limiter.process(block.scratch[0], block.record, rows(), band_filter, block.encoder, uses_quadrature());
        return;
    }
    if (!on.sum_and_difference) block.encoder.quad_used = false;
    peak_limiter.process_channels(block.scratch[0], block.record, rows(), band_filter, on.oversample_peaks);
}

void IdleSlot::LimitSpectrum() {
    if (composite_clipped_ && on.rf_mask && !settings.less_effort) ChainSlot::LimitSpectrum();
    block.enter(kEndStage, "Chain_HQ PC END");
    Scale(on.output_gain * pending_gain_);
    if (on.output_filter) FilterOutput();
}

// Either the output or what the feed gets back is filtered.
void IdleSlot::FilterOutput() {
    float* const spare = block.spare_rows.data();
    output_filter_.iir_wanted = on.receiver_emphasis && settings.output_kind.analogue_emphasis;
    if (on.keep_dry) {
        block.dry_rows = spare;
        std::copy_n(rows(), 2 * kRowFloats, spare);
        FilterEmphasis(output_filter_, rows(), rows());
    } else {
        block.feed_rows = spare;
        FilterEmphasis(output_filter_, rows(), spare);
    }
}

template <class Change>
void IdleSlot::ChangePairs(Change&& change) {
    const ScratchBuffer pairs(block.pool, "incoming");
    if (!pairs) return;
    interleave_pairs(rows(), pairs.get(), 2, 2, length());
    change(reinterpret_cast<std::complex<float>*>(pairs.get()));
    deinterleave_pairs(pairs.get(), rows(), 2, 2, length());
}

void IdleSlot::Scale(float gain) {
    if (gain == 1) return;
    for (int i = 0; i < 2 * kRowFloats; ++i) rows()[i] *= gain;
}

void IdleSlot::Matrix(float scale) {
    for (int i = 0; i < length(); ++i) {
        const float first = rows()[i], second = rows()[i + kRowFloats];
        rows()[i] = (first + second) * scale;
        rows()[i + kRowFloats] = (first - second) * scale;
    }
}

void IdleSlot::Rotate() {
    rotator_.sample_rate = block.record.sample_rate;
    rotator_.set_fft_order(block.record.fft_order);
    rotator_.update_table();
    rotator_.rotate_channels(block.scratch[0], rows(), 2, direction);
}

void IdleSlot::ConfigureEmphasis(EmphasisFilter& filter) const {
    filter.shelf_75us = on.shelf_emphasis;
    filter.custom_tau = !on.receiver_emphasis && !on.shelf_emphasis && on.own_emphasis;
    filter.tau_us = settings.output_kind.own_emphasis_us;
    filter.sample_rate = block.record.sample_rate;
    filter.set_fft_order(block.record.fft_order);
}

void IdleSlot::FilterEmphasis(EmphasisFilter& filter, const float* from, float* to) {
    ConfigureEmphasis(filter);
    filter.compute_response();
    for (const int row : {0, kRowFloats}) filter.filter_channel(from + row, to + row);
}

void IdleSlot::FilterOwnEmphasis(EmphasisFilter& filter, float tau_us) {
    ConfigureEmphasis(filter);
    filter.shelf_75us = false;
    filter.custom_tau = true;
    filter.tau_us = tau_us;
    filter.compute_response();
    for (const int row : {0, kRowFloats}) filter.filter_channel(rows() + row, rows() + row);
}

bool IdleSlot::low_pass_in_use() const {
    return on.low_pass_hz < kNoLowPassHz;
}
