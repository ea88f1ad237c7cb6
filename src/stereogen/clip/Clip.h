#pragma once

#include <array>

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
class Clip {
public:
    // What the chain lends for a block.
    struct Run {
        const ChainBlockRecord& record;
        ClipMemory& memory;
        StereoEncoder& encoder;
    };

    explicit Clip(const GeneratorClipSettings& settings) : settings_(settings) {}

    void multicore_process(const Run& run, float* rows);

    // Takes out of the audio what its spectrum has more than the reference's.
    void spectral_pass(const ChainBlockRecord& block, float* audio, const float* reference,
                       const ReferenceLimiter::Options& options);

    // Set by the chain before every call.
    float top_frequency = 100000;                                   // Hz; what the clipping makes above is taken out
    EmphasisSettings::Mode pre_emphasis = EmphasisSettings::kNone;  // that the channels have

    // Statistics of each channel since the reader set stat_restart. Read them between blocks.
    float stat_low[2] = {1, 1}, stat_high[2] = {0, 0};  // ceiling of the bass
    float stat_shown[2] = {1, 1};                       // reduction of the last block
    bool stat_restart[2] = {true, true};

    const ClipCore& engine(int channel) const { return engines_[channel]; }
    const float* high_frequency_edge() const { return edge_; }  // by bin; see ClipContext

protected:
    // The steps of multicore_process around the composite clipper.
    void shape_input(const ChainBlockRecord& block, const ChannelPair& channels);
    ClipCoreSettings engine_settings(float carriers) const;
    void begin_engine(int channel, const ClipCoreSettings& settings, const ChainBlockRecord& record,
                      ClipMemory& memory);
    void end_block(const ChannelPair& channels);

    const GeneratorClipSettings& settings_;
    std::array<ClipCore, 2> engines_;

private:
    void update_curves(const ChainBlockRecord& block);
    void keep_statistics();

    InputTone tone_;
    MpxClipper mpx_clipper_{engines_};
    ReferenceLimiter reference_limiter_;

    EmphasisSettings emphasis_;
    EmphasisFilter4k weighting_{true, emphasis_};  // its gains are high in the mids and low in the bass
    EqCurve::Cache edge_cache_;
    BinArray edge_;  // the distortion that high_frequency_edge allows on top, by bin
};
