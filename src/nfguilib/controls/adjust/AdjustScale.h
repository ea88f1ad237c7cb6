#pragma once

namespace nfgui {

// Between the values of an adjust bar and its positions, which are whole numbers from -halfRange to +halfRange. They
// are much finer than values, so that small movements add up. A range without width has only its minimum.
struct AdjustScale {
    float ValueAt(int position) const;     // rounded
    int PositionOf(float value) const;     // clamped
    int Clamp(double position) const;      // cut towards zero
    float FractionAt(int position) const;  // 0 to 1

    float minimum = 0;
    float maximum = 100;
    int steps = 1;  // values are multiples of 1 / steps; 0: not rounded
    int halfRange = 65536;
};

}  // namespace nfgui
