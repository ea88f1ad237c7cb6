#pragma once

#include <cstdint>

// Downward expander of one band. Below the threshold its gain is the square of the detector level in relation to the
// threshold, down to a floor.
class CNoisegate {
public:
    virtual ~CNoisegate() = default;

    void SetThreshold(int index);  // dB steps; 0 is a detector level of 2^20

    // The detector is multiplied by the gain / 1024, so full scale has a level of 2^22 at a gain of 2^17. It may share
    // a buffer with a channel.
    void Process(int32_t* const* channels, int channelCount, const int32_t* detector, int32_t detectorGain, int count);

    int32_t GetThreshold() const { return threshold_; }
    int32_t GetLevel() const { return level_; }
    int32_t GetGain() const { return gain2_; }  // its square is applied; 2^19 is 1

    int32_t riseSpeed = 32;
    int32_t fallSpeed = 32;
    int32_t floorFraction = 1024;  // of the threshold, in 1/4096
    int gainSmoothingShift = 4;
    bool detectorPrescale = false;  // for 24-bit samples

private:
    void UpdateLevel(int32_t threshold);

    int32_t threshold_ = 100000;
    int32_t level_ = 100000;
    int32_t envelope_ = 0;
    int32_t peakHold_ = 0;
    int32_t gain1_ = 800000, gain2_ = 800000;  // above 1, for the first milliseconds after the start only
    int phase_ = 0;                            // the level moves every fourth sample
};
