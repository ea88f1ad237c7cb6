#pragma once

#include <memory>

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/GeneratorClipSettings.h"

class MpxClipper;
class StereoEncoder;
struct ChainBlockRecord;
struct FrameworkWorkerRecord;

// The final clipper of left and right. With a composite clipper inside it keeps the composite under its limit, too.
//
// Channels are planar, ScratchPool::kRowFloats apart. Each call gets two scratch sets, one for each channel, and the
// two worker records of its slot: the caller's own and that of the assist thread.
class Clip : public StGenModule {
public:
    // The assist thread answers worker_command for process_channel, and the next number for the composite clipper; -1
    // for none.
    Clip(const GeneratorClipSettings& settings, int worker_command, bool with_composite_clipper);
    ~Clip() override;

    void Reset() override;

    // Input and output may be the same. work_area has two rows, too.
    void multicore_process(ScratchSet* sets, FrameworkWorkerRecord* workers, const ChainBlockRecord& block,
                           float* work_area, const float* input, const float* clean, float* output, bool oversample,
                           int channels, bool composite, StereoEncoder* encoder, int pair);

    void process_channel(int channel);  // on the assist thread

    // Takes out of the audio what its spectrum has more than the reference's.
    void spectral_pass(ScratchSet* sets, FrameworkWorkerRecord* workers, const ChainBlockRecord& block, float* spectrum,
                       float* audio, float* reference, bool single_pass, float level_1, float level_block,
                       float level_2, int divisor, int channels, int low, int high, float floor);

    MpxClipper* composite_clipper() const { return mpx_clipper_.get(); }

    // Set by the chain before every call.
    bool multicore = true;     // clip the second channel on the assist thread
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
    [[maybe_unused]] const int worker_command_;
    std::unique_ptr<MpxClipper> mpx_clipper_;
};
