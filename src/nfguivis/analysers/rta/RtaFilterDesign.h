#pragma once

#include "glisseo/filters/MultiBiquad.h"

namespace nfgui {

// The filters of the analyser's low bands. Frequencies are relative to the sample rate, orders even and at most 32.

// Butterworth: 3 dB down at the edges.
CMultiBiquad DesignRtaBandPass(int order, double lowerEdge, double upperEdge);
// Chebyshev: within 0.05 dB of unity up to the edge.
CMultiBiquad DesignRtaLowPass(int order, double edge);

}  // namespace nfgui
