#include "nfcommonlib/logs/LogRation.h"

#include <algorithm>

namespace {

constexpr int kMostInDetail = 10;
constexpr int64_t kHourUs = 3'600'000'000;

}  // namespace

bool CLogRation::IsOpen(int64_t nowUs) const {
    return toldInDetail_ < kMostInDetail || nowUs - lastToldUs_ >= kHourUs;
}

bool CLogRation::Admit(int64_t nowUs) {
    if (nowUs - lastEventUs_ > kHourUs) toldInDetail_ = 0;
    lastEventUs_ = nowUs;
    if (!IsOpen(nowUs)) {
        ++untold_;
        return false;
    }
    toldInDetail_ = std::min(toldInDetail_ + 1, kMostInDetail);
    lastToldUs_ = nowUs;
    return true;
}
