#pragma once

#include <complex>

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/ModuleSettings.h"

struct ChainBlockRecord;

// Keeps the low bass inside a level envelope before the final clipper, and adds a soft boost. One object serves all
// blocks, one after the other, so the settings come with the call.
class BassProtection : public StGenModule {
public:
    void Reset() override {}

    // Gain of the boost for small signals. May be called at any time.
    static float boost_gain(const BassSettings& settings);

    // 2^fft_order stereo samples. The input is work memory afterwards.
    void process(const BassSettings& settings, ScratchSet& scratch, std::complex<float>* work,
                 const ChainBlockRecord& block, float* spec, std::complex<float>* in, std::complex<float>* out);

    float level_offset = 0;  // the level is divided by 1 + level_offset
};
