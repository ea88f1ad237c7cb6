#include <algorithm>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/modules/levels/BassProtection.h"

float BassProtection::boost_gain(const BassSettings&) {
    return 1;
}

void BassProtection::process(const BassSettings&, ScratchSet&, std::complex<float>*, const ChainBlockRecord& block,
                             float*, std::complex<float>* in, std::complex<float>* out) {
    std::copy_n(in, block.block_total, out);
}
