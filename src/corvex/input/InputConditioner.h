#pragma once

#include <array>
#include <cstdint>

#include "corvex/BlockLimits.h"
#include "corvex/input/InputRowFader.h"
#include "glisseo/equaliser/BiQuadDouble.h"
#include "glisseo/mixing/ChannelRows.h"
#include "glisseo/mixing/SeamlessMixer.h"
#include "glisseo/noise/NoiseMaker.h"
#include "newframeworklib/tree/NfBoundRecord.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfcommonlib/threads/Handover.h"

class CNfBuilder;

// How the chosen programme is taken: which of its channels, in which polarity, how loud, and how far down in frequency.
// Every change glides.
class CInputConditioner {
public:
    CInputConditioner();

    void Declare(CNfBuilder& tree, int sampleRate);  // a column of the current page
    // Left and right, in place; the audio thread. Says whether the local processor takes what comes out.
    void Process(int32_t* const* programme, int frames, bool willBeProcessed);
    const ChannelMix& GetMix() { return plan_.Take().mix; }  // towards which it glides; the audio thread, until Process

private:
    static constexpr int32_t kSubsonicAutomatic = 1;  // among the choices in Hz
    struct Values {
        float gainDb = 0;
        int32_t channelMode = 0, phase = 0, subsonicHz = kSubsonicAutomatic;
    };
    struct Plan {
        ChannelMix mix = kStraightMix;
        int subsonicHz = 0;
    };

    void Apply(const Values& values);
    void MixChannels(const ChannelMix& wanted, int32_t* left, int32_t* right, int frames);
    void FilterSubsonic(int hz, int32_t* const* programme, int frames);

    CNfBoundRecord<Values> values_{"CInputConditioner", [this](const Values& values) { Apply(values); }};
    CHandover<Plan> plan_;
    CDitheredVolumeControl gain_;
    int sampleRate_ = 48000;

    // Of the audio thread.
    ChannelMix mix_ = kStraightMix;
    int designedHz_ = 0;
    std::array<CBiQuadDouble, 2> highPass_;  // single precision would rumble, with poles this close to 0 Hz
    std::array<double, kMaxBlockFrames> work_{};
    CChannelRows filtered_{2, kMaxBlockFrames};
    CSeamlessMixer filterFader_;
    CNoiseMaker noise_;
};
