#include "nfcommonlib/data/buffers/MultiFifo.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

constexpr int kSampleBytes = 4;
constexpr int kPieceSamples = 1024;  // interleaved at a time, on the stack
constexpr int kMaxChannels = kPieceSamples;

}  // namespace

void CMultiFifo::CreateUnnamed(int channels, int bytesPerChannel) {
    Create(channels, bytesPerChannel, "Unnamed CMultiFifo");
}

void CMultiFifo::Create(int channels, int bytesPerChannel, const char* name) {
    Destroy();
    if (channels < 1 || channels > kMaxChannels) return;
    channels_ = channels;
    fifo_ = std::make_unique<CFifo>(channels * bytesPerChannel);
    fifo_->SetFrameBytes(channels * kSampleBytes);
    fifo_->SetName(name);
}

void CMultiFifo::Destroy() {
    fifo_.reset();
    channels_ = 0;
}

int CMultiFifo::PutSamples(const int32_t* const* channelData, int bytesPerChannel, bool discardOldest) {
    if (!fifo_) return 0;
    if (channels_ == 1) return fifo_->Put(channelData[0], bytesPerChannel, discardOldest);
    std::array<int32_t, kPieceSamples> piece;
    const int frameBytes = channels_ * kSampleBytes;
    const auto interleave = [&](int offset, int n) {
        const int first = offset / frameBytes, frames = n / frameBytes;
        for (int channel = 0; channel < channels_; channel++) {
            const int32_t* source = channelData[channel] + first;
            int32_t* target = piece.data() + channel;
            for (int k = 0; k < frames; k++, target += channels_) *target = source[k];
        }
    };
    return fifo_->PutPieces(bytesPerChannel / kSampleBytes * frameBytes, discardOldest,
                            kPieceSamples / channels_ * frameBytes, piece.data(), interleave) /
           channels_;
}

int CMultiFifo::GetSamples(int32_t* const* channelData, int bytesPerChannel, bool repeatOnUnderrun) {
    if (!fifo_) return 0;
    if (channels_ == 1) return fifo_->Get(channelData[0], bytesPerChannel, repeatOnUnderrun);
    std::array<int32_t, kPieceSamples> piece;
    const int frameBytes = channels_ * kSampleBytes;
    const auto deinterleave = [&](int offset, int n) {
        const int first = offset / frameBytes, frames = n / frameBytes;
        for (int channel = 0; channel < channels_; channel++) {
            int32_t* target = channelData[channel] + first;
            const int32_t* source = piece.data() + channel;
            for (int k = 0; k < frames; k++, source += channels_) target[k] = *source;
        }
    };
    return fifo_->GetPieces(bytesPerChannel / kSampleBytes * frameBytes, repeatOnUnderrun,
                            kPieceSamples / channels_ * frameBytes, piece.data(), deinterleave) /
           channels_;
}

int CMultiFifo::PutSilence(int bytesPerChannel) {
    return fifo_ ? fifo_->PutZeros(bytesPerChannel * channels_) : 0;
}

void CMultiFifo::Skip(int bytesPerChannel) {
    if (fifo_) fifo_->Skip(bytesPerChannel * channels_);
}

void CMultiFifo::Clear() {
    if (fifo_) fifo_->Reset();
}

int CMultiFifo::GetFill() const {
    return fifo_ ? fifo_->GetUsed() / channels_ : 0;
}
int CMultiFifo::GetFreeSpace() const {
    return fifo_ ? fifo_->GetFree() / channels_ : 0;
}

// --- Idle: no program switches these on ---

int CMultiFifo::GetSize() const {
    return fifo_ ? fifo_->GetSize() / channels_ : 0;
}

void CMultiFifo::ZeroChannels(void* const* channelData, int bytes) const {
    for (int channel = 0; channel < channels_; channel++) memset(channelData[channel], 0, static_cast<size_t>(bytes));
}

int CMultiFifo::ComputeNewSize(int bytesWanted, int samplesGranularity) const {
    return CFifo::ComputeNewSize(fifo_.get(), bytesWanted, false, samplesGranularity * std::max(channels_, 1));
}

std::unique_ptr<CFifo> CMultiFifo::ReplaceFifo(std::unique_ptr<CFifo> replacement) {
    if (replacement) replacement->SetFrameBytes(channels_ * kSampleBytes);
    if (fifo_ && replacement) fifo_->MoveTo(*replacement);
    fifo_.swap(replacement);
    return replacement;
}
