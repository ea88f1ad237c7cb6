#include "desktop/sdl/DisplayLoss.h"

#include <atomic>
#include <csetjmp>
#include <utility>

namespace platform {
namespace {

std::atomic<bool> isLost{false};
thread_local std::jmp_buf* wayOut = nullptr;

}  // namespace

bool CallSdl(const std::function<void()>& calls) {
    if (isLost) return false;
    std::jmp_buf here;
    wayOut = &here;
    if (setjmp(here) == 0) calls();
    wayOut = nullptr;
    return !isLost;
}

bool IsDisplayLost() {
    return isLost;
}

bool MarkDisplayLost() {
    return !isLost.exchange(true);
}

void LeaveSdl() {
    if (std::jmp_buf* const out = std::exchange(wayOut, nullptr)) std::longjmp(*out, 1);
}

}  // namespace platform
