#include "nfprocbase/audio/device/TestTones.h"

#include <algorithm>

#include "nfprocbase/audio/NfPbAudioList.h"

void CTestTones::SetUp(int rateHz, int blockFrames, bool is24Bit) {
    constexpr double kToneHz = 397, kLevel = 0.25;
    tone_.SetFullScale24(is24Bit);
    tone_.SetFrequency(kToneHz, rateHz);
    tone_.SetAmplitude(kLevel);
    row_.resize(static_cast<size_t>(blockFrames));
}

void CTestTones::Play(const CNfPbAudioList& list, int32_t* const* channels, int frames) {
    int32_t* const tone = row_.data();
    tone_.Generate(&tone, 1, frames);
    for (int i = 0; i < list.GetDirChannelCount(false); ++i) {
        const int channel = list.GetDirChannel(false, i)->listIndex;
        if (isOn_[static_cast<size_t>(channel)]) {
            std::copy_n(tone, frames, channels[channel]);
        } else {
            std::fill_n(channels[channel], frames, 0);
        }
    }
}
