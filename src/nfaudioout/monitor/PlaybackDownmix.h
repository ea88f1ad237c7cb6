#pragma once

#include <cstdint>

#include "glisseo/mixing/DownMixSurround2.h"

class CNfAudioSet;

// How surround audio is played; the numbers are stored.
enum PlaybackChannels : int { kPlay71 = -1, kPlay51, kPlayLtRt, kPlayLoRo, kPlayLtRt2, kPlayLoRo90 };

// Brings a surround set down to the loudspeakers that there are. Rows are L, R, C, LFE, Ls, Rs, then Lb, Rb.
class CPlaybackDownmix {
public:
    static bool IsNeeded(const CNfAudioSet* set, int playback);

    // In place, where IsNeeded; rows that are no longer used become silent.
    void Process(const CNfAudioSet& set, int playback, int32_t* const* rows, int frames);

private:
    void MixToStereo(const CNfAudioSet& set, int playback, int32_t* const* rows, int frames);

    CDownMixSurround2 mixer_;
};
