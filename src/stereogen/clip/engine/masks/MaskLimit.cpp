#include "stereogen/clip/engine/masks/MaskLimit.h"

#include "platform/signal/TargetClones.h"
#include "stereogen/clip/engine/base/VectorMath.h"

CORVEX_TARGET_CLONES void limit_to_mask(float* spectrum, const float* mask, int bins, float scale, bool keep_dc) {
    const float dc = spectrum[0];
    for (int k = 0; k < bins; ++k) {
        vec::scale_bin(spectrum, k, vec::lesser(scale * mask[k] / (vec::magnitude(spectrum, k) + vec::kTiny), 1));
    }
    if (keep_dc) spectrum[0] = dc;
}

void limit_to_mask(float* spectrum, const float* mask, float scale, PartialLimit part) {
    for (int k = part.first; k <= part.last; ++k) {
        const float magnitude = vec::magnitude(spectrum, k) + vec::kTiny;
        const float allowed = vec::greater(scale * mask[k], magnitude - vec::greater(part.floor, 0));
        vec::scale_bin(spectrum, k, vec::lesser(allowed / magnitude, 1));
    }
}

CORVEX_TARGET_CLONES void limit_to_reference(float* spectrum, const float* reference, int bins, float scale) {
    for (int k = 0; k < bins; ++k) {
        const float allowed = scale * (vec::magnitude(reference, k) + vec::kTiny);
        vec::scale_bin(spectrum, k, vec::lesser(allowed / (vec::magnitude(spectrum, k) + vec::kTiny), 1));
    }
}
