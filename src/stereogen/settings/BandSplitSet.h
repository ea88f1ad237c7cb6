#pragma once

// A multiband stage. None of them has a module behind it; what counts is whether one asks the chain for a copy of its
// input.
struct BandSplitSet {
    bool on = false;
};
