#include "stereogen/settings/ChainSettings.h"

#include <initializer_list>

#include "stereogen/settings/multiband/MultibandSettings.h"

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
EqCurve flat(const EqCurve& before, EqCurve fresh) {
    fresh.grid_version = before.grid_version;
    fresh.clear();
    return fresh;
}

EmphasisSettings emphasis_defaults(const EmphasisSettings& before) {
    EmphasisSettings fresh;
    fresh.curve = flat(before.curve, fresh.curve);
    return fresh;
}

GeneratorClipSettings clip_defaults(const GeneratorClipSettings& before) {
    GeneratorClipSettings fresh;
    fresh.high_frequency_edge = flat(before.high_frequency_edge, fresh.high_frequency_edge);
    fresh.tail_iterations = before.tail_iterations;
    fresh.output_difference = before.output_difference;
    fresh.multiband_first = before.multiband_first;
    return fresh;
}

}  // namespace

void ModeSettings::reset(bool full) {
    if (full) {
        *this = {};
    } else {
        mpxOn = altOutput = false;
    }
}

ChainSettings::ChainSettings() : multiband_(MultibandSettings::defaults()) {}

MultibandSettings& ChainSettings::edit_multiband() {
    const auto own = std::make_shared<MultibandSettings>(*multiband_);
    multiband_ = own;
    return *own;
}

void ChainSettings::reset(bool full) {
    multipath = multipath_defaults(multipath);
    rotator = {};
    lowpass = {};
    for (EmphasisSettings* emphasis : {&side, &output, &deemphasis, &output_stage}) {
        *emphasis = emphasis_defaults(*emphasis);
    }
    bass = {};
    clip = clip_defaults(clip);
    composite = {};
    mpx_power = {};
    test_signal = {};
    mode.reset(full);
    lowpass_direct = false;
    multiband_ = MultibandSettings::defaults();
}
