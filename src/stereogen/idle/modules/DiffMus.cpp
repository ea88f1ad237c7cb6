#include "stereogen/idle/modules/DiffMus.h"

#include <algorithm>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"

void DiffMus::bind(const ChainBlockRecord& block, int channel_count) {
    pool_ = block.pool;
    length_ = block.block_total;
    channels_ = channel_count;
    saved_ = nullptr;  // the pool was emptied for this block
}

void DiffMus::begin(const float* audio, bool active) {
    if (!active || !enabled_ || saved_) return;
    saved_ = pool_->claim_ss("DIFF_MUS");
    if (!saved_) return;
    for (int c = 0; c < channels_; ++c) {
        const int row = c * ScratchPool::kRowFloats;
        std::copy_n(audio + row, length_, saved_ + row);
    }
}

void DiffMus::end(float* audio, float gain) {
    if (!saved_) return;
    for (int c = 0; c < channels_; ++c) {
        const int row = c * ScratchPool::kRowFloats;
        for (int i = row; i < row + length_; ++i) audio[i] = saved_[i] * gain - audio[i];
    }
    pool_->release_ss(saved_);
    saved_ = nullptr;
}
