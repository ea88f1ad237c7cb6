#include "support/AllocationCounter.h"

#include <atomic>
#include <cstdlib>
#include <new>

namespace {
std::atomic<long> allocations{0};

void* Checked(void* memory) {
    ++allocations;
    if (!memory) throw std::bad_alloc();
    return memory;
}
}  // namespace

long AllocationCount() {
    return allocations;
}

void* operator new(std::size_t size) {
    return Checked(std::malloc(size ? size : 1));
}
void* operator new(std::size_t size, std::align_val_t alignment) {
    const auto step = static_cast<std::size_t>(alignment);
    return Checked(std::aligned_alloc(step, (size + step) / step * step));
}
// The address sanitizer has its own, whose memory the deletes here could not free.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    ++allocations;
    return std::malloc(size ? size : 1);
}
void operator delete(void* memory) noexcept {
    std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}
void operator delete(void* memory, std::align_val_t) noexcept {
    std::free(memory);
}
void operator delete(void* memory, std::size_t, std::align_val_t) noexcept {
    std::free(memory);
}
