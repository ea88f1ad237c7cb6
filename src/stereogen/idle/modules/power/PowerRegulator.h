#pragma once

#include <cstdint>
#include <vector>

#include "stereogen/idle/modules/power/OutputPowerMeter.h"
#include "stereogen/settings/ChainIdleSettings.h"

struct ChainBlockRecord;
struct MpxPowerSettings;

// The slow half of the power limiter. It knows what was sent in the last minute, and finds the gain at which no minute
// that has already begun will exceed the budget.
class PowerRegulator {
public:
    PowerRegulator();

    void restart();  // as after a silent minute

    // For each block. The energy is that of its programme before this gain; sent is what has left the generator since
    // the last call, and may be null. A change of either rate restarts.
    void update(const MpxPowerSettings& settings, const ChainBlockRecord& block, double energy,
                const OutputPowerMeter::Measurement* sent);

    float gain() const { return gain_; }
    float rms60() const { return rms60_; }                            // of the last minute, over the reference
    float headroom() const { return static_cast<float>(headroom_); }  // falls with the gain and creeps back to 1

private:
    void follow_rates(float output_rate, const ChainBlockRecord& block);
    void book(const OutputPowerMeter::Measurement* sent);
    double affordable_gain(double target_rms, double spent) const;
    double search_gain(const MpxPowerSettings& settings, double power);
    void move_gain(double wanted, int block_total);

    float output_rate_ = -1, block_rate_ = -1;  // Hz
    int hop_ = 0;
    int samples_per_block_ = 0;  // of the output

    // The last minute twice: exactly, in chunks, and in blocks for the search. Both have room for any rate.
    std::vector<int64_t> chunk_ring_;
    std::vector<double> block_ring_;
    size_t chunk_position_ = 0, block_position_ = 0;
    int64_t sum60_ = 0;

    float gain_ = 1, rms60_ = 0;
    double headroom_ = 1, gain_floor_ = 1, gain_memory_ = 1;
    double release_state_ = 0;  // 0 just after a reduction; towards 1 the gain rises more slowly
};
