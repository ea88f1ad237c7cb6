#include "glisseo/crossovers/MultibandMixer.h"

#include <algorithm>

#include "platform/signal/TargetClones.h"

namespace {

constexpr int kChunk = 256;  // samples

CORVEX_TARGET_CLONES void AddScaled(const int32_t* band, int32_t gain, int32_t* sums, int count) {
    for (int i = 0; i < count; ++i)
        sums[i] =
            static_cast<int32_t>(static_cast<uint32_t>(sums[i]) + static_cast<uint32_t>(int64_t{band[i]} * gain >> 8));
}

}  // namespace

void CMultibandMixer::Mix(const int32_t* const* bands, int32_t* output, int first, int end, int count) const {
    for (int done = 0; done < count; done += kChunk) {
        const int length = std::min(kChunk, count - done);
        std::array<int32_t, kChunk> sums{};
        for (int b = first; b < end; ++b)
            AddScaled(bands[b] + done, gains_[static_cast<size_t>(b)], sums.data(), length);
        std::copy_n(sums.begin(), length, output + done);
    }
}
