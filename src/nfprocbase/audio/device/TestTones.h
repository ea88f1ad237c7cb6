#pragma once

#include <cstdint>
#include <vector>

#include "nfcommonlib/audio/ToneGenerator.h"
#include "nfcommonlib/threads/NfShared.h"

class CNfPbAudioList;

// A tone on those outputs that the operator has ticked, so that he finds out which is connected where.
class CTestTones {
public:
    // Before the device starts.
    void SetChannelCount(int count) { isOn_.resize(static_cast<size_t>(count)); }
    void SetUp(int rateHz, int blockFrames, bool is24Bit);

    void Switch(int channel, bool on) { isOn_[static_cast<size_t>(channel)] = on; }  // any thread

    // The audio thread. Outputs without a tone are silent.
    void Play(const CNfPbAudioList& list, int32_t* const* channels, int frames);

private:
    std::vector<CNfShared<bool>> isOn_;  // by channel
    CToneGenerator tone_;
    std::vector<int32_t> row_;
};
