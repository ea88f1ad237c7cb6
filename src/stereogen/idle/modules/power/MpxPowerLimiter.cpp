#include "stereogen/idle/modules/power/MpxPowerLimiter.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"

namespace {

using Sample = MpxPowerLimiter::Sample;

constexpr float kCeilingPerRms = 3.012f;
constexpr float kBassEdgeHz = 300;
constexpr float kHighestStoredGain = 0.005f;  // of a sub-limiter whose output is the undoubled input

Sample* samples_of(const ScratchBuffer& buffer) {
    return reinterpret_cast<Sample*>(buffer.get());
}

float* floats_of(Sample* samples) {
    return reinterpret_cast<float*>(samples);
}

StereoFilterBlock filtering(const ChainBlockRecord& block, Sample* from, Sample* to, StereoOutput kind = kOutputBand) {
    return {from, to, nullptr, block.block_total, kInputSamples, kind, kOutputNone};
}

float three_times_as_fast(float coefficient) {
    return static_cast<float>(1 - std::pow(1.0 - coefficient, 3));
}

// The ratio of two gains, from two copies of a signal. Near its zeros the last ratio stays.
void follow_ratio(float& ratio, float numerator, float denominator) {
    if (std::abs(denominator) > 1) ratio = std::abs(numerator / denominator);
}

}  // namespace

MpxPowerLimiter::MpxPowerLimiter() {
    for (PowerSubLimiter* limiter :
         {&bass_plain_, &bass_weighted_, &leveller_, &treble_plain_, &treble_emphasised_, &final_}) {
        limiter->soft_knee = false;
        limiter->gain_scale = limiter->mpx_power = true;
    }
    weighting_.weighting_on = weighting_.lowcut_on = weighting_.custom_tau = true;
    weighting_.tau_us = 0;
    bass_filter_.own_settings = {.cut_off_hz = kBassEdgeHz, .taper_start_hz = 0};
}

void MpxPowerLimiter::limit_block(const MpxPowerSettings& settings, const ChainBlockRecord& block, const Tools& tools,
                                  Sample* samples) {
    for (int i = 0; i < block.block_total; ++i) samples[i] *= 2 * settings.input_gain;

    const float nearly_spent = std::clamp(20 * (rms60() - 0.95f), 0.0f, 1.0f);
    const float target =
        std::max(1e-4f, std::pow(regulator_.headroom(), 2 * settings.headroom_exponent) - 0.02f * nearly_spent);
    set_up_limiters(settings, target);

    note_gains();
    history_.advance(block.block_total - block.ring_offset, block.sample_rate);
    note_gains();
    history_.note(PowerHistory::kLowestTarget, target);
    history_.note(PowerHistory::kHighestRms, rms60());
    history_.note(PowerHistory::kLowestRegulation, gain());

    const float bass_gain = limit_bass(settings, block, tools, samples);
    const bool emphasised = preemph_measure && emphasise(block, tools, samples);
    final_.recovery_reference = kCeilingPerRms * bass_gain * bass_gain * settings.final_drive;
    final_.slow_follow = settings.final_flag;
    final_.process(block, samples, samples, samples);
    if (emphasised) {
        tools.de_emphasis.process_stereo(
            tools.scratch, block, tools.spectrum,
            {samples, nullptr, nullptr, block.block_total, kInputSamplesToBand, kOutputNone, kOutputNone});
    }
}

void MpxPowerLimiter::set_up_limiters(const MpxPowerSettings& settings, float target) {
    const float ceiling = std::trunc(settings.threshold_scale * kCeilingPerRms * target);
    const float recovery = settings.limiter_recovery, reduction = std::max(0.0f, settings.limiter_reduction);
    const auto set_up = [&](PowerSubLimiter& limiter, float share, bool fast) {
        limiter.ceiling.fill(static_cast<int32_t>(ceiling * share));
        limiter.recovery_coef = fast ? three_times_as_fast(recovery) : recovery;
        limiter.reduction_coef = fast ? three_times_as_fast(reduction) : reduction;
        limiter.ceiling_factor.fill(settings.limiter_ceiling_factor);
    };
    set_up(final_, 1, false);
    set_up(leveller_, 1, false);
    set_up(bass_plain_, settings.weighted_threshold, true);
    set_up(bass_weighted_, settings.weighted_threshold, true);
    for (PowerSubLimiter* limiter : {&treble_plain_, &treble_emphasised_}) {
        set_up(*limiter, 0.5f * settings.preemph_threshold, true);
        limiter->ceiling_factor[1] = PowerSubLimiterSettings().ceiling_factor[1];
    }
}

