#include "aoip/wire/StreamResampler.h"

#include <utility>

#include "aoip/wire/StreamKinds.h"

namespace aoip {

void CSxStreamResampler::Setup(const std::string& name, int kind, double inputRate, double outputRate) {
    constexpr int kBlockSize = 2048, kFifoSize = 40960;  // of the media clock; thrice the longest latency, 256 ms
    name_ = name;
    rateFactor_ = StreamKindRateFactor(kind);
    SetUpThrottle(throttle_, name + " buffer problem");
    CFifoResamplerSettings settings{.name = name,
                                    .channels = StreamKindChannels(kind),
                                    .fifoSize = kFifoSize * rateFactor_,
                                    .blockSize = kBlockSize * rateFactor_,
                                    .inputRate = inputRate,
                                    .outputRate = outputRate};
    if (IsMpxStreamKind(kind)) settings.SetMpxPll();
    Init(settings);
}

void CSxStreamResampler::ReportProblem(const std::string& channelText) {
    const auto report = [&](int& reported, int count, const char* what) {
        if (count <= std::exchange(reported, count)) return;
        problem_.Set(platform::TickCount());
        log_.LogThrottled(throttle_, kLogWarning, "%s %s Buffer Problem: %i %s", name_.c_str(), channelText.c_str(),
                          count, what);
    };
    report(overruns_, GetOverruns(), "overruns");
    report(underruns_, GetUnderruns(), "underruns");
}

void CSxStreamResampler::ResetStatistics() {
    ResetCounters();
    overruns_ = underruns_ = 0;
    problem_.Clear();
}

SxBufferStatus CSxStreamResampler::GetStatus() const {
    return {.hasProblem = problem_.IsYoungerThan(platform::TickCount(), kProblemShownMs),
            .overruns = GetOverruns(),
            .underruns = GetUnderruns(),
            .marginIn = GetMarginHigh(),
            .marginOut = GetMarginLow(),
            .fill = GetFillRatio(),
            .ratio = GetRatio()};
}

}  // namespace aoip
