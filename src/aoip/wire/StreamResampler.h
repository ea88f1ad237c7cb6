#pragma once

#include "aoip/wire/SxLog.h"
#include "nfcommonlib/audio/resamplers/FifoResampler.h"

namespace aoip {

struct SxBufferStatus {
    bool hasProblem = false;  // lately
    int overruns = 0, underruns = 0;
    int marginIn = 0, marginOut = 0;  // samples
    double fill = 0;                  // 1: at the target
    double ratio = 1;
};

// Carries a stream between the network's clock and the sound card's. One of its two sides is an audio thread, which
// must not log; the other one reports for both.
class CSxStreamResampler : public CFifoResampler {
public:
    void Setup(const std::string& name, int kind, double inputRate, double outputRate);
    void SetLatency(int samples) {  // of the media clock
        SetTargetLatency(samples * rateFactor_);
    }

    // The owner serialises these.
    bool HasNewProblem() const { return GetOverruns() != overruns_ || GetUnderruns() != underruns_; }
    void ReportProblem(const std::string& channelText);
    void ResetStatistics();
    SxBufferStatus GetStatus() const;

private:
    std::string name_;
    int rateFactor_ = 1;
    int overruns_ = 0, underruns_ = 0;  // as reported
    CEventStamp problem_;
    CSxLog log_;
    CLogThrottle throttle_;
};

}  // namespace aoip
