#include "stereogen/feed/StGenPlan.h"

#include <algorithm>
#include <cmath>

#include "stereogen/settings/multiband/MultibandSettings.h"

namespace {

constexpr float kCompositeRate = 120000;   // lowest that carries RDS
constexpr float kPilotRate = 38000;        // lowest that carries the pilot
constexpr float kSubcarrierRate = 150000;  // lowest that carries further subcarriers
constexpr float kDecimatedBelow = 63000;
constexpr float kLinkChainRate = 38400;  // a link carries four times this, or four times the input's rate
constexpr int kLongFrames = 10;          // orders above this one
constexpr int kSubcarriersOn = 4;

// The level of a tone of 19 kHz deviation: that is the power which the composite may have.
constexpr float kPowerReference = 5869.854f;
constexpr float kPerPercentRms = 327.68f * 0.70710677f;

bool effort_locked(const StGenSettings& s) {
    return s.levelLock && s.levelLockB;
}

float low_pass_hz(const StGenSettings& s, const StGenFlags& flags) {
    const BandFilterSettings& low_pass = s.chain.lowpass;
    if (s.chain.mode.mpxOn && low_pass.alt1_valid) return low_pass.alt1_hz;
    if (flags.altActive && low_pass.alt2_valid) return low_pass.alt2_hz;
    return s.lowpassOn ? low_pass.cut_off_hz : 100000;
}

// Twice the bandwidth that the chain must have.
float rate_for_bandwidth(const StGenSettings& s, const StGenFlags& flags) {
    const ModeSettings& mode = s.chain.mode;
    if (!s.autoBandwidth) return 2 * s.fixedBandwidth;
    const bool masked = flags.compositeActive && (mode.testMode || mode.bandFlagB) && !effort_locked(s);
    return 2 * std::max(masked ? 19200.0f : 16000.0f, low_pass_hz(s, flags) + 1000);
}

float chain_rate_wanted(const StGenSettings& s, const StGenFlags& flags, float input_rate) {
    const float needed = rate_for_bandwidth(s, flags);
    if (!flags.linkActive) return needed;
    return needed <= kLinkChainRate ? kLinkChainRate : input_rate;
}

bool shapes_image(const MultipathSettings& m) {
    return m.phase_blend <= 0.991f || m.phase_blend >= 1.009f || m.coherence_floor < 0.999f || m.blend_limit < 0.999f ||
           m.phase_ramp_low || m.level_spread < 0.99f || m.level_spread > 1.01f || std::abs(m.width) >= 0.01f;
}

// The power limiter has to see the pre-emphasis, which an output filter may take back for the transmitter to add again.
MeteredSignal metered_signal(const BlockSettings& block) {
    if (!block.switches.bs412_on) return MeteredSignal::none;
    if (!block.output_on || block.switches.output_filter_keep_dry) return MeteredSignal::dry;
    return block.encoder_on ? MeteredSignal::composite : MeteredSignal::output;
}

// The budget, less what pilot and RDS take of it where the limiter doesn't see them.
void set_power_budget(const StGenFlags& flags, const FrameworkGeometry& geometry, BlockSettings& block) {
    const float carriers = kPerPercentRms * std::hypot(flags.pilotActive ? block.encoder.pilot_level : 0,
                                                       flags.rdsActive ? block.encoder.rds_level : 0);
    const float programme = std::sqrt(std::max(0.0f, kPowerReference * kPowerReference - carriers * carriers));
    MpxPowerSettings& power = block.settings.mpx_power;
    power.threshold_scale = programme / block.synthesis_level;
    power.reference = block.metered == MeteredSignal::dry ? power.threshold_scale : kPowerReference;
    const int factor = block.metered == MeteredSignal::dry ? geometry.input_factor : geometry.output_factor;
    power.output_rate = geometry.decimated.rate * static_cast<float>(factor);
}

bool is_oversampled(const FrameworkGeometry& geometry) {
    return geometry.output_factor == 4;
}

float audible_pilot_level(const ModeSettings& mode) {
    return mode.mono ? 0 : mode.pilotLevel;
}

// Factor that brings the input to the rate of a composite; 1 when 2 and 4 don't.
int composite_oversampling(float rate) {
    if (rate >= kCompositeRate) return 1;
    if (2 * rate >= kCompositeRate) return 2;
    return 4 * rate >= kCompositeRate ? 4 : 1;
}

ChainSwitches derive_switches(const StGenSettings& s, const StGenFlags& flags, const FrameworkGeometry& geometry) {
    const ModeSettings& mode = s.chain.mode;
    const bool composite = flags.compositeActive, alt = flags.altActive;
    const bool carriers = flags.pilotActive || flags.rdsActive;
    const bool alt_equalised = alt && mode.altEqFlag;
    const bool emphasis = flags.demodClip || alt_equalised || flags.levelOutput;
    const bool long_frames = s.frameOrder > kLongFrames;

    ChainSwitches on;
    on.input_gain = s.gainA;
    on.phase_rotator_on = s.chain.rotator.on && s.switchP && long_frames;
    on.rotator_late_on = s.chain.rotator.on && !s.switchP && long_frames;
    on.pre_filter_on = s.lowpassOn && s.preFilterWithLowpass;

    on.lowpass_on = on.end_filter_on = s.lowpassOn;
    on.lowpass_alt1_on = mode.mpxOn;
    on.lowpass_alt2_on = alt;
    on.lowpass_copy_on = s.stageMode == 0 ? long_frames : s.stageMode == 1;
    on.bass_protect_on = s.compositeGate && s.chain.bass.on;
    on.copy_triggers = on.bass_protect_on || s.chain.multiband().wants_incoming_copy();
    on.lp_slope_a = s.stageOnA;
    on.lp_slope_c = s.stageFlagB;
    on.lp_copy_filter_on = s.lowpassOn && s.chain.lowpass.high_pass_hz > 1 && s.stageFlagA && long_frames;
    on.lp_copy_filter_direct = s.chain.lowpass_direct;

    on.bs412_on = mode.mpxOn && mode.bs412On;
    on.bs412_variant = (mode.mpxOn || flags.levelOutput) && emphasis;
    on.bs412_composite_share = 1 / flags.compositeShare;
    on.bass_protect_drive = (s.levelTrim + 1) * (composite ? mode.compositeTrim : 1) * s.trimFactor - 1;

    on.side_eq_on = (mode.mpxOn || alt || flags.levelOutput) && emphasis;
    on.eq_bypass_mode = flags.demodClip;
    on.eq_mode_b = alt_equalised;
    on.eq_mode_a = flags.levelOutput;
    on.eq_hold = s.levelValue;
    on.eq_sum_on = mode.eqSumOn;
    on.alt_eq_on = s.levelAuxOn && (s.compositeGate || s.chain.composite.on) && !carriers;
    on.alt_eq_hold = s.levelAuxValue;

    on.stereo_pre_on = alt && mode.altFlagC;
    const MultipathSettings& image = s.chain.multipath;
    on.stereo_pre_copy = image.active && shapes_image(image);
    on.stereo_pre_nocopy = image.active && image.late && (std::abs(image.rotation) >= 0.01f || on.stereo_pre_copy);
    on.multipath_pre_on = image.align_on;
    on.multipath_on = s.compositeGate;
    on.multipath_gain = s.gainD;
    on.ms_double_on = alt && mode.altMsFlag;
    on.ms_sum_diff_on = on.ms_double_on && !mode.altFlagC;

    on.composite_on = s.chain.composite.on;
    on.composite_mix = 1 - flags.compositeShare;
    on.composite_pre_gain = s.compositeScale;
    on.composite_pre_gain_on = mode.mpxOn && is_oversampled(geometry) && carriers && s.compositeScale > 1.01f;
    on.composite_shaping = geometry.input_factor > 1 || (mode.mpxOn && !on.composite_pre_gain_on) || s.flagZ;

    on.clip_composite_mode = composite;
    on.clip_composite_on = geometry.input_factor > 1 || mode.mpxOn || mode.altOutput || s.flagZ;
    on.clip_multicore_on = s.multiCoreOk && s.frameOrder > 8;
    on.clip_trim_a =
        mode.mpxOn && mode.testMode && s.compositeGate && (composite || mode.compositeVariant) && !effort_locked(s);
    on.clip_trim_b = flags.levelOutput || flags.demodClip;
    on.clip_drive = s.flagX || (alt && s.flagY);
    if (composite) {
        on.clip_hold = 1;
    } else if (mode.mpxOn && carriers) {
        on.clip_hold = flags.compositeShare * (on.composite_pre_gain_on ? s.compositeScale : 1);
    } else {
        on.clip_hold = mode.altLevel;
    }
    on.clip_reference = 0.01f * std::hypot(audible_pilot_level(mode), mode.rdsLevel);
    on.level_module_lock = s.levelLock;

    // One polarity may go further than the other.
    const bool uneven = (mode.altOutput || (mode.mpxOn && s.gateB)) && mode.altOutputB;
    if (uneven && !composite) {
        (mode.altFlag ? on.wr : on.wl) = std::max(1.0f, mode.altHeadroom);
        on.output_gain = mode.altGain;
    }
    on.output_filter_keep_dry =
        (flags.demodClip && !carriers && !mode.altMonoFlag) || (alt_equalised && !mode.altKeepFlag);
    on.output_filter_on = on.output_filter_keep_dry || flags.levelOutput;
    return on;
}

}  // namespace

