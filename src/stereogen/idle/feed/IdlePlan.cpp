#include "stereogen/idle/feed/IdlePlan.h"

#include <algorithm>
#include <cmath>

#include "stereogen/idle/link/PelluxLink.h"
#include "stereogen/idle/settings/multiband/MultibandSettings.h"

namespace {

constexpr float kPilotRate = 38000;        // lowest that carries the pilot
constexpr float kSubcarrierRate = 150000;  // lowest that carries further subcarriers
constexpr int kLongFrames = 10;            // orders above this one
constexpr int kFramesToShare = 8;          // the same

// The level of a tone of 19 kHz deviation: that is the power which the composite may have.
constexpr float kPowerReference = 5869.854f;
constexpr float kPerPercentRms = 327.68f * 0.70710677f;

bool minds_rf_mask(const ChainSettings& s) {
    return !(s.less_effort && s.without_rf_mask);
}

// 100000 is none.
float low_pass_hz(const ChainSettings& s, const StGenFlags& flags) {
    if (s.output_kind.composite && s.lowpass.composite_valid) return s.lowpass.composite_hz;
    if (flags.left_right && s.lowpass.left_right_valid) return s.lowpass.left_right_hz;
    return s.lowpass.main_on ? s.lowpass.main_hz : 100000;
}

float chain_rate_wanted(const ChainSettings& s, const StGenFlags& flags, float input_rate) {
    if (!s.lower_chain_rate) return input_rate;
    float needed = 2 * s.bandwidth_hz;
    if (s.follow_low_pass) {
        const bool masked =
            flags.clips_composite && (s.mode.full_clipper || s.output_kind.short_rf_mask) && minds_rf_mask(s);
        needed = 2 * std::max(masked ? 19200.0f : 16000.0f, low_pass_hz(s, flags) + 1000);
    }
    // A link carries four times the chain's rate, or four times the input's.
    if (flags.link_active) return needed <= kChainRate ? kChainRate : input_rate;
    return needed;
}

bool shapes_image(const MultipathSettings& m) {
    return m.phase_blend <= 0.991f || m.phase_blend >= 1.009f || m.coherence_floor < 0.999f || m.blend_limit < 0.999f ||
           m.phase_ramp_low || m.level_spread < 0.99f || m.level_spread > 1.01f || std::abs(m.width) >= 0.01f;
}

ChainSwitches derive_switches(const ChainSettings& s, const StGenFlags& flags, const FrameworkGeometry& geometry,
                              const EncoderSettings& encoder) {
    const OutputKindSettings& kind = s.output_kind;
    const bool carriers = flags.pilot || flags.rds;
    const bool shelf = flags.left_right && kind.shelf_emphasis;
    const bool emphasis = flags.receiver_emphasis || shelf || flags.own_emphasis;
    const bool long_frames = s.frame_order > kLongFrames;

    ChainSwitches on;
    on.rotate_before_dynamics = s.rotator.on && s.rotator.before_dynamics && long_frames;
    on.rotate_behind_dynamics = s.rotator.on && !s.rotator.before_dynamics && long_frames;
    on.pre_filter = s.lowpass.main_on && s.lowpass.pre_filter_on;

    on.low_pass_hz = low_pass_hz(s, flags);
    on.output_low_pass =
        (kind.composite && s.lowpass.composite_valid) || (flags.left_right && s.lowpass.left_right_valid);
    on.second_low_pass = s.lowpass.main_on && s.lowpass.high_pass_hz > 1 && s.lowpass.second_on && long_frames;
    on.clean_up_low_pass = s.lowpass.clean_up == LowPassSettings::kLongFrames
                               ? long_frames
                               : s.lowpass.clean_up == LowPassSettings::kAlways;
    on.protect_bass = s.clipper_on && s.bass.on;
    on.clean_up = on.protect_bass || s.multiband().wants_incoming_copy();

    on.limit_power = kind.composite && s.mpx_power.on;
    on.power_minds_emphasis = (kind.composite || flags.own_emphasis) && emphasis;
    on.programme_share = flags.programme_share;

    on.emphasis = (kind.composite || flags.left_right || flags.own_emphasis) && emphasis;
    on.receiver_emphasis = flags.receiver_emphasis;
    on.shelf_emphasis = shelf;
    on.own_emphasis = flags.own_emphasis;
    on.clipper_emphasis = kind.clipper_emphasis_us > 0 && (s.clipper_on || s.composite.on) && !carriers;

    on.early_image = flags.left_right && kind.early_image;
    const bool changes_phases = shapes_image(s.multipath);
    on.clean_early_image = s.multipath.active && changes_phases && !s.multipath.late;
    on.image = s.phase_correction.on || s.multipath.on;
    on.drive = s.clipper_drive * (flags.clips_composite ? s.composite_drive : 1);

    on.left_right = flags.left_right;
    on.sum_and_difference = flags.left_right && kind.clip_sum_and_difference && !kind.early_image;
    on.composite = flags.clips_composite;
    on.assist_threads = s.assist_threads && s.frame_order > kFramesToShare;

    const bool is_oversampled = geometry.output_factor == 4;
    if (kind.composite && is_oversampled && carriers && s.composite.gain > 1.01f) on.peak_gain = s.composite.gain;
    on.oversample_peaks = geometry.input_factor > 1 || (kind.composite && on.peak_gain == 1) || s.oversample_always;
    on.oversample_clipper = geometry.input_factor > 1 || kind.composite || kind.left_right || s.oversample_always;
    on.rf_mask = kind.composite && s.mode.full_clipper && s.clipper_on &&
                 (flags.clips_composite || kind.mask_left_right) && minds_rf_mask(s);
    on.clip_dc = s.clip_dc || (flags.left_right && s.clip_left_right_dc);
    if (!flags.clips_composite) {
        on.clip_level = kind.composite && carriers ? flags.programme_share * on.peak_gain : kind.left_right_level;
    }
    on.carriers = 0.01f * std::hypot(encoder.pilot_level, encoder.rds_level);

    const bool uneven = (kind.left_right || (kind.composite && kind.uneven_composite)) && kind.uneven_peaks;
    if (uneven && !flags.clips_composite) {
        (kind.headroom_below ? on.ceiling_negative : on.ceiling_positive) = std::max(1.0f, kind.headroom);
        on.output_gain = kind.headroom_gain;
    }
    on.keep_dry = (flags.receiver_emphasis && !carriers && !kind.always_composite) || (shelf && !kind.keep_emphasis);
    on.output_filter = on.keep_dry || flags.own_emphasis;
    return on;
}

// The power limiter has to see the pre-emphasis, which an output filter may take back for the transmitter to add again.
MeteredSignal metered_signal(const BlockSettings& block) {
    if (!block.switches.limit_power) return MeteredSignal::none;
    if (!block.output_on || block.switches.keep_dry) return MeteredSignal::dry;
    return block.encoder_on ? MeteredSignal::composite : MeteredSignal::output;
}

// The budget, less what pilot and RDS take of it where the limiter doesn't see them.
void set_power_budget(const StGenFlags& flags, const FrameworkGeometry& geometry, BlockSettings& block) {
    const float carriers = kPerPercentRms * std::hypot(flags.pilot ? block.encoder.pilot_level : 0,
                                                       flags.rds ? block.encoder.rds_level : 0);
    const float programme = std::sqrt(std::max(0.0f, kPowerReference * kPowerReference - carriers * carriers));
    MpxPowerSettings& power = block.settings.mpx_power;
    power.threshold_scale = programme / block.synthesis_level;
    power.reference = block.metered == MeteredSignal::dry ? power.threshold_scale : kPowerReference;
    const int factor = block.metered == MeteredSignal::dry ? geometry.input_factor : geometry.output_factor;
    power.output_rate = geometry.decimated.rate * static_cast<float>(factor);
}

}  // namespace

