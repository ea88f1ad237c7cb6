#include "stereogen/idle/link/PelluxFeed.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/idle/link/PelluxLink.h"

namespace {

constexpr int kChunkSamples = 256;
constexpr double kPilotHz = 19000;
constexpr double kLargestDriftCycles = 0.4;  // in a block; more is a jump
constexpr float kChannelScale = 0x1p-13f, kQuadratureScale = 0x1p-14f;

void join(const ChainBlockRecord& record, const float* frame, float scale, float* joined) {
    const float* const weights = record.window_masks->shape_over_window;
    for (int i = 0; i < record.block_total; ++i) {
        joined[i] = frame[i] * weights[i] * scale + (i < record.overlap_count ? joined[i + record.hop] : 0);
    }
}

}  // namespace

PelluxFeed::PelluxFeed(PelluxLink& link, int longest_frame)
    : link_(link), joined_{AlignedFloats(longest_frame), AlignedFloats(longest_frame), AlignedFloats(longest_frame)} {}

void PelluxFeed::Feed(const Frame& frame) {
    join(frame.record, frame.left, kChannelScale, joined_[0].data());
    join(frame.record, frame.right, kChannelScale, joined_[1].data());
    join(frame.record, frame.quadrature, kQuadratureScale, joined_[2].data());
    if (link_.SyncSettings(static_cast<int>(frame.record.sample_rate))) {
        send(frame);
    } else {
        next_phase_.reset();
    }
}

// With external RDS the pilot follows that encoder's clock; its phase from block to block tells by how much.
void PelluxFeed::send(const Frame& frame) {
    const int length = frame.record.block_total, finished = frame.record.hop;
    double step = kPilotHz / frame.record.sample_rate;  // cycles a sample
    const auto phase_at = [&](int sample) { return frame.end_phase - (length - sample) * step; };
    const double drift = next_phase_ ? std::remainder(phase_at(0) - *next_phase_, 1.0) : 0;
    if (std::abs(drift) <= kLargestDriftCycles) step += drift / length;

    for (int first = 0; first < finished; first += kChunkSamples) {
        const double phase = phase_at(first);
        link_.FeedAudio({.left = &joined_[0][first],
                         .right = &joined_[1][first],
                         .rds = frame.rds + first,
                         .quadrature = &joined_[2][first],
                         .pilot_phase = static_cast<float>(phase - std::floor(phase)),
                         .pilot_level = frame.pilot_level,
                         .count = std::min(kChunkSamples, finished - first)});
    }
    next_phase_ = phase_at(finished);
}
