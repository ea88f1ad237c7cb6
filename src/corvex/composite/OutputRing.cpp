#include "corvex/composite/OutputRing.h"

#include <algorithm>
#include <numeric>

#include "corvexlib/Corvex_Trevo.h"
#include "nfcommonlib/data/numbers/CommonMultiple.h"
#include "platform/threads/Clock.h"

namespace {

// A piece of the programme for the generator: whole device blocks, so that the ring stays short.
constexpr int kLeastPiece = 512;
// 43 ms for the generator's work. An ordinary machine needs 10 of them; the others are for threads that get their turn
// late, and for a sound device that takes several blocks at once. A machine that needs more gets it from RaiseLatency.
constexpr int kWorkFrames = 2048;
constexpr int kLatencyStep = 2048, kMostExtraLatency = 32768;
constexpr int kLateHoldOff = 12000;
constexpr int kPatienceFrames = 4800;

constexpr int kFactor = COutputRing::kCompositeFactor;
constexpr std::array<int, COutputRing::kRows> kWordsPerFrame{1, 1, kFactor, kFactor, kFactor, kFactor};

void Store(int32_t* ringWord, int32_t value) {
    std::atomic_ref(*ringWord).store(value, std::memory_order_relaxed);
}

void CopyIn(const int32_t* samples, int32_t* ring, int words) {
    for (int i = 0; i < words; ++i) Store(ring + i, samples[i]);
}

void CopyOut(int32_t* ring, int32_t* samples, int words) {
    for (int i = 0; i < words; ++i) samples[i] = std::atomic_ref(ring[i]).load(std::memory_order_relaxed);
}

}  // namespace

void COutputRing::Copy::Create(int frames) {
    samples.assign(static_cast<size_t>(frames) * std::accumulate(kWordsPerFrame.begin(), kWordsPerFrame.end(), 0), 0);
    int32_t* next = samples.data();
    for (int row = 0; row < kRows; ++row) {
        rows[row] = next;
        next += frames * kWordsPerFrame[row];
    }
}

bool COutputRing::Restart(int blockFrames, int generatorDelay) {
    const CGrabSimpleMutex ringGuard(&ringLock_, "Restart");
    const CGrabSimpleMutex compositeGuard(&compositeLock_, "Restart");
    latency_ = blockFrames_ = 0;
    ring_.Close();
    if (blockFrames <= 0) return false;

    const int piece = RoundUp(kLeastPiece, blockFrames);
    // A frame goes out when the generator has its block and the next one together. That one may end inside a piece.
    const int step = std::gcd(piece, generatorDelay);
    const int restOfPiece = piece - step + static_cast<int>(fedFrames_ % step);
    leastLatency_ = 2 * generatorDelay + restOfPiece + kWorkFrames;
    if (!ring_.Create({.wantedLength = 2 * leastLatency_ + kMostExtraLatency + 4 * piece,
                       .processBlock = piece,
                       .deviceBlock = blockFrames,
                       .multipliers = {kWordsPerFrame.begin(), kWordsPerFrame.end()},
                       .ringChannels = kRows})) {
        return false;
    }
    (void)ring_.BeginProcess();  // there is nothing yet, but from now on every block counts
    input_.Create(blockFrames);
    output_.Create(blockFrames);
    piece_.Create(piece);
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
    return ring_.BeginFill(frames);
}

void COutputRing::CommitInput() {
    for (const int row : {kLeft, kRight, kExternal1, kExternal2}) {
        CopyIn(input_.rows[row], ring_.GetFillPointers()[row], blockFrames_ * kWordsPerFrame[row]);
    }
    ring_.CommitFill();
    inputFrame_ += blockFrames_;
}

bool COutputRing::IsGeneratorDue() const {
    const int piece = ring_.GetProcessBlockSize();
    return inputFrame_ % piece == 0 && (firstFrame_ + inputFrame_) % generatorDelay_ < piece;
}