StGenFlags StGen_DeriveFlags(const StGenSettings& s, float inputRate, bool outputWanted, bool linkWanted) {
    const ModeSettings& mode = s.chain.mode;
    StGenFlags flags;
    flags.altActive = mode.altOutput && !mode.mpxOn;
    flags.linkActive = linkWanted && mode.mpxOn;
    flags.outputActive = flags.linkActive || (outputWanted && (mode.mpxOn || flags.altActive));
    flags.outputRate = mode.mpxOn && flags.outputActive
                           ? inputRate * static_cast<float>(composite_oversampling(inputRate))
                           : inputRate;
    flags.pilotActive = mode.mpxOn && mode.pilotOn;
    flags.rdsActive = mode.mpxOn && mode.rdsOn && !(mode.pilotOn && mode.rdsOnPilot);
    flags.rdsInjected = flags.rdsActive && flags.outputRate >= kCompositeRate;
    flags.demodClip = mode.mpxOn && mode.demodClipOn && s.chain.side.mode >= 0;
    flags.levelOutput = !mode.altOutput && !mode.mpxOn && s.levelOn && s.levelValue > 0;

    const bool more_than_audio = mode.altMonoFlag || flags.pilotActive || flags.rdsActive;
    flags.compositeActive = flags.pilotActive && (more_than_audio || !flags.demodClip) && s.compositeGate &&
                            flags.outputRate >= kCompositeRate && mode.compositeClipFlag;

    float taken = 0;  // percent
    if (flags.rdsInjected) taken += mode.rdsLevel;
    if (flags.pilotActive && !mode.mono && flags.outputRate >= kPilotRate) taken += mode.pilotLevel;
    if (flags.outputActive && s.scaSourceMode == kSubcarriersOn && flags.outputRate >= kSubcarrierRate) {
        taken += (s.scaOn1 ? s.scaLevel1 : 0) + (s.scaOn2 ? s.scaLevel2 : 0);
    }
    if (mode.mpxOn) flags.compositeShare = 1 - 0.01f * taken;
    return flags;
}

