#pragma once

#include <array>

#include "stereogen/base/FrameworkWorkerRecord.h"
#include "stereogen/clip/composite/HalfSeams.h"
#include "stereogen/clip/engine/ClipCore.h"

class StereoEncoder;
struct ChainBlockRecord;

// What all pieces of the composite clipper know about the block in hand. They work inside the buffers of the two
// channels' clip engines, and go by the engines' settings.
struct CompositeContext {
    std::array<ClipCore, 2>& cores;
    const ChainBlockRecord* record = nullptr;
    StereoEncoder* encoder = nullptr;
    FrameworkWorkerRecord* assistant = nullptr;  // null: one thread, whole blocks
    ClipObserver* observer = nullptr;

    const ClipCoreSettings& settings() const { return cores[0].settings; }
    const BlockFormat& format() const { return cores[0].format(); }
    const float* ceiling() const { return cores[0].ceiling(); }

    // Runs job(core, channel) for both channels, side by side if there is an assistant.
    template <class Job>
    void for_channels(const Job& job) const {
        run_both(assistant, [&](int channel) { job(cores[channel], channel); });
    }

    // The same buffer of both engines.
    template <class Buffer>
    ChannelPair pair(const Buffer& buffer_of) const {
        return {buffer_of(cores[0]), buffer_of(cores[1])};
    }
    ChannelPair pass_buffers(int buffer) const {
        return {cores[0].passes.pass_buffer(buffer), cores[1].passes.pass_buffer(buffer)};
    }
};
