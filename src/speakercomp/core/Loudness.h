#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "speakercomp/core/SectionBank.h"

// The corrections that follow the volume, which runs from 0 to 100.
namespace speakercomp {

double VolumeToDb(int volume);                          // 50 is -21 dB, 0 is -90 dB
double BandGain(const LoudnessBand& band, int volume);  // dB
// The lowest high-pass code that any channel may have at this volume; -1 while the feature is off.
int GetVolumeHighPassCode(const VolumeHighPass& highPass, int volume);

// Loudness compensation of one channel: lifts what the ear loses at low levels.
class CLoudness {
public:
    struct Design {
        Design() = default;
        Design(const LoudnessSettings& settings, int volume, int sampleRate);  // not for the audio thread

        std::array<SectionDesign, kLoudnessBands> bands{};
    };

    void Process(const Design& design, std::span<int32_t> samples) { bank_.Process(design.bands, samples); }

private:
    CSectionBank bank_;
};

}  // namespace speakercomp
