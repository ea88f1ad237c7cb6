#include "nfprocbase/audio/device/NfPbAudioASIO.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/ThreadPriority.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/device/NfPbAudioASIOList.h"
#include "nfprocbase/audio/device/RestartDelay.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kLargestBlock = 2048;  // frames at 48 kHz
constexpr int kHoldOffSamples = 48000;
constexpr int kJitterLogGraceMs = 1000;
constexpr int kFailureShownMs = 5000;
constexpr int kMaxBackOff = 60, kBackOffStep = 10;
constexpr int kRealtimeClassNormal = 24;  // priority 0 within the real-time class

std::atomic<int> tuningPriority{0};
std::atomic<uint64_t> tuningMask{0};

}  // namespace

CNfPbAudioASIO::CNfPbAudioASIO(CNfPbAudioCallback& owner, const CNfPbAudioSetup& setup)
    : CNfPbAudio(owner, setup), choices_(*this, parameters_), runtimeStatus_(*this) {
    SetLogging(true);
    jitterThrottle_.Set(setup.keyPrefix + " jitter", 5, 2000);
}

CNfPbAudioASIO::~CNfPbAudioASIO() {
    ShutDown();
}

void CNfPbAudioASIO::SetLogging(bool on) {
    log_.SetLogMgr(on ? GetLogMgr() : nullptr, "Audio I/O");
    engine_.SetLogging(on);
}

void CNfPbAudioASIO::SetThreadTuning(int priority, uint64_t affinityMask) {
    tuningPriority = priority;
    tuningMask = affinityMask;
}

bool CNfPbAudioASIO::IsRunning() const {
    return engine_.IsStarted() && !restartRequested_ && (!hasClock_ || !rateMeter_.IsSignalMissing());
}

int CNfPbAudioASIO::GetRateShift() const {
    return std::max(GetSampleRateShift(GetDeviceRate()), 0);
}

double CNfPbAudioASIO::GetLatencyMs() const {
    return 1000.0 * (engine_.GetInputLatency() + engine_.GetOutputLatency()) / GetDeviceRate();
}

CNfParameterMultistringItem CNfPbAudioASIO::GetInputItem(int channel) const {
    const CNfMultistringList items = choices_.GetDeviceChannels(true);
    const auto index = static_cast<size_t>(channel) + 1;
    return channel >= 0 && items && index < items->size() ? (*items)[index] : CNfParameterMultistringItem();
}

CNfParameterMultistringItem CNfPbAudioASIO::GetCurrentDeviceItem() const {
    const CNfMultistringItemPtr item = choices_.device->GetCurrentMultistringItem();
    return item ? *item : CNfParameterMultistringItem();
}

// --- Start and stop --------------------------------------------------------------------------------------------------

bool CNfPbAudioASIO::OnStartAudio(CStringAbbr& status) {
    if (!IsEnabled()) {
        ShutDown();
        status = "Device Disabled";
        SetReport({});
        return true;
    }
    const bool isTold = startRation_.Admit(platform::MonotonicUs());
    SetLogging(isTold);
    if (const int untold = isTold ? startRation_.TakeUntoldCount() : 0) {
        log_.Log(kLogWarning, "NfPbAudioASIO %s: %i starts are not in this log\n", GetKeyPrefix().c_str(), untold);
    }
    const bool isStarted = StartChosenDevice(status);
    SetLogging(true);
    SetReport(DescribeStart(isStarted, status));
    return isStarted;
}

CNfPbAudioReport CNfPbAudioASIO::DescribeStart(bool isStarted, const CStringAbbr& status) {
    CNfPbAudioReport report;
    report.name = choices_.GetDriverName();
    if (!isStarted) {
        report.failure = TrimmedCopy(engine_.IsStaticDataReady() ? status.GetLongestText() : engine_.GetErrorText());
        if (report.failure.empty()) report.failure = status.GetLongestText();
        return report;
    }
    report.rateHz = GetDeviceRate();
    report.isTest = testRuns_;
    for (int i = 0; i < connections_.GetNumChannels(); ++i) {
        const CNfPbAudioCh& channel = *GetList()->GetChannel(i);
        const int deviceChannel = connections_.GetChannel(i)->asioChannel;
        if (channel.isInput || deviceChannel < 0) continue;
        // Of several channels on one output only the last is heard.
        std::erase_if(report.outputs, [&](const auto& output) { return output.deviceChannel == deviceChannel; });
        report.outputs.push_back({deviceChannel, channel.key, channel.title.GetLongestText()});
    }
    std::ranges::stable_sort(report.outputs, {}, &CNfPbAudioReport::Output::deviceChannel);
    return report;
}

