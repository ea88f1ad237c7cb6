#include "nfcommonlib/audio/rates/SamplerateCounter.h"

namespace {
constexpr int kTimerResolutionMs = 1;
}

CMeasureSamplerate::CMeasureSamplerate() {
    timer_.SetName("CMeasureSampleRate::timer");
    timer_.SetHandler(this);
}

CMeasureSamplerate::~CMeasureSamplerate() {
    Stop();
}

void CMeasureSamplerate::Start(int intervalMs, int length, int warmUp) {
    Stop();
    {
        CGrabSimpleCritSec grab(&lock_, "Start");
        averager_.SetLength(length, warmUp);
    }
    intervalMs_ = intervalMs;
    seenData_ = false;
    if (intervalMs <= 0) return;
    Reset();
    timer_.Start(intervalMs, kTimerResolutionMs);
}

void CMeasureSamplerate::Stop() {
    timer_.Stop();
}

void CMeasureSamplerate::AddSamples(int samples) {
    if (intervalMs_ <= 0) return;
    CGrabSimpleCritSec grab(&lock_, "AddSamples");
    seenData_ = true;
    counted_ += samples;
}

void CMeasureSamplerate::OnTimer(CTimerBase*) {
    if (intervalMs_ <= 0 || !seenData_) return;
    CGrabSimpleCritSec grab(&lock_, "OnTimer");
    averager_.Add(counted_);
    counted_ = 0;
}

int CMeasureSamplerate::GetRate() const {
    const int intervalMs = intervalMs_;
    return intervalMs <= 0 ? 0 : static_cast<int>(averager_.GetAverageDouble() * 1000.0 / intervalMs);
}

void CMeasureSamplerate::KeepNewest(int count) {
    CGrabSimpleCritSec grab(&lock_, "KeepNewest");
    averager_.KeepNewest(count);
}

void CMeasureSamplerate::Reset() {
    CGrabSimpleCritSec grab(&lock_, "Reset");
    counted_ = 0;
    averager_.Reset();
}
