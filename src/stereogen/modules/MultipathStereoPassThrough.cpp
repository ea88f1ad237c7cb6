#include "stereogen/modules/MultipathStereo.h"

void MultipathStereo::process(ScratchSet&, std::complex<float>*, const ChainBlockRecord&, float*, float*, bool, bool&,
                              int) {}
