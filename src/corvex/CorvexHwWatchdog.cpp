#include "corvex/CorvexHwWatchdog.h"

#include <utility>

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
    thread_.RequestStop();
    card_.SetBypass(true);
    thread_.Stop();
    host_.StopAudio();
    card_.Stop();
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
    card_.Start(host_.GetSampleRate(), host_.GetCfgInt("qm468_clock_mode", 0), host_.GetEventLog(),
                [&thread] { return thread.IsRunning(); });
    if (!thread.IsRunning()) return;
    host_.StartAudio();
    CAudioSilenceRule rule;
    while (thread.WaitForStop(kPassMs)) {
        const bool isRunning = host_.IsAudioRunning();
        if (isRunning && std::exchange(isBypassed_, false)) card_.SetBypass(false);
        if (rule.NeedsRestart(platform::TickCount(), isRunning || !host_.IsAudioExpected())) RestartAudio();
    }
}

void CCorvexHwWatchdog::RestartAudio() {
    if (logRation_.Admit(platform::MonotonicUs())) host_.GetLog().Log(kLogWarning, "Restarting audio");
    isBypassed_ = true;
    card_.SetBypass(true);
    host_.StopAudio();
    card_.Reset([this] { return thread_.IsRunning(); });
    host_.StartAudio();
}
