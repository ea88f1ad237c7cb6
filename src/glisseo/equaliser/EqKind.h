#pragma once

// Kinds of equaliser sections, as settings store them.
enum EqKind { kEqLowPass, kEqHighPass, kEqBandPass, kEqNotch, kEqPeaking, kEqLowShelf, kEqHighShelf, kEqKindCount };
