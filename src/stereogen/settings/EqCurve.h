#pragma once

#include "stereogen/settings/EqSettings.h"

// A gain curve in dB over the bins of any FFT. Its owner writes it to a logarithmic grid from 10 Hz to 24 kHz, which is
// then read at the bins. With bands enabled in its settings these count in place of the grid.
//
// The owner changes a curve between blocks only; any number of threads may evaluate it at once, each with a Cache of
// its own.
class EqCurve {
public:
    static constexpr int kGridPoints = 256;

    // What a table was last made from. Every table that is kept up to date has one.
    struct Cache {
        const EqCurve* curve = nullptr;
        const float* table = nullptr;
        float rate = 0;
        int size = 0;
        bool floor_on = false;
        int grid_version = 0;
        int settings_version = 0;
        EqSettings settings;
        bool operator==(const Cache&) const = default;
    };

    explicit EqCurve(int select = -2, int grid_length = kGridPoints);

    void clear();  // a flat grid

    bool operator==(const EqCurve&) const = default;

    // Writes the curve in dB at the bins 0 to size / 2 - 1 of an FFT of size points into the table, unless nothing has
    // changed since the last call with this cache. True when the table was written.
    bool evaluate(float rate, int size, float* table, bool floor_on, Cache& cache, bool force = false) const;

    float grid[kGridPoints] = {};  // dB; grid_length points are read
    int grid_version = 0;          // the owner raises it after writing to the grid
    int settings_version = 0;      // the owner raises it after any other change
    int grid_length;
    float table_floor = 0;  // lowest value of a table with floor_on
    int select;             // -1: a bin takes the smaller of its mean and centre value, 1: the larger, else the mean

    // --- Idle: no program switches these on ---
    void configure(int length, int kind);
    int grid_kind = 9;  // nobody reads it
    EqSettings settings;
};
