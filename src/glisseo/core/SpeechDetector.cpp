#include "glisseo/core/SpeechDetector.h"

#include <string>

#include "glisseo/core/GlisseoCore.h"
#include "glisseo/mixing/ChannelRows.h"

namespace {

constexpr int kSampleBytes = sizeof(int32_t);
constexpr int kFifoSamples = 4096;
constexpr int kThreadBlock = 512;  // samples
constexpr int kHighestPriority = 2;

}  // namespace

void CSpeechDetector::Configure(const SpeechDetectorConfig& config) {
    Stop();
    config_ = config;
    std::string threadName = "SpeechDetector";
    if (!config.cores.empty()) {
        const CGlisseoCore& core = *config.cores.front();
        config_.meterRingLength = core.GetInit().meterDelayA;
        config_.samples24 = core.GetInit().samples24;
        config_.sampleRate = core.GetFormat().sampleRate;
        config_.channels = core.GetChannelCount();
        threadName += "_" + core.GetInit().coreName;
    }
    SetSize(config_.meterRingLength);
    ConfigureDetectors();
    if (!config.threaded) return;
    fifo_.CreateUnnamed(config_.channels, kFifoSamples * kSampleBytes);
    thread_ = std::make_unique<CSimpleThread>(threadName.c_str(), static_cast<CSimpleThreadHandler*>(this));
    thread_->SetPriority(kHighestPriority);
    thread_->Start();
}

void CSpeechDetector::Stop() {
    if (thread_) thread_->Stop();
    thread_.reset();
    fifo_.Destroy();
}

void CSpeechDetector::Feed(const int32_t* const* channels, int count) {
    if (!thread_) return Listen(channels, count);
    fifo_.PutSamples(channels, count * kSampleBytes, false);
    thread_->Wake();
}

void CSpeechDetector::Listen(const int32_t* const* channels, int count) {
    Process(channels, count);
    Push({.blocks = 1, .speech = speech_});
}

void CSpeechDetector::SetSpeech(bool speech) {
    speech_ = speech;
    for (CGlisseoCore* core : config_.cores) core->SetSpeechDetected(speech);
}

void CSpeechDetector::ThreadProc(CSimpleThread& thread) {
    platform::SetFlushToZero();
    const CChannelRows block(config_.channels, kThreadBlock);
    while (thread.WaitForStop(1000)) {
        while (thread.IsRunning() && fifo_.GetFill() >= kThreadBlock * kSampleBytes) {
            fifo_.GetSamples(block.Get(), kThreadBlock * kSampleBytes, false);
            Listen(block.Get(), kThreadBlock);
        }
    }
}
