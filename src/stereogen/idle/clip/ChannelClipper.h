#pragma once

#include "stereogen/idle/clip/ClipProbe.h"
#include "stereogen/idle/clip/IdleBands.h"
#include "stereogen/idle/clip/IdleCeilingClipper.h"
#include "stereogen/idle/clip/LowBandSplice.h"

// Idle; MpxClipper is what runs. Clips one channel by itself, for outputs without a composite.
class ChannelClipper {
public:
    // A run of passes at the base rate or above.
    struct Run : PassPlan {
        bool oversample = false;  // clip at 2 or 4 times the rate
        int limit_2x = 0;         // passes below this number clip at twice the rate only
    };

    explicit ChannelClipper(ClipCore& core);

    // After the engine's begin_block. Reference is the input before the processing that drove it up. True when the
    // block ended with the pre-clip, to be listened to. With stop_before_passes the output is not written; the block
    // then waits in pass buffer 0.
    bool process_block(const float* input, const float* reference, float* output, bool oversample);

    void multiband_clip(bool final);               // on pass buffer 0
    [[nodiscard]] int run_passes(const Run& run);  // the same; returns the number of the buffer with the result

    ClipTaps taps;  // for developers

private:
    bool preclip_wanted() const;
    void run_preclip(float* block);
    void clip_bass_separately(float* block);
    int run_final_passes(bool oversample);
    void clip(float* block, int pass, const Run& run);
    int clean(int pass, int buffer, const Run& run);

    ClipCore& core_;
    const ClipContext& context_ = core_.context();
    const ClipCoreSettings& settings_ = core_.settings;
    CompositeContext alone_{.cores = {&core_, 1}};
    CompositePasses no_passes_{alone_};
    IdleBands bands_{alone_, no_passes_, nullptr, taps};
    IdleCeilingClipper clipper_{context_};
    LowBandSplice splice_{context_};
    int iteration_ = 0;  // clips that have built up the overshoot memory
    BlockArray work_;
};
