#include "stereogen/idle/encoder/OutputResampler.h"

#include <algorithm>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/idle/link/PelluxFeed.h"
#include "stereogen/modules/filters/EmphasisFilter.h"

void OutputResampler::resample_out(const ChainBlockRecord& chain, const ChainBlockRecord& decimated,
                                   const ChainBlockRecord& oversampled, const ChainBlockRecord& outgoing,
                                   const float* rows, float* working, float* output, int channels,
                                   const OutputStage& stage) {
    const int n = chain.block_total;
    const int length = outgoing.block_total;
    const bool composite = stage.encoder != nullptr;
    const bool own_length = n != decimated.block_total;  // the chain's frames differ from those outside
    int order = chain.fft_order;

    for (int c = 0; c < channels; ++c) {
        const float* const row = rows + c * ScratchPool::kRowFloats;
        std::transform(row, row + n, working + c * kOutsideRowFloats, [&](float x) { return x * stage.gain; });
    }
    if (composite || (!own_length && n != length)) {
        order = outgoing.fft_order;
        for (int c = 0; c < channels; ++c) {
            float* const samples = working + c * kOutsideRowFloats;
            order_changer_.ResampleRow(*scratch_, samples, chain.fft_order, samples, order);
        }
    }
    if (composite) compose(chain, oversampled, working, stage);

    const int signals = composite ? 1 : channels;
    if (own_length) {
        for (int c = 0; c < signals; ++c) to_outside(working + c * kOutsideRowFloats, order);
    }

    const bool corrected = (stage.correct_response || stage.emphasis) && length == oversampled.block_total;
    if (corrected) correct(outgoing, working, output, signals, stage);

    // The composite holds two channels, so it stands at twice their level.
    const float scale = static_cast<float>(length) / static_cast<float>(n) * (composite ? 0.5f : 1.0f);
    const auto finish = [&](float* buffers) {
        for (int c = 0; c < signals; ++c) {
            weight(buffers + c * kOutsideRowFloats, outgoing.window_masks->shape_over_window, scale, length);
        }
        for (int c = signals; c < channels; ++c) std::copy_n(buffers, length, buffers + c * kOutsideRowFloats);
    };
    finish(working);
    if (corrected) finish(output);
}

void OutputResampler::compose(const ChainBlockRecord& chain, const ChainBlockRecord& oversampled, float* working,
                              const OutputStage& stage) const {
    const float ratio = chain.sample_rate / oversampled.sample_rate;
    if (stage.test_signals) stage.test_signals->add_calibration_tone(oversampled, working, 2, ratio);
    if (stage.link) {
        StereoEncoder& encoder = *stage.encoder;
        stage.link->Feed({.record = oversampled,
                          .left = working,
                          .right = working + kOutsideRowFloats,
                          .quadrature = encoder.quadrature(),
                          .rds = encoder.rds_feed(),
                          .end_phase = encoder.pilot_phase(),
                          .pilot_level = encoder.settings.pilot_enabled ? 0.01f * encoder.settings.pilot_level : 0});
    }
    stage.encoder->ComposeMpx(3, working, working + kOutsideRowFloats, chain.block_total,
                              oversampled.block_total / chain.block_total, stage.use_quadrature);
    if (stage.test_signals) {
        stage.test_signals->add_oscillator(oversampled, working, 1, oversampled.block_total, oversampled.ring_offset,
                                           0.5f);
    }
}

void OutputResampler::correct(const ChainBlockRecord& outgoing, const float* working, float* output, int channels,
                              const OutputStage& stage) const {
    if (stage.emphasis) {
        stage.emphasis->sample_rate = outgoing.sample_rate;
        stage.emphasis->set_fft_order(outgoing.fft_order);
        stage.emphasis->compute_response();
    }
    for (int c = 0; c < channels; ++c) {
        const float* source = working + c * kOutsideRowFloats;
        float* const destination = output + c * kOutsideRowFloats;
        if (stage.emphasis) {
            stage.emphasis->filter_channel(source, destination);
            source = destination;
        }
        if (stage.correct_response) {
            stage.test_signals->correct_response(outgoing.fft_order, outgoing.sample_rate, source, destination);
        }
    }
}
