#pragma once

#include "stereogen/clip/engine/bands/BandCombiner.h"
#include "stereogen/clip/engine/bands/BassAnalyser.h"
#include "stereogen/clip/engine/bands/IntermodulationMeter.h"
#include "stereogen/clip/engine/passes/PassBlender.h"
#include "stereogen/clip/engine/passes/PassCleanup.h"
#include "stereogen/clip/engine/passes/PreClipper.h"

// The clip engine of one channel: the tools that bring a block under its ceiling with distortion that hides under the
// programme. MpxClipper works with those of left and right.
//
// The unclipped block sets the spectrum that the result may have (masks/). Bass, mid-bass, mids and treble are clipped
// apart, so that they don't modulate each other (bands/). Then the whole block is clipped (clippers/) and pulled back
// under the allowed spectrum, over and over, until it meets both limits (passes/).
//
// Blocks are windowed and have 256 to 4096 samples. An engine is used by one thread at a time, owns all its work memory
// and allocates nothing after it is built. What it remembers between blocks is in the ClipCoreMemory that it is given.
class ClipCore {
    ClipContext context_{.settings = settings};  // first, since all the tools are built on it

public:
    struct Binding {
        const ChainBlockRecord& record;              // with full window masks
        ClipCoreMemory& memory;                      // of this channel
        const float* high_frequency_edge = nullptr;  // see ClipContext
        const float* mid_weights = nullptr;
    };

    ClipCore() = default;
    ClipCore(const ClipCore&) = delete;
    ClipCore& operator=(const ClipCore&) = delete;

    ClipCoreSettings settings;  // stays as it is during a block

    void begin_block(const Binding& binding);

    // Input is the block to clip, reference the same before the processing that drove it up. The input goes into pass
    // buffer 0, where the next steps work.
    void analyse_block(const float* input, const float* reference);
    void preclip_block(float mid_rise_hz);  // see PreClipper
    void read_output(float* output, int buffer);

    float output_level_ratio() const { return output_level_ratio_; }  // RMS of the last output against its reference
    const ClipContext& context() const { return context_; }
    const BlockFormat& format() const { return context_.format; }
    const float* ceiling() const { return context_.ceiling; }

    CeilingClipper clipper{context_};
    AllowedSpectrum masks{context_};
    SegmentLimiter segments{context_};
    MaskAnalyser analyser{context_, masks};
    Maskers maskers{context_, analyser};
    ClipBands bands{context_};
    BassAnalyser bass{context_, clipper, bands};
    IntermodulationMeter intermodulation{context_, clipper, bands};
    BandCombiner combiner{context_, bands, segments, maskers};
    PreClipper preclip{context_, clipper};
    PassCleanup passes{context_, masks, maskers};
    PassBlender blender{context_};

private:
    float reference_energy_ = 1;  // of the clean block
    float output_level_ratio_ = 1;
};