void MpxPowerLimiter::note_gains() {
    const float both = gain() * std::min(1.0f, final_.long_gain(0) / kHighestStoredGain);
    history_.note(PowerHistory::kLowestGain, both);
    history_.note(PowerHistory::kHighestGain, both);
}

// Lowers the bass by as much as it alone would make a limiter work. Returns that gain in the middle of the block.
float MpxPowerLimiter::limit_bass(const MpxPowerSettings& settings, const ChainBlockRecord& block, const Tools& tools,
                                  Sample* samples) {
    ScratchPool& pool = *block.pool;
    const ScratchBuffer by_plain(pool, "limited_normal 2"), by_weighted(pool, "limited_1770");
    const ScratchBuffer weighted(pool, "incoming_1770");
    if (!by_plain || !by_weighted || !weighted) return 1;

    if (settings.use_chain_filter) {
        bass_filter_.sample_rate = block.sample_rate;
        bass_filter_.set_fft_order(block.fft_order);
        bass_filter_.ShapeStereo(tools.scratch, tools.spectrum,
                                 filtering(block, samples, samples_of(weighted), kOutputRest));
    } else {
        weighting_.process_stereo(tools.scratch, block, tools.spectrum,
                                  filtering(block, samples, samples_of(weighted)));
    }
    bass_plain_.process(block, samples, samples, samples_of(by_plain));
    bass_weighted_.process(block, samples_of(weighted), samples, samples_of(by_weighted));

    float* const x = floats_of(samples);
    float ratio = 1, in_the_middle = 1;
    for (int i = 0; i < 2 * block.block_total; ++i) {
        follow_ratio(ratio, by_plain.get()[i], by_weighted.get()[i]);
        if (i == block.block_total) in_the_middle = ratio;
        const float kept = std::min(1.0f, ratio), rest = weighted.get()[i];
        x[i] = settings.mix * x[i] * kept + (1 - settings.mix) * (rest + (x[i] - rest) * kept);
    }
    history_.note(PowerHistory::kLowestBass, in_the_middle);
    history_.note(PowerHistory::kHighestBass, in_the_middle);
    return in_the_middle;
}

// Adds the pre-emphasis, but only as much of it as the budget allows. False when it couldn't.
bool MpxPowerLimiter::emphasise(const ChainBlockRecord& block, const Tools& tools, Sample* samples) {
    ScratchPool& pool = *block.pool;
    const ScratchBuffer levelled(pool, "processed_temp"), emphasised(pool, "incoming_preemp");
    const ScratchBuffer by_plain(pool, "limited_normal"), by_emphasised(pool, "limited_preemp");
    if (!levelled || !emphasised || !by_plain || !by_emphasised) return false;
    const auto filter = [&](Sample* from) {
        tools.pre_emphasis.process_stereo(tools.scratch, block, tools.spectrum,
                                          filtering(block, from, samples_of(emphasised)));
    };

    leveller_.process(block, samples, samples, samples_of(levelled));
    filter(samples_of(levelled));
    treble_plain_.process(block, samples_of(levelled), samples_of(levelled), samples_of(by_plain));
    treble_emphasised_.process(block, samples_of(emphasised), samples_of(levelled), samples_of(by_emphasised));

    filter(samples);
    float* const x = floats_of(samples);
    float ratio = 1;
    for (int i = 0; i < 2 * block.block_total; ++i) {
        follow_ratio(ratio, by_emphasised.get()[i], by_plain.get()[i]);
        x[i] += (emphasised.get()[i] - x[i]) * ratio;
    }
    history_.note(PowerHistory::kLowestTreble, ratio);
    history_.note(PowerHistory::kHighestTreble, ratio);
    return true;
}

void MpxPowerLimiter::regulate_block(const MpxPowerSettings& settings, const ChainBlockRecord& block, Sample* samples) {
    double energy = 0;
    for (int i = 0; i < block.block_total; ++i) energy += mpx_power_of(samples[i] * block.window_masks->inv_window[i]);
    const OutputPowerMeter::Measurement* const sent = meter.due_at(block.turn.number, settings.output_rate);
    if (sent) history_.note(PowerHistory::kHighestPeak, sent->peak / 32768);
    regulator_.update(settings, block, std::isfinite(energy) ? energy : 0, sent);
    for (int i = 0; i < block.block_total; ++i) samples[i] *= gain();
}
