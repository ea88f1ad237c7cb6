#pragma once

#include <array>
#include <cstdint>

#include "glisseo/noise/NoiseMaker.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/params/NfShared.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"

class CNfBuilder;

// How the programme input is taken: which of its channels, and how loud.
class CCorvexInput : public CNfParameterCallback {
public:
    CCorvexInput();

    void Declare(CNfBuilder& tree);
    void InputStage(int32_t* const* programme, int frames);  // left and right, in place; the audio thread

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CCorvexInput"; }

private:
    struct Values {
        int32_t channelMode = 0;
        float gainDb = 0;
    };
    void MixChannels(int32_t* left, int32_t* right, int frames);

    Values values_;  // bound to the parameters
    CNfShared<int> channelMode_ = 0;
    std::array<float, 4> mix_{1, 0, 0, 1};  // as it is now; of the audio thread
    CDitheredVolumeControl gain_;
    CNoiseMaker noise_;
};
