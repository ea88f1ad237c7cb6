#include "stereogen/base/buffers/ScratchPool.h"

#include <algorithm>

#include "stereogen/base/StGenAssert.h"

namespace {
constexpr float kGuard = 17185.0f;  // 0x4321
}

ScratchPool::ScratchPool() : ss_(static_cast<std::size_t>(max_ss) * kBufferFloats) {
    init();
}

void ScratchPool::init() {
    std::fill_n(ss_.data(), ss_.size(), -1.0f);
    std::fill_n(ss_freed_, max_ss, -1);
    release_all();
}

void ScratchPool::release_all() {
    std::fill_n(ss_inuse_, max_ss, false);
    ss_last_freed_index_ = -1;
}

float* ScratchPool::claim_ss(const char*) {
    // A run of buffers may have taken what lies on the stack.
    while (ss_last_freed_index_ >= 0) {
        const int index = ss_freed_[ss_last_freed_index_--];
        if (ss_inuse_[index]) continue;
        ss_inuse_[index] = true;
        return buffer(index);
    }
    bool* const unused = std::find(ss_inuse_, ss_inuse_ + max_ss, false);
    const bool found = unused != ss_inuse_ + max_ss;
    StGenAssert(found, "claim_ss: result != NULL");
    if (!found) return nullptr;
    *unused = true;
    return buffer(static_cast<int>(unused - ss_inuse_));
}

void ScratchPool::release_ss(float* s) {
    int index = 0;
    while (index < max_ss && buffer(index) != s) ++index;
    StGenAssert(index < max_ss, "release_ss: index >= 0 && ss[index] == s");
    if (index == max_ss) return;
    StGenAssert(ss_inuse_[index], "release_ss: ss_inuse[index]");
    if (!ss_inuse_[index]) return;
    ss_inuse_[index] = false;
    const bool room = ss_last_freed_index_ + 1 < max_ss;
    StGenAssert(room, "release_ss: ss_last_freed_index < max_ss");
    if (room) ss_freed_[++ss_last_freed_index_] = index;
}

float* ScratchPool::claimbigf(const char*, int first, int count) {
    const bool inside = first >= 0 && count > 0 && first + count < max_ss;
    StGenAssert(inside, "claimbigf: hard claiming out of pool size.");
    if (!inside) return nullptr;
    bool available = true;
    for (int i = first; i < first + count; ++i) {
        StGenAssert(!ss_inuse_[i], "claimbigf: in use!");
        available = available && !ss_inuse_[i];
    }
    if (!available) return nullptr;
    std::fill_n(ss_inuse_ + first, count, true);
    buffer(first + count)[-1] = kGuard;
    return buffer(first);
}

void ScratchPool::releasebigf(const char*, int first, int count) {
    const bool inside = first >= 0 && count > 0 && first + count < max_ss;
    StGenAssert(inside, "releasebigf: hard releasing out of pool size.");
    if (!inside) return;
    StGenAssert(buffer(first + count)[-1] == kGuard, "releasebigf: Data corrupted (0x4321)");
    for (int i = first; i < first + count; ++i) {
        StGenAssert(ss_inuse_[i], "releasebigf: not in use!");
        ss_inuse_[i] = false;
    }
}
