#pragma once

#include "stereogen/clip/Clip.h"
#include "stereogen/idle/clip/ChannelClipper.h"
#include "stereogen/idle/clip/IdleMpxClipper.h"
#include "stereogen/idle/clip/StereoDifferenceLimiter.h"

// The final clipper with all the variants of ClipIdleSettings, also for outputs without a composite.
class IdleClip : public Clip {
public:
    // What the chain lends for a block.
    struct Run {
        const ChainBlockRecord& record;
        ClipMemory& memory;
        StereoEncoder* encoder = nullptr;            // with one the composite is clipped
        FrameworkWorkerRecord* assistant = nullptr;  // takes the second channel, or half the block
        bool oversample = true;
    };

    explicit IdleClip(const GeneratorClipSettings& settings) : Clip(settings) {}

    void multicore_process(const Run& run, float* rows);

    // Set by the chain before every call.
    bool engine_flag = false;   // limit DC too
    float blend = 0;            // share of the composite that pilot and RDS take
    bool stereo_limit = false;  // mind the RF mask; without composite, by limiting the stereo difference
    float stereo_limit_gain = 1;
    bool mode_enable = false;        // there is pre-emphasis
    bool full_passes = false;        // and the receiver takes it back
    bool unity_ceiling_ch1 = false;  // the second channel ignores the next two
    float ceiling_positive = 1, ceiling_negative = 1;
    bool reduced = false;  // less effort

    ClipObserver* observer = nullptr;  // for developers

private:
    int trial_mode() const;
    ClipCoreSettings idle_settings(bool composite) const;
    void begin_block(const Run& run);
    bool run_engines(const Run& run, const ChannelPair& channels);

    std::array<ChannelClipper, 2> channel_clippers_{ChannelClipper(engines_[0]), ChannelClipper(engines_[1])};
    IdleMpxClipper idle_mpx_clipper_{engines_};
    StereoDifferenceLimiter difference_limiter_;
};
