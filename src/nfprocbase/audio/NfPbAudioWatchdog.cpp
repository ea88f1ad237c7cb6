#include "nfprocbase/audio/NfPbAudioWatchdog.h"

#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "nfprocbase/audio/NfPbAudio.h"

namespace {

constexpr platform::TickMs kPassMs = 50;
constexpr int32_t kGraceMs = 1000;
constexpr int kLeastLooks = 10;  // after a pause of the whole machine a device needs time to come back, too
constexpr platform::TickMs kAfterRestartMs = 3000;  // more, for the device to come up

// Below everything that plays, yet sure of its turn on a machine that is fully loaded.
constexpr int kPriority = -2;

}  // namespace

void CNfPbAudioWatchdog::SetDevices(const std::vector<CNfPbAudio*>& devices) {
    Watch(devices);
    passStamp_ = GetTickCountNonZero();
    thread_.SetPriority(kPriority);
    thread_.Start();
}

void CNfPbAudioWatchdog::Watch(const std::vector<CNfPbAudio*>& devices) {
    Stop();
    for (CNfPbAudio* const device : devices) {
        devices_.push_back({device});
        device->SetWatchdog(this);
    }
}

void CNfPbAudioWatchdog::Stop() {
    thread_.Stop();
    for (const Watched& watched : devices_) watched.device->SetWatchdog(nullptr);
    devices_.clear();
}

bool CNfPbAudioWatchdog::IsStalled(platform::TickMs limitMs) const {
    const platform::TickMs stamp = passStamp_;
    return thread_.IsActive() && stamp != 0 &&
           static_cast<int32_t>(platform::TickCount() - stamp) >= static_cast<int32_t>(limitMs);
}

void CNfPbAudioWatchdog::ThreadProc(CSimpleThread& thread) {
    while (thread.WaitForStop(kPassMs)) {
        passStamp_ = GetTickCountNonZero();
        for (Watched& watched : devices_) {
            CheckDevice(watched, passStamp_);
            if (!thread.IsRunning()) return;
        }
    }
}

void CNfPbAudioWatchdog::CheckDevices(platform::TickMs now) {
    for (Watched& watched : devices_) CheckDevice(watched, now);
}

void CNfPbAudioWatchdog::CheckDevice(Watched& watched, platform::TickMs now) {
    if (watched.device->IsRunning() || !watched.device->IsEnabled()) {
        watched = {watched.device, now, true};
        return;
    }
    // The first block of a device that was started just now may take a moment.
    if (!watched.hasStamp && watched.device->HasStarted()) watched = {watched.device, now, true};
    ++watched.looks;
    const bool isRecent = static_cast<int32_t>(now - watched.stamp) <= kGraceMs || watched.looks < kLeastLooks;
    const bool isPatient = watched.hasStamp && isRecent;
    if (isPatient && !watched.device->IsRestartRequested()) return;
    RunGuarded([&] { (void)watched.device->Restart(); });  // whatever goes wrong, there is a next time
    watched.stamp = now + kAfterRestartMs;
    watched.hasStamp = true;
}
