#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

#include "bassstreaming/decoding/StreamFormat.h"
#include "glisseo/mixing/ChannelRows.h"
#include "nfcommonlib/audio/rates/SamplerateCounter.h"
#include "nfcommonlib/audio/resamplers/Resampler.h"

namespace bassstreaming {

class CNetStream;
class CStreamPlayout;

// Carries what a connection has decoded into the playout, at the engine's rate, and measures how fast it comes.
// For the receiver's thread; the getters for any.
class CStreamFeed {
public:
    explicit CStreamFeed(CStreamPlayout& playout) : playout_(playout) {}

    void Begin(const CNetStream& stream, int rateHz, int blockFrames);
    enum class Result { Starved, Fed, Ended };  // a full playout counts as fed
    Result Carry(CNetStream& stream);           // all that waits
    void End();
    void StopMeters();

    // Real time is 1.
    double GetSpeedOfSecond() const { return SpeedOf(second_); }
    double GetSpeedOfFiveSeconds() const { return SpeedOf(fiveSeconds_); }
    int GetDownloadKbps() const { return (download_.GetRate() + 62) / 125; }

private:
    void SetStreamRate(int streamRateHz);
    void Resample(int frames);
    void Count(int frames);
    void JudgeSpeed();
    double SpeedOf(const CMeasureSamplerate& meter) const;

    CStreamPlayout& playout_;
    std::atomic<int> rateHz_{0};  // of the engine
    int streamRateHz_ = 0, blockFrames_ = 0;
    double baseRatio_ = 1;
    int framesToDiscard_ = 0, largestPutFrames_ = 0;
    std::vector<float> decoded_;
    std::optional<CChannelRows> rows_;
    CResampler resampler_;
    CMeasureSamplerate second_, fiveSeconds_, twentySeconds_, download_;
};

}  // namespace bassstreaming
