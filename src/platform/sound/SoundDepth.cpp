#include "platform/sound/SoundDepth.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace platform {
namespace {

constexpr int kMoreMs[] = {32, 64};  // where the usual three blocks, some 16 ms, are not enough
constexpr int64_t kWindowNs = 3600 * int64_t{1'000'000'000};  // for three dropouts
constexpr int64_t kLongAgoNs = -2 * kWindowNs;

std::atomic<int> neededMs{0};  // by this machine

}  // namespace

int CSoundDepth::CountBlocks(int ms) const {
    return std::max(kUsualBlocks, static_cast<int>(std::ceil(ms / blockMs_)));
}

void CSoundDepth::Begin(int blockFrames, double rateHz) {
    blockMs_ = 1000 * blockFrames / rateHz;
    blocks_ = CountBlocks(neededMs);
    dropoutsNs_.fill(kLongAgoNs);
}

bool CSoundDepth::OnDropout(int64_t nowNs) {
    const int64_t firstNs = std::exchange(dropoutsNs_[0], std::exchange(dropoutsNs_[1], nowNs));
    if (nowNs - firstNs > kWindowNs) return false;
    dropoutsNs_.fill(kLongAgoNs);
    const auto* const more = std::ranges::find_if(kMoreMs, [this](int ms) { return CountBlocks(ms) > blocks_; });
    if (more == std::end(kMoreMs)) return false;
    neededMs = std::max<int>(neededMs, *more);
    blocks_ = CountBlocks(*more);
    return true;
}

void CSoundDepth::ForgetForTest() {
    neededMs = 0;
}

}  // namespace platform
