#include "stereogen/settings/EqCurve.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

constexpr float kLowestHz = 10.0f;
constexpr float kHighestHz = 24000.0f;
constexpr float kGridSharePerNeper = 0.12848146f;  // from the lowest to the highest frequency
// Owners that number the curves they write must not find a cleared grid under the number of another curve.
constexpr int kClearStep = 1000;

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

EqCurve::EqCurve(int selection, int length) : grid_length(length), select(selection) {}

void EqCurve::clear() {
    std::fill_n(grid, kGridPoints, 0.0f);
    grid_version += kClearStep;
}

bool EqCurve::evaluate(float rate, int size, float* table, bool floor_on, Cache& cache, bool force) const {
    const Cache wanted{this, table, rate, size, floor_on, grid_version, settings_version, settings};
    if (wanted == cache && !force) return false;
    cache = wanted;

    std::array<float, kGridPoints> drawn{};
    if (settings.enabled) DrawEqBands(settings, drawn.data());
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
