#pragma once

#include <cstdint>

#include "corvex/ListenerLimiter.h"

class CNfAudioSet;
class CNfBuilder;

// The points of the engine's own road that monitors, analysers and remote clients can listen to.
class CCorvexAudioSets {
public:
    void Create(CNfBuilder& tree, int sampleRate);
    void SetPreEmphasis(int microseconds);  // of the composite, for whoever decodes it

    // The audio thread, every block. The first two may peak above full scale.
    void PushInput(const int32_t* const* programme, int frames) { input_.Push(programme, frames); }
    void PushLocalProcessor(const int32_t* const* programme, int frames) { localProcessor_.Push(programme, frames); }
    void PushOutputs(const int32_t* const* processed, const int32_t* composite, int frames);

private:
    struct LimitedSet {
        void Push(const int32_t* const* programme, int frames);

        CNfAudioSet* set = nullptr;
        CListenerLimiter limiter;
    };

    // The sets are the tree's.
    LimitedSet input_, localProcessor_;
    CNfAudioSet *processed_ = nullptr, *composite_ = nullptr;
    int preEmphasisUs_ = -1;
};