bool CNfPbAudioASIO::StartChosenDevice(CStringAbbr& status) {
    if (!PrepareDevice()) {
        status = "ASIO init error";
        return false;
    }
    const bool isStarted = StartEngine(status);
    choices_.error->SetValue(this, isStarted ? 0 : 1);
    return isStarted;
}

// The driver is loaded and its data read, but no block comes yet.
bool CNfPbAudioASIO::StartEngine(CStringAbbr& status) {
    const auto fail = [&](const std::string& message) {
        log_.Log(kLogError, "NfPbAudioASIO %s: %s", GetKeyPrefix().c_str(), message.c_str());
        status = "Error - " + message;
        return false;
    };
    if (!ConnectChannels()) {
        status = MakeTitle("No Channels Selected|No Sel");
        return false;
    }
    const int rate = GetDeviceRate(), blockFrames = GetBufferSize();
    const int largestBlock = kLargestBlock << GetRateShift();
    if (blockFrames > largestBlock) {
        return fail(FormatString("Buffer size %i too large! Maximum is %i\n", blockFrames, largestBlock));
    }
    if (!rates_.Init(*GetList(), connections_, rate, blockFrames)) {
        return fail(FormatString("Blocks of %i samples at %i Hz are not supported\n", blockFrames, rate));
    }

    ResetStream(rate, blockFrames);
    engine_.Set24BitScale(setup_.is24Bit);
    engine_.SetOversampling(rates_.GetOversampling());
    owner_.OnDeviceRestart(*this);
    engine_.SetDryRunSamples(tuning.dryRunSamples);
    CNfPbAudioASIO_List::Get().Add(this);
    if (!engine_.InitASIO()) return fail(engine_.GetErrorText());
    log_.Log(kLogInfo, "NfPbAudioASIO %s: InitASIO OK - BS %i\n", GetKeyPrefix().c_str(), GetBufferSize());
    choices_.bufferSize->SetValue(this, GetBufferSize());
    status = "OK";
    return true;
}

// What the driver's thread begins with.
void CNfPbAudioASIO::ResetStream(int rate, int blockFrames) {
    holdOff_ = kHoldOffSamples;
    ++restarts_;
    jitterHighs_ = 0;
    worstJitterPercent_ = 0;
    const int chosenPriority = choices_.threadPriority->GetValue();
    const bool isChosen = chosenPriority != 0 && platform::IsRealtimeProcess();
    threadPriority_ = isChosen ? chosenPriority - kRealtimeClassNormal : tuningPriority.load();
    threadMask_ = tuningMask.load();
    isFirstBlock_ = true;
    hasClock_ = !engine_.IsFreeRunning();
    rateMeter_.Start(rate, rate);
    timing_.Reset(rate, blockFrames);
    testTones_.SetUp(rate, blockFrames, setup_.is24Bit);
}

void CNfPbAudioASIO::OnStopAudio() {
    choices_.error->SetValue(this, 0);
    ShutDown();
}

void CNfPbAudioASIO::ShutDown() {
    engine_.UninitASIO();
    CNfPbAudioASIO_List::Get().Remove(this);
    threadId_ = 0;
    rates_.Clear();
    restartRequested_ = false;
}

bool CNfPbAudioASIO::Restart() {
    {
        const CGrabSimpleMutex guard(&control_, "Restart");
        SetLogging(startRation_.IsOpen(platform::MonotonicUs()));
        ShutDown();
        SetLogging(true);
    }
    backOff_ = std::min<int>(backOff_, kMaxBackOff);
    platform::SleepMs(RestartDelayMs(backOff_, static_cast<uint32_t>(platform::MonotonicUs())));
    lastRestart_.Set(platform::TickCount());
    const bool isStarted = StartDevice();

    const CGrabSimpleMutex guard(&control_, "Restart");
    if (isStarted) {
        failedStarts_ = 0;
    } else {
        lastFailure_.Set(platform::TickCount());
        CStringAbbr text;
        text.sprintf("Init Failed (%i)", ++failedStarts_);
        runtimeStatus_.Show(0, text, CNfPbAudioRuntimeStatus::kAlarmColour);
        runtimeStatus_.Show(1, GetStartStatus());
    }
    backOff_ += kBackOffStep;
    return isStarted;
}

