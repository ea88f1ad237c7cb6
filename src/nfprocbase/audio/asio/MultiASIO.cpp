#include "nfprocbase/audio/asio/MultiASIO.h"

#include <algorithm>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kAsioVersion = 2;
constexpr int kAsioNotPresent = -1000;  // as logs name a call that failed
constexpr int kHighestUsualRate = 96000;
constexpr int kRateWithoutDevice = 48000;
constexpr char kUnknownError[] = "Unknown Error";

// Counts a callback from before it looks whether it may run until it has returned, also by an exception.
class CFlightCount {
public:
    explicit CFlightCount(std::atomic<int>& count) : count_(count) { ++count_; }
    ~CFlightCount() { --count_; }
    CFlightCount(const CFlightCount&) = delete;
    CFlightCount& operator=(const CFlightCount&) = delete;

private:
    std::atomic<int>& count_;
};

}  // namespace

CMultiASIO_V2::CMultiASIO_V2() {
    SetLogging(true);
}

CMultiASIO_V2::~CMultiASIO_V2() {
    UninitASIO();
}

void CMultiASIO_V2::SetLogging(bool on) {
    log_.SetLogMgr(on ? GetLogMgr() : nullptr, "ASIO");
}

void CMultiASIO_V2::SetDriverName(const std::string& name) {
    const std::lock_guard lock(nameMutex_);
    driverName_ = name;
}

std::string CMultiASIO_V2::GetDriverName() const {
    const std::lock_guard lock(nameMutex_);
    return driverName_;
}

void CMultiASIO_V2::SetBufferSize(int frames) {
    bufferSizes_.preferred =
        std::clamp(frames, bufferSizes_.minimum, std::max(bufferSizes_.minimum, bufferSizes_.maximum));
}

int CMultiASIO_V2::GetCurrentSampleRate() const {
    const double rate = sampleRate_;
    return rate > 0 ? static_cast<int>(rate) : kRateWithoutDevice;
}

bool CMultiASIO_V2::PreInitASIO() {
    if (initialised_) return staticDataReady_;
    if (!InitDriver("PreInitASIO")) return false;
    initialised_ = true;
    return staticDataReady_;
}

// Loads the driver where that's still to be done, and reads what it can.
bool CMultiASIO_V2::InitDriver(const char* caller) {
    const std::string name = GetDriverName();
    if (!IsDriverLoaded()) {
        log_.Log(kLogDebug, "loading asio driver: %s\n", name.c_str());
        if (!LoadDriver(name)) return Fail("Error loading ASIO driver '%s'\n");
    }
    const bool done = ASIOInit();
    log_.Log(done ? kLogInfo : kLogError,
             "%s%s\nasioVersion:   %d\ndriverVersion: %d\nName:          %s\nErrorMessage:  %s\n", caller,
             done ? "" : " Failed", kAsioVersion, GetDriverVersion(), GetDriverTitle().c_str(),
             GetDriverError().c_str());
    if (done && ReadStaticData()) return true;
    Fail("asioDriverInfo.init_staticdata failed - Driver %s\n");
    ASIOExit();
    return false;
}

bool CMultiASIO_V2::ReadStaticData() {
    if (requestedRate_ > 0) (void)ASIOSetSampleRate(requestedRate_);
    SetClockSourceByName();
    double rate = ASIOGetSampleRate();
    // Once more. A card that follows an outside clock still refuses, and then plays at that clock's rate.
    if ((rate <= 0 || rate > kHighestUsualRate) && requestedRate_ > 0 && ASIOSetSampleRate(requestedRate_)) {
        rate = ASIOGetSampleRate();
    }
    DebugPrintf("ASIOGetSampleRate (sampleRate: %f);\n", rate);
    const auto [inputs, outputs] = ASIOGetChannels();  // may depend on the rate, as the buffers do
    DebugPrintf("ASIOGetChannels (inputs: %d, outputs: %d);\n", inputs, outputs);
    bufferSizes_ = ASIOGetBufferSize();
    DebugPrintf("ASIOGetBufferSize (min: %d, max: %d, preferred: %d, granularity: %d);\n", bufferSizes_.minimum,
                bufferSizes_.maximum, bufferSizes_.preferred, bufferSizes_.granularity);
    if (rate <= 0 || bufferSizes_.preferred <= 0) return false;

    sampleRate_ = rate;
    inputCount_ = inputs;
    outputCount_ = outputs;
    currentBufferSize_ = bufferSizes_.preferred;
    staticDataReady_ = true;
    log_.Log(kLogInfo, "PreInitASIO init_asio_static_data\npreferredSize=%i\nsampleRate=%.0f\n", bufferSizes_.preferred,
             rate);
    log_.Log(kLogContinuation, "inputChannels:  %d\noutputChannels: %d\n", inputs, outputs);
    LogChannelNames(true, inputs);
    LogChannelNames(false, outputs);
    return true;
}

