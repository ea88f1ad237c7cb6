#pragma once

#include "stereogen/clip/schedule/IterationLoop.h"
#include "stereogen/clip/schedule/MultibandClipper.h"

// The composite clipper: makes of a block a left and a right channel whose stereo composite, pilot and RDS included,
// stays under 100 %. The channels themselves may then go well beyond, which is where its loudness comes from.
//
// It works with the clip engines of the two channels, and clips the composite where an engine alone would clip its
// channel.
class MpxClipper {
public:
    struct Binding {
        const ChainBlockRecord& record;
        StereoEncoder& encoder;
    };

    explicit MpxClipper(std::span<ClipCore> cores) : context_{.cores = cores} {}

    // In place, after the engines' begin_block.
    void process_block(const Binding& binding, const ChannelPair& channels);

private:
    void analyse(const ChannelPair& channels);
    void preclip();
    int iterate();
    void read_output(const ChannelPair& channels, int buffer);

    CompositeContext context_;
    CompositePasses passes_{context_};
    MultibandClipper bands_{context_, passes_};
    IterationLoop loop_{context_, passes_};
};
