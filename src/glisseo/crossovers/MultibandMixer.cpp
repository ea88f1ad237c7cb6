#include "glisseo/crossovers/MultibandMixer.h"

#include <algorithm>

void CMultibandMixer::Mix(const int32_t* const* bands, int32_t* output, int first, int end, int count) const {
    std::fill_n(output, count, 0);
    for (int band = first; band < end; ++band) gains_[band].AddScaled(bands[band], output, count);
}

void CMultibandMixer::Advance(int count) {
    for (CGlidingGain& gain : gains_) gain.Advance(count);
}

void CMultibandMixer::Restart() {
    for (CGlidingGain& gain : gains_) gain.Restart();
}
