#pragma once

#include "stereogen/clip/engine/bands/MultibandClipper.h"
#include "stereogen/clip/engine/passes/LowBandSplice.h"
#include "stereogen/clip/engine/passes/PassRunner.h"
#include "stereogen/clip/engine/passes/PreClipper.h"

// What the analysis of a block settles for its final run of passes.
struct BlockAnalysis {
    int passes = 8;
    int limit_2x = 0;            // passes below this number clip at a lower rate
    float reference_energy = 1;  // of the clean block
};

// The clip engine of one channel: brings a block under its ceiling with distortion that hides under the programme.
//
// The unclipped block sets the spectrum that the result may have (masks/). Bass, mid-bass, mids and treble are clipped
// apart, so that they don't modulate each other (bands/). Then the whole block is clipped (clippers/) and pulled back
// under the allowed spectrum, over and over, until it meets both limits (passes/).
//
//     core.settings = ...;
//     core.begin_block({.record = record, .memory = memory});
//     core.process_block(input, reference, output, true);
//     core.end_block();
//
// Blocks are windowed and have 256 to 4096 samples. An engine is used by one thread at a time, owns all its work memory
// and allocates nothing after it is built. What it remembers between blocks is in the ClipCoreMemory that it is given.
class ClipCore {
    ClipContext context_{.settings = settings, .engine = this};  // first, since all the steps are built on it

public:
    struct Binding {
        const ChainBlockRecord& record;         // with full window masks
        ClipCoreMemory& memory;                 // of this channel
        const float* emphasis_curve = nullptr;  // see ClipContext
        const float* blend_weights = nullptr;
        ClipObserver* observer = nullptr;
        int channel = 0;  // as the observer is told
    };

    ClipCore() = default;
    ClipCore(const ClipCore&) = delete;
    ClipCore& operator=(const ClipCore&) = delete;

    ClipCoreSettings settings;  // stays as it is during a block

    void begin_block(const Binding& binding);
    void end_block();

    // Input is the block to clip, reference the same before the processing that drove it up. True when the block ended
    // with the pre-clip, to be listened to. With stop_before_passes the output is not written; the block then waits in
    // pass buffer 0.
    bool process_block(const float* input, const float* reference, float* output, bool oversample);

    float output_level_ratio() const { return output_level_ratio_; }  // RMS of the last output against its reference

    // The steps of process_block and its tools, for the composite clipper, which runs the passes of two engines with
    // clips of its own.
    void analyse_block(const float* input, const float* reference);  // the input goes into pass buffer 0
    const BlockAnalysis& analysis() const { return analysis_; }
    void read_output(float* output, int buffer);
    const BlockFormat& format() const { return context_.format; }
    const float* ceiling() const { return context_.ceiling; }

    CeilingClipper clipper{context_};
    AllowedSpectrum masks{context_};
    SegmentLimiter segments{context_};
    MaskAnalyser analyser{context_, masks};
    Maskers maskers{context_, analyser};
    MultibandClipper multiband{context_, clipper, masks, segments, maskers};
    PreClipper preclip{context_};
    LowBandSplice splice{context_};
    PassRunner passes{context_, clipper, masks, maskers, segments};

private:
    bool preclip_wanted() const;
    void run_preclip(float* block);
    void clip_bass_separately(float* block);
    int run_final_passes(bool oversample);

    BlockAnalysis analysis_;
    float output_level_ratio_ = 1;
    BlockArray work_;
};
