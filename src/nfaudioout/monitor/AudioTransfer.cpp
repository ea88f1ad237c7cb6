#include "nfaudioout/monitor/AudioTransfer.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/audio/samples/DelayCalculator.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kSampleBytes = sizeof(int32_t);
constexpr int kLeastResamplerBlock = 8192;

}  // namespace

void CAudioTransfer::Init(const Setup& setup) {
    setup_ = setup;
    direct_.emplace(setup.channels, setup.maxBlockFrames);
    fifo_.Create(setup.channels, setup.fifoFrames * kSampleBytes, setup.name.c_str());
}

void CAudioTransfer::Forget() {
    framesIn_ = 0;
    isNewSource_ = true;
}

void CAudioTransfer::Restart(int sourceRate) {
    Forget();
    isRateForeign_ = sourceRate != setup_.rate;
    if (setup_.hasOneClock && !isRateForeign_) return;

    CFifoResamplerSettings settings;
    settings.name = setup_.name;
    settings.mpxQuality = setup_.isComposite;
    settings.channels = setup_.channels;
    settings.targetLatency = setup_.resamplerLatency;
    settings.fifoSize = setup_.resamplerCapacity;
    settings.blockSize = std::max(kLeastResamplerBlock, setup_.maxBlockFrames);
    settings.inputRate = sourceRate;
    settings.outputRate = setup_.rate;
    if (setup_.isComposite) settings.SetMpxPll();
    const std::lock_guard guard(setUpLock_);
    const CGrabSimpleCritSec feedGuard(&feedLock_, "init"), getGuard(&getLock_, "init");
    resampler_.Init(settings);
}

void CAudioTransfer::GetResamplerTexts(CStringAbbr& status, CStringAbbr& ratio) {
    const std::lock_guard guard(setUpLock_);
    resampler_.GetStatusText(status);
    resampler_.GetRatioText(ratio);
}

// --- The producer ---

void CAudioTransfer::Put(const int32_t* const* rows, int frames) {
    frames = std::min(frames, setup_.maxBlockFrames);
    const uint32_t thread = platform::CurrentThreadId();
    producer_ = thread;
    framesIn_ = frames;
    const Mode mode = mode_;
    if (mode == Mode::Fifo) {
        PutFifo(rows, frames);
    } else if (mode == Mode::Resampler) {
        if (!feedLock_.TryLock("feed")) return;
        resampler_.PutSamples(rows, frames);
        feedLock_.Unlock();
    } else if (thread == player_) {
        CopyRows(rows, direct_->Get(), setup_.channels, frames);
        hasDirectBlock_ = true;
    }
}

void CAudioTransfer::PutFifo(const int32_t* const* rows, int frames) {
    if (wantsHeadStart_.exchange(false)) {
        fifo_.PutSilence(CDelayCalculatorGlobal::Lookup(frames, framesOut_) * kSampleBytes);
    }
    if (fifo_.GetFreeSpace() >= frames * kSampleBytes) {
        fifo_.PutSamples(rows, frames * kSampleBytes, false);
    } else {
        ++overruns_;
    }
}

// --- The player ---

void CAudioTransfer::Get(int32_t* const* rows, int frames) {
    const uint32_t thread = platform::CurrentThreadId();
    player_ = thread;
    framesOut_ = frames;
    const Mode mode = ChooseMode(thread, frames);
    const bool isNewSource = isNewSource_.exchange(false);
    if (isNewSource || mode != mode_) {
        overruns_ = underruns_ = 0;
        EmptyFifo();
        mode_ = mode;
    }
    const bool isFilled = (mode == Mode::Direct && GetDirect(rows, frames)) ||
                          (mode == Mode::Fifo && GetFifo(rows, frames)) ||
                          (mode == Mode::Resampler && GetResampled(rows, frames));
    for (int c = 0; !isFilled && c < setup_.channels; ++c) std::fill_n(rows[c], frames, 0);
}

CAudioTransfer::Mode CAudioTransfer::ChooseMode(uint32_t thread, int frames) const {
    if (framesIn_ == 0) return Mode::None;
    if (isRateForeign_) return Mode::Resampler;
    if (producer_ == thread) return framesIn_ == frames ? Mode::Direct : Mode::Fifo;
    return setup_.hasOneClock ? Mode::Fifo : Mode::Resampler;
}

// By reading, since only the producer may move its end.
void CAudioTransfer::EmptyFifo() {
    fifo_.Skip(fifo_.GetFill());
    isPrimed_ = false;
    primedFramesIn_ = framesIn_;
    wantsHeadStart_ = true;
}

bool CAudioTransfer::GetDirect(int32_t* const* rows, int frames) {
    if (!std::exchange(hasDirectBlock_, false)) return false;
    CopyRows(direct_->Get(), rows, setup_.channels, frames);
    return true;
}

bool CAudioTransfer::GetFifo(int32_t* const* rows, int frames) {
    if (framesIn_ != primedFramesIn_) EmptyFifo();
    const int waiting = fifo_.GetFill() / kSampleBytes;
    isPrimed_ = isPrimed_ || waiting >= 2 * std::max(frames, primedFramesIn_);
    if (!isPrimed_) return false;
    if (waiting < frames) {
        ++underruns_;
        EmptyFifo();
        return false;
    }
    fifo_.GetSamples(rows, frames * kSampleBytes, false);
    return true;
}

bool CAudioTransfer::GetResampled(int32_t* const* rows, int frames) {
    if (!getLock_.TryLock("get")) return false;
    const bool isReady = resampler_.IsInitialised();
    if (isReady) resampler_.GetSamples(rows, frames);
    getLock_.Unlock();
    return isReady;
}
