#include "simpleplayback/PlaybackOutput.h"

#include <algorithm>

#include "nfaudioout/files/PlanarSamples.h"

namespace {

constexpr int kSampleBytes = sizeof(int32_t);

}  // namespace

CPlaybackOutput::CPlaybackOutput(int channels, int frames) : channels_(channels), capacity_(frames) {
    fifo_.Create(channels, frames * kSampleBytes, "CSimplePlayback::fifo");
}

int CPlaybackOutput::GetRoom() const {
    return fifo_.GetFreeSpace() / kSampleBytes;
}

int CPlaybackOutput::GetFill() const {
    return fifo_.GetFill() / kSampleBytes;
}

void CPlaybackOutput::Put(const int32_t* const* rows, int frames) {
    isComplete_ = false;
    fifo_.PutSamples(rows, frames * kSampleBytes, false);
    put_ += frames;
}

void CPlaybackOutput::Take(int32_t* const* rows, int frames) {
    fifo_.GetSamples(rows, frames * kSampleBytes, false);
    taken_ += frames;
}

void CPlaybackOutput::SkipDropped(int64_t upTo) {
    fifo_.Skip(static_cast<int>(upTo - taken_) * kSampleBytes);
    taken_ = upTo;
    isRunning_ = false;
}

bool CPlaybackOutput::Read(int32_t* const* rows, int frames) {
    for (int c = 0; c < channels_; ++c) std::fill_n(rows[c], frames, 0);
    if (const int64_t upTo = dropUpTo_; upTo > taken_) {
        if (isRunning_) {
            const auto last = static_cast<int>(std::min<int64_t>(frames, upTo - taken_));
            Take(rows, last);
            FadePlanar(rows, channels_, last, true);
            bridgeFrames_ = capacity_ / 2;
        }
        SkipDropped(upTo);
        return bridgeFrames_ > 0;
    }

    const int fill = GetFill();
    if (fill >= capacity_ / 2 || (fill > 0 && isComplete_)) isRunning_ = true;
    if (!isRunning_) {
        bridgeFrames_ = std::max(bridgeFrames_ - frames, 0);
        return bridgeFrames_ > 0;
    }
    bridgeFrames_ = 0;
    Take(rows, std::min(frames, fill));
    if (fill < frames) isRunning_ = false;
    return true;
}

bool CPlaybackOutput::IsReady() const {
    if (dropUpTo_ > taken_) return false;
    const int fill = GetFill();
    return fill >= capacity_ / 2 || (fill > 0 && (isComplete_ || isRunning_));
}

void CPlaybackOutput::Rest() {
    bridgeFrames_ = 0;
    if (const int64_t upTo = dropUpTo_; upTo > taken_) SkipDropped(upTo);
}
