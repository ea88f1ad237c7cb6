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
    hop = total - overlap;
    overlap_flag = total / 2 < overlap;
    return !window_masks || window_masks->update(*this, wide);
}
