#include "nfcommonlib/audio/resamplers/Resampler.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "nfcommonlib/audio/resamplers/FilterStream.h"
#include "nfcommonlib/audio/resamplers/FrameFifo.h"
#include "nfcommonlib/audio/resamplers/NoiseSequence.h"
#include "nfcommonlib/data/numbers/BlockSplit.h"
#include "nfcommonlib/data/numbers/NextRandom.h"
#include "nfcommonlib/threads/SimpleMutex.h"

namespace {

constexpr int kHistory = CResampler::kHistorySamples;
constexpr double kMinFactor = 1.0 / 64;

CPolyphaseFilter::Design ChooseDesign(const CResamplerSettings& settings) {
    const double window = settings.fixedRatio ? 32.0 : settings.quality < 10 ? 15.0 : 63.0;
    return {window, settings.rollOff, 16.0};
}

// With noise of at most 2^-24, so that the filter never runs on a signal that has ended for good.
void ToFloat(const void* source, int stride, SampleType kind, uint32_t seed, float* dest, int count) {
    CNoiseSequence noise(seed);
    const auto convert = [&](const auto* samples, float scale) {
        const auto sample = [=](int32_t value, int32_t state) {
            return static_cast<float>(value) * scale + static_cast<float>((state & 0x7FFF) - 0x4000) * 0x1p-38f;
        };
        if (stride == 1) {
            noise.Apply(dest, count, [=](int i, int32_t state) { return sample(samples[i], state); });
        } else {
            noise.Apply(dest, count, [=](int i, int32_t state) { return sample(samples[i * stride], state); });
        }
    };
    switch (kind) {
        case SampleType::Int16:
            return convert(static_cast<const int16_t*>(source), 0x1p-15f);
        case SampleType::Int16In32:
            return convert(static_cast<const int32_t*>(source), 0x1p-15f);
        case SampleType::Int24In32:
            return convert(static_cast<const int32_t*>(source), 0x1p-23f);
        default:
            std::fill_n(dest, count, 0.0f);
    }
}

}  // namespace

struct CResampler::Impl {
    CResamplerSettings settings;
    CSimpleMutex feedLock{"CResampler::initmutex_feed"};
    CSimpleMutex getLock{"CResampler::initmutex_get"};
    CFrameFifo fifo;
    std::unique_ptr<CPolyphaseFilter> filter;  // null when samples pass unchanged
    CFilterStream stream;
    CFilterStream::Rows output;
    double nominalFactor = 1.0;
    bool isExact = false;  // until the factor is steered away from the ratio of the rates
    int workLength = 0;
    uint32_t noiseSeed = 1;

    int ConvertAndFilter(const void* const* arrays, int offset, int frames, SampleType kind, bool interleaved);
};

CResampler::CResampler() : impl_(std::make_unique<Impl>()) {}

CResampler::~CResampler() = default;

void CResampler::Configure(const CResamplerSettings& settings) {
    Impl& my = *impl_;
    CGrabSimpleMutex grabGet(&my.getLock, "Configure");
    CGrabSimpleMutex grabFeed(&my.feedLock, "Configure");
    my.settings = settings;
    my.settings.channels = std::clamp(settings.channels, 1, kMaxChannels);
    const bool hasRates = settings.inputRate > 0 && settings.outputRate > 0;
    const double ofRates = hasRates ? static_cast<double>(settings.outputRate) / settings.inputRate : 1.0;
    my.nominalFactor = settings.ratio > 0.0 ? std::max(settings.ratio, kMinFactor) : ofRates;
    factor_ = my.nominalFactor;

    const int blockSize = std::max(settings.blockSize, 16);
    my.workLength = static_cast<int>(2 * std::max(blockSize / my.nominalFactor, blockSize * my.nominalFactor));
    workLength_ = my.workLength;
    my.stream.Create(my.settings.channels, kHistory, my.workLength);
    my.output.assign(my.settings.channels, std::vector<float>(my.workLength));

    my.filter.reset();
    my.isExact = hasRates && (settings.fixedRatio || settings.ratio == 0.0);
    if (settings.enabled) {
        my.filter = std::make_unique<CPolyphaseFilter>(ChooseDesign(settings), kHistory);
        if (my.isExact) {
            my.filter->SetExactRatio(settings.outputRate, settings.inputRate);
        } else {
            my.filter->SetRatio(my.nominalFactor);
        }
    }
    const int fifoSamples = settings.fifoSamples > 0 ? settings.fifoSamples : settings.fifoBlocks * my.workLength;
    my.fifo.Create(my.settings.channels, fifoSamples, "ResamplerFifo");
}

