#include "stereogen/idle/modules/BassProtection.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"

namespace {

constexpr float kSamplesPerPercent = 327.68f;
constexpr float kQuarterTurn = std::numbers::pi_v<float> / 2;
constexpr float kTiny = 1e-25f;

// A piece of a sine that ends at the level: quiet bass is raised, by up to 3.9 dB, and the loudest stays as it is.
struct SineShaper {
    SineShaper(float level, float boost) {
        const float angle = std::sqrt(0.01f * boost) * kQuarterTurn;
        into_angle = angle / (level + kTiny);
        into_level = level / (std::sin(angle) + kTiny);
    }
    float operator()(float x) const {
        return std::sin(std::clamp(x * into_angle, -kQuarterTurn, kQuarterTurn)) * into_level;
    }

    float into_angle, into_level;
};

std::complex<float>* as_samples(const ScratchBuffer& buffer) {
    return reinterpret_cast<std::complex<float>*>(buffer.get());
}

}  // namespace

struct BassProtection::Work {
    ScratchSet& scratch;
    const ChainBlockRecord& block;
    float* spectrum;
    std::complex<float>* audio;
    ScratchBuffer low{*block.pool, "j_low_arr"}, high{*block.pool, "j_high_arr"};
};

float BassProtection::boost_gain(const BassSettings& settings) {
    constexpr float kSmallSample = 0.0001f, kMargin = 1.4f;
    const float gain = SineShaper(kSamplesPerPercent * settings.level, settings.boost)(kSmallSample) / kSmallSample;
    return 1 + (std::max(1.0f, gain) - 1) * kMargin;
}

void BassProtection::process(const BassSettings& settings, ScratchSet& scratch, const ChainBlockRecord& block,
                             float* spectrum, std::complex<float>* audio) {
    constexpr Edge kBass{125, 175}, kDeepBass{62.5f, 87.5f};
    const Work work{scratch, block, spectrum, audio};
    if (!work.low || !work.high) return;
    for (StGenModule* const module : std::initializer_list<StGenModule*>{this, &filter_, &cleanup_}) {
        module->set_fft_order(block.fft_order);
        module->sample_rate = block.sample_rate;
    }
    const float level = kSamplesPerPercent * settings.level / (1 + level_offset);
    limit(work, settings.second_stage ? kDeepBass : kBass, level, true);
    if (settings.boost > 0) boost(work, level, settings.boost);
    if (settings.second_stage) limit(work, kBass, level, false);
}

void BassProtection::filter(const Work& work, Edge edge, const StereoFilterBlock& block) {
    filter_.own_settings.taper_start_hz = edge.from_hz;
    filter_.own_settings.cut_off_hz = edge.to_hz;
    filter_.ShapeStereo(work.scratch, work.spectrum, block);
}

template <class Change>
void BassProtection::reshape_band(const Work& work, Edge split, Edge smooth, Change&& change) {
    std::complex<float>*const low = as_samples(work.low), *const high = as_samples(work.high);
    filter(work, split, {work.audio, low, high, fft_size, kInputSamples, kOutputBand, kOutputRest});
    change(std::span(work.low.get(), 2 * fft_size));
    filter(work, smooth, {low, nullptr, nullptr, fft_size, kInputSamplesToBand, kOutputNone, kOutputNone});
    for (int i = 0; i < fft_size; ++i) low[i] += high[i];
}

// The envelope is the block's window. Where the filter has smeared the bass into the block's ends it is flattened, so
// that the clamp leaves no step there.
void BassProtection::limit(const Work& work, Edge split, float level, bool relax_at_edges) {
    const float* const window = work.block.window_masks->window_pairs;
    reshape_band(work, split, {2 * split.from_hz, 2 * split.to_hz}, [&](std::span<float> bass) {
        const auto excess = [&](size_t i) { return std::abs(bass[i]) - window[i] * level; };
        const float at_edges = std::max(excess(0), excess(bass.size() - 1)) / std::max(1.0f, level);
        const float flatness = relax_at_edges ? std::clamp(at_edges, 0.0f, 1.0f) : 0;
        for (size_t i = 0; i < bass.size(); ++i) {
            const float ceiling = (window[i] * (1 - flatness) + flatness) * level;
            bass[i] = std::max(-ceiling, std::min(ceiling, bass[i]));
        }
    });
    cleanup_.compStep(work.scratch, *work.block.pool, as_samples(work.low), work.audio, work.audio);
}

void BassProtection::boost(const Work& work, float level, float boost) {
    const WindowMasks& masks = *work.block.window_masks;
    reshape_band(work, {0, 125}, {125, 250}, [&, shape = SineShaper(level, boost)](std::span<float> bass) {
        for (size_t i = 0; i < bass.size(); ++i) {
            bass[i] = shape(bass[i] * masks.inv_window_pairs[i]) * masks.window_floor_pairs[i];
        }
    });
    std::copy_n(as_samples(work.low), fft_size, work.audio);
}