StGenFlags StGen_DeriveFlags(const StGenSettings& settings, const IdleWishes& wishes) {
    const ChainSettings& s = settings.chain;
    const OutputKindSettings& kind = s.output_kind;
    StGenFlags flags;
    flags.left_right = kind.left_right && !kind.composite;
    flags.link_active = wishes.link && wishes.link->IsWanted() && kind.composite;
    flags.output_active = flags.link_active || (wishes.output_wanted && (kind.composite || flags.left_right));
    flags.output_factor = kind.composite && flags.output_active ? StGen_CompositeFactor(wishes.input_rate) : 1;
    const float output_rate = wishes.input_rate * static_cast<float>(flags.output_factor);
    flags.pilot = kind.composite && kind.pilot;
    flags.rds = kind.composite && s.mode.rds_on && !(kind.pilot && kind.rds_in_pilot_share);
    flags.rds_injected = flags.rds && output_rate >= kLowestCompositeRate;
    flags.receiver_emphasis = kind.composite && s.pre_emphasis.mode != EmphasisSettings::kNone;
    flags.own_emphasis = !kind.left_right && !kind.composite && kind.own_emphasis_us > 0;
    flags.clips_composite = flags.pilot && s.clipper_on && output_rate >= kLowestCompositeRate && kind.clip_composite;

    float taken = 0;  // percent
    if (flags.rds_injected) taken += s.mode.rds_level;
    if (flags.pilot && !s.mode.mono && output_rate >= kPilotRate) taken += s.mode.pilot_level;
    if (flags.output_active && kind.subcarriers_on && output_rate >= kSubcarrierRate) {
        taken += kind.subcarrier_levels[0] + kind.subcarrier_levels[1];
    }
    if (kind.composite) flags.programme_share = 1 - 0.01f * taken;
    return flags;
}