void CMultiASIO_V2::LogChannelNames(bool isInput, int count) {
    for (int i = 0; i < count; ++i) {
        log_.Log(kLogContinuation, isInput ? "Input %02i: %s" : "Output %02i: %s", i + 1,
                 ASIOGetChannelInfo(isInput, i).name.c_str());
    }
}

void CMultiASIO_V2::SetClockSourceByName() {
    if (clockSourceName_.empty()) return;
    log_.Log(kLogInfo, "SetClockSourceByName: \"%s\"", clockSourceName_.c_str());
    const auto sources = ASIOGetClockSources();
    const auto source = std::find_if(
        sources.begin(), sources.end(),
        [this](const platform::SoundClockSource& candidate) { return EqualNoCase(candidate.name, clockSourceName_); });
    if (source == sources.end()) return;
    const bool done = ASIOSetClockSource(static_cast<int>(source - sources.begin()));
    log_.Log(kLogDebug, "ASIOSetClockSource returned %i\n", done ? 0 : kAsioNotPresent);
}

bool CMultiASIO_V2::InitASIO() {
    if (started_) return false;
    log_.Log(kLogInfo, "InitASIO");
    initialised_ = true;
    needsReinit_ = false;
    callbacksEnabled_ = true;
    errorText_.clear();
    if (staticDataReady_) {
        SetClockSourceByName();
    } else if (!InitDriver("InitASIO - ASIOInit")) {
        return false;
    }

    log_.Log(kLogInfo, "Calling Create ASIO buffers\n");
    if (!CreateBuffers()) return Fail("create_asio_buffers failed (Driver %s)!");
    buffersCreated_ = true;
    const int channels = channels_ ? channels_->GetNumChannels() : 0;
    log_.Log(kLogInfo, "InitASIO AllocBuffers\nmaxSize=%i\npHostInfo->GetNumChannels()=%i", bufferSizes_.maximum,
             channels);
    if (!AllocBuffers(bufferSizes_.maximum, channels)) return Fail("No memory for the audio buffers (Driver %s)");

    DryRun();
    if (!ASIOStart()) return Fail("ASIOStart() FAILED - Driver %s");
    started_ = true;
    log_.Log(kLogInfo, "ASIO Driver %s started successfully", GetDriverName().c_str());
    return true;
}

bool CMultiASIO_V2::Fail(const char* format) {
    log_.Log(kLogError, "%s", platform::FormatValue(format, GetDriverName()).c_str());
    errorText_ = GetDriverError();
    if (errorText_.empty()) errorText_ = kUnknownError;
    return false;
}

// Device channels that are in use get one buffer each, inputs first, however many channels of the map are on them.
void CMultiASIO_V2::ConnectChannels() {
    buffers_.clear();
    if (!channels_) return;
    const std::string name = GetDriverName();
    for (const bool isInput : {true, false}) {
        const int count = isInput ? inputCount_ : outputCount_;
        const size_t before = buffers_.size();
        std::vector<int> bufferOfChannel(static_cast<size_t>(count), -1);
        for (auto& channel : channels_->GetChannels()) {
            if (channel.isInput != isInput) continue;
            channel.bufferIndex = -1;
            if (channel.asioChannel >= count) channel.asioChannel = -1;
            if (channel.asioChannel >= 0) bufferOfChannel[static_cast<size_t>(channel.asioChannel)] = 0;
        }
        for (int i = 0; i < count; ++i) {
            int& buffer = bufferOfChannel[static_cast<size_t>(i)];
            if (buffer < 0) continue;
            buffer = static_cast<int>(buffers_.size());
            buffers_.push_back({.isInput = isInput, .channel = i});
        }
        for (auto& channel : channels_->GetChannels()) {
            if (channel.isInput != isInput || channel.asioChannel < 0) continue;
            channel.bufferIndex = bufferOfChannel[static_cast<size_t>(channel.asioChannel)];
        }
        log_.Log(kLogDebug, "%s: Allocated %i %s buffers", name.c_str(), static_cast<int>(buffers_.size() - before),
                 isInput ? "input" : "output");
    }
}

