#include "bassstreaming/receiver/StreamPlayout.h"

#include <algorithm>

namespace bassstreaming {
namespace {

constexpr int kLongestCount = 0x40000000;  // frames
constexpr int kHurryS = 5;
constexpr int kStartBelowTargetFrames = 2048;

void CountUp(int& counter, int frames) {
    counter = std::min(counter + frames, kLongestCount);
}

}  // namespace

void CStreamPlayout::Create(const Sizes& sizes) {
    sizes_ = sizes;
    largestLimit_ = std::max({3 * target_, 2 * sizes.maxFillFrames, sizes.minFifoFrames}) + 2 * sizes.feedFrames;
    // With room above the limit, since only the audio thread can drop old audio.
    for (CPlayoutFifo& fifo : fifos_) fifo.Create(largestLimit_ + 2 * sizes.rateHz);
    fillAtStart_.SetLength(largestLimit_ / kPlayoutTickFrames, 0);  // only shortened later, which does not allocate
}

void CStreamPlayout::SetTarget(int frames) {
    const int shortest = sizes_.rateHz / 5;  // with less, the stream would fade out as soon as it began
    frames = std::clamp(frames, shortest, sizes_.maxFillFrames);
    if (target_.exchange(frames) != frames) isTargetNew_ = true;
}

void CStreamPlayout::HurryUp() {
    hurryFramesLeft_ = kHurryS * sizes_.rateHz;
}

int CStreamPlayout::GetFifoLimit() const {
    return std::clamp(3 * target_ + 2 * sizes_.feedFrames, sizes_.minFifoFrames, largestLimit_);
}

// --- The receiver's thread ---

// Where the delay does not matter, all of a fast burst is kept: the rest of it waits at the server.
int CStreamPlayout::GetRoom() const {
    if (isConnectionNew_) return 0;  // its FIFO is still that of the connection before
    // A file follows the last second of what played before, which may be itself.
    if (intake.isFile && playsBackBuffer_ && GetPlayFillSamples() > sizes_.rateHz) return 0;
    const bool keepsBurst = intake.isFile || (startsWhenFull_ && intake.wasFast);
    return keepsBurst ? GetFifoLimit() - GetBufferedSamples() : fifos_[feeding_].GetFree();
}

void CStreamPlayout::Put(const int32_t* const* channels, int frames) {
    GetFeedFifo().Put(channels, frames);
    lastPutFrames_ = frames;
}

std::optional<PlayoutEvent> CStreamPlayout::TakeEvent() {
    PlayoutEvent event{};
    if (events_.GetUsed() == 0 || events_.Get(&event, sizeof event) == 0) return std::nullopt;
    return event;
}

// --- The audio thread ---

void CStreamPlayout::Tell(PlayoutEvent event) {
    if (events_.GetFree() > 0) events_.Put(&event, sizeof event);
}

bool CStreamPlayout::ReadBlock(int32_t* const* channels, int frames) {
    const int ticks = (tickFrames_ + frames) / kPlayoutTickFrames;
    tickFrames_ = (tickFrames_ + frames) % kPlayoutTickFrames;
    ServeRequests();
    WatchSpeed(frames);
    if (!isFlowing_ && ConsiderStart(frames, ticks)) StartFlow();
    if (hurryFramesLeft_ > 0) hurryFramesLeft_ -= frames;

    CPlayoutFifo& fifo = GetFeedFifo();
    if (fifo.GetFill() < frames) StopFlow();
    flowFrames_ = isFlowing_ ? std::min(flowFrames_ + frames, kLongestCount) : 0;
    if (!isFlowing_) {
        for (int i = 0; i < ticks; ++i) steering_.Rest();
        TrimWhileWaiting(frames);
        return ReadBackBuffer(channels, frames);
    }

    if (playing_.exchange(feeding_) != feeding_) Tell(PlayoutEvent::SwitchedOver);
    playsBackBuffer_ = false;
    // Back to the target in one jump, rather than in one for each block. What is worked off after the operator has
    // shortened the buffer is no overrun.
    if (fifo.GetFill() > (steering_.IsCatchingUp() ? largestLimit_ : GetFifoLimit()) && !isTargetNew_) {
        fifo.Discard(fifo.GetFill() - std::max(target_.load(), frames));
        steering_.Rest();
        Tell(PlayoutEvent::Overrun);
    }
    if (isTargetNew_.exchange(false)) steering_.CatchUp();
    for (int i = 0; i < ticks; ++i) steering_.Tick(fifo.GetFill(), target_);
    fifo.Get(channels, frames);
    return true;
}

void CStreamPlayout::ServeRequests() {
    const bool isRestart = isRestartWanted_ && isRestartWanted_.exchange(false);
    const bool isNew = isConnectionNew_;
    if (!isRestart && !isNew) return;
    if (isFlowing_) {
        Tell(PlayoutEvent::Stopped);
        feeding_ = 1 - playing_;
    }
    if (isRestart) playing_ = feeding_.load();
    EndFlow();
    GetFeedFifo().Clear();
    isFirstTrim_ = true;
    if (isNew) isConnectionNew_ = false;  // last, since the receiver's thread now begins to put
}

void CStreamPlayout::WatchSpeed(int frames) {
    const float speed = intake.steadySpeed;
    const bool isInBand = intake.wasFast ? speed > 0.85F && speed < 1.2F : speed > 0.95F && speed < 1.1F;
    if (isInBand) return CountUp(steadyFrames_, frames);
    steadyFrames_ = fullFrames_ = 0;
    fillAtStart_.SetLength(std::max(3, target_ * 2 / 5 / kPlayoutTickFrames), 0);
}

bool CStreamPlayout::ConsiderStart(int frames, int ticks) {
    const int target = target_, fill = GetFeedFifo().GetFill(), rateHz = sizes_.rateHz;
    if (!intake.isConnected) {
        waitedFrames_ = 0;
        return false;
    }
    CountUp(waitedFrames_, frames);
    if ((startsWhenFull_ || intake.isFile) && fill > std::max(target, frames)) return true;
    if (intake.isBursting || fill < std::max(target - frames, frames)) return false;

    CountUp(fullFrames_, frames);
    for (int i = 0; i < ticks && steadyFrames_ >= rateHz / 2; ++i) fillAtStart_.Add(fill);
    // The longer a connection takes to settle, the longer it has to prove that it has.
    const int proofFrames = std::clamp(waitedFrames_ / 5, rateHz, 15 * rateHz);
    const int fullFramesNeeded = fillsBeforeStart_ ? target : intake.fullFramesNeeded.load();
    if (const auto reason = FindReasonToHurry()) {
        Tell(*reason);
    } else if (steadyFrames_ < proofFrames || fullFrames_ < fullFramesNeeded) {
        return false;
    }
    const int usualFill = fillAtStart_.GetCount() > 0 ? fillAtStart_.GetAverage() : fill;
    GetFeedFifo().Discard(std::min(usualFill - target - frames + kStartBelowTargetFrames, fill - frames));
    return true;
}

std::optional<PlayoutEvent> CStreamPlayout::FindReasonToHurry() const {
    if (hurryFramesLeft_ <= 0 && !startsWhenFull_) return std::nullopt;
    if (intake.wasFast && intake.steadySpeed >= 0.5F) return PlayoutEvent::HurriedAfterFastBurst;
    if (intake.steadySpeed >= 0.8F) return PlayoutEvent::Hurried;
    return std::nullopt;
}

void CStreamPlayout::StartFlow() {
    isFlowing_ = true;
    intake.isBursting = false;
    isTargetNew_ = false;
    Tell(PlayoutEvent::Started);
}

void CStreamPlayout::StopFlow() {
    if (!isFlowing_) return;
    Tell(PlayoutEvent::OutOfData);
    EndFlow();
    GetFeedFifo().Clear();
    intake.wasFast = false;
}

void CStreamPlayout::EndFlow() {
    isFlowing_ = false;
    fullFrames_ = waitedFrames_ = 0;
    fillAtStart_.Reset();
}

// Holds the FIFO at its target while time passes. Single blocks keep the ups and downs of the arrival, whose average
// decides the last trim.
void CStreamPlayout::TrimWhileWaiting(int frames) {
    CPlayoutFifo& fifo = GetFeedFifo();
    const int fill = fifo.GetFill(), excess = fill - lastPutFrames_ - target_ - frames;
    if (excess <= 0) return;
    const bool dropsAll = isFirstTrim_ || fill > GetFifoLimit();
    fifo.Discard(dropsAll ? excess : std::min(excess, frames));
    if (dropsAll) fillAtStart_.Reset();
    isFirstTrim_ = false;
}

bool CStreamPlayout::ReadBackBuffer(int32_t* const* channels, int frames) {
    if (playing_ != feeding_ && fifos_[playing_].GetFill() < frames) {
        Tell(PlayoutEvent::BackBufferEnded);
        playing_ = feeding_.load();
    }
    if (playing_ == feeding_) return playsBackBuffer_ = false;
    if (!playsBackBuffer_.exchange(true)) Tell(PlayoutEvent::BackBufferBegan);
    fifos_[playing_].Get(channels, frames);
    return true;
}

}  // namespace bassstreaming
