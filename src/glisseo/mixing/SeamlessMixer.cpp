#include "glisseo/mixing/SeamlessMixer.h"

#include <algorithm>

#include "platform/signal/TargetClones.h"

namespace {

CORVEX_TARGET_CLONES void Blend(int32_t* output, const int32_t* input, int count, int64_t gain) {
    for (int i = 0; i < count; ++i)
        output[i] = static_cast<int32_t>((input[i] * gain + output[i] * (CSeamlessMixer::kUnity - gain)) >> 24);
}

}  // namespace

void CSeamlessMixer::Process(int32_t* const* output, const int32_t* const* input, int count, int channels) {
    int done = 0;
    for (; gain_ != target_ && done < count; ++done) {
        gain_ += std::clamp(target_ - gain_, -step_, step_);
        for (int c = 0; c < channels; ++c) Blend(output[c] + done, input[c] + done, 1, gain_);
    }
    if (gain_ == 0) return;
    for (int c = 0; c < channels; ++c) {
        if (gain_ == kUnity)
            std::copy_n(input[c] + done, count - done, output[c] + done);
        else
            Blend(output[c] + done, input[c] + done, count - done, gain_);
    }
}
