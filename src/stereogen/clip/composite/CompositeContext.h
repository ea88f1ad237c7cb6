#pragma once

#include <span>

#include "stereogen/base/FrameworkWorkerRecord.h"
#include "stereogen/clip/engine/ClipCore.h"

class StereoEncoder;
struct ChainBlockRecord;

// What all pieces of the composite clipper know about the block in hand. They work inside the buffers of the channels'
// clip engines, and go by the engines' settings.
struct CompositeContext {
    std::span<ClipCore> cores;  // left and right
    const ChainBlockRecord* record = nullptr;
    StereoEncoder* encoder = nullptr;
    FrameworkWorkerRecord* assistant = nullptr;  // idle: a second thread, for a channel or half of the block

    const ClipCoreSettings& settings() const { return cores[0].settings; }
    const BlockFormat& format() const { return cores[0].format(); }

    // Runs job(core, channel) for all channels.
    template <class Job>
    void for_channels(const Job& job) const {
        if (assistant) return assistant->share([&](int channel) { job(cores[channel], channel); });
        for (size_t channel = 0; channel < cores.size(); ++channel) job(cores[channel], static_cast<int>(channel));
    }

    // The same buffer of each engine.
    template <class Buffer>
    ChannelPair pair(const Buffer& buffer_of) const {
        ChannelPair buffers{};
        for (size_t channel = 0; channel < cores.size(); ++channel) buffers[channel] = buffer_of(cores[channel]);
        return buffers;
    }
    ChannelPair pass_buffers(int buffer) const {
        return pair([buffer](ClipCore& core) { return core.passes.pass_buffer(buffer); });
    }
};
