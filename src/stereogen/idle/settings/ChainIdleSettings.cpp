#include "stereogen/idle/settings/multiband/MultibandSettings.h"
#include "stereogen/settings/ChainSettings.h"

namespace {

// The gains follow the group's preset, which stays.
MultipathSettings multipath_defaults(const MultipathSettings& before) {
    MultipathSettings fresh;
    fresh.mode = before.mode;
    switch (before.mode) {
        case 0:
            break;
        case 1:
            fresh.phase_blend = fresh.level_spread = 0;
            break;
        case 2:
            fresh.coherence_floor = 1.0f / 3.0f;
            break;
        default:  // gains of its own
            fresh.phase_blend = before.phase_blend;
            fresh.level_spread = before.level_spread;
            fresh.coherence_floor = before.coherence_floor;
    }
    return fresh;
}

// Tables made from the curve must not be taken for current ones afterwards.
void flatten(EqCurve& fresh, const EqCurve& before) {
    fresh.grid_version = before.grid_version;
    fresh.clear();
}

}  // namespace

const MultibandSettings& ChainIdleSettings::multiband() const {
    return multiband_ ? *multiband_ : *MultibandSettings::defaults();
}

MultibandSettings& ChainIdleSettings::edit_multiband() {
    const auto own = std::make_shared<MultibandSettings>(multiband());
    multiband_ = own;
    return *own;
}

void ChainSettings::reset(bool full) {
    ChainSettings fresh;
    fresh.multipath = multipath_defaults(multipath);
    for (const auto emphasis :
         {&ChainSettings::output_filter, &ChainSettings::deemphasis, &ChainSettings::output_stage}) {
        (fresh.*emphasis).mode = (this->*emphasis).mode;
        flatten((fresh.*emphasis).curve, (this->*emphasis).curve);
    }
    flatten(fresh.pre_emphasis.curve, pre_emphasis.curve);
    flatten(fresh.clip.high_frequency_edge, clip.high_frequency_edge);
    fresh.clip.tail_iterations = clip.tail_iterations;
    fresh.clip.output_difference = clip.output_difference;
    fresh.clip.multiband_first = clip.multiband_first;
    fresh.assist_threads = assist_threads;
    fresh.lower_chain_rate = lower_chain_rate;
    fresh.follow_low_pass = follow_low_pass;
    fresh.bandwidth_hz = bandwidth_hz;
    fresh.output_kind.uneven_composite = output_kind.uneven_composite;
    if (!full) {
        fresh.mode = mode;
        fresh.pre_emphasis.mode = pre_emphasis.mode;
        fresh.mpx_power.on = mpx_power.on;
        fresh.composite_drive = composite_drive;
        fresh.test_signal = test_signal;
        fresh.output_kind = output_kind;
        fresh.output_kind.composite = fresh.output_kind.left_right = false;
        fresh.output_kind.own_emphasis_us = fresh.output_kind.clipper_emphasis_us = 0;
    }
    *this = fresh;
}
