#pragma once

#include <cstdint>
#include <vector>

#include "glisseo/core/records/GlisseoCoreEvent.h"
#include "glisseo/core/records/GlisseoCoreInit.h"
#include "glisseo/core/records/GlisseoSettings.h"
#include "glisseo/mixing/ChannelRows.h"

// What all stages of one core share: the settings in force, and the way to the owner. It changes only between blocks,
// while Stage 2 is at rest.
class CCoreContext : public CCommonCoreFunctions {
public:
    CCoreContext(const GlisseoCoreInit& coreInit, CGlisseoCore& core);

    void SetFormat(const GlisseoCoreFormat& newFormat);

    int GetChannels() const { return format.channels; }
    int GetBands() const { return settings.numBands; }
    int GetBassBands() const { return GetBands() <= 3 ? 1 : 2; }
    int GetGateHoldLength() const;  // samples
    bool IsResting() const { return mode.bypass && mode.noBypassProcessing; }

    // Fills in the core, the rate, and the counts of channels and bands unless they are given.
    void Raise(GlisseoCoreEvent event) const;

    // Ends a step of the audio thread: times it, and lets other threads run if the owner wants that.
    void Mark(const char* label) const;
    // The same in Stage 2, which is timed only while it has no thread of its own.
    void MarkStage2(const char* label) const;

    const GlisseoCoreInit init;
    const double sampleScale;  // of all levels, against 16 bits
    GlisseoCoreFormat format;
    GlisseoSettings settings;
    GlisseoMode mode;

private:
    void Yield() const;

    CGlisseoCore& core_;
};

// A block on its way from Stage 1 to Stage 2.
struct CoreBlock {
    enum Route {
        kProcess,
        kRest,       // bypassed, and the stages rest: there are no bands
        kSideChain,  // a compressor's side chain is listened to; it stands in `dry`, and there are no bands
    };

    explicit CoreBlock(const GlisseoCoreInit& init);

    Route route = kProcess;
    int count = 0;
    CChannelRows dry;  // the input, as late as the processed signal will be
    std::vector<CChannelRows> bands;
    int32_t inputPeak = 0;
    int32_t inverseAgcGain = kUnityGain;  // the expanders judge the level that came in
    CAgc::GateMode multibandGate = CAgc::kGateOpen;
    bool speech = false;

    std::array<int32_t*, kCoreBands> GetBandsOf(int channel) const;
};

inline constexpr int kLfeChannel = 3;
inline constexpr int kSurroundChannels = 6;  // from here on one channel is the LFE
