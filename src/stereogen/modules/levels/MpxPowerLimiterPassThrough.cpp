#include "stereogen/modules/levels/MpxPowerLimiter.h"

void MpxPowerLimiter::limit_block(const MpxPowerSettings&, ScratchSet&, std::complex<float>*, const ChainBlockRecord&,
                                  float*, std::complex<float>*, EmphasisFilter4k&, EmphasisFilter4k&) {}

void MpxPowerLimiter::regulate_block(const MpxPowerSettings&, const ChainBlockRecord&, std::complex<float>*) {}

void MpxPowerLimiter::add_output_pair(float, float) {}
