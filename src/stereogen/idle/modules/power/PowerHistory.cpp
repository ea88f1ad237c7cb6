#include "stereogen/idle/modules/power/PowerHistory.h"

#include <algorithm>

namespace {

constexpr float kSlotSeconds = 0.25f;

struct TrackRule {
    bool keeps_lowest;
    float start;  // of a new slot
};

constexpr float kFirstNoted = PowerHistory::kNoData;
constexpr TrackRule kRules[PowerHistory::kTracks] = {
    {true, kFirstNoted}, {false, 1e-11f}, {true, kFirstNoted}, {true, kFirstNoted}, {false, kFirstNoted},
    {true, 100},         {false, 0},      {true, 100},         {false, 0},          {false, 0}};

}  // namespace

void PowerHistory::advance(int samples, float rate) {
    carried_ += static_cast<float>(samples);
    if (carried_ < kSlotSeconds * rate) return;
    carried_ -= kSlotSeconds * rate;
    position_ = (position_ + 1) % kSlots;
    for (int track = 0; track < kTracks; ++track) values_[index(track, 0)] = kRules[track].start;
}

void PowerHistory::note(Track track, float value) {
    float& kept = values_[index(track, 0)];
    kept = kRules[track].keeps_lowest && kept != kNoData ? std::min(kept, value) : std::max(kept, value);
}