void CNfPbAudioASIO::OnTimer1000() {
    if (backOff_ > 0) --backOff_;
}

// --- The chosen driver -----------------------------------------------------------------------------------------------

// Loads it and offers its channels, without starting it.
bool CNfPbAudioASIO::PrepareDevice() {
    ShutDown();
    const std::string name = choices_.GetDriverName();
    if (!name.empty()) {
        log_.Log(kLogDebug, "NfPbAudioASIO %s: Using device %s\n", GetKeyPrefix().c_str(), name.c_str());
        engine_.SetDriverName(name);
        const int rate = choices_.setsRate->GetValue() ? GetSampleRate() : 0;
        log_.Log(kLogDebug, "NfPbAudioASIO %s: %s\n", GetKeyPrefix().c_str(),
                 (rate > 0 ? FormatString("Setting %i Hz", rate) : "Leaving sample rate at default").c_str());
        engine_.SetSampleRate(rate);
        engine_.SetClockSourceName(choices_.GetClockSourceName());
        (void)engine_.PreInitASIO();
    }
    ReadDeviceChannels();
    choices_.SetClockSources(engine_.ASIOGetClockSources());
    choices_.bufferSize->SetValue(this, GetBufferSize());
    return engine_.IsStaticDataReady();
}

// What was right for the last device may cost this one its rate.
void CNfPbAudioASIO::JudgeRate() {
    if (setup_.lowestOwnRate == 0 || !IsEnabled()) return;
    choices_.setsRate->SetValue(this, 0);
    const bool isSlow = PrepareDevice() && GetDeviceRate() < setup_.lowestOwnRate;
    choices_.setsRate->SetValue(this, isSlow);
    parameters_.Store(*choices_.setsRate);
}

void CNfPbAudioASIO::ReadDeviceChannels() {
    for (const bool isInput : {true, false}) {
        std::vector<std::string> names(static_cast<size_t>(isInput ? GetInputCount() : GetOutputCount()));
        for (size_t i = 0; i < names.size(); ++i) {
            names[i] = engine_.ASIOGetChannelInfo(isInput, static_cast<int>(i)).name;
        }
        choices_.SetDeviceChannels(isInput, names);
    }
}

// False when nothing would be heard or recorded.
bool CNfPbAudioASIO::ConnectChannels() {
    bool isAnyConnected = false;
    for (int i = 0; i < connections_.GetNumChannels(); ++i) {
        CMultiASIO_V2_host::Channel& channel = *connections_.GetChannel(i);
        channel.asioChannel = choices_.GetSelection(i);
        const int deviceChannels = channel.isInput ? GetInputCount() : GetOutputCount();
        isAnyConnected |= channel.asioChannel >= 0 && channel.asioChannel < deviceChannels;
    }
    return isAnyConnected;
}

// --- Parameters ------------------------------------------------------------------------------------------------------

void CNfPbAudioASIO::BuildParameters() {
    const CNfPbAudioList& channels = *GetList();
    for (int i = 0; i < channels.GetChannelCount(); ++i) {
        const CNfPbAudioCh& channel = *channels.GetChannel(i);
        connections_.AddChannel(channel.isInput, channel.title.GetLongestText(), channel.title.GetShortest());
    }
    engine_.SetHostInfo(&connections_);
    testTones_.SetChannelCount(channels.GetChannelCount());
    setRows_.resize(static_cast<size_t>(channels.GetChannelCount()));
    choices_.Build(setup_, channels);
}

