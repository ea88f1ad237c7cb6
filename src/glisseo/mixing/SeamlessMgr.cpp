#include "glisseo/mixing/SeamlessMgr.h"

#include <atomic>

#include "platform/threads/Clock.h"

namespace {

constexpr int32_t kLongestGrantMs = 10000;

// Id of the holder in the upper half, tick of the grant in the lower one; 0 is free.
std::atomic<uint64_t> grant{0};
std::atomic<uint32_t> lastId{0};

uint32_t HolderOf(uint64_t value) {
    return static_cast<uint32_t>(value >> 32);
}

}  // namespace

CSeamlessClient::CSeamlessClient() : id_(++lastId) {}

bool CSeamlessMgr::Grant(CSeamlessClient& client) {
    const platform::TickMs now = platform::TickCount();
    uint64_t current = grant;
    while (HolderOf(current) != client.id_) {
        const auto age = static_cast<int32_t>(now - static_cast<uint32_t>(current));  // below 0 if granted just now
        if (current != 0 && age <= kLongestGrantMs) return false;
        client.useCount_ = 0;
        if (grant.compare_exchange_weak(current, uint64_t{client.id_} << 32 | now)) break;
    }
    ++client.useCount_;
    return true;
}

void CSeamlessMgr::Release(CSeamlessClient& client) {
    uint64_t current = grant;
    if (HolderOf(current) != client.id_) {  // taken over
        client.useCount_ = 0;
        return;
    }
    if (client.useCount_ > 0 && --client.useCount_ == 0) grant.compare_exchange_strong(current, 0);
}
