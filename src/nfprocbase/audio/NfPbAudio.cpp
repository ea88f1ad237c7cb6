#include "nfprocbase/audio/NfPbAudio.h"

#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/audio/NfPbAudioWatchdog.h"
#include "platform/threads/Clock.h"

CNfPbAudio::CNfPbAudio(CNfPbAudioCallback& owner, const CNfPbAudioSetup& setup)
    : owner_(owner), setup_(setup), parameters_(*this, setup.title, setup.keyPrefix) {}

// --- Start and stop --------------------------------------------------------------------------------------------------

bool CNfPbAudio::StartDevice() {
    const CGrabSimpleMutex guard(&control_, "StartDevice");
    rateMeter_.Stop();
    totalSamples_ = 0;
    startStatus_.Clear();
    hasStarted_ = false;
    // A start runs the processing once. A fault in it must not end the thread that looks after the devices.
    if (!RunGuarded([this] { hasStarted_ = OnStartAudio(startStatus_); })) {
        startStatus_ = "Internal Error";
        SetReport({.failure = startStatus_.GetLongestText()});
    }
    return hasStarted_;
}

void CNfPbAudio::StopDevice() {
    const CGrabSimpleMutex guard(&control_, "StopDevice");
    rateMeter_.Stop();
    hasStarted_ = false;
    OnStopAudio();
}

CStringAbbr CNfPbAudio::GetStartStatus() const {
    const CGrabSimpleMutex guard(&control_, "GetStartStatus");
    return startStatus_;
}

void CNfPbAudio::RequestRestart() {
    restartRequested_ = true;
    if (CNfPbAudioWatchdog* const watchdog = watchdog_) watchdog->Wake();
}

void CNfPbAudio::Configure(CVirtualPreset_SectionContainer& settings) {
    const CGrabSimpleMutex guard(&control_, "Configure");
    parameters_.OpenSettings(settings);
    BuildParameters();
}

// --- Figures ---------------------------------------------------------------------------------------------------------

void CNfPbAudio::SetReport(CNfPbAudioReport report) {
    const std::lock_guard guard(reportLock_);
    report_ = std::move(report);
}

CNfPbAudioReport CNfPbAudio::GetReport() const {
    const std::lock_guard guard(reportLock_);
    CNfPbAudioReport report = report_;
    report.dropouts = dropouts_;
    return report;
}

void CNfPbAudio::BeginBlock() {
    if (setup_.isMaster) timing_.Begin(platform::MonotonicNs());
}

void CNfPbAudio::EndBlock(int frames) {
    if (!setup_.isMaster) return;
    timing_.End(platform::MonotonicNs());
    owner_.OnBlockEnd(*this, frames);
}

CStringAbbr CNfPbAudio::GetUpTimeText() const {
    const int rate = GetDeviceRate();
    if (IsRunning() && rate > 0) return UpTimeText(totalSamples_ / rate);
    return MakeTitle("Interface Down|I/f Down");
}

CStringAbbr UpTimeText(int64_t seconds) {
    constexpr int64_t kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour, kYear = 365 * kDay;
    const int years = static_cast<int>(seconds / kYear), days = static_cast<int>(seconds / kDay % 365);
    const int hours = static_cast<int>(seconds / kHour % 24), minutes = static_cast<int>(seconds / kMinute % 60);
    const int rest = static_cast<int>(seconds % kMinute);
    CStringAbbr text;
    text.sprintf("Up time: %i years, %i days, %.02i:%.02i.%.02i", years, days, hours, minutes, rest);
    text.sprintf_add("Up time: %iy, %id, %.02i:%.02i.%.02i", years, days, hours, minutes, rest);
    text.sprintf_add("Up: %iy, %id, %.02i:%.02i.%.02i", years, days, hours, minutes, rest);
    text.sprintf_add("Up: %iy, %id, %.02i:%.02i", years, days, hours, minutes);
    return text;
}
