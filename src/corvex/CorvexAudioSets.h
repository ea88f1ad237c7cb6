#pragma once

#include <array>
#include <cstdint>

#include "corvex/ListenerLimiter.h"

class CNfAudioSet;
class CNfBuilder;

// The points of the engine's own road that monitors, analysers and remote clients can listen to.
class CCorvexAudioSets {
public:
    void Create(CNfBuilder& tree, int sampleRate, bool hasNetworkInputs);
    void SetPreEmphasis(int microseconds);  // of the composites, for whoever decodes them

    CNfAudioSet& GetComposite() const { return *composite_; }
    const std::array<CNfAudioSet*, 2>& GetMpxInputs() const { return mpxInputs_; }
    const std::array<CNfAudioSet*, 2>& GetNetworkComposites() const { return networkComposites_; }  // null without

    // The audio thread, every block. The first two may peak above full scale.
    void PushInput(const int32_t* const* programme, int frames) { input_.Push(programme, frames); }
    void PushLocalProcessor(const int32_t* const* programme, int frames) { localProcessor_.Push(programme, frames); }
    void PushMpxInput(int index, const int32_t* composite, int frames);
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
    std::array<CNfAudioSet*, 2> mpxInputs_{}, networkComposites_{};
    int preEmphasisUs_ = -1;
};
