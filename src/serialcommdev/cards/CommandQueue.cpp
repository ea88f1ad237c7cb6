#include "serialcommdev/cards/CommandQueue.h"

#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace serialcommdev {

void CCommandQueue::PushItem(CCommandQueueItem item) {
    const std::scoped_lock lock(lock_);
    items_.push_back(std::move(item));
}

std::optional<CCommandQueueItem> CCommandQueue::PopItem() {
    const std::scoped_lock lock(lock_);
    if (items_.empty()) return std::nullopt;
    std::optional<CCommandQueueItem> item(std::move(items_.front()));
    items_.pop_front();
    return item;
}

void CCommandQueue::Clear() {
    if (const int count = GetCount()) DebugPrintf("CommandQueue has %i items to delete\n", count);
    const std::scoped_lock lock(lock_);
    items_.clear();
}

int CCommandQueue::GetCount() const {
    const std::scoped_lock lock(lock_);
    return static_cast<int>(items_.size());
}

}  // namespace serialcommdev
