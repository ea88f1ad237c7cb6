#pragma once

#include <array>
#include <cstdint>

#include "corvex/BlockLimits.h"
#include "corvex/input/InputSources.h"
#include "corvex/input/network/SoftEnd.h"
#include "glisseo/mixing/ChannelRows.h"
#include "glisseo/mixing/SeamlessMixer.h"
#include "tamberlink2/LiveRecvNf.h"
#include "tamberlink2/kwl/KWLhost.h"

class CNfAudioSet;
class CNfBuilder;

// The network audio inputs: three stereo ones, each for a KWL and a Tamberlink sender, and two Tamberlink inputs for
// composites. Whatever arrives at the main input goes on the air; the others are audio sets for whoever wants them.
class CNetworkInputs : public CInputOverlay {
public:
    using CompositeSets = std::array<CNfAudioSet*, 2>;

    // In a core of its own. Opens the ports.
    void Setup(CNfBuilder& tree, int sampleRate, const CompositeSets& compositeSets);
    void CreateAudioSets(CNfBuilder& tree);
    void RequestStop();
    void Stop();

    bool ProcessBlock(int32_t* const* programme, int frames) override;

private:
    struct StereoInput {
        bool Read(int32_t* const* pair, int frames);  // false when the pair is as it was

        tamberlink2::CKWLhost host;
        tamberlink2::CLiveRecvNf live;
    };
    bool PlayMain(int32_t* const* programme, int frames);
    void ClearScratch(int channels, int samples);

    int sampleRate_ = 0;
    std::array<StereoInput, 3> stereo_;  // main, aux 1, aux 2
    std::array<tamberlink2::CLiveRecvNf, 2> composites_;
    std::array<CNfAudioSet*, 2> auxSets_{}, compositeSets_{};  // of the tree
    CChannelRows scratch_{2, 4 * kMaxBlockFrames};
    // Of the main input.
    CSoftEnd softEnd_;
    CSeamlessMixer fader_;
};
