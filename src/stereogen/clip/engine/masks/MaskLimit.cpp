#include "stereogen/clip/engine/masks/MaskLimit.h"

#include "platform/signal/TargetClones.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

// Capping the gain at 1 instead would keep GCC 12 from vectorising the loops.
inline void limit_bin(float* spectrum, int bin, float allowed) {
    const float magnitude = vec::magnitude(spectrum, bin) + vec::kTiny;
    vec::scale_bin(spectrum, bin, vec::lesser(allowed, magnitude) / magnitude);
}

}  // namespace

CORVEX_TARGET_CLONES void limit_to_mask(float* spectrum, const float* mask, int bins, float scale, bool keep_dc) {
    const float dc = spectrum[0];
    for (int k = 0; k < bins; ++k) limit_bin(spectrum, k, scale * mask[k]);
    if (keep_dc) spectrum[0] = dc;
}

void limit_to_mask(float* spectrum, const float* mask, float scale, PartialLimit part) {
    for (int k = part.first; k <= part.last; ++k) {
        const float least = vec::magnitude(spectrum, k) + vec::kTiny - part.floor;
        limit_bin(spectrum, k, vec::greater(scale * mask[k], least));
    }
}

CORVEX_TARGET_CLONES void limit_to_reference(float* spectrum, const float* reference, int bins, float scale) {
    for (int k = 0; k < bins; ++k) limit_bin(spectrum, k, scale * (vec::magnitude(reference, k) + vec::kTiny));
}