bool CMultiASIO_V2::CreateBuffers() {
    ConnectChannels();
    if (!ASIOCreateBuffers(buffers_, bufferSizes_.preferred, *this)) return false;
    log_.Log(kLogDebug, "%s: ASIOCreateBuffers OK", GetDriverName().c_str());
    currentBufferSize_ = bufferSizes_.preferred;
    ReadLatencies();
    return true;
}

void CMultiASIO_V2::ReadLatencies() {
    const auto [inputLatency, outputLatency] = ASIOGetLatencies();
    inputLatency_ = inputLatency;
    outputLatency_ = outputLatency;
    log_.Log(kLogDebug, "%s: ASIOGetLatencies (input: %d, output: %d);\n", GetDriverName().c_str(), inputLatency,
             outputLatency);
}

// Fills the processing chain before anybody hears it, and touches all memory that the driver's thread will need.
void CMultiASIO_V2::DryRun() {
    if (dryRunSamples_ <= 0) return;
    platform::SetFlushToZero();
    dryRun_ = true;
    OnDryRunBegin();
    for (int block = 0; dryRunSamples_ > 0; ++block, dryRunSamples_ -= bufferSizes_.preferred) OnBlock({}, block & 1);
    dryRunSamples_ = 0;
    dryRun_ = false;
    OnDryRunEnd();
}

void CMultiASIO_V2::Stop() {
    if (!started_.exchange(false)) return;
    log_.Log(kLogInfo, "Calling ASIOStop()");
    ASIOStop();
    log_.Log(kLogInfo, "ASIOStop() done");
}

void CMultiASIO_V2::UninitASIO() {
    if (!initialised_) return;
    initialised_ = false;
    const std::string name = GetDriverName();
    log_.Log(kLogInfo, "UninitASIO %s", name.c_str());
    needsReinit_ = false;
    // Each step has its line, which tells where a driver hangs.
    Stop();
    callbacksEnabled_ = false;
    while (callbacksInFlight_ > 0) platform::SleepMs(1);
    ReportNotices();
    if (buffersCreated_) {
        log_.Log(kLogDebug, "Calling ASIODisposeBuffers");
        ASIODisposeBuffers();
    }
    buffersCreated_ = false;
    buffers_.clear();
    log_.Log(kLogDebug, "Calling ASIOExit");
    ASIOExit();

    staticDataReady_ = false;
    bufferSizes_ = {};
    sampleRate_ = 0;
    currentBufferSize_ = inputCount_ = outputCount_ = inputLatency_ = outputLatency_ = 0;
    log_.Log(kLogDebug, "UninitASIO complete");
}

void CMultiASIO_V2::ReportNotices() {
    const int resets = resetRequests_.exchange(0), resyncs = resyncRequests_.exchange(0);
    const int latencies = latencyChanges_.exchange(0);
    if (latencies > 0) {
        ReadLatencies();
        latencyWarnings_.Warn("Sound device latency raised to %.0f ms",
                              1000.0 * (inputLatency_ + outputLatency_) / GetCurrentSampleRate());
    }
    const int64_t nowUs = platform::MonotonicUs();
    // A card that loses blocks all the time would otherwise write lines all the time.
    if (resets + resyncs + latencies == 0 || !noticeRation_.Admit(nowUs)) return;
    const std::string name = GetDriverName();
    if (const int untold = noticeRation_.TakeUntoldCount()) {
        log_.Log(kLogNotice, "%s has given notice %i times that are not in this log", name.c_str(), untold);
    }
    if (resets > 0) {
        log_.Log(kLogNotice, "kAsioResetRequest %s", name.c_str());
        OnResetNotice();
    }
    if (resyncs > 0) {
        log_.Log(kLogNotice, "kAsioResyncRequest %s", name.c_str());
        OnResyncNotice();
    }
    if (latencies > 0) log_.Log(kLogNotice, "kAsioLatencyChanged %s", name.c_str());
    if (!noticeRation_.IsOpen(nowUs)) {
        log_.Log(kLogNotice, "Further notices of %s within an hour are not in this log", name.c_str());
    }
}

void CMultiASIO_V2::OnBufferSwitch(int index, const platform::SoundTimeInfo& time) {
    const CFlightCount inFlight(callbacksInFlight_);
    if (callbacksEnabled_) OnBlock(time, index);
}

void CMultiASIO_V2::OnSampleRateChanged(double /*rate*/) {
    SetNeedsReinit();
}

void CMultiASIO_V2::OnResetRequest() {
    ++resetRequests_;
    SetNeedsReinit();
}

void CMultiASIO_V2::OnResyncRequest() {
    ++resyncRequests_;
}

void CMultiASIO_V2::OnLatenciesChanged() {
    ++latencyChanges_;
}
