#include "nfcommonlib/data/numbers/ItemSplit.h"

#include <algorithm>
#include <cstdint>
#include <utility>

void CItemSplit::Recalculate() {
    groups_.clear();
    groupIndex_ = 0;
    position_ = 0;
    closed_ = false;
    if (itemCount < 1) return;

    int count = groupCount;
    if (count <= 0) {
        if (maxGroupSize < 1 || splitThreshold < 1) return;
        count = itemCount <= splitThreshold ? 1 : (itemCount - 1) / maxGroupSize + 1;
    }
    count = std::min(count, itemCount);
    const auto begin = [&](int group) { return static_cast<int>(int64_t{group} * itemCount / count); };
    for (int group = 0; group < count; ++group) groups_.emplace_back(begin(group), begin(group + 1) - 1);
}

bool CItemSplit::Step() {
    if (itemCount < 1) return false;
    if (++position_ < GetLast() - GetFirst() + 1) return false;
    position_ = 0;
    ++groupIndex_;
    return true;
}

bool CItemSplit::Next() {
    return std::exchange(closed_, Step());
}

bool CItemSplit::NextGroup() {
    ++groupIndex_;
    return IsInside();
}
