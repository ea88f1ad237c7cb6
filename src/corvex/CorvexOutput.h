#pragma once

#include <cstdint>

#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/params/NfShared.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"

class CNfBuilder;

// Levels of what leaves the engine. Everything that processes runs on the audio thread.
class CCorvexOutput : public CNfParameterCallback {
public:
    void Declare(CNfBuilder& tree);

    void ProcessProgramme(int32_t* const* programme, int frames);  // left and right, before the composite is made of it
    void ProcessComposite(int32_t* composite, int samples);

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CCorvexOutput"; }

private:
    struct Values {
        float gainDb = 0;
        int32_t isMuted = 0;
        float compositeDb = 0;
    };
    Values values_;  // bound to the parameters
    CDitheredVolumeControl gain_;
    CNfShared<float> compositeFactor_ = 1.0F;
};