void CNfPbAudioASIO::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter) {
        if (kind != NfKind::Loaded || settingsLoaded_.exchange(true)) return;
        const CGrabSimpleMutex guard(&control_, "Loaded");
        (void)PrepareDevice();
        return;
    }
    if (!settingsLoaded_) return;
    const CGrabSimpleMutex guard(&control_, "NfParameterCallback");
    if (kind == NfKind::Changed || kind == NfKind::ClientChanged) {
        OnChanged(*parameter);
    } else if (kind == NfKind::Command && parameter == choices_.reloadDriver) {
        choices_.SetDrivers(CAsio::GetDriverNames());
        (void)PrepareDevice();
        RequestRestart();
    } else if (kind == NfKind::Command && parameter == choices_.controlPanel) {
        log_.Log(kLogInfo, "NfPbAudioASIO %s: This driver has no control panel", GetKeyPrefix().c_str());
    }
}

void CNfPbAudioASIO::OnChanged(const CNfParameter& parameter) {
    parameters_.Store(parameter);
    if (const int channel = choices_.FindTestTone(&parameter); channel >= 0) {
        testTones_.Switch(channel, parameter.GetValue() != 0);
    } else if (&parameter == choices_.device) {
        JudgeRate();
        (void)PrepareDevice();
        if (IsEnabled()) {
            RequestRestart();
        } else {
            StartDevice();  // says so: the watchdog leaves a disabled device alone
        }
    } else if (&parameter == choices_.setsRate || &parameter == choices_.rate || &parameter == choices_.clockSource) {
        RequestRestart();  // a driver takes them only while it is stopped
    } else if (&parameter == choices_.test) {
        RunTest(parameter.GetValue() != 0);
    }
}

void CNfPbAudioASIO::RunTest(bool on) {
    if (on) {
        testRuns_ = true;
        StartDevice();
        choices_.status->SetValueText(this, GetStartStatus().GetLongestText());
    } else {
        StopDevice();
        testRuns_ = false;
        choices_.status->SetValueText(this, "Idle");
        RequestRestart();
    }
}

void CNfPbAudioASIO::DeclareRuntimeStatus(CNfBuilder& builder, bool startsGroup) {
    CStringAbbr title = GetTitle();
    if (IsMaster()) {
        for (size_t i = 0; i < title.Variants.size(); ++i) {
            title.Variants[i] += i + 2 < title.Variants.size() ? " (Mstr)" : " (Master)";
        }
    }
    runtimeStatus_.Declare(builder, title, GetKeyPrefix(), tuning.jitterStatus ? 3 : 2, startsGroup);
}

// --- Status ----------------------------------------------------------------------------------------------------------

void CNfPbAudioASIO::OnTimer500() {
    // A start may take long, and the timer serves the whole engine.
    if (!control_.TryLock("OnTimer500")) return;
    engine_.ReportNotices();
    ReportJitter();
    ShowStatus();
    control_.Unlock();
}

void CNfPbAudioASIO::ReportJitter() {
    const int jitter = worstJitterPercent_.exchange(0);
    const bool isSettling = lastRestart_.IsYoungerThan(platform::TickCount(), kJitterLogGraceMs);
    if (jitter == 0 || !tuning.jitterLog || isSettling) return;
    log_.LogThrottled(jitterThrottle_, kLogWarning, "NfPbAudioASIO %s: Jitter (%i %%)\n", GetKeyPrefix().c_str(),
                      jitter);
}

void CNfPbAudioASIO::ShowStatus() {
    const bool isStarted = engine_.IsStarted(), isStalled = rateMeter_.IsSignalLost();
    const double rate = rateMeter_.GetRate(), jitter = rateMeter_.GetJitterMax();
    if (isStarted && testRuns_) {
        const std::string text = isStalled             ? "STALLED"
                                 : tuning.jitterStatus ? FormatString("%.01f Hz, Jitter %.0f%%", rate, jitter)
                                                       : FormatString("%.01f Hz", rate);
        choices_.status->SetValueText(this, text);
    }

    if (!isStarted) {
        if (!lastFailure_.IsYoungerThan(platform::TickCount(), kFailureShownMs)) runtimeStatus_.ShowClosed();
        return;
    }
    const CNfPbAudioRuntimeStatus::Stream stream{.isStalled = isStalled,
                                                 .rateHz = rate,
                                                 .blockFrames = GetBufferSize(),
                                                 .restarts = restarts_,
                                                 .upTime = GetUpTimeText(),
                                                 .jitterPercent = jitter,
                                                 .jitterWarnings = jitterWarnings_,
                                                 .jitterHighs = jitterHighs_};
    if (tuning.jitterStatus) {
        runtimeStatus_.ShowStreamWithJitter(stream);
    } else {
        runtimeStatus_.ShowStream(stream);
    }
}

