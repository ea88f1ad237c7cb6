#include "bassstreaming/receiver/StreamFeed.h"

#include <algorithm>
#include <cmath>

#include "bassstreaming/decoding/NetStream.h"
#include "bassstreaming/receiver/StreamPlayout.h"

namespace bassstreaming {
namespace {

constexpr float kFullScale = 0x1p23F;
constexpr int kMeterIntervalMs = 250, kIntervalsPerSecond = 4;
constexpr double kFastSpeed = 1.2, kBurstSpeed = 1.02;
constexpr int kMostReadsAtOnce = 64;  // a server may send without pause, and the thread has other duties

// Thin streams come in rare, large pieces, and need longer to show their rate.
int GetFullFramesNeeded(StreamCodec codec, int bitrateKbps, int rateHz) {
    if (codec == StreamCodec::Opus) return 3 * rateHz;
    return bitrateKbps > 96 ? rateHz * 3 / 4 : bitrateKbps > 40 ? rateHz : 2 * rateHz;
}

}  // namespace

void CStreamFeed::Begin(const CNetStream& stream, int rateHz, int blockFrames) {
    const StreamFormat& format = stream.GetFormat();
    const int bitrateKbps = stream.GetHeaders().bitrateKbps;
    rateHz_ = rateHz;
    blockFrames_ = blockFrames;
    // High-efficiency AAC sounds dull until the decoder has met the description of its upper band.
    framesToDiscard_ = format.codec == StreamCodec::Aac && bitrateKbps < 128 ? format.rateHz / 2 : 0;

    decoded_.resize(2 * static_cast<size_t>(blockFrames));
    SetStreamRate(format.rateHz);

    second_.Start(kMeterIntervalMs, kIntervalsPerSecond, 0);
    fiveSeconds_.Start(kMeterIntervalMs, 5 * kIntervalsPerSecond, 0);
    twentySeconds_.Start(kMeterIntervalMs, 20 * kIntervalsPerSecond, 0);
    download_.Start(2 * kMeterIntervalMs, 20, 0);

    StreamIntake& intake = playout_.intake;
    intake.fullFramesNeeded = GetFullFramesNeeded(format.codec, bitrateKbps, rateHz);
    intake.steadySpeed = 0;
    intake.wasFast = false;
    intake.isFile = stream.GetHeaders().isFile;
    intake.isBursting = true;
    intake.isConnected = true;
}

void CStreamFeed::SetStreamRate(int streamRateHz) {
    streamRateHz_ = streamRateHz;
    baseRatio_ = static_cast<double>(rateHz_) / streamRateHz;
    largestPutFrames_ = static_cast<int>(blockFrames_ * std::max(1.1 * baseRatio_, 1.0));
    rows_.emplace(2, largestPutFrames_);
    resampler_.Configure({.ratio = baseRatio_, .fifoSamples = 2 * largestPutFrames_, .blockSize = blockFrames_});
}

void CStreamFeed::End() {
    playout_.intake.isConnected = false;
    playout_.intake.steadySpeed = 0;
}

void CStreamFeed::StopMeters() {
    for (CMeasureSamplerate* const meter : {&second_, &fiveSeconds_, &twentySeconds_, &download_}) {
        meter->Stop();
        meter->Reset();
    }
}

CStreamFeed::Result CStreamFeed::Carry(CNetStream& stream) {
    const int bytes = stream.TakeDownloadedBytes();
    if (!playout_.intake.isBursting) download_.AddSamples(bytes);
    JudgeSpeed();
    if (stream.GetRateHz() != streamRateHz_) SetStreamRate(stream.GetRateHz());
    for (int reads = 0; reads < kMostReadsAtOnce && playout_.GetRoom() >= largestPutFrames_; ++reads) {
        const int frames = stream.GetData(decoded_);
        if (frames < 0) return Result::Ended;
        if (frames == 0) return reads > 0 ? Result::Fed : Result::Starved;
        if (framesToDiscard_ > 0) {
            framesToDiscard_ -= frames;
        } else {
            Resample(frames);
            Count(static_cast<int>(std::lround(frames * baseRatio_)));
        }
    }
    return Result::Fed;
}

void CStreamFeed::Resample(int frames) {
    const CChannelRows& rows = *rows_;
    for (int c = 0; c < 2; ++c) {
        for (int i = 0; i < frames; ++i) rows[c][i] = static_cast<int32_t>(decoded_[2 * i + c] * kFullScale + 0.5F);
    }
    resampler_.SetFactor(baseRatio_ * playout_.GetCorrection());
    resampler_.Put(rows.Get(), frames);
    const int converted = std::min(resampler_.GetBufferedSamples(), largestPutFrames_);
    resampler_.Get(rows.Get(), converted);
    playout_.Put(rows.Get(), converted);
}

void CStreamFeed::Count(int frames) {
    for (CMeasureSamplerate* const meter : {&second_, &fiveSeconds_, &twentySeconds_}) meter->AddSamples(frames);
}

void CStreamFeed::JudgeSpeed() {
    StreamIntake& intake = playout_.intake;
    if (intake.isBursting) {
        const double speed = GetSpeedOfSecond();
        if (speed > kFastSpeed) intake.wasFast = true;
        // A speed of 0 ends it too: Ogg pages of just over a second each never give one between that and too fast.
        if (speed >= kBurstSpeed || second_.GetCount() < kIntervalsPerSecond) return;
        fiveSeconds_.KeepNewest(kIntervalsPerSecond);
        twentySeconds_.KeepNewest(kIntervalsPerSecond);
        download_.Reset();
    }
    const double recent = SpeedOf(fiveSeconds_), lasting = SpeedOf(twentySeconds_);
    intake.steadySpeed = static_cast<float>(std::abs(recent - 1) < std::abs(lasting - 1) ? recent : lasting);
    intake.isBursting = false;
}

double CStreamFeed::SpeedOf(const CMeasureSamplerate& meter) const {
    const int rateHz = rateHz_;
    return rateHz > 0 ? static_cast<double>(meter.GetRate()) / rateHz : 0;
}

}  // namespace bassstreaming
