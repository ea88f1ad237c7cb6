#include "nfcommonlib/data/numbers/BlockSplit.h"

void CBlockSplit::Init(int total, int maximum, int fixedLength) {
    *this = {};
    if (total <= 0 || maximum <= 0) return;
    const bool isWhole = total % maximum == 0;
    if (maximum == fixedLength && !isWhole) return;
    total_ = total;
    count_ = total / maximum + (isWhole ? 0 : 1);
}

bool CBlockSplit::Next() {
    if (next_ >= count_) return false;
    offset = static_cast<int>(next_ * total_ / count_);
    ++next_;
    length = static_cast<int>(next_ * total_ / count_) - offset;
    return true;
}
