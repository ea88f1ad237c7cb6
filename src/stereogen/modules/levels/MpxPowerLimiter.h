#pragma once

#include <atomic>
#include <complex>

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/ModuleSettings.h"

class EmphasisFilter4k;
struct ChainBlockRecord;

// Keeps the power of the composite within a budget over 60 seconds (ITU-R BS.412). One object serves all blocks:
// limit_block of one block may run while regulate_block works on the block before, and the output samples come from the
// collecting thread. So whatever two of them touch is atomic or under a short lock, and settings come with the call.
class MpxPowerLimiter : public StGenModule {
public:
    // Both work on block_total stereo samples in place. Work memory: 32,768 samples in work, two rows of
    // ScratchPool::kRowFloats in spec.
    void limit_block(const MpxPowerSettings& settings, ScratchSet& scratch, std::complex<float>* work,
                     const ChainBlockRecord& block, float* spec, std::complex<float>* samples,
                     EmphasisFilter4k& pre_emphasis, EmphasisFilter4k& de_emphasis);
    void regulate_block(const MpxPowerSettings& settings, const ChainBlockRecord& block, std::complex<float>* samples);

    // Every sample that leaves the generator; 32768 is 100 %.
    void add_output_pair(float left, float right);

    bool preemph_measure = false;  // limit_block limits what is pre-emphasised later
    std::atomic<float> gain = 1;   // last applied by regulate_block
};
