#pragma once

#include <array>
#include <cstddef>

// Peak limiter for one channel, a sample at a time; 32767 is the limit. The signal is delayed by half the look-ahead.
// The peaks of short sub-blocks go into a history, where straight ramps are drawn up to each peak and down from it, and
// the gain follows that outline.
class LookaheadLimiter {
public:
    // Call after a change of the settings. A new look-ahead starts from silence.
    void Configure();

    float ProcessSample(float x, float& gainOut);

    // The limit holds when both lengths are powers of two, and the look-ahead is 4 to 256 sub-blocks and at most 2048.
    int lookahead = 128;               // samples
    int subBlock = 4;                  // samples
    float posScale = 1, negScale = 1;  // factors on the peaks of each polarity
    bool outputRemoved = false;        // put out what the limiter takes away

private:
    float& Entry(int age) { return history_[static_cast<size_t>(newest_ - age) % history_.size()]; }
    float PeakOfSubBlock() const;
    void DrawRamp(int peakAge, int firstAge);
    float Target();

    std::array<float, 1024> ring_{};
    int delay_ = 0, position_ = 0;

    std::array<float, 256> history_{};
    int newest_ = 0;
    int rampLength_ = 1;  // sub-blocks
    int counter_ = -1;    // samples of the current sub-block

    float over_ = 0;  // by which the outline exceeds the limit
    float slope_ = 0;
};
