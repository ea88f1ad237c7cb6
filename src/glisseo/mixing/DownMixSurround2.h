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

private:
    static constexpr int kReach = 639;  // of the phase shifter, to either side
    static constexpr int kChunk = 256;  // samples

    struct Matrix;
    // What one output consists of, as far back as the phase shifter reaches.
    struct Side {
        std::array<int32_t, kReach + kChunk> front;
        std::array<float, 2 * kReach + kChunk> surround;
    };

    void Mix(const Matrix& matrix, const Channels& channels, int count);
    void MixSide(Side& side, const Matrix& matrix, const int32_t* weights, int32_t* output, const Channels& channels,
                 int offset, int count) const;

    std::vector<Side> sides_;
    const Matrix* matrix_ = nullptr;
    int32_t limit_ = 32767;
};
