#include "corvex/composite/OutputRing.h"

#include <algorithm>

#include "corvexlib/Corvex_Trevo.h"
#include "nfcommonlib/data/numbers/CommonMultiple.h"
#include "platform/threads/Clock.h"

namespace {

// A piece of the programme for the generator: whole device blocks, so that the ring stays short.
constexpr int kLeastPiece = 512;
// The generator needs two of its delays to have a block together. The third is for its work, which takes a sixth of
// that; a machine that needs more gets it from RaiseLatency.
constexpr int kGeneratorDelays = 3;
constexpr int kLatencyStep = 2048, kMostExtraLatency = 32768;
constexpr int kLateHoldOff = 12000;

}  // namespace

bool COutputRing::Restart(int blockFrames, int generatorDelay) {
    const CGrabSimpleMutex ringGuard(&ringLock_, "Restart");
    const CGrabSimpleMutex compositeGuard(&compositeLock_, "Restart");
    latency_ = blockFrames_ = 0;
    ring_.Close();
    if (blockFrames <= 0) return false;

    const int piece = RoundUp(kLeastPiece, blockFrames);
    leastLatency_ = kGeneratorDelays * generatorDelay + piece + blockFrames;
    if (!ring_.Create({.latency = leastLatency_,
                       .wantedLength = 2 * leastLatency_ + kMostExtraLatency + 4 * piece,
                       .processBlock = piece,
                       .deviceBlock = blockFrames,
                       .multipliers = {1, 1, kCompositeFactor, kCompositeFactor, kCompositeFactor, kCompositeFactor},
                       .ringChannels = kRows})) {
        return false;
    }
    (void)ring_.BeginProcess();  // there is nothing yet, but from now on every block counts
    generatorDelay_ = generatorDelay;
    firstFrame_ = fedFrames_;
    inputFrame_ = 0;
    completeSamples_ = goneSamples_ = 0;
    holdOff_ = 0;
    blockFrames_ = blockFrames;
    latency_ = RoundUp(leastLatency_ + extraLatency_, blockFrames);
    return true;
}

bool COutputRing::RaiseLatency() {
    const CGrabSimpleMutex guard(&compositeLock_, "RaiseLatency");
    if (latency_ == 0 || extraLatency_ >= kMostExtraLatency) return false;
    extraLatency_ += kLatencyStep;
    latency_ = RoundUp(leastLatency_ + extraLatency_, blockFrames_);
    return true;
}

bool COutputRing::BeginBlock(int frames) {
    if (!ring_.BeginFill(frames)) return false;
    outputFrame_ = inputFrame_ - latency_;
    const int length = ring_.GetHeader()->ringLength;
    const auto at = static_cast<int>((outputFrame_ + length) % length);
    for (int row = 0; row < kRows; ++row) output_[row] = ring_.GetRingFrame(row, at);

    holdOff_ = std::max(holdOff_ - frames, 0);
    if (!IsComplete(outputFrame_ + frames) && holdOff_ == 0) {
        ++lateCount_;
        holdOff_ = kLateHoldOff;
    }
    return true;
}

void COutputRing::CommitInput() {
    ring_.CommitFill();
    inputFrame_ += blockFrames_;
}

// The composite is wiped out, so that a generator that stands still gives silence and not its old signal again.
void COutputRing::EndBlock() {
    const int frames = blockFrames_;
    goneSamples_ = std::max<int64_t>(outputFrame_ + frames, 0) * kCompositeFactor;
    for (const int row : {kComposite, kPilot}) std::fill_n(output_[row], frames * kCompositeFactor, 0);
}

bool COutputRing::AwaitNextBlock(uint32_t timeoutMs) {
    const uint32_t start = platform::TickCount();
    while (!IsComplete(inputFrame_ - latency_ + blockFrames_)) {
        const uint32_t elapsed = platform::TickCount() - start;
        if (elapsed >= timeoutMs || !delivered_.Wait(timeoutMs - elapsed)) return false;
    }
    return true;
}

// Each round by which the audio thread has overtaken this one is programme that the generator will never get.
void COutputRing::SkipLostRounds() {
    if (!ring_.IsReady()) return;
    const int length = ring_.GetHeader()->ringLength;
    const int64_t behind = inputFrame_ - (fedFrames_ - firstFrame_);
    firstFrame_ -= behind / length * length;
}

void COutputRing::AddComposite(const std::complex<float>* composite, const float* pilot, int samples) {
    const CGrabSimpleMutex guard(&compositeLock_, "AddComposite");
    const int64_t begin = deliveredSamples_ - (firstFrame_ + generatorDelay_) * kCompositeFactor;
    deliveredSamples_ += samples;
    if (!ring_.IsReady()) return;

    // What belongs before the ring's beginning, or comes too late, is lost.
    const int64_t end = begin + samples, length = int64_t{ring_.GetHeader()->ringLength} * kCompositeFactor;
    for (int64_t i = std::max<int64_t>(begin, 0); i < end; ++i) {
        if (i < goneSamples_) continue;  // looked at each time: the audio thread goes on meanwhile
        const int64_t at = i % length, from = i - begin;
        ring_.GetRingFrame(kComposite, 0)[at] = CompositeToInt24(composite[from].real());
        ring_.GetRingFrame(kPilot, 0)[at] = CompositeToInt24(pilot[from]);
    }
    completeSamples_ = std::max(completeSamples_.load(), end);
    delivered_.Set();
}
