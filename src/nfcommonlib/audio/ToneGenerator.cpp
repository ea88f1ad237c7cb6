#include "nfcommonlib/audio/ToneGenerator.h"

#include <cmath>

namespace {

constexpr double kTwoPi = 6.283185307179586;

}  // namespace

void CToneGenerator::SetFrequency(double hz, double sampleRate) {
    phaseStep_ = hz * kTwoPi / sampleRate;
}

void CToneGenerator::Generate(int32_t* const* channelData, int channels, int frames) {
    const float scale = static_cast<float>((fullScale24_ ? 8388607 : 32767) * amplitude_);
    for (int frame = 0; frame < frames; frame++) {
        // Without the wrap the tone would lose its purity after weeks.
        phase_ = std::fmod(phase_ + phaseStep_, kTwoPi);
        const int32_t value = static_cast<int32_t>(std::sin(phase_) * scale);
        for (int channel = 0; channel < channels; channel++) channelData[channel][frame] = value;
    }
}
