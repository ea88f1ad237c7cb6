#include "stereogen/encoder/StereoEncoder.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"

namespace {

// A percent of injection in the tables, before the factor 0.5 that they share with the window.
constexpr float kPilotPerPercent = 327.66998f;
constexpr float kRdsPerPercent = 317.8496f;
constexpr float kRdsFeedPerPercent = 0.00485f;

// Lowest rates that carry pilot, subcarrier and RDS.
constexpr float kPilotRate = 38000, kSubcarrierRate = 114000, kRdsRate = 120000;

constexpr float kRdsBandwidthHz = 2430;

constexpr float kQuadratureFullScale = 46340.95f;  // 32768 * sqrt(2)
constexpr float kQuadratureUnlimited = 0.707f;

}  // namespace

StereoEncoder::StereoEncoder() {
    set_fft_order(14);
    rds_filter_.upper_edge_hz = kRdsBandwidthHz;
}

void StereoEncoder::Reset() {
    settings = {};
    for (const AlignedFloats* table :
         {&whole_.pilot_rds, &whole_.in_phase, &whole_.quadrature, &half_.pilot_rds, &half_.in_phase, &half_.quadrature,
          &pilot_rds_sum_, &rds_feed_, &quadrature_, &quadrature_out_}) {
        std::fill_n(table->data(), table->size(), 0.0f);
    }
}

void StereoEncoder::start_block(const ChainBlockRecord& block) {
    block_ = &block;
    window_ = block.window_masks->window;
    sample_rate = block.sample_rate;
    set_fft_order(block.fft_order);
    if (settings.shapes_sidebands) prepare_sidebands();
    if (quad_used) std::fill_n(quadrature_.data(), fft_size, 0.0f);
    quad_used = false;
}

void StereoEncoder::PrepareBlock(const ChainBlockRecord& block, RdsGenerator& rds) {
    start_block(block);
    rds_filter_.sample_rate = sample_rate;

    const int added = fft_size - block.overlap_count;
    for (const AlignedFloats* table : {&whole_.in_phase, &whole_.quadrature, &pilot_rds_sum_, &rds_feed_}) {
        std::copy(table->data() + added, table->data() + fft_size, table->data());
    }
    make_new_samples(fft_size - added, rds);
    pilot_phase_ = rds.modulator.GetPilotPhase();

    for (int i = 0; i < fft_size; ++i) whole_.pilot_rds[i] = 0.5f * window_[i] * pilot_rds_sum_[i];
}

// The carriers of a sample are those that the generator made one step before.
void StereoEncoder::make_new_samples(int first, RdsGenerator& rds) {
    const bool pilot = settings.pilot_enabled, data = settings.rds_enabled;
    const float pilot_gate = pilot && sample_rate > kPilotRate ? 1.0f : 0.0f;
    const float subcarrier_gate = pilot && sample_rate > kSubcarrierRate ? 1.0f : 0.0f;
    const float carrier_gate = data && sample_rate > kRdsRate ? 1.0f : 0.0f;
    if (!pilot) held_.pilot = held_.in_phase = held_.quadrature = 0;
    if (!data) held_.carrier = held_.baseband = 0;

    float level = last_pilot_level_ < 0 ? settings.pilot_level : last_pilot_level_;
    const float level_step = (settings.pilot_level - level) / static_cast<float>(std::max(1, fft_size - first));
    last_pilot_level_ = settings.pilot_level;

    for (int i = first; i < fft_size; ++i, level += level_step) {
        whole_.in_phase[i] = held_.in_phase;
        whole_.quadrature[i] = held_.quadrature;
        float sum = kPilotPerPercent * level * held_.pilot;
        float feed = 0;
        if (data) {
            const float baseband = rds_filter_.Process(held_.baseband) * settings.rds_level;
            sum += kRdsPerPercent * baseband * held_.carrier;
            feed = kRdsFeedPerPercent * baseband;
        }
        pilot_rds_sum_[i] = sum;
        rds_feed_[i] = feed;
        if (!pilot && !data) continue;
        const RdsSample next = rds.NextSample();
        held_ = {.pilot = pilot_gate * next.pilot,
                 .in_phase = subcarrier_gate * next.subcarrierSine,
                 .quadrature = subcarrier_gate * next.subcarrierCosine,
                 .carrier = carrier_gate * next.carrier,
                 .baseband = next.baseband};
    }
}

void StereoEncoder::CopyBlockTables(const ChainBlockRecord& block, const StereoEncoder& source) {
    start_block(block);
    pilot_phase_ = source.pilot_phase_;
    const auto copy = [this](const AlignedFloats& from, const AlignedFloats& to) {
        std::copy_n(from.data(), fft_size, to.data());
    };
    for (const auto table : {&Carriers::pilot_rds, &Carriers::in_phase, &Carriers::quadrature}) {
        copy(source.whole_.*table, whole_.*table);
    }
    copy(source.rds_feed_, rds_feed_);
}