// The composite is wiped out, so that a generator that stands still gives silence and not its old signal again.
int32_t* const* COutputRing::TakeOutput() {
    const int frames = blockFrames_, length = ring_.GetHeader()->ringLength;
    const int64_t begin = inputFrame_ - frames - latency_, end = begin + frames;  // below 0 there is silence
    CountLateBlock(end);
    goneSamples_ = std::max<int64_t>(end, 0) * kCompositeFactor;
    const auto at = static_cast<int>((begin + length) % length);
    for (int row = 0; row < kRows; ++row) {
        int32_t* const samples = ring_.GetRingFrame(row, at);
        const int words = frames * kWordsPerFrame[row];
        CopyOut(samples, output_.rows[row], words);
        for (int i = 0; row >= kComposite && i < words; ++i) Store(samples + i, 0);
    }
    return output_.rows.data();
}

void COutputRing::CountLateBlock(int64_t endFrame) {
    holdOff_ = std::max(holdOff_ - blockFrames_, 0);
    if (IsComplete(endFrame) || holdOff_ > 0) return;
    ++lateCount_;
    holdOff_ = kLateHoldOff;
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
    firstFrame_ -= CountWaiting() / length * length;
}

bool COutputRing::TakePiece() {
    SkipLostRounds();
    if (!ring_.BeginProcess()) return false;
    // As little waits when the generator is in time, so leaving it out would only make a hole.
    if (CountWaiting() <= generatorDelay_ + ring_.GetProcessBlockSize()) isTooSlow_ = false;
    for (const int row : {kLeft, kRight, kExternal1, kExternal2}) {
        CopyOut(ring_.GetProcessPointers()[row], piece_.rows[row], ring_.GetProcessBlockSize() * kWordsPerFrame[row]);
    }
    return true;
}

// Unless the audio thread has come round meanwhile and put new programme there.
void COutputRing::ReturnPiece(bool wasForGenerator) {
    if (CountWaiting() + blockFrames_ <= ring_.GetHeader()->ringLength) {
        for (const int row : {kLeft, kRight}) {
            CopyIn(piece_.rows[row], ring_.GetProcessPointers()[row], ring_.GetProcessBlockSize());
        }
    }
    if (wasForGenerator) {
        fedFrames_ += ring_.GetProcessBlockSize();
    } else {
        firstFrame_ -= ring_.GetProcessBlockSize();
    }
    ring_.EndProcess();
}

// An ordinary machine makes up for a hold-up in less than the patience. One that is hardly fast enough would need many
// seconds, and be silent all that time.
void COutputRing::WatchLateness(int64_t begin) {
    const int64_t due = goneSamples_;
    lateSince_ = begin < due ? std::min(lateSince_, due) : INT64_MAX;
    if (due - lateSince_ < kPatienceFrames * kFactor) return;
    isTooSlow_ = true;
    lateSince_ = INT64_MAX;
}

void COutputRing::AddComposite(const std::complex<float>* composite, const float* pilotReference, int samples) {
    const CGrabSimpleMutex guard(&compositeLock_, "AddComposite");
    const int64_t begin = deliveredSamples_ - (firstFrame_ + generatorDelay_) * kCompositeFactor;
    deliveredSamples_ += samples;
    if (!ring_.IsReady()) return;
    WatchLateness(begin);

    // What belongs before the ring's beginning, or comes too late, is lost.
    const int64_t end = begin + samples, length = int64_t{ring_.GetHeader()->ringLength} * kCompositeFactor;
    for (int64_t i = std::max<int64_t>(begin, 0); i < end; ++i) {
        if (i < goneSamples_) continue;  // looked at each time: the audio thread goes on meanwhile
        const int64_t at = i % length, from = i - begin;
        Store(ring_.GetRingFrame(kComposite, 0) + at, CompositeToInt24(composite[from].real()));
        Store(ring_.GetRingFrame(kPilot, 0) + at, CompositeToInt24(pilotReference[from]));
    }
    completeSamples_ = std::max(completeSamples_.load(), end);
    delivered_.Set();
}
