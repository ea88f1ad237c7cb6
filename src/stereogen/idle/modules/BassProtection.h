#pragma once

#include <complex>

#include "stereogen/idle/modules/Loudness2.h"
#include "stereogen/idle/modules/stereo/StereoBandFilter.h"
#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/ChainIdleSettings.h"

struct ChainBlockRecord;

// Keeps the low bass inside a level envelope before the final clipper, and adds a soft boost. One object serves all
// blocks, one after the other, so the settings come with the call.
class BassProtection : public StGenModule {
public:
    void Reset() override {}

    // Gain of the boost for small signals. May be called at any time.
    static float boost_gain(const BassSettings& settings);

    // 2^fft_order stereo samples, in place. The spectrum is work memory with room for a stereo spectrum.
    void process(const BassSettings& settings, ScratchSet& scratch, const ChainBlockRecord& block, float* spectrum,
                 std::complex<float>* audio);

    float level_offset = 0;  // the level is divided by 1 + level_offset

private:
    struct Edge {
        float from_hz, to_hz;  // of a low-pass's fall
    };
    struct Work;

    // Splits off the band below one edge, has it changed float by float, low-passes it at the other edge and adds the
    // rest again. The sum is left in the work's low band.
    template <class Change>
    void reshape_band(const Work& work, Edge split, Edge smooth, Change&& change);
    void limit(const Work& work, Edge split, float level, bool relax_at_edges);
    void boost(const Work& work, float level, float boost);
    void filter(const Work& work, Edge edge, const StereoFilterBlock& block);

    StereoBandFilter filter_;
    Loudness2 cleanup_;
};
