#include "corvex/composite/GapEdges.h"

#include <algorithm>

// Gaps begin and end with a block. The silence before the first composite isn't one.
void CGapEdges::Soften(int32_t* composite, int samples) {
    const int edge = std::min(samples, kEdgeSamples);
    const bool isSilent = std::all_of(composite, composite + edge, [](int32_t sample) { return sample == 0; });
    if (isSilent && last_ != 0) {
        for (int i = 0; i < edge; ++i) composite[i] = static_cast<int32_t>(int64_t{last_} * (edge - i) / (edge + 1));
        isInGap_ = true;
    } else if (!isSilent && isInGap_) {
        for (int i = 0; i < edge; ++i)
            composite[i] = static_cast<int32_t>(int64_t{composite[i]} * (i + 1) / (edge + 1));
        isInGap_ = false;
    }
    last_ = composite[samples - 1];
}
