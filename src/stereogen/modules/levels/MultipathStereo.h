#pragma once

#include <complex>

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/ModuleSettings.h"

struct ChainBlockRecord;

// Repairs and shapes the stereo image before the final clipper: delay between the channels, phases, levels, width.
class MultipathStereo : public StGenModule {
public:
    explicit MultipathStereo(const MultipathSettings& settings) : settings_(settings) {}

    // Two planar channels, ScratchPool::kRowFloats apart, in place. clip: the block clipper runs behind, with
    // clipper_mode, against a copy of the input. The direction says whether the first channel comes first, and turns
    // with every loop over the channels.
    void process(ScratchSet& scratch, std::complex<float>* work, const ChainBlockRecord& block, float* spec,
                 float* channels, bool clip, bool& direction, int clipper_mode);

private:
    [[maybe_unused]] const MultipathSettings& settings_;
};
