#include "stereogen/clip/Clip.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"

namespace {

constexpr float kLargestOutput = 400000, kLargestCleaned = 4e8f;
constexpr int kLeastOrderForFrames = 10;

void silence_bad_samples(float* channel, int size, float largest) {
    for (int i = 0; i < size; ++i) channel[i] = std::abs(channel[i]) < largest ? channel[i] : 0;
}

}  // namespace

void Clip::multicore_process(const Run& run, float* rows) {
    const ChannelPair channels{rows, rows + ScratchPool::kRowFloats};
    const EncoderSettings& encoder = run.encoder.settings;
    const ClipCoreSettings settings = engine_settings(0.01f * std::hypot(encoder.pilot_level, encoder.rds_level),
                                                      pre_emphasis != EmphasisSettings::kNone);

    shape_input(run.record, channels);
    for (const int channel : {0, 1}) begin_engine(channel, settings, run.record, run.memory);
    mpx_clipper_.process_block({run.record, run.encoder}, channels);
    end_block(channels);
}

void Clip::shape_input(const ChainBlockRecord& block, const ChannelPair& channels) {
    update_curves(block);
    tone_.shape(settings_, {block.fft_order, block.sample_rate}, block.window_masks->window, weighting_.gains(),
                channels);
}

// Weights of the mids: 0 up to 55 Hz, 1 from 300 Hz up. Highs that pre-emphasis has lifted would need the most room of
// all, so they are divided by it: with 50 us their weight falls from 4 kHz on, to a third at 15 kHz. Without
// pre-emphasis they need little, and count like the mids.
void Clip::update_curves(const ChainBlockRecord& block) {
    emphasis_.mode = pre_emphasis;
    weighting_.sample_rate = block.sample_rate;
    weighting_.set_fft_order(block.fft_order);
    weighting_.weighting_on = weighting_.presence_on = weighting_.lowcut_on = weighting_.lowcut_steep = true;
    weighting_.divide_by_emphasis = pre_emphasis != EmphasisSettings::kNone;
    weighting_.compute_response();

    const int size = 1 << block.fft_order;
    if (!settings_.high_frequency_edge.evaluate(block.sample_rate, size, edge_, true, edge_cache_)) return;
    for (int k = 0; k < size / 2; ++k) edge_[k] = std::max(0.0f, std::pow(10.0f, 0.05f * edge_[k]) - 1);
    edge_[size / 2] = edge_[size / 2 - 1];
}

// Carriers are the share of the composite that pilot and RDS take. The bass leaves them room. Without pre-emphasis
// there is less treble for the soft passes, and half of them will do.
ClipCoreSettings Clip::engine_settings(float carriers, bool all_soft_passes) const {
    ClipCoreSettings settings{settings_};
    if (!all_soft_passes) settings.soft_passes = (settings.soft_passes + 1) / 2;
    settings.top_frequency = top_frequency;
    settings.preclip_threshold = settings.clip_level * settings.threshold_scale;  // the last is idle
    settings.mid_im_threshold = settings.bass_protection_on ? std::max(1.0f, settings.im_threshold) : 1;
    for (float* level : {&settings.protection_threshold, &settings.clip_threshold, &settings.punch_threshold,
                         &settings.midbass_level}) {
        *level *= 1 - carriers;
    }
    return settings;
}

void Clip::begin_engine(int channel, const ClipCoreSettings& settings, const ChainBlockRecord& record,
                        ClipMemory& memory) {
    engines_[channel].settings = settings;
    engines_[channel].begin_block({.record = record,
                                   .memory = memory.channels[channel],
                                   .high_frequency_edge = edge_,
                                   .mid_weights = weighting_.gains()});
}

void Clip::end_block(const ChannelPair& channels) {
    for (float* channel : channels) silence_bad_samples(channel, engines_[0].format().size(), kLargestOutput);
    update_levels();
}

void Clip::update_levels() {
    const bool restart = std::exchange(restart_levels_, false);
    for (int c = 0; c < 2; ++c) {
        const float low = engines_[c].bass.bass_clip_factor, high = engines_[c].bass.bass_clip_factor_lifted;
        levels_.bassLow[c] = restart ? low : std::min(levels_.bassLow[c], low);
        levels_.bassHigh[c] = restart ? high : std::max(levels_.bassHigh[c], high);
        levels_.reduction[c] = engines_[c].output_level_ratio();
    }
}

StGenClipLevels Clip::TakeLevels() {
    restart_levels_ = true;
    return levels_;
}

void Clip::spectral_pass(const ChainBlockRecord& block, float* audio, const float* reference,
                         const ReferenceLimiter::Options& options) {
    if (block.fft_order < kLeastOrderForFrames) return;
    const BlockFormat format{block.fft_order, block.sample_rate};
    for (const int row : {0, ScratchPool::kRowFloats}) {
        reference_limiter_.spectral_limit_long(format, audio + row, reference + row, options);
        silence_bad_samples(audio + row, format.size(), kLargestCleaned);
    }
}
