#include "glisseo/detectors/GetPeak.h"

#include <algorithm>

#include "platform/signal/TargetClones.h"

namespace {

// -2147483648 has no positive counterpart and never counts.
CORVEX_TARGET_CLONES int32_t PeakOf(const int32_t* samples, int count) {
    int32_t peak = 0;
    for (int i = 0; i < count; ++i) {
        const auto negated = static_cast<int32_t>(0u - static_cast<uint32_t>(samples[i]));
        peak = std::max(peak, std::max(samples[i], negated));
    }
    return peak;
}

}  // namespace

void CGetPeak::Measure(const int32_t* samples, int count) {
    lastPeak = PeakOf(samples, count);
    for (int32_t& hold : holds) hold = std::max(hold, lastPeak);
}
