#include "stereogen/idle/clip/ClipProbe.h"

#include "stereogen/clip/engine/ClipCore.h"

void tap_record_init(ProbeRecord& record, const ChainBlockRecord* block, const float* buffer, int channel) {
    record.block_record = block;
    record.list = false;
    record.buffers[channel] = buffer;
    record.buffer_count = -1;
    record.channel = channel;
}

void tap_record_init(ProbeRecord& record, const ChainBlockRecord* block, const float* left, const float* right) {
    record.block_record = block;
    record.list = true;
    record.buffers = {left, right};
    record.buffer_count = 2;
}

void ClipTaps::show(int tap, const float* signal) const {
    if (!observer) return;
    ProbeRecord record{.engine = engine, .tap = tap};
    tap_record_init(record, engine->context().block_record, signal, channel);
    observer->on_buffer(record);
}
