#include "stereogen/settings/EqCurve.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

constexpr float kLowestHz = 10.0f;
constexpr float kHighestHz = 24000.0f;
constexpr float kPointsPerNeper = 32.89125f;       // 256 points from the lowest to the highest frequency
constexpr float kGridSharePerNeper = 0.12848146f;  // the same for a grid of any length
// Owners that number the curves they write must not find a cleared grid under the number of another curve.
constexpr int kClearStep = 1000;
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

// Reads a grid at any frequency.
struct GridReader {
    const float* grid;
    int length;

    float at(float frequency) const {
        const float position =
            std::min((std::log(frequency) - std::log(kLowestHz)) * kGridSharePerNeper * static_cast<float>(length),
                     static_cast<float>(length) - 1.01f);
        const int point = static_cast<int>(position);
        const float share = position - static_cast<float>(point);
        return grid[point] + (grid[point + 1] - grid[point]) * share;
    }
};

// The curve over one bin: its mean under a raised cosine, and its value at the centre.
float read_bin(const GridReader& reader, int bin, float spacing, int select) {
    const float low = static_cast<float>(std::max(bin, 1) - 1) * spacing;
    const float centre = static_cast<float>(bin) * spacing;
    const float high = static_cast<float>(bin + 1) * spacing;
    const float half = std::max(centre - low, high - centre);
    float sum = 0, weights = 0, centre_value = reader.grid[0];
    const float step = 0.09999f * half;
    for (float f = low; f < high; f += step) {
        const float limited = std::clamp(f, kLowestHz, kHighestHz);
        const float value = reader.at(limited);
        const float weight = 0.5f + 0.5f * std::cos(std::numbers::pi_v<float> * (limited - centre) / half);
        sum += value * weight;
        weights += weight;
        if (f <= centre) centre_value = value;
    }
    const float mean = weights > 1e-6f ? sum / weights : centre_value;
    if (select == -1) return std::min(mean, centre_value);
    if (select == 1) return std::max(mean, centre_value);
    return mean;
}

// Sharp corners would smear over time, so neighbouring bins may only differ by so much.
void limit_steps(float* table, int bins, float limit_db) {
    for (int k = bins - 2; k >= 0; --k)
        table[k] = std::clamp(table[k], table[k + 1] - limit_db, table[k + 1] + limit_db);
    for (int k = 1; k < bins; ++k) table[k] = std::clamp(table[k], table[k - 1] - limit_db, table[k - 1] + limit_db);
}

}  // namespace

EqCurve::EqCurve(int kind, int selection, int length) : grid_kind(kind), grid_length(length), select(selection) {}

void EqCurve::configure(int length, int kind) {
    grid_length = length;
    grid_kind = kind;
}

void EqCurve::clear() {
    std::fill_n(grid, kGridPoints, 0.0f);
    grid_version += kClearStep;
}

bool EqCurve::evaluate(float rate, int size, float* table, bool floor_on, Cache& cache, bool force) const {
    const Cache wanted{this, table, rate, size, floor_on, grid_version, settings_version, settings};
    if (wanted == cache && !force) return false;
    cache = wanted;

    std::array<float, kGridPoints> drawn{};
    if (settings.enabled) {
        for (int band = 0; band < kBands; ++band) add_band(settings, band, drawn.data());
    }
    const GridReader reader = settings.enabled ? GridReader{drawn.data(), kGridPoints} : GridReader{grid, grid_length};
    const int bins = std::max(1, size / 2);
    const float spacing = rate / 2 / static_cast<float>(bins);
    for (int k = 0; k < bins; ++k) table[k] = read_bin(reader, k, spacing, select);
    if (floor_on) {
        for (int k = 0; k < bins; ++k) table[k] = std::max(table[k], table_floor);
    } else {
        limit_steps(table, bins, 2 * (1 + 0.125f * (4096.0f / static_cast<float>(size) - 1)));
    }
    return true;
}
