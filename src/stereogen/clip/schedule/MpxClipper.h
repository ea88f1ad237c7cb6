#pragma once

#include "stereogen/clip/ClipMemory.h"
#include "stereogen/clip/composite/CompositeContext.h"
#include "stereogen/clip/composite/CompositePasses.h"
#include "stereogen/clip/schedule/BandStages.h"
#include "stereogen/clip/schedule/IterationLoop.h"

// The composite clipper: makes of a block a left and a right channel whose stereo composite, pilot and RDS included,
// stays under 100 %. The channels themselves may then go well beyond, which is where its loudness comes from.
//
// It takes over from the two clip engines, which have analysed the block and clipped its lower bands, and finishes
// their steps with clips of the composite: the treble, the pre-clip, and the iterations.
class MpxClipper {
public:
    struct Binding {
        const ChainBlockRecord& record;
        ClipMemory& memory;
        StereoEncoder& encoder;
        FrameworkWorkerRecord* assistant = nullptr;
        ClipObserver* observer = nullptr;
    };

    explicit MpxClipper(std::array<ClipCore, 2>& cores) : context_{.cores = cores} {}

    // In place, between the engines' begin_block and end_block. Unless composite_only is set they have run
    // process_block on these channels.
    void process_block(const Binding& binding, const ChannelPair& channels, bool oversample);

private:
    bool clip_bands(ClipMemory& memory, const ChannelPair& channels, bool oversample);
    void preclip();
    void splice_low_band();
    void read_output(const ChannelPair& channels, int buffer);

    CompositeContext context_;
    CompositePasses passes_{context_};
    BandStages stages_{context_, passes_};
    IterationLoop loop_{context_, passes_};
    std::array<BlockArray, 2> before_preclip_;
};
