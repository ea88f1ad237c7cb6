#pragma once

#include <cstdint>
#include <span>

#include "glisseo/crossovers/UtilityCrossover1.h"
#include "glisseo/detectors/GetPeak.h"
#include "glisseo/dynamics/NewNatl.h"
#include "glisseo/mixing/Delay.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "speakercomp/core/SpeakerMeterData.h"
#include "speakercomp/core/SpeakerPlan.h"

namespace speakercomp {

// The stages of one loudspeaker, in the order of the signal. All but the constructor is for the audio thread.
class CSpeakerChannel {
public:
    CSpeakerChannel(int maxBlockFrames, int32_t fullScale, bool hasProtectionLimiter);

    // The plan is borrowed until the next call.
    void Configure(const SpeakerPlan& plan, size_t index);

    void MeasureInput(std::span<const int32_t> samples);
    void ApplyGain(std::span<int32_t> samples);
    void LimitBand(std::span<int32_t> samples, int32_t* bassBus);
    void Correct(std::span<int32_t> samples);  // parametric bands, loudness, delay
    void LimitBass(std::span<int32_t> samples, int32_t* scratch);
    void Deliver(std::span<const int32_t> samples, int32_t* output);

    void TakeMeters(speakercompMeterData& record, size_t index);

private:
    const int32_t fullScale_;
    const bool hasProtectionLimiter_;
    const SpeakerPlan* plan_ = nullptr;
    bool isInverted_ = false;
    bool wasBypassed_ = false, limitedBass_ = false;

    CDitheredVolumeControl gain_;
    CChannelEQ eq_;
    CLoudness loudness_;
    CDelay delay_;
    CUtilityCrossover1 bassSplit_;
    CNewNatl bassLimiter_;
    CDelay trebleDelay_;  // as long as the bass limiter looks ahead
    CNewNatl protectionLimiter_;
    CGetPeak inputPeak_, bassLimitedPeak_, outputPeak_;
};

}  // namespace speakercomp