StereoEncoder::Segment StereoEncoder::segment(int part, int length) {
    if (part == 1) return {0, length / 2, fft_order - 1, spectra_[0].data(), half_, half_curve_};
    if (part == 2) return {length / 2, length, fft_order - 1, spectra_[1].data(), half_, half_curve_};
    return {0, length, fft_order, spectra_[0].data(), whole_, whole_curve_};
}

void StereoEncoder::ComposeMpx(int part, float* left_to_composite, float* right, int count, int factor,
                               bool use_quadrature) {
    const Segment s = segment(part, count * factor);
    float* const __restrict x = left_to_composite;
    const float* const __restrict y = right;
    const float* const __restrict table = s.carriers.pilot_rds.data();
    const float* const __restrict c = s.carriers.in_phase.data();
    if (mono_only()) {
        for (int i = s.begin; i < s.end; ++i) x[i] = x[i] + y[i] + table[i];
    } else if (settings.shapes_sidebands) {
        compose_shaped_sidebands(s, x, y);
    } else if (use_quadrature) {
        if (!quad_used) quad_used = true;  // halves on two threads find it set
        const float* const __restrict q = s.carriers.quadrature.data();
        const float* const __restrict component = quadrature_.data();
        for (int i = s.begin; i < s.end; ++i)
            x[i] = x[i] + y[i] + (x[i] - y[i]) * c[i] + component[i] * q[i] + table[i];
    } else {
        for (int i = s.begin; i < s.end; ++i) x[i] = x[i] + y[i] + (x[i] - y[i]) * c[i] + table[i];
    }
}

void StereoEncoder::DemodulateMpx(int part, float* composite_to_left, float* right, int count, int factor,
                                  bool use_quadrature, float quadrature_limit, bool quadrature_only) {
    const Segment s = segment(part, count * factor);
    float* const __restrict x = composite_to_left;
    float* const __restrict y = right;
    const float* const __restrict table = s.carriers.pilot_rds.data();
    const float* const __restrict c = s.carriers.in_phase.data();
    const bool measure = use_quadrature && !settings.mono;
    if (measure) {
        if (!quad_used) quad_used = true;
        const float* const __restrict q = s.carriers.quadrature.data();
        float* const __restrict component = quadrature_.data();
        for (int i = s.begin; i < s.end; ++i) component[i] = 2 * (x[i] - table[i]) * q[i];
    }
    if (mono_only()) {
        for (int i = s.begin; i < s.end; ++i) x[i] = y[i] = 0.5f * (x[i] - table[i]);
    } else if (!measure || !quadrature_only) {
        for (int i = s.begin; i < s.end; ++i) {
            const float signal = x[i] - table[i];
            x[i] = 0.5f * signal + c[i] * signal;
            y[i] = 0.5f * signal - c[i] * signal;
        }
    }
    if (!measure) return;
    low_pass_quadrature(s);
    if (quadrature_limit >= kQuadratureUnlimited) return;
    const float level = kQuadratureFullScale / static_cast<float>(factor) * quadrature_limit;
    for (int i = s.begin; i < s.end; ++i) {
        const float limit = window_[i] * level;
        quadrature_[i] = std::clamp(quadrature_[i], -limit, limit);
    }
    low_pass_quadrature(s);
}

void StereoEncoder::FilterQuadrature(int part) {
    low_pass_quadrature(segment(part, fft_size));
}

void StereoEncoder::low_pass_quadrature(const Segment& s) {
    const int size = s.end - s.begin;
    const auto nearest = static_cast<int>(settings.quad_cutoff_hz / sample_rate * static_cast<float>(size) + 0.5f);
    const int cut_off = std::clamp((nearest + 4) & ~7, 0, size / 2);
    const int taper_start = std::max(0, cut_off - std::min(size / 128, 20));
    float* const spectrum = s.spectrum;
    ForwardFft(quadrature_.data() + s.begin, spectrum, s.order);
    for (int k = taper_start; k < cut_off; ++k) {
        const float rest = static_cast<float>(cut_off - k) / static_cast<float>(cut_off - taper_start + 1);
        const float gain = std::sqrt(std::sqrt(rest));
        spectrum[2 * k] *= gain;
        spectrum[2 * k + 1] *= gain;
    }
    std::fill(spectrum + 2 * cut_off, spectrum + size + 2, 0.0f);
    InverseFft(spectrum, quadrature_.data() + s.begin, s.order);
}
