#pragma once

// What the final clipper did since the last reading, for the left and the right channel. Factors; 1 is no reduction.
struct StGenClipLevels {
    float bassLow[2] = {1, 1};    // lowest ceiling of the bass
    float bassHigh[2] = {0, 0};   // highest
    float reduction[2] = {1, 1};  // of the last block
};
