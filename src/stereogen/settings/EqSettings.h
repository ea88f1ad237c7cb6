#pragma once

#include <cstdint>

// --- Idle: no program switches these on ---

// Bands of an equaliser curve.
struct EqSettings {
    bool enabled = false;    // off: the curve's grid is used as it stands
    uint8_t shape_mode = 0;  // 0 bells, else raised-cosine bumps
    float gain_db[13] = {};
    float frequency_hz[13] = {10, 10, 10, 10, 10, 10, 10, 10, 10, 10, 16, 16000, 10};
    float width[13] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0.5f, 0.5f, 1};
    float extra_width = 6;  // width of the last band, times 6

    bool operator==(const EqSettings&) const = default;
};
void DrawEqBands(const EqSettings& settings, float* grid);  // adds them to EqCurve::kGridPoints points
