#include "corvex/composite/GapEdges.h"

#include <algorithm>

// A gap begins where the generator's last block ended, which may be inside a block of the device, and ends with one of
// these. The silence before the first composite isn't one.
void CGapEdges::Soften(int32_t* composite, int samples) {
    const int edge = std::min(samples, kEdgeSamples);
    const auto isZero = [](int32_t sample) { return sample == 0; };
    if (isInGap_ && !std::all_of(composite, composite + edge, isZero)) {
        for (int i = 0; i < edge; ++i)
            composite[i] = static_cast<int32_t>(int64_t{composite[i]} * (i + 1) / (edge + 1));
        isInGap_ = false;
    }

    int begin = samples;
    while (begin > 0 && isZero(composite[begin - 1])) --begin;
    const int64_t last = begin > 0 ? composite[begin - 1] : last_;
    if (!isInGap_ && last != 0 && samples - begin >= edge) {
        for (int i = 0; i < edge; ++i) composite[begin + i] = static_cast<int32_t>(last * (edge - i) / (edge + 1));
        isInGap_ = true;
    }
    last_ = composite[samples - 1];
}
