#pragma once

#include <array>

#include "corvexlib/processor/GlisseoNfInit.h"
#include "glisseo/mixing/ChannelRows.h"

class CNfAudioSet;

// Idle: no program asks for these. Audio sets through which the inside of a core can be heard and watched: side chains,
// single bands, and noise through each equaliser.
class CGlisseoNfTaps {
public:
    explicit CGlisseoNfTaps(const GlisseoNfInit& init);  // creates the sets in the builder's current list

    // On the core's threads.
    void SwitchPreviews(CGlisseoCore& core) const;  // those are on that somebody listens to
    void Take(const GlisseoCoreEvent& event);

private:
    struct WidebandSets {
        CNfAudioSet *preview = nullptr, *sideChain = nullptr, *output = nullptr;
    };

    CNfAudioSet* Create(const CStringAbbr& title, const CStringAbbr& group, bool isMono = false) const;
    void PushParts(CNfAudioSet* set, const GlisseoCoreEvent& event);

    const GlisseoNfInit& init_;
    // Of the tree; null for stages that the product lacks.
    CNfAudioSet *eqPreview_, *agcPreview_, *agcSideChain_, *agcOutput_, *postMultiband_, *postBassClipper_;
    std::array<WidebandSets, kWidebandStages> wideband_;
    std::array<CNfAudioSet*, kCoreBands> bands_{};
    CChannelRows sums_;     // of Stage 2
    CChannelRows preview_;  // of the audio thread
};
