#pragma once

#include <vector>

#include "glisseo/core/records/GlisseoMeterData.h"
#include "glisseo/core/stages/CoreContext.h"
#include "glisseo/dynamics/NewNatl.h"
#include "glisseo/dynamics/Noisegate.h"
#include "glisseo/dynamics/SoftClipper.h"
#include "glisseo/mixing/Delay.h"

// The level stages of one band, in the order of its operations; all work in place. The AGC and the compressor have one
// gain for all channels, so the image stays put; expanders and limiters work on each channel by itself.
class CBandDynamics {
public:
    CBandDynamics(const CCoreContext& context, int band);

    // The level factor is the crossover's: how loud programme is in this band.
    void Configure(int levelFactor);
    void ResetLimiters();
    void ResetGains();
    void CopyGainStates(const CBandDynamics& other);

    void Expand(const CoreBlock& block);
    void RideGain(const CoreBlock& block, int32_t* const* key);  // the key, a copy of the band, is changed
    void Duck(const CoreBlock& block);                           // the voice-over form of the above
    void Limit(const CoreBlock& block);
    void SoftClip(const CoreBlock& block);

    void FillMeters(glisseoMeterDataTag& record);

    static int GetLimiterDelay(int latencyMode);  // samples

private:
    struct Channel {
        CNoisegate expander;
        CDelay keyDelay;  // lets the compressor come after the AGC has had its chance
        CNewNatl limiter;
    };
    // The AGC's thresholds, in samples; those of the later stages count from them.
    struct Targets {
        int32_t music, speech;
    };

    Targets ConfigureAgc(int levelFactor);
    void ConfigureCompressor(const Targets& targets);
    void ConfigureLimiters(const Targets& targets);
    void ConfigureExpanders();
    bool HasCompressor() const { return context_.init.multibandCompressors && context_.settings.mbcompEnable; }
    uint16_t GetExpanderWord() const;

    const CCoreContext& context_;
    const int band_;
    std::vector<Channel> channels_;
    CAgc agc_, compressor_;
    CSoftClipper softClipper_;
    int limiterDelay_ = 0, limiterWindow_ = 0;
};
