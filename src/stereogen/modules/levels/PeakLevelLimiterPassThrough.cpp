#include "stereogen/modules/levels/PeakLevelLimiter.h"

void PeakLevelLimiter::process(ScratchSet&, const ChainBlockRecord&, float*, SpectralBandFilter&, int, bool,
                               StereoEncoder*, bool&, float) {}
