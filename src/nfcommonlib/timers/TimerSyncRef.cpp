#include "nfcommonlib/timers/TimerSyncRef.h"

#include <algorithm>
#include <cstdlib>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int64_t kMaxLagUs = 250000;
// Each tick catches up with its steps. Waking for every one of them cost a remote GUI a quarter of its processor time.
constexpr int kAdjustedTickMs = 5;

}  // namespace

CTimerSyncRef::CTimerSyncRef() {
    timer_.SetName("CTimerSyncRef::timer");
}

CTimerSyncRef::~CTimerSyncRef() {
    Stop();
}

void CTimerSyncRef::Stop() {
    timer_.Stop();
}

void CTimerSyncRef::SetRate(double sampleRate) {
    CGrabSimpleMutex grab(&lock_, "SetRate");
    samplesPerMs_ = sampleRate * 0.001;
}

void CTimerSyncRef::Setup(double sampleRate, int blockSize, Mode mode) {
    timer_.Stop();
    if (!(sampleRate > 0) || blockSize <= 0) return;
    mode_ = mode;
    blockSize_ = blockSize;
    samplesDue_ = 0;
    samplesDelivered_ = 0;
    startUs_ = 0;
    int periodMs = std::max(1, static_cast<int>(blockSize * 1000.0 / sampleRate + 0.5));
    // The timer has whole milliseconds only: a tick stands for what the real rate gives in that time.
    samplesPerStep_ = sampleRate * periodMs * 0.001;
    stepMs_ = 3;
    if (mode == Mode::AdjustedBlocks) {
        stepMs_ = 1;
        periodMs = kAdjustedTickMs;
        SetRate(sampleRate);
    }
    timer_.SetHandler(this);
    timer_.SetName(name_);
    timer_.Start(periodMs, stepMs_);
}

void CTimerSyncRef::OnTimer(CTimerBase* timer) {
    if (timer == &timer_) Deliver(platform::MonotonicUs());
}

void CTimerSyncRef::Deliver(int64_t nowUs) {
    if (!consumer_) return;
    if (mode_ == Mode::Multiples) {
        samplesDue_ += samplesPerStep_;
        const int samples = static_cast<int>(samplesDue_ - samplesDelivered_) / 4 * 4;
        consumer_->OnTimerSyncRef(this, samples);
        samplesDelivered_ += samples;
        return;
    }
    if (startUs_ == 0) {
        startUs_ = nowUs;
        nextStepUs_ = 0;
    }
    const int64_t elapsedUs = nowUs - startUs_;
    if (std::abs(elapsedUs - nextStepUs_) > kMaxLagUs) {
        nextStepUs_ = elapsedUs;
        DebugPrintf("CTimerSyncRef catching up\n");
    }
    while (elapsedUs > nextStepUs_) {
        nextStepUs_ += stepMs_ * 1000;
        DeliverBlocks();
    }
}

void CTimerSyncRef::DeliverBlocks() {
    if (mode_ == Mode::AdjustedBlocks) {
        CGrabSimpleMutex grab(&lock_, "Deliver");
        samplesDue_ += samplesPerMs_;
    } else {
        samplesDue_ += samplesPerStep_;
    }
    while (samplesDue_ - samplesDelivered_ > blockSize_) {
        consumer_->OnTimerSyncRef(this, blockSize_);
        samplesDelivered_ += blockSize_;
    }
}