FrameworkGeometry StGen_PlanRates(const StGenSettings& s, const StGenFlags& flags, float inputRate) {
    FrameworkGeometry g;
    g.order = s.frameOrder;
    while (inputRate / static_cast<float>(g.input_factor) >= kDecimatedBelow && g.input_factor < 4) {
        g.input_factor *= 2;
    }
    const int oversampling = static_cast<int>(flags.outputRate / inputRate);
    g.output_factor = std::min(g.input_factor * oversampling, 4);

    const int length = 1 << g.order;
    const float rate = inputRate / static_cast<float>(g.input_factor);
    g.chain = {length, length / 2, rate};
    g.decimated = g.chain;
    if (s.bandLimitOn) {
        // The chain's frame covers the same time as a frame of the input, whose length must be a whole multiple of 32.
        const auto whole_rate = static_cast<int64_t>(rate);
        const int64_t samples = length * whole_rate;
        auto chain_rate = static_cast<int64_t>(std::max(chain_rate_wanted(s, flags, inputRate), rate * 2 / 3));
        while (chain_rate < whole_rate && (samples % chain_rate != 0 || samples / chain_rate % 32 != 0)) ++chain_rate;
        if (chain_rate < whole_rate) {
            g.chain.rate = static_cast<float>(chain_rate);
            g.decimated.length = static_cast<int>(samples / chain_rate);
            g.decimated.overlap = g.decimated.length / 2;
        }
    }
    g.wide = s.chain.mode.shapingOn && s.chain.mode.shapingMode != 0;
    return g;
}

void StGen_TransferSettings(const StGenSettings& s, const StGenFlags& flags, const FrameworkGeometry& geometry,
                            BlockSettings& block) {
    const ModeSettings& mode = s.chain.mode;
    const bool composite = flags.compositeActive;
    block.switches = derive_switches(s, flags, geometry);
    block.settings = s.chain;
    block.settings.lowpass.hp_on = mode.hpfOn;
    if (flags.demodClip) block.settings.output.mode = s.chain.side.mode;  // the output filters take that emphasis back

    block.encoder_on = mode.mpxOn && is_oversampled(geometry);
    block.encoder = {.pilot_level = audible_pilot_level(mode),
                     .rds_level = mode.rdsLevel,
                     .shaping_allowed = geometry.wide,
                     .mask_alt = mode.bandFlagB,
                     .shaping_mode = mode.shapingMode,
                     .mask_on = mode.mpxOn && mode.testMode && !effort_locked(s),
                     .pilot_enabled = flags.pilotActive,
                     .rds_enabled = flags.rdsInjected,
                     .shaping_on = composite,
                     .rotate_allowed = composite,
                     .composite_on = block.encoder_on && (composite || flags.pilotActive),
                     .mono = mode.mono,
                     .keep_subcarrier = mode.inputFlag2};
    block.output_on = flags.outputActive;
    block.synthesis_level = composite ? 1 : flags.compositeShare;
    block.metered = metered_signal(block);
    set_power_budget(flags, geometry, block);
    block.feed_gain = s.gainB;
    block.correct_output = s.shapeOn;
    block.output_emphasis = s.shapeFlag && s.shapeValue > 0;
    block.output_emphasis_us = s.shapeValue;
    block.affinity = s.affinity;
}
