#include "glisseo/fft/FftSimpleFilter.h"

#include <algorithm>

void CFFT_SimpleFilter::Init(int order, int /*maximumBlock*/, int channels, const float* kernel, bool floatSamples) {
    block_ = 1 << order;
    position_ = 0;
    SetKernel(kernel);
    const auto count = static_cast<size_t>(channels), length = static_cast<size_t>(block_);
    instances_.clear();
    for (int i = 0; i < channels; ++i) instances_.emplace_back(order);
    intChannels_.assign(floatSamples ? 0 : count, {std::vector<int32_t>(length), std::vector<int32_t>(length)});
    floatChannels_.assign(floatSamples ? count : 0, {std::vector<float>(length), std::vector<float>(length)});
}

void CFFT_SimpleFilter::SetKernel(const float* kernel) {
    kernel_.Publish(std::vector<float>(kernel, kernel + 2 * block_ + 2));
}

void CFFT_SimpleFilter::Process(const void* const* in, void* const* out, int samples) {
    if (intChannels_.empty())
        Run(floatChannels_, in, out, samples);
    else
        Run(intChannels_, in, out, samples);
}

// While one block is collected the filtered one before it is given out, sample for sample.
template <class Sample>
void CFFT_SimpleFilter::Run(std::vector<Channel<Sample>>& channels, const void* const* in, void* const* out,
                            int samples) {
    for (int done = 0, count; done < samples; done += count) {
        count = std::min(samples - done, block_ - position_);
        for (size_t c = 0; c < channels.size(); ++c) {
            std::copy_n(static_cast<const Sample*>(in[c]) + done, count, channels[c].collected.data() + position_);
            std::copy_n(channels[c].filtered.data() + position_, count, static_cast<Sample*>(out[c]) + done);
        }
        position_ += count;
        if (position_ == block_) FilterBlock();
    }
}

void CFFT_SimpleFilter::FilterBlock() {
    position_ = 0;
    const float* const kernel = kernel_.Take().data();
    for (size_t c = 0; c < instances_.size(); ++c) {
        CFFT_Instance& instance = instances_[c];
        if (intChannels_.empty())
            instance.FeedFloat(floatChannels_[c].collected.data());
        else
            instance.FeedInt(intChannels_[c].collected.data());
        instance.Multiply(kernel);
        if (intChannels_.empty())
            instance.OutputFloat(floatChannels_[c].filtered.data());
        else
            instance.OutputInt(intChannels_[c].filtered.data());
    }
}
