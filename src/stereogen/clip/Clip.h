#pragma once

#include <array>

#include "stereogen/clip/ClipLevels.h"
#include "stereogen/clip/ClipMemory.h"
#include "stereogen/clip/InputTone.h"
#include "stereogen/clip/engine/ClipCore.h"
#include "stereogen/clip/engine/masks/ReferenceLimiter.h"
#include "stereogen/clip/schedule/MpxClipper.h"
#include "stereogen/modules/filters/EmphasisFilter.h"
#include "stereogen/settings/GeneratorClipSettings.h"

struct ChainBlockRecord;

// The final clipper. It has a clip engine (engine/) for each channel, and the composite clipper (schedule/, composite/,
// rf/) that works with both. This class hands them their settings and keeps the meters.
//
// Channels are planar, ScratchPool::kRowFloats apart, and are processed in place.
//
// Its tables and factors, and the settings under "Tuning", are set to suit each other and follow from no formula. Tests
// tell that the sound has changed, but not whether it is better. So before you change such a number, record the
// composite of voices, dense music and deep bass (run.sh --record), and again after it. Receive both
// (devtools/receiver), and compare them by ear at the same loudness.
class Clip {
public:
    // What the chain lends for a block.
    struct Run {
        const ChainBlockRecord& record;
        ClipMemory& memory;
        StereoEncoder& encoder;
    };

    explicit Clip(const GeneratorClipSettings& settings) : settings_(settings) {}

    void multicore_process(const Run& run, float* rows);  // all of it, on the calling thread

    // Takes out of the audio what its spectrum has more than the reference's.
    void spectral_pass(const ChainBlockRecord& block, float* audio, const float* reference,
                       const ReferenceLimiter::Options& options);

    // Set by the chain before every call.
    float top_frequency = 100000;                                   // Hz; what the clipping makes above is taken out
    EmphasisSettings::Mode pre_emphasis = EmphasisSettings::kNone;  // that the channels have

    StGenClipLevels TakeLevels();  // between blocks

    const ClipCore& engine(int channel) const { return engines_[channel]; }
    const float* high_frequency_edge() const { return edge_; }  // by bin; see ClipContext

protected:
    // The steps of multicore_process around the composite clipper, which IdleClip takes too.
    void shape_input(const ChainBlockRecord& block, const ChannelPair& channels);
    ClipCoreSettings engine_settings(float carriers, bool all_soft_passes) const;
    void begin_engine(int channel, const ClipCoreSettings& settings, const ChainBlockRecord& record,
                      ClipMemory& memory);
    void end_block(const ChannelPair& channels);

    const GeneratorClipSettings& settings_;
    std::array<ClipCore, 2> engines_;

private:
    void update_curves(const ChainBlockRecord& block);
    void update_levels();

    InputTone tone_;
    MpxClipper mpx_clipper_{engines_};
    ReferenceLimiter reference_limiter_;

    EmphasisSettings emphasis_;
    EmphasisFilter4k weighting_{true, emphasis_};  // its gains are the mid_weights of ClipContext
    EqCurve::Cache edge_cache_;
    BinArray edge_;  // the distortion that high_frequency_edge allows on top, by bin

    StGenClipLevels levels_;
    bool restart_levels_ = true;
};
