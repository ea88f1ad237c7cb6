#pragma once

#include <array>
#include <cstdint>
#include <vector>

// Mixes five channels down to two, in place of left and right. Forms with a 90 degree shift of the surround channels
// delay everything by 639 samples.
class CDownMixSurround2 {
public:
    struct Channels {
        int32_t* left;
        int32_t* right;
        const int32_t* centre;
        const int32_t* leftSurround;
        const int32_t* rightSurround;
    };

    CDownMixSurround2();

    void SetSampleWidth(int bits);  // 16 or 24; sums are limited to it

    void LtRt(const Channels& channels, int count);
    void LtRtAlt(const Channels& channels, int count);  // all in phase
    void LtRt2(const Channels& channels, int count);
    void LtRt2Alt(const Channels& channels, int count);
    void LoRo(const Channels& channels, int count);
    void LoRo90(const Channels& channels, int count);
};
