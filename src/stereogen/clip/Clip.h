#pragma once

#include "stereogen/clip/ClipMemory.h"
#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/GeneratorClipSettings.h"

class FrameworkWorkerRecord;
struct ChainBlockRecord;

// The final clipper of left and right, or of the composite made of them.
//
// Channels are planar, ScratchPool::kRowFloats apart, and are processed in place.
class Clip : public StGenModule {
public:
    // What the chain lends for a block.
    struct Run {
        const ChainBlockRecord& record;
        ClipMemory& memory;
        StereoEncoder* encoder = nullptr;            // with one the composite is clipped
        FrameworkWorkerRecord* assistant = nullptr;  // takes the second channel, or half the block
        bool oversample = true;
    };

    // By how much the spectrum may exceed the reference's, in the three steps of spectral_pass.
    struct SpectralLevels {
        float first_frames, block, last_frames;
    };

    explicit Clip(const GeneratorClipSettings& settings);

    void Reset() override;

    void multicore_process(const Run& run, float* channels);

    // Takes out of the audio what its spectrum has more than the reference's. The reference is lost.
    void spectral_pass(const ChainBlockRecord& block, float* audio, float* reference, const SpectralLevels& levels);

    // Set by the chain before every call.
    bool engine_flag = false;  // limit DC too
    float blend = 0;           // room for pilot and RDS in the bass levels
    bool collect_stats = true;
    bool stereo_limit = false;  // limit the stereo difference
    float stereo_limit_gain = 1;
    bool mode_enable = false;
    bool full_passes = false;
    bool unity_ceiling_ch1 = false;
    float ceiling_positive = 1, ceiling_negative = 1;
    bool top_frequency_on = false;
    float top_frequency = 0;  // Hz
    bool emphasis_divide = false;
    int emphasis_mode = 0;  // as in EmphasisSettings
    bool reduced = false;   // less effort

    // Statistics of each channel since the reader set stat_restart. Read them between blocks.
    float stat_low[2] = {1, 1}, stat_high[2] = {0, 0};  // ceiling of the bass
    float stat_shown[2] = {1, 1};                       // reduction of the last block
    bool stat_restart[2] = {true, true};

private:
    [[maybe_unused]] const GeneratorClipSettings& settings_;
};
