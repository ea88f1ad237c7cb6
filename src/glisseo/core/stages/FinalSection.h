#pragma once

#include <array>
#include <vector>

#include "glisseo/core/records/GlisseoMeterData.h"
#include "glisseo/core/stages/CoreContext.h"
#include "glisseo/dynamics/BassClipper.h"
#include "glisseo/dynamics/TwoBandLimiter.h"
#include "glisseo/loudness/LoudnessLimiter.h"
#include "glisseo/mixing/GlidingGain.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"

// The end of the chain: drive, bass clipper, final limiter, output level and loudness limiter; or in bypass the dry
// signal. Without the final limiter nothing holds the output below full scale.
class CFinalSection : private CTwoBandLimiterCallback {
public:
    explicit CFinalSection(const CCoreContext& context);

    void SetFormat();  // may allocate
    void Configure();
    void Reset();

    void Process(const CoreBlock& block, int32_t* const* low, int32_t* const* high, int32_t* const* out);
    void Bypass(const CoreBlock& block, int32_t* const* out);  // for a block that has no bands
    void FillMeters(glisseoMeterDataTag& record);

    int GetLatency(const GlisseoSettings& settings, const GlisseoMode& mode) const;  // samples; any thread
    int GetBypassLatency() const;  // samples by which the dry signal is delayed here, as things are set now
    int32_t GetCeiling() const;    // of the output
    CTwoBandLimiter& GetLimiter() { return limiter_; }

private:
    struct Channel {
        explicit Channel(int maximumBlock);

        std::array<CBassClipper, 2> bassClippers;
        CDelay latencyPad;       // of the low and the high part
        CNewNatl listenLimiter;  // for a band that is listened to alone
    };

    bool UsesLimiter(const GlisseoMode& mode) const { return context_.init.finalLimiterOption && mode.finalLimiters; }
    bool LimitsBypass() const { return context_.init.bypassPathOption && UsesLimiter(context_.mode); }
    bool LimitsLoudness() const { return context_.init.loudnessLimiter && context_.settings.loudnessLimiterEnable; }
    void ConfigureBassClippers();
    void Drive(int32_t* const* low, int32_t* const* high, int count);
    void ClipBass(int32_t* const* low, int32_t* const* high, int count);
    void Limit(int32_t* const* low, int32_t* const* high, int32_t* const* out, int count);
    void ListenToBand(const CoreBlock& block, int32_t* const* out);
    void SetOutputLevel(int32_t* const* out, int count);
    void OnTwoBandSum(CTwoBandLimiter& limiter, int32_t* const* sums, int channels, int count) override;

    const CCoreContext& context_;
    std::vector<Channel> channels_;
    CGlidingGain drive_{12}, outputGain_{12};
    CTwoBandLimiter limiter_;
    CLoudnessLimiter loudnessLimiter_;
    CDitheredVolumeControl bypassVolume_;
};
