#pragma once

#include "stereogen/clip/ClipMemory.h"
#include "stereogen/idle/clip/IdleBands.h"
#include "stereogen/idle/clip/IdleLoop.h"
#include "stereogen/idle/clip/LowBandSplice.h"

// Idle; MpxClipper is what runs. The composite clipper with all the variants of ClipIdleSettings: it takes over from
// two ChannelClippers, or does everything itself with composite_only.
class IdleMpxClipper {
public:
    struct Binding {
        const ChainBlockRecord& record;
        ClipMemory& memory;
        StereoEncoder& encoder;
        FrameworkWorkerRecord* assistant = nullptr;
        ClipObserver* observer = nullptr;
    };

    explicit IdleMpxClipper(std::span<ClipCore> cores) : context_{.cores = cores} {}

    void process_block(const Binding& binding, const ChannelPair& channels, bool oversample);

private:
    bool clip_bands(ClipMemory& memory, const ChannelPair& channels, bool oversample);
    void preclip();
    void splice_low_band();
    void read_output(const ChannelPair& channels, int buffer);

    CompositeContext context_;
    IdlePasses passes_{context_};
    const ClipTaps no_taps_;
    IdleBands bands_{context_, passes_, &passes_, no_taps_};
    IdleLoop loop_{context_, passes_};
    std::array<LowBandSplice, 2> splices_{LowBandSplice(context_.cores[0].context()),
                                          LowBandSplice(context_.cores[1].context())};
    std::array<BlockArray, 2> before_preclip_;
};
