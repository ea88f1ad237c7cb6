#include "corvex/ListenerLimiter.h"

#include "nfcommonlib/audio/samples/SampleBuffers.h"

namespace {

constexpr int kLookaheadFrames = 96;
constexpr int32_t kCeiling = 32700 * 256;
constexpr int kAttackShift = 6, kReleaseShift = 11;  // 40 ms of release, so that the gain does not follow bass waves

}  // namespace

CListenerLimiter::CListenerLimiter() {
    for (CNewNatl& limiter : limiters_) {
        limiter.ConfigureForLookahead(kLookaheadFrames, CNewNatl::LookaheadTable(kLookaheadFrames, false));
        limiter.SetThreshold(kCeiling);
        limiter.SetReleaseShifts(kAttackShift, kReleaseShift);
    }
}

int32_t* const* CListenerLimiter::Process(const int32_t* const* programme, int frames) {
    for (int i = 0; i < 2; ++i) limiters_[i].Process(programme[i], rows_[i], frames);
    ClipToInt24(rows_.data(), 2, frames);
    return rows_.data();
}
