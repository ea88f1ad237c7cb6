#include "stereogen/base/ChainBlockRecord.h"

#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/windows/WindowMasks.h"

bool ChainBlockRecord::configure(int order, int total, int overlap, float ratio, float rate, bool wide) {
    const bool fits = !window_masks || total <= window_masks->capacity;
    StGenAssert(fits, "ChainBlockRecord: frame longer than its window masks");
    if (!fits) return false;
    fft_order = order;
    block_total = total;
    overlap_count = ring_offset = overlap;
    overlap_ratio = ratio;
    sample_rate = rate;
    refresh(wide);
    return true;
}

void ChainBlockRecord::refresh(bool wide) {
    hop = block_total - overlap_count;
    overlap_flag = block_total / 2 < overlap_count;
    if (window_masks) window_masks->update(*this, wide);
}
