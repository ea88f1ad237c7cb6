#pragma once

#include <cstdint>

#include "newframeworklib/tree/NfBoundRecord.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfcommonlib/threads/NfShared.h"

class CNfBuilder;

// Levels of what leaves the engine. Everything that processes runs on the audio thread.
class CCorvexOutput {
public:
    void Declare(CNfBuilder& tree);  // on the current page

    void ProcessProgramme(int32_t* const* programme, int frames);  // left and right, before the composite is made of it
    void ProcessComposite(int32_t* composite, int samples);
    struct Levels {
        bool isMuted;
        float programmeDb, compositeDb;
    };
    Levels GetLevels() const;                                      // as they are set; any thread
    float GetCompositeFactor() const { return compositeFactor_; }  // that the last sample got

private:
    struct Values {
        float gainDb = 0;
        int32_t isMuted = 0;
        float compositeDb = 0;
    };
    void Apply(const Values& values);

    CNfBoundRecord<Values> values_{"CCorvexOutput", [this](const Values& values) { Apply(values); }};
    CDitheredVolumeControl gain_;
    CNfShared<float> wantedCompositeFactor_ = 1.0F;
    float compositeFactor_ = 1;  // audio thread only; glides to the wanted factor within one block
};