void CNfPbAudioASIO::OnResetNotice() {
    log_.Log(kLogWarning, "NfPbAudioASIO %s: Device requesting reset!\n", GetKeyPrefix().c_str());
}

void CNfPbAudioASIO::OnResyncNotice() {
    log_.Log(kLogWarning, "NfPbAudioASIO %s: Device requesting resync!\n", GetKeyPrefix().c_str());
}

void CNfPbAudioASIO::OnDryRunBegin(int samples) {
    log_.Log(kLogInfo, "NfPbAudioASIO %s: Initiating dry run (%i samples)", GetKeyPrefix().c_str(), samples);
}

void CNfPbAudioASIO::OnDryRunEnd() {
    log_.Log(kLogInfo, "NfPbAudioASIO %s: Dry run completed", GetKeyPrefix().c_str());
    timing_.Reset(GetDeviceRate(), GetBufferSize());
    owner_.OnDeviceRestart(*this);
}

// --- Blocks, on the driver's thread ----------------------------------------------------------------------------------

int CNfPbAudioASIO::GetInputGain(int channel) const {
    return GetList()->GetChannel(channel)->inputGain;
}
int CNfPbAudioASIO::GetOutputGain(int channel) const {
    return GetList()->GetChannel(channel)->outputGain;
}

void CNfPbAudioASIO::ProcessBlock(int32_t* const* channels, int frames) {
    if (!engine_.IsDryRun()) MeasureBlock(frames);
    if (restartRequested_) {
        for (int i = 0; i < connections_.GetNumChannels(); ++i) {
            if (!connections_.GetChannel(i)->isInput) std::fill_n(channels[i], frames, 0);
        }
        return;
    }
    rates_.ConvertInputs(channels, frames);
    if (IsMaster()) FeedInputSets(channels, frames);
    if (testRuns_) return testTones_.Play(*GetList(), channels, frames);
    owner_.OnDeviceBlock(*this, channels, frames >> rates_.GetDeviceShift());
    rates_.ConvertOutputs(channels, frames);
}

void CNfPbAudioASIO::MeasureBlock(int frames) {
    if (isFirstBlock_.exchange(false)) {
        TuneThread();
        if (std::exchange(hasPlayed_, true)) CountDropout();
    }
    if (!restartRequested_) totalSamples_ += frames;
    rateMeter_.AddSamples(frames);
    if (holdOff_ > 0) {
        holdOff_ = std::max(holdOff_ - frames, 0);
        return;
    }
    const int jitter = static_cast<int>(rateMeter_.GetJitter());
    if (jitter >= tuning.jitterWarningPercent) worstJitterPercent_ = std::max<int>(worstJitterPercent_, jitter);
    if (jitter > tuning.jitterHighPercent) {
        ++jitterHighs_;
    } else if (jitter > tuning.jitterWarningPercent) {
        ++jitterWarnings_;
    }
}

// Once for each start, since the driver may begin with a new thread.
void CNfPbAudioASIO::TuneThread() {
    platform::SetFlushToZero();
    const uint32_t thread = platform::CurrentThreadId();
    if (threadPriority_ != 0) (void)SetThreadPriorityCode(thread, threadPriority_);
    if (threadMask_ != 0) (void)platform::SetThreadAffinity(thread, threadMask_);
    threadId_ = thread;
}

void CNfPbAudioASIO::FeedInputSets(int32_t* const* channels, int frames) {
    const CNfPbAudioList& list = *GetList();
    for (int i = 0; i < list.GetSetCount(); ++i) {
        const CNfPbAudioSet& set = *list.GetSet(i);
        if (!set.routingSet || !set.isInput || set.channels.empty()) continue;
        for (size_t c = 0; c < set.channels.size(); ++c) setRows_[c] = channels[set.channels[c]->listIndex];
        set.FeedRoutingSet(setRows_.data(), frames >> rates_.GetDeviceShift() << set.channels[0]->rateShift);
    }
}
