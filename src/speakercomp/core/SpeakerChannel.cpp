#include "speakercomp/core/SpeakerChannel.h"

#include <algorithm>
#include <utility>

#include "glisseo/math/SampleConversion.h"

namespace speakercomp {
namespace {

constexpr int kMaxDelaySamples = 65536;  // 320 ms, from the earliest channel to the latest, at 192 kHz
constexpr int kBassLookahead = 192, kProtectionLookahead = 25;  // samples
constexpr int kFastReleaseShift = 6, kSlowReleaseShift = 8;
constexpr int kReleaseStateShift = 13;  // from the limiter's state to a gain

int Count(std::span<const int32_t> samples) {
    return static_cast<int>(samples.size());
}

uint16_t ReductionWord(int32_t gain) {
    return static_cast<uint16_t>(CCommonCoreFunctions::GainToAttenWord(gain));
}

void TakeReductions(CNewNatl& limiter, uint16_t& peak, uint16_t& present) {
    peak = ReductionWord(std::exchange(limiter.minimumGain, kUnityGain));
    present = ReductionWord(limiter.releaseState >> kReleaseStateShift);
}

}  // namespace

CSpeakerChannel::CSpeakerChannel(int maxBlockFrames, int32_t fullScale, bool hasProtectionLimiter)
    : fullScale_(fullScale), hasProtectionLimiter_(hasProtectionLimiter) {
    gain_.SetHighPrecision(fullScale > INT16_MAX + 1);
    delay_.SetSize(kMaxDelaySamples);
    bassSplit_.SetBlockLength(maxBlockFrames);
    bassLimiter_.ConfigureForLookahead(kBassLookahead, CNewNatl::LookaheadTable(kBassLookahead, false));
    bassLimiter_.SetReleaseShifts(kFastReleaseShift, kSlowReleaseShift);
    trebleDelay_.SetSizeAndDelay(bassLimiter_.GetDelay(), 1);
    protectionLimiter_.ConfigureExplicit(kProtectionLookahead, kProtectionLookahead, fullScale, 1, 1, 1, 1);
    protectionLimiter_.SetReleaseShifts(kFastReleaseShift, kSlowReleaseShift);
}

void CSpeakerChannel::Configure(const SpeakerPlan& plan, size_t index) {
    const SpeakerPlan::Channel& mine = plan.channels[index];
    plan_ = &plan;
    isInverted_ = mine.isInverted;

    // The bypass gain makes up for the equaliser, so both must change at the same sample.
    const bool isBypassed = plan.live.bypass != 0;
    if (std::exchange(wasBypassed_, isBypassed) != isBypassed) {
        gain_.SetGainLinearImmediate(mine.gain);
    } else {
        gain_.SetGainLinear(mine.gain);
    }
    eq_.Configure(mine.eq);
    delay_.SetDelay(mine.delaySamples);

    if (!std::exchange(limitedBass_, plan.limitsBass)) {
        bassLimiter_.ClearHistory();
        trebleDelay_.SetResetFlag();
    }
    bassSplit_.SetRate(plan.format.sampleRate, 2);
    bassLimiter_.SetThreshold(mine.bassCeiling);
    protectionLimiter_.SetThreshold(mine.protectionCeiling);
}

void CSpeakerChannel::MeasureInput(std::span<const int32_t> samples) {
    inputPeak_.Measure(samples.data(), Count(samples));
}

void CSpeakerChannel::ApplyGain(std::span<int32_t> samples) {
    int32_t* const data = samples.data();
    gain_.Process(&data, 1, Count(samples));
}

void CSpeakerChannel::LimitBand(std::span<int32_t> samples, int32_t* bassBus) {
    eq_.ProcessLowPass(samples);
    eq_.ProcessHighPass(samples, bassBus);
}

void CSpeakerChannel::Correct(std::span<int32_t> samples) {
    eq_.ProcessBands(samples);
    loudness_.Process(plan_->loudness, samples);
    delay_.ProcessInPlace(samples.data(), Count(samples));
}

void CSpeakerChannel::LimitBass(std::span<int32_t> samples, int32_t* scratch) {
    int32_t* const data = samples.data();
    const int count = Count(samples);
    if (limitedBass_) {
        bassSplit_.Split(data, {data, scratch}, count);
        bassLimiter_.Process(data, data, count);
        trebleDelay_.ProcessInPlace(scratch, count);
        AddSamples(data, scratch, data, count);
    }
    bassLimitedPeak_.Measure(data, count);
}

void CSpeakerChannel::Deliver(std::span<const int32_t> samples, int32_t* output) {
    const int count = Count(samples);
    if (hasProtectionLimiter_) {
        protectionLimiter_.Process(samples.data(), output, count);
    } else {
        std::copy(samples.begin(), samples.end(), output);
    }
    if (isInverted_) {
        for (int i = 0; i < count; ++i) output[i] = ClampToInt32(-int64_t{output[i]});
    }
    outputPeak_.Measure(output, count);
}

void CSpeakerChannel::TakeMeters(speakercompMeterData& record, size_t index) {
    const auto reference = static_cast<float>(fullScale_);
    const auto levelWord = [reference](const CGetPeak& peak) {
        return static_cast<uint16_t>(CCommonCoreFunctions::LevelToLogWord80(peak.lastPeak / 4, reference));
    };
    record.inputLevel[index] = levelWord(inputPeak_);
    record.levelAfterBassLimiter[index] = levelWord(bassLimitedPeak_);
    record.outputLevel[index] = levelWord(outputPeak_);
    record.outputPeak[index] = outputPeak_.lastPeak;
    record.outputCentiDb[index] =
        static_cast<int16_t>(CCommonCoreFunctions::LevelToCentiDb(outputPeak_.lastPeak / 4, reference));
    if (limitedBass_) TakeReductions(bassLimiter_, record.bassPeakReduction[index], record.bassReduction[index]);
    TakeReductions(protectionLimiter_, record.protectionPeakReduction[index], record.protectionReduction[index]);
}

}  // namespace speakercomp
