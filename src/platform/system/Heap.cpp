#include "platform/system/Heap.h"

#include <malloc.h>

namespace platform {

void KeepHeapSmall() {
    constexpr int kHeaps = 8, kOwnMappingFromBytes = 128 * 1024;
    mallopt(M_ARENA_MAX, kHeaps);
    mallopt(M_MMAP_THRESHOLD, kOwnMappingFromBytes);  // when set, it no longer grows, and free memory goes back
}

}  // namespace platform
