#pragma once

#include "stereogen/settings/EncoderSettings.h"
#include "stereogen/settings/GeneratorClipSettings.h"

// Whether the composite may have a quadrature component, which gives its clipper more room.
inline bool UsesQuadrature(const GeneratorClipSettings& clip, const EncoderSettings& encoder) {
    return clip.allow_quadrature > 0 && encoder.rotate_allowed;
}
