#include "stereogen/modules/image/MultipathStereo.h"

#include <algorithm>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"

MultipathStereo::MultipathStereo(const PhaseCorrectionSettings& settings, Remembered<AlignmentMemory>& memory,
                                 const MultipathSettings* shape)
    : settings_(settings), memory_(memory), shape_(shape) {
    block_clipper_.clampEnabled = true;
}

void MultipathStereo::Reset() {
    measures_ = {};
    memory_.at_rest().clear_histories();
}

void MultipathStereo::process(const ChainBlockRecord& block, float* channels, CleanUp clean_up) {
    set_fft_order(block.fft_order);
    sample_rate = block.sample_rate;
    if (clean_up == CleanUp::none) return change_spectra(block, channels);

    const ScratchBuffer before(*block.pool, "before");
    if (!before) return;
    for (const int row : {0, ScratchPool::kRowFloats}) std::copy_n(channels + row, fft_size, before.get() + row);
    change_spectra(block, channels);
    block_clipper_.strongMode = clean_up == CleanUp::strong;
    block_clipper_.Process(*block.pool, channels, before.get(), fft_order, block.overlap_count, block.ring_offset,
                           shape_ && shape_->equalize);
}

void MultipathStereo::change_spectra(const ChainBlockRecord& block, float* channels) {
    const auto transform = [this](float* channel) {
        ForwardFftInPlace(channel, fft_order);
        return std::span(reinterpret_cast<std::complex<float>*>(channel), half_size);
    };
    const auto left = transform(channels), right = transform(channels + ScratchPool::kRowFloats);
    const float bin_hz = sample_rate / static_cast<float>(fft_size);
    if (ChannelAligner::is_wanted(settings_)) aligner_.align(settings_, bin_hz, left, right, memory_, block.turn);
    if (shape_) measures_ = shape_image(*shape_, bin_hz, left, right);
    for (const int row : {0, ScratchPool::kRowFloats}) InverseFftInPlace(channels + row, fft_order);
}
