#include "stereogen/clip/engine/bands/ExcessEnvelope.h"

#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr int kGroup = ExcessHistory::kGroupSamples;
constexpr int kRing = ExcessHistory::kRingSamples;

// The envelope is the lowest of four followers. The fast ones have a head start, so it holds at first and then falls
// ever faster.
struct Follower {
    float speed;  // times punch_release_rate
    float gain;
};
constexpr Follower kFollowers[] = {{4, 4}, {2, 2}, {1, 1.4142135f}, {0.5f, 1.1892071f}};

int wrapped(int position) {
    return (position % kRing + kRing) % kRing;
}

}  // namespace

// The ring holds the block in hand and the delay before it.
int ExcessEnvelope::delay() const {
    const float samples = context_.settings.punch_duration * context_.format.sample_rate;
    return static_cast<int>(vec::bounded(samples, 0, kRing - context_.format.size()));
}

// Where the block overlaps the previous one their weighted excesses are added, as the audio will be. Each group is
// written after the later one that it reads, which therefore is still the previous block's.
void ExcessEnvelope::remove_window(ExcessHistory& history, const float* excess) const {
    const ChainBlockRecord& record = *context_.block_record;
    const int groups = context_.format.size() / kGroup, shared = record.overlap_count / kGroup;
    for (int group = 0; group < groups; ++group) {
        const int i = group * kGroup + kGroup / 2;
        const int earlier = group + groups - shared;
        const float weighted = std::abs(excess[i]) * context_.excess_weight[i];
        if (record.overlap_flag) {
            history.excess_sum_ring[group] = weighted + (group < shared ? history.excess_sum_ring[earlier] : 0);
            history.excess_ring[group] = context_.excess_gain[i] * history.excess_sum_ring[group];
        } else if (group < shared) {
            const int then = i + context_.format.size() - record.overlap_count;
            const float weight_then = context_.ceiling[then] * context_.excess_weight[then];
            history.excess_ring[group] = weighted + weight_then * history.excess_ring[earlier];
        } else {
            history.excess_ring[group] = std::abs(excess[i]) * context_.bass_weight[i];
        }
    }
}

void ExcessEnvelope::follow(ExcessHistory& history) const {
    const ChainBlockRecord& record = *context_.block_record;
    const float halvings_per_group = kGroup * context_.settings.punch_release_rate / context_.format.sample_rate;
    auto levels = history.release_followers;
    auto decays = levels;
    for (size_t n = 0; n < levels.size(); ++n) {
        if (!(levels[n] < 4e27f)) levels[n] = 0;
        decays[n] = std::exp2(-kFollowers[n].speed * halvings_per_group);
    }

    int position = wrapped(history.release_position - record.ring_offset);
    for (int group = 0; group < context_.format.size() / kGroup; ++group) {
        if (group == record.overlap_count / kGroup) history.release_followers = levels;
        float envelope = INFINITY;
        for (size_t n = 0; n < levels.size(); ++n) {
            levels[n] = vec::greater(history.excess_ring[group], levels[n] * decays[n]);
            envelope = vec::lesser(kFollowers[n].gain * levels[n], envelope);
        }
        for (int i = 0; i < kGroup; ++i) {
            history.release_ring[position] = envelope;
            if (++position == kRing) position = 0;
        }
    }
    history.release_position = position;
}

void ExcessEnvelope::advance(ExcessHistory& history, const float* excess) {
    remove_window(history, excess);
    follow(history);
    const int size = context_.format.size();
    const int start = wrapped(history.release_position - size - delay());
    const int before_wrap = std::min(size, kRing - start);
    std::copy_n(history.release_ring.begin() + start, before_wrap, &delayed_[0]);
    std::copy_n(history.release_ring.begin(), size - before_wrap, delayed_ + before_wrap);
}