void CResampler::Put(const int32_t* const* channels, int frames) {
    const void* arrays[kMaxChannels] = {};
    CGrabSimpleMutex grab(&impl_->feedLock, "Put");
    std::copy_n(channels, impl_->output.size(), arrays);
    Feed(arrays, frames, SampleType::Int16In32, false);
}

void CResampler::Feed(const void* const* arrays, int frames, SampleType kind, bool interleaved) {
    Impl& my = *impl_;
    CGrabSimpleMutex grab(&my.feedLock, "Feed");
    if (my.output.empty()) return;

    const double steered = my.settings.fixedRatio ? my.nominalFactor : factor_.load();
    const double factor = my.filter ? std::clamp(steered, kMinFactor, my.workLength / 8.0) : 1.0;
    if (my.filter && !(my.isExact && factor == my.nominalFactor)) {
        my.isExact = false;
        my.filter->SetRatio(factor);
    }

    // Pieces whose output fits into the work length, as does the input itself.
    const int longest = std::clamp(static_cast<int>((my.workLength - 5) / factor), 1, my.workLength);
    CBlockSplit pieces;
    pieces.Init(frames, longest, 0);
    while (pieces.Next()) {
        const int count = my.ConvertAndFilter(arrays, pieces.offset, pieces.length, kind, interleaved);
        if (count == 0) continue;
        if (my.fifo.GetFree() < count) ++overruns_;
        const float* output[kMaxChannels];
        for (size_t c = 0; c < my.output.size(); ++c) output[c] = my.output[c].data();
        my.fifo.Put(output, count, true);
    }
}

int CResampler::Impl::ConvertAndFilter(const void* const* arrays, int offset, int frames, SampleType kind,
                                       bool interleaved) {
    const int channels = settings.channels;
    for (int c = 0; c < channels; ++c) {
        const void* source = interleaved ? CSampleTypeConversion::GetSamplePointer(arrays[0], kind, channels, offset, c)
                                         : CSampleTypeConversion::GetSamplePointer(arrays[c], kind, 1, offset, 0);
        float* dest = filter ? stream.GetPlace(c) : output[c].data();
        noiseSeed = NextRandom(noiseSeed);
        ToFloat(source, interleaved ? channels : 1, kind, noiseSeed >> 16, dest, frames);
    }
    return filter ? stream.Filter(*filter, frames, output) : frames;
}

void CResampler::Get(int32_t* const* channels, int frames) {
    Impl& my = *impl_;
    CGrabSimpleMutex grab(&my.getLock, "Get");
    if (my.fifo.GetFill() < frames) {
        ZeroChannels(channels, frames);
        ++underruns_;
        return;
    }
    const int stride = my.fifo.GetChannels();
    my.fifo.Get(frames, [&](int channel, int first, const float* samples, int count) {
        int32_t* dest = channels[channel] + first;
        for (int i = 0; i < count; ++i) {
            const float value = samples[i * stride] * 32768.0f;
            dest[i] = static_cast<int32_t>(value + std::copysign(0.5f, value));
        }
    });
}

int CResampler::GetBufferedSamples() const {
    CGrabSimpleMutex grab(&impl_->getLock, "GetBufferedSamples");
    return impl_->fifo.GetFill();
}

void CResampler::ZeroChannels(int32_t* const* channels, int frames) const {
    for (int c = 0; c < impl_->settings.channels; ++c) std::fill_n(channels[c], frames, 0);
}

// --- Idle: no program switches these on ---

int CResampler::GetFreeSamples() const {
    CGrabSimpleMutex grab(&impl_->getLock, "GetFreeSamples");
    return impl_->fifo.GetFree();
}

void CResampler::Discard(int frames) {
    CGrabSimpleMutex grab(&impl_->getLock, "Discard");
    impl_->fifo.Skip(frames);
}

void CResampler::SetFifoSize(int samplesPerChannel) {
    CGrabSimpleMutex grabGet(&impl_->getLock, "SetFifoSize");
    CGrabSimpleMutex grabFeed(&impl_->feedLock, "SetFifoSize");
    impl_->fifo.Resize(samplesPerChannel);
}

void CResampler::Reset() {
    CGrabSimpleMutex grabGet(&impl_->getLock, "Reset");
    CGrabSimpleMutex grabFeed(&impl_->feedLock, "Reset");
    impl_->fifo.Clear();
    impl_->stream.Silence();
}

void CResampler::FreeBuffers() {
    CGrabSimpleMutex grabGet(&impl_->getLock, "FreeBuffers");
    CGrabSimpleMutex grabFeed(&impl_->feedLock, "FreeBuffers");
    impl_->fifo.Destroy();
    impl_->filter.reset();
    impl_->output.clear();
}
