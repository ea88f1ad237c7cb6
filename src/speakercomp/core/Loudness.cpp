#include "speakercomp/core/Loudness.h"

#include <algorithm>
#include <cmath>

namespace speakercomp {
namespace {

// How far the volume has come from one point to another one: 0 to 1.
double ShareBetween(int volume, double fromDb, double toDb) {
    return std::clamp((VolumeToDb(volume) - fromDb) / (toDb - fromDb), 0.0, 1.0);
}

}  // namespace

double VolumeToDb(int volume) {
    return 20 * std::log10(std::pow(1.035265, volume) * 3.125e-4 * volume + 3.1e-5);
}

double BandGain(const LoudnessBand& band, int volume) {
    const double levelDb = BandLevelDb(band.peak);
    if (band.minimumDb == band.maximumDb) return levelDb;
    return levelDb * ShareBetween(volume, band.minimumDb, band.maximumDb);
}

int GetVolumeHighPassCode(const VolumeHighPass& highPass, int volume) {
    if (!highPass.enable) return -1;
    const auto [first, second] = highPass.code;
    if (highPass.volumeDb[0] == highPass.volumeDb[1]) return (first + second) / 2;
    const double share = ShareBetween(volume, highPass.volumeDb[0], highPass.volumeDb[1]);
    return static_cast<int>(first + (second - first) * share);
}

CLoudness::Design::Design(const LoudnessSettings& settings, int volume, int sampleRate) {
    if (!settings.enable) return;
    for (size_t i = 0; i < bands.size(); ++i) {
        bands[i] = DesignPeaking(settings.bands[i].peak, BandGain(settings.bands[i], volume), sampleRate);
    }
}

}  // namespace speakercomp