bool StGen_AsksForIdle(const StGenSettings& settings, const IdleWishes& wishes, const FrameworkGeometry& geometry) {
    const ChainIdleSettings& chain = settings.chain;
    const ClipIdleSettings& clipper = settings.chain.clip;
    return chain != ChainIdleSettings{} || clipper != ClipIdleSettings{} || !wishes.output_wanted || wishes.link ||
           geometry.output_factor != 4;
}

void StGen_PlanIdle(const StGenSettings& settings, const IdleWishes& wishes, FrameworkGeometry& geometry,
                    BlockSettings& block) {
    const ChainSettings& s = settings.chain;
    const StGenFlags flags = StGen_DeriveFlags(settings, wishes);
    const OutputKindSettings& kind = s.output_kind;
    geometry = StGen_PlanRates(wishes.input_rate, flags.output_factor, chain_rate_wanted(s, flags, wishes.input_rate),
                               s.frame_order);
    geometry.wide = kind.sideband_shaping_on && kind.sideband_shaping != 0;

    block.encoder_on = kind.composite && geometry.output_factor == 4;
    block.encoder.rds_enabled = flags.rds_injected && block.encoder_on;
    block.encoder.mask_on = kind.composite && s.mode.full_clipper && minds_rf_mask(s);
    block.encoder.pilot_enabled = flags.pilot && block.encoder_on;
    block.encoder.rotate_allowed = flags.clips_composite;
    block.encoder.mask_alt = kind.short_rf_mask;
    block.encoder.shapes_sidebands = geometry.wide && flags.clips_composite;
    block.encoder.shaping_mode = kind.sideband_shaping;

    block.switches = derive_switches(s, flags, geometry, block.encoder);
    if (flags.receiver_emphasis) block.settings.output_filter.mode = s.pre_emphasis.mode;  // they take it back
    block.output_on = flags.output_active;
    block.synthesis_level = flags.clips_composite ? 1 : flags.programme_share;
    block.metered = metered_signal(block);
    set_power_budget(flags, geometry, block);
    block.feed_gain = s.feed_gain;
    block.correct_output = s.test_signal.on;
    block.output_emphasis_us = kind.output_emphasis_us;
}
