#pragma once

#include <array>
#include <cstdint>

#include "glisseo/noise/NoiseMaker.h"
#include "newframeworklib/tree/NfBoundRecord.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfcommonlib/threads/NfShared.h"

class CNfBuilder;

// How the programme input is taken: which of its channels, and how loud.
class CCorvexInput {
public:
    CCorvexInput();

    void Declare(CNfBuilder& tree);
    void InputStage(int32_t* const* programme, int frames);  // left and right, in place; the audio thread

private:
    struct Values {
        int32_t channelMode = 0;
        float gainDb = 0;
    };
    void Apply(const Values& values);
    void MixChannels(int32_t* left, int32_t* right, int frames);

    CNfBoundRecord<Values> values_{"CCorvexInput", [this](const Values& values) { Apply(values); }};
    CNfShared<int> channelMode_ = 0;
    std::array<float, 4> mix_{1, 0, 0, 1};  // the mix in force, gliding to the chosen one; audio thread only
    CDitheredVolumeControl gain_;
    CNoiseMaker noise_;
};
