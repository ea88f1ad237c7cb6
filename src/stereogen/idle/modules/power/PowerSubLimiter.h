#pragma once

#include <array>
#include <complex>
#include <cstdint>
#include <vector>

#include "stereogen/modules/base/StGenModule.h"

struct ChainBlockRecord;

// Power that a stereo sample has in the composite: the subcarrier halves that of the difference.
inline float mpx_power_of(std::complex<float> sample) {
    const float sum = 0.5f * (sample.real() + sample.imag());
    const float difference = 0.35355339f * (sample.real() - sample.imag());
    return sum * sum + difference * difference;
}

// Gains are "stored": multiplied by 0.01 with gain_scale, which leaves them room to start far above 1.
struct PowerSubLimiterSettings {
    std::array<int32_t, 2> ceiling{32767, 32767};  // wanted level, which is 3.3 times the rms
    float recovery_coef = 0.00015f;                // for each sample at 44.1 kHz
    float reduction_coef = 0.015f;                 // the same
    std::array<float, 2> ceiling_factor{2, 2};     // by which short passages may exceed the ceiling
    float recovery_reference = 0;                  // below this level the recovery slows down; 0: never
    bool soft_knee = true;
    bool gain_scale = false;
    bool mpx_power = false;    // the gain is at most 0.5
    bool slow_follow = false;  // the long-term gain rises by at most 0.035 % in 2048 samples
};

// Scales a block so that the composite power of a key signal stays at a ceiling. Two gain curves are made, and the
// lower one counts: a long-term gain that falls fast and recovers as the programme allows, and a look-ahead gain that
// dips before each loud sub-block of 256 samples.
//
// It keeps its gains from block to block, so it must see all blocks in order.
class PowerSubLimiter : public StGenModule, public PowerSubLimiterSettings {
public:
    using Sample = std::complex<float>;
    static constexpr int kMaxSamples = 4096;

    void Reset() override;

    // Windowed blocks of block_total samples, a power of two. Any of them may be the same; without out only the gains
    // move.
    void process(const ChainBlockRecord& block, const Sample* key, const Sample* x, Sample* out);

    float long_gain(int channel) const { return channels_[channel].long_gain; }  // stored

private:
    static constexpr int kSubBlock = 256;
    using Table = std::array<float, kMaxSamples / kSubBlock>;  // a value for each sub-block

    struct Channel {
        float block_gain = 1, long_gain = 1, follow_limit = 1;  // stored
        float recovery_ramp = 1;                                // 0 after a reduction, then up to 1
        float recovery_speed = 2;                               // of that ramp
        bool transient_check = false;                           // the last block was reduced
    };

    // What the channels share in one call.
    struct Pass {
        int samples, hop;
        int sub_length, sub_blocks;
        float scale;  // of stored gains
        float recovery, reduction;
        Table amplitude;
        Table amplitude_profile, rise_profile;  // how a fall of the gain is spread over the block
        float level, ring_level;                // of this block, and of the last 4096 samples
    };

    Table measure(const ChainBlockRecord& block, const Sample* key);
    void limit_kernel(const ChainBlockRecord& block, const Table& energies, const Sample* x, Sample* out);
    Pass analyse(const ChainBlockRecord& block, const Table& energies);
    float target_gain(const Pass& pass, int channel) const;
    void check_transient(Channel& channel, float level) const;
    float reduce(Channel& channel, const Pass& pass, float target) const;
    void recover(Channel& channel, const Pass& pass, float target) const;
    void follow(Channel& channel, int hop) const;
    float look_ahead(const Pass& pass, int channel, float highest, Table& steps) const;

    std::array<Channel, 2> channels_;
    std::array<float, 4> level_history_{};  // of the blocks before, newest first
    std::array<float, 8> level_ring_{};     // of blocks shorter than 4096 samples
    int level_ring_pos_ = 0;
    std::vector<Sample> overlap_history_ = std::vector<Sample>(kMaxSamples);
};
