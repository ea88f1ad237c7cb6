#pragma once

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
    Values values_;  // bound to the parameters
    CNfShared<int> channelMode_ = 0;
    CDitheredVolumeControl gain_;
    CNoiseMaker noise_;
};
