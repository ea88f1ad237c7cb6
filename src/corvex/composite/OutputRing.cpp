#include "corvex/composite/OutputRing.h"

#include <algorithm>

#include "corvexlib/Corvex_Trevo.h"
#include "platform/Clock.h"

namespace {

// A piece of the programme for the generator: whole device blocks, so that the ring stays short.
constexpr int kLeastPiece = 512;
// The generator needs two of its delays to have a block together. As much again is for its work, and for a machine that
// is busy with other things.
constexpr int kGeneratorDelays = 4;
constexpr int kLateHoldOff = 12000;

}  // namespace

bool COutputRing::Restart(const Settings& settings) {
    const CGrabSimpleMutex ringGuard(&ringLock_, "Restart");
    const CGrabSimpleMutex compositeGuard(&compositeLock_, "Restart");
    const int block = settings.blockFrames;
    latency_ = blockFrames_ = 0;
    ring_.Close();
    if (block <= 0) return false;

    const int piece = (kLeastPiece + block - 1) / block * block;
    const int wanted = kGeneratorDelays * settings.generatorDelay + piece + block + settings.extraLatency;
    const int latency = (wanted + block - 1) / block * block;
    if (!ring_.Create({.latency = latency,
                       .wantedLength = 2 * latency + 4 * piece,
                       .processBlock = piece,
                       .deviceBlock = block,
                       .multipliers = {1, 1, kCompositeFactor, kCompositeFactor},
                       .ringChannels = kRows})) {
        return false;
    }
    (void)ring_.BeginProcess();  // there is nothing yet, but from now on every block counts
    generatorDelay_ = settings.generatorDelay;
    firstFrame_ = fedFrames_;
    outputFrame_ = -latency;
    completeSamples_ = goneSamples_ = 0;
    holdOff_ = 0;
    latency_ = latency;
    blockFrames_ = block;
    return true;
}

bool COutputRing::BeginBlock(int frames) {
    if (!ring_.BeginFill(frames)) return false;
    holdOff_ = std::max(holdOff_ - frames, 0);
    if (!IsComplete(outputFrame_ + frames) && holdOff_ == 0) {
        ++lateCount_;
        holdOff_ = kLateHoldOff;
    }
    return true;
}

// The composite is wiped out, so that a generator that stands still gives silence and not its old signal again.
void COutputRing::EndBlock() {
    const int frames = blockFrames_;
    outputFrame_ += frames;
    goneSamples_ = std::max<int64_t>(outputFrame_, 0) * kCompositeFactor;
    for (const int row : {kComposite, kPilot}) std::fill_n(GetOutput()[row], frames * kCompositeFactor, 0);
}

bool COutputRing::AwaitNextBlock(uint32_t timeoutMs) {
    const uint32_t start = platform::TickCount();
    while (!IsComplete(outputFrame_ + blockFrames_)) {
        const uint32_t elapsed = platform::TickCount() - start;
        if (elapsed >= timeoutMs || !delivered_.Wait(timeoutMs - elapsed)) return false;
    }
    return true;
}

void COutputRing::AddComposite(const std::complex<float>* composite, const float* pilot, int samples) {
    const CGrabSimpleMutex guard(&compositeLock_, "AddComposite");
    const int64_t begin = deliveredSamples_ - (firstFrame_ + generatorDelay_) * kCompositeFactor;
    deliveredSamples_ += samples;
    if (!ring_.IsReady()) return;

    // What belongs before the ring's beginning, or comes too late, is lost.
    const int64_t end = begin + samples, length = int64_t{ring_.GetHeader()->ringLength} * kCompositeFactor;
    for (int64_t i = std::max(begin, goneSamples_.load()); i < end; ++i) {
        const int64_t at = i % length, from = i - begin;
        ring_.GetRingFrame(kComposite, 0)[at] = CompositeToInt24(composite[from].real());
        ring_.GetRingFrame(kPilot, 0)[at] = CompositeToInt24(pilot[from]);
    }
    completeSamples_ = std::max(completeSamples_.load(), end);
    delivered_.Set();
}
