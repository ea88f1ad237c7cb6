#include "stereogen/encoder/DftResampler.h"

#include <algorithm>
#include <complex>
#include <exception>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenLastError.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/FftSpecTable.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/modules/filters/EmphasisFilter.h"

namespace {

constexpr float kInputBandwidth = 0.4875f;  // of the chain's rate

void weight(float* samples, const float* window, float scale, int count) {
    for (int i = 0; i < count; ++i) samples[i] *= window[i] * scale;
}

}  // namespace

void DftResampler::bind(ScratchSet& scratch) {
    BindScratch(scratch);
    scratch_ = &scratch;
}

bool DftResampler::plan(int outside_length) {
    if (is_planned(outside_length)) return true;
    dft_.reset();
    try {
        dft_.emplace(outside_length);
        return true;
    } catch (const std::exception&) {
        StGenAssert(false, "ippsDFTInitAlloc_R_32f failed, unable to proceed.");
        StGenFaultFlags();
        return false;
    }
}

// Through the spectrum, of which only the lower bins are kept. The amplitude is multiplied by the ratio of the lengths.
void DftResampler::stretch(const platform::CRealFft& from, const float* source, const platform::CRealFft& to,
                           float* destination, int kept_bins) const {
    auto* const spectrum = reinterpret_cast<std::complex<float>*>(work_a);
    from.Forward(source, spectrum);
    const int bins = to.GetBinCount();
    if (kept_bins < bins) std::fill(spectrum + kept_bins, spectrum + bins, 0.0f);
    spectrum[bins - 1].imag(0);  // the last bin of a cut spectrum was an ordinary one
    to.Inverse(spectrum, destination);
}

void DftResampler::resample_in(const ChainBlockRecord& input, const ChainBlockRecord& decimated,
                               const ChainBlockRecord& chain, float* buffers, int channels, float* rows) {
    const int n = input.block_total;
    const int size = chain.block_total;
    const float scale = static_cast<float>(size) / static_cast<float>(n);
    for (int c = 0; c < channels; ++c) {
        float* const samples = buffers + c * kOutsideRowFloats;
        float* const row = rows + c * ScratchPool::kRowFloats;
        weight(samples, input.window_masks->window, scale, n);

        if (input.fft_order != chain.fft_order) {
            // A frame that doesn't fill its transform gets one of twice the size, so that nothing wraps round.
            const int padding = n == 1 << input.fft_order ? 0 : 1;
            std::fill(std::copy_n(samples, n, work_b), work_b + (1 << (input.fft_order + padding)), 0.0f);
            order_changer_.Resample(*scratch_, work_b, input.fft_order + padding, samples, chain.fft_order + padding,
                                    kInputBandwidth * chain.sample_rate, input.sample_rate);
        }
        if (decimated.block_total == size) {
            std::copy_n(samples, size, row);
        } else if (is_planned(decimated.block_total)) {
            stretch(*dft_, samples, FftSpecTable::get(chain.fft_order), row, dft_->GetBinCount());
        } else {
            std::fill_n(row, size, 0.0f);
        }
    }
}

void DftResampler::resample_out(const ChainBlockRecord& chain, const ChainBlockRecord& decimated,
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
        for (int c = 0; c < signals; ++c) {
            float* const samples = working + c * kOutsideRowFloats;
            if (is_planned(length)) {
                stretch(FftSpecTable::get(order), samples, *dft_, samples, (1 << order) / 2);
            } else {
                std::fill_n(samples, length, 0.0f);
            }
        }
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

void DftResampler::compose(const ChainBlockRecord& chain, const ChainBlockRecord& oversampled, float* working,
                           const OutputStage& stage) const {
    const float ratio = chain.sample_rate / oversampled.sample_rate;
    if (stage.test_signals) stage.test_signals->add_calibration_tone(oversampled, working, 2, ratio);
    if (stage.link) stage.encoder->FeedMpxLink(*stage.link, working, working + kOutsideRowFloats);
    stage.encoder->ComposeMpx(3, working, working + kOutsideRowFloats, chain.block_total,
                              oversampled.block_total / chain.block_total, stage.use_quadrature);
    if (stage.test_signals) {
        stage.test_signals->add_oscillator(oversampled, working, 1, oversampled.block_total, oversampled.ring_offset,
                                           0.5f);
    }
}

void DftResampler::correct(const ChainBlockRecord& outgoing, const float* working, float* output, int channels,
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
