#pragma once

#include <vector>

#include "glisseo/core/stages/BandDynamics.h"
#include "glisseo/crossovers/XoverTemplate.h"
#include "glisseo/filters/MultiBiquad.h"
#include "glisseo/mixing/GlidingGain.h"

// Takes the bands of a block through their level stages, in place, and does what concerns several bands or channels at
// once: the bass of a surround programme, and the voice of a voice-over.
class CMultiband {
public:
    explicit CMultiband(const CCoreContext& context);

    void SetFormat();
    void Configure(const CXoverTemplate& crossover);
    void ResetLimiters();
    void ResetGains();
    void CopyGainStates(const CMultiband& other);

    void Process(const CoreBlock& block);
    void FillMeters(glisseoMeterDataTag& record);

    int GetLatency(const GlisseoMode& mode) const;  // samples; any thread

private:
    void ConfigureLfeAgc(int levelFactor);
    void EnhanceBass(const CoreBlock& block);
    void AddOtherChannels(const CChannelRows& rows, int target, int count) const;
    void RideGain(int band, const CoreBlock& block);
    void RideLfe(const CoreBlock& block);
    void MixVoiceIn(const CoreBlock& block);

    const CCoreContext& context_;
    std::vector<CBandDynamics> bands_;
    CChannelRows key_;
    // For each channel. What lies above the audio band never goes on the air, and must not turn the top band down.
    std::vector<CMultiBiquad> topKeyFilters_;
    CAgc lfeAgc_;
    int32_t bassEnhancementGain_ = 0;  // 4096 is 1
    CGlidingGain voiceGain_{12};
};
