#include "stereogen/clip/engine/base/ClipProbe.h"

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
