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

namespace {

constexpr float kInputBandwidth = 0.4875f;  // of the chain's rate

// Through the spectrum, of which only the lower bins are kept. The amplitude is multiplied by the ratio of the lengths.
void stretch(const platform::CRealFft& from, const float* source, const platform::CRealFft& to, float* destination,
             int kept_bins, float* work) {
    auto* const spectrum = reinterpret_cast<std::complex<float>*>(work);
    from.Forward(source, spectrum);
    const int bins = to.GetBinCount();
    if (kept_bins < bins) std::fill(spectrum + kept_bins, spectrum + bins, 0.0f);
    spectrum[bins - 1].imag(0);  // the last bin of a cut spectrum was an ordinary one
    to.Inverse(spectrum, destination);
}

}  // namespace

void DftResampler::bind(ScratchSet& scratch) {
    BindScratch(scratch);
    scratch_ = &scratch;
}

bool DftResampler::plan(int outside_length) {
    if (dft_ && dft_->GetLength() == outside_length) return true;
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
        } else {
            from_outside(samples, chain.fft_order, row);
        }
    }
}

void DftResampler::resample_out(const ChainBlockRecord& chain, const ChainBlockRecord& oversampled,
                                const ChainBlockRecord& outgoing, const float* rows, StereoEncoder& encoder,
                                bool use_quadrature, float* frame) {
    const int n = chain.block_total, length = outgoing.block_total, order = outgoing.fft_order;
    for (int c = 0; c < 2; ++c) {
        order_changer_.ResampleRow(*scratch_, rows + c * ScratchPool::kRowFloats, chain.fft_order,
                                   frame + c * kOutsideRowFloats, order);
    }
    encoder.ComposeMpx(3, frame, frame + kOutsideRowFloats, n, oversampled.block_total / n, use_quadrature);
    if (length != oversampled.block_total) to_outside(frame, order);

    // The composite holds two channels, so it stands at twice their level.
    const float scale = static_cast<float>(length) / static_cast<float>(n) * 0.5f;
    weight(frame, outgoing.window_masks->shape_over_window, scale, length);
    std::copy_n(frame, length, frame + kOutsideRowFloats);
}

void DftResampler::from_outside(float* samples, int order, float* row) const {
    stretch(*dft_, samples, FftSpecTable::get(order), row, dft_->GetBinCount(), work_a);
}

void DftResampler::to_outside(float* samples, int order) const {
    stretch(FftSpecTable::get(order), samples, *dft_, samples, (1 << order) / 2, work_a);
}

void DftResampler::weight(float* samples, const float* window, float scale, int count) {
    for (int i = 0; i < count; ++i) samples[i] *= window[i] * scale;
}
