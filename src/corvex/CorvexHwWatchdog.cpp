#include "corvex/CorvexHwWatchdog.h"

#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/audio/NfPbAudio.h"

namespace {

constexpr uint32_t kPassMs = 250;
constexpr uint32_t kSilenceMs = 15000;
constexpr uint32_t kRestartPauseMs = 60000;
constexpr int kFreezeLimitMs = 60000;

}  // namespace

bool CAudioSilenceRule::NeedsRestart(uint32_t nowTick, bool isAnyRunning) {
    if (isAnyRunning || !isStarted_) lastSeen_ = nowTick;
    isStarted_ = true;
    const bool mayRestart = !hasRestarted_ || nowTick - lastRestart_ >= kRestartPauseMs;
    if (nowTick - lastSeen_ < kSilenceMs || !mayRestart) return false;
    lastRestart_ = nowTick;
    hasRestarted_ = true;
    return true;
}

void CCorvexHwWatchdog::Start() {
    thread_.SetFreezeLimits(kFreezeLimitMs, 0);
    thread_.Start();
}

void CCorvexHwWatchdog::Stop() {
    thread_.Stop();
    host_.StopAudio();
}

void CCorvexHwWatchdog::TuneDevice(CNfPbAudio& device) {
    constexpr int kSmallBuffer = 48;
    const bool isSmall = device.GetBufferSize() < kSmallBuffer;
    device.tuning = {.dryRunSamples = 4096,
                     .jitterLog = false,
                     .jitterStatus = false,
                     .jitterWarningPercent = isSmall ? 80 : 50,
                     .jitterHighPercent = isSmall ? 100 : 75};
}

void CCorvexHwWatchdog::ThreadProc(CSimpleThread& thread) {
    host_.StartAudio();
    CAudioSilenceRule rule;
    while (thread.WaitForStop(kPassMs)) {
        const bool isFine = !host_.IsAudioExpected() || host_.IsAudioRunning();
        if (rule.NeedsRestart(platform::TickCount(), isFine)) RestartAudio();
    }
}

void CCorvexHwWatchdog::RestartAudio() {
    if (logRation_.Admit(platform::MonotonicUs())) host_.GetLog().Log(kLogWarning, "Restarting audio");
    host_.StopAudio();
    host_.StartAudio();
}
