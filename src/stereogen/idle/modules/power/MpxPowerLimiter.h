#pragma once

#include <complex>

#include "stereogen/idle/modules/power/OutputPowerMeter.h"
#include "stereogen/idle/modules/power/PowerHistory.h"
#include "stereogen/idle/modules/power/PowerRegulator.h"
#include "stereogen/idle/modules/power/PowerSubLimiter.h"
#include "stereogen/idle/modules/stereo/StereoBandFilter.h"
#include "stereogen/idle/modules/stereo/StereoEmphasisFilter.h"
#include "stereogen/settings/ChainIdleSettings.h"

// Keeps the power of the composite within a budget over any 60 seconds (ITU-R BS.412), in two steps. limit_block holds
// the short-term power near the budget, and spends it on what sounds loud: it takes from the bass and the pre-emphasis
// first. regulate_block corrects what is left, by what has really been sent.
//
// One object serves all blocks. Both steps of a block end before those of the next begin; the meter is fed meanwhile.
class MpxPowerLimiter : public StGenModule {
public:
    using Sample = std::complex<float>;

    // What limit_block borrows from the block's thread.
    struct Tools {
        ScratchSet& scratch;
        float* spectrum;  // room for a stereo spectrum
        StereoEmphasisFilter& pre_emphasis;
        StereoEmphasisFilter& de_emphasis;
    };

    MpxPowerLimiter();

    void Reset() override { regulator_.restart(); }

    // Both work on the block's windowed samples, in place.
    void limit_block(const MpxPowerSettings& settings, const ChainBlockRecord& block, const Tools& tools,
                     Sample* samples);
    void regulate_block(const MpxPowerSettings& settings, const ChainBlockRecord& block, Sample* samples);

    float gain() const { return regulator_.gain(); }  // last applied by regulate_block
    float rms60() const { return regulator_.rms60(); }
    const PowerHistory& history() const { return history_; }

    bool preemph_measure = false;  // the programme will be pre-emphasised behind limit_block
    OutputPowerMeter meter;        // takes every sample that leaves the generator

private:
    void set_up_limiters(const MpxPowerSettings& settings, float target);
    void note_gains();
    float limit_bass(const MpxPowerSettings& settings, const ChainBlockRecord& block, const Tools& tools,
                     Sample* samples);
    bool emphasise(const ChainBlockRecord& block, const Tools& tools, Sample* samples);

    // Two limiters that see one signal through different filters tell how much of its power the filter makes.
    PowerSubLimiter bass_plain_, bass_weighted_;
    PowerSubLimiter leveller_, treble_plain_, treble_emphasised_;
    PowerSubLimiter final_;

    const EmphasisSettings no_emphasis_;
    StereoEmphasisFilter weighting_{false, no_emphasis_};
    StereoBandFilter bass_filter_;

    PowerRegulator regulator_;
    PowerHistory history_;
};
