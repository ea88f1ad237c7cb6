#pragma once

#include <vector>

// What the power limiter did in the last 24 hours: the extremes of each quarter of a second. Takes 14 MB.
class PowerHistory {
public:
    static constexpr int kSlots = 345600;
    static constexpr float kNoData = -1;

    enum Track {
        kLowestTarget,  // factor on the short-term limiter's ceiling
        kHighestRms,    // of the last minute, over the reference
        kLowestRegulation,
        kLowestGain,  // of regulation and short-term limiter together
        kHighestGain,
        kLowestTreble,  // share of the pre-emphasis that was left
        kHighestTreble,
        kLowestBass,  // gain of the bass against the rest
        kHighestBass,
        kHighestPeak,  // of the output; 1 is full scale
        kTracks
    };

    // Begins a new slot when a quarter of a second has passed, one at most. Rate in Hz.
    void advance(int samples, float rate);

    void note(Track track, float value);  // the current slot keeps the extreme

    float at(Track track, int slots_ago) const { return values_[index(track, slots_ago)]; }

private:
    int index(int track, int slots_ago) const { return track * kSlots + (position_ + kSlots - slots_ago) % kSlots; }

    std::vector<float> values_ = std::vector<float>(kTracks * kSlots, kNoData);
    int position_ = 0;
    float carried_ = 0;  // samples since the slot began
};
