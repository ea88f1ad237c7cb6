#pragma once

#include <functional>

#include "newframeworklib/tree/NfBoundRecord.h"
#include "speakercomp/SpeakerCompInit.h"
#include "speakercomp/SpeakerValues.h"

namespace speakercomp {

class CAutoMuteNf;

struct SpeakerPagesSetup {
    const SpeakerCompInit& init;
    CNfBoundRecord<PresetValues>& preset;
    CNfBoundRecord<ControlValues>& controls;
    CAutoMuteNf& autoMute;
    std::function<void(SpeakerNotice)> notify;
};

// Declares the pages that the options and the number of channels call for.
KeptParameters DeclareSpeakerPages(const SpeakerPagesSetup& setup);

}  // namespace speakercomp
