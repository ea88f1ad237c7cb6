#include "stereogen/modules/levels/MultipathStereo.h"

void MultipathStereo::process(ScratchSet&, std::complex<float>*, const ChainBlockRecord&, float*, float*, bool, bool&,
                              int) {}
