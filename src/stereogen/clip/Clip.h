#pragma once

#include <array>

#include "stereogen/clip/ClipMemory.h"
#include "stereogen/clip/InputTone.h"
#include "stereogen/clip/StereoDifferenceLimiter.h"
#include "stereogen/clip/engine/ClipCore.h"
#include "stereogen/clip/engine/masks/ReferenceLimiter.h"
#include "stereogen/clip/schedule/MpxClipper.h"
#include "stereogen/modules/filters/EmphasisFilter.h"
#include "stereogen/settings/GeneratorClipSettings.h"

class FrameworkWorkerRecord;
struct ChainBlockRecord;

// The final clipper. It runs a clip engine (engine/) for each channel and, for a stereo composite, the composite
// clipper (schedule/, composite/, rf/) that takes over from them. This class hands them their settings and keeps the
// meters.
//
// Channels are planar, ScratchPool::kRowFloats apart, and are processed in place.
class Clip {
public:
    // What the chain lends for a block.
    struct Run {
        const ChainBlockRecord& record;
        ClipMemory& memory;
        StereoEncoder* encoder = nullptr;            // with one the composite is clipped
        FrameworkWorkerRecord* assistant = nullptr;  // takes the second channel, or half the block
        bool oversample = true;
    };

    explicit Clip(const GeneratorClipSettings& settings) : settings_(settings) {}

    void multicore_process(const Run& run, float* channels);

    // Takes out of the audio what its spectrum has more than the reference's.
    void spectral_pass(const ChainBlockRecord& block, float* audio, const float* reference,
                       const ReferenceLimiter::Options& options);

    // Set by the chain before every call.
    bool engine_flag = false;   // limit DC too
    float blend = 0;            // room for pilot and RDS in the bass levels
    bool stereo_limit = false;  // mind the RF mask; without composite, by limiting the stereo difference
    float stereo_limit_gain = 1;
    bool mode_enable = false;        // there is pre-emphasis
    bool full_passes = false;        // and the receiver takes it back
    bool unity_ceiling_ch1 = false;  // the second channel ignores the next two
    float ceiling_positive = 1, ceiling_negative = 1;
    bool top_frequency_on = false;
    float top_frequency = 0;       // Hz
    bool emphasis_divide = false;  // the channels have the pre-emphasis of emphasis_mode
    EmphasisSettings::Mode emphasis_mode = EmphasisSettings::k50us;
    bool reduced = false;  // less effort

    ClipObserver* observer = nullptr;  // for developers

    // Statistics of each channel since the reader set stat_restart. Read them between blocks.
    float stat_low[2] = {1, 1}, stat_high[2] = {0, 0};  // ceiling of the bass
    float stat_shown[2] = {1, 1};                       // reduction of the last block
    bool stat_restart[2] = {true, true};

    const ClipCore& engine(int channel) const { return engines_[channel]; }
    const float* curve() const { return curve_; }  // by bin: the distortion that high_frequency_edge allows on top

private:
    void update_curves(const ChainBlockRecord& block);
    ClipCoreSettings engine_settings(bool composite) const;
    int trial_mode() const;
    void begin_block(const Run& run);
    bool run_engines(const Run& run, const ChannelPair& channels);
    void keep_statistics();

    const GeneratorClipSettings& settings_;
    InputTone tone_;
    std::array<ClipCore, 2> engines_;
    MpxClipper mpx_clipper_{engines_};
    StereoDifferenceLimiter difference_limiter_;
    ReferenceLimiter reference_limiter_;

    EmphasisSettings emphasis_;
    EmphasisFilter4k weighting_{true, emphasis_};  // its gains are high in the mids and low in the bass
    EqCurve::Cache curve_cache_;
    BinArray curve_;
};
