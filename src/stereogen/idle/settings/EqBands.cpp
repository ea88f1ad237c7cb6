#include <algorithm>
#include <cmath>
#include <numbers>

#include "nfcommonlib/data/numbers/Decibels.h"
#include "stereogen/settings/EqCurve.h"

namespace {

constexpr float kLowestHz = 10.0f, kHighestHz = 24000.0f;
constexpr float kPointsPerNeper = 32.89125f;  // 256 points from the lowest to the highest frequency
constexpr float kLeastGainDb = 0.015f;
constexpr int kLowShelfBand = 10, kHighShelfBand = 11, kWideLowShelfBand = 12, kBands = 13;

// In dB, at a distance in grid points from the band's centre.
float bell_gain(float gain_db, float frequency, float quality, float distance) {
    const float ratio = (std::sqrt(4 * quality * quality + 1) + 1) / (2 * quality);
    const float low = std::max(kLowestHz, frequency / ratio);
    const float high = std::max(kLowestHz, frequency * ratio);
    const float span = kPointsPerNeper * std::log(high / low);
    const float floor = DbToGain(-std::abs(gain_db));
    const float p = std::min(0.5f, floor);
    const float x = distance * (2 / span) * (1 - p) / ((0.70710677f - p) * 1.4142135f);
    const float y = x < 1e-6f ? 0.0f : -1.6632f * x / std::sqrt(3 + 5.78404f / (x * x));
    const float magnitude = floor + (1 - floor) * std::pow(10.0f, 0.301f * y);
    return gain_db + std::copysign(8.685889f, gain_db) * std::log(magnitude);
}

float bump_gain(float gain_db, float width, float distance) {
    const float slope = 3 / std::max(0.1f, 22.79848f / (std::max(width, 1e-5f) * 0.3194684f));
    const float t = std::max(0.0f, std::abs(gain_db) - slope * distance) / std::abs(gain_db);
    return gain_db * (0.5f - 0.5f * std::cos(std::numbers::pi_v<float> * t * t * t * t));
}

void add_band(const EqSettings& settings, int band, float* grid) {
    const float gain_db = settings.gain_db[band];
    const bool bell = settings.shape_mode == 0;
    if (std::abs(gain_db) <= kLeastGainDb || (band == kWideLowShelfBand && !bell)) return;
    const float frequency = std::max(kLowestHz, settings.frequency_hz[band]);
    const float centre = EqCurve::kGridPoints + kPointsPerNeper * std::log(frequency / kHighestHz);
    const float width = band == kWideLowShelfBand ? settings.extra_width / 6 : settings.width[band];
    const bool flat_below = band == kLowShelfBand || band == kWideLowShelfBand;
    const bool flat_above = band == kHighShelfBand;
    for (int i = 0; i < EqCurve::kGridPoints; ++i) {
        const float offset = static_cast<float>(i) - centre;
        const bool flat = (flat_below && offset < 0) || (flat_above && offset > 0);
        const float distance = flat ? 0 : std::abs(offset);
        grid[i] += bell ? bell_gain(gain_db, frequency, width, distance) : bump_gain(gain_db, width, distance);
    }
}

}  // namespace

void DrawEqBands(const EqSettings& settings, float* grid) {
    for (int band = 0; band < kBands; ++band) add_band(settings, band, grid);
}

void EqCurve::configure(int length, int kind) {
    grid_length = length;
    grid_kind = kind;
}
