#pragma once

// Kinds of equaliser sections, as settings store them.
enum EqKind { kEqLowPass, kEqHighPass, kEqBandPass, kEqNotch, kEqPeaking, kEqLowShelf, kEqHighShelf, kEqKindCount };

inline constexpr double kButterworthOctaves = 1.9;  // the bandwidth that makes a pass filter flat down to its corner

// Below this only loudspeakers move: what stands there must not turn down what is heard.
inline constexpr double kLowestHeardHz = 20;
