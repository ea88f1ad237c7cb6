#include "glisseo/mixing/DownMixSurround2.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/signal/TargetClones.h"

namespace {

constexpr int32_t kMinus3Db = 2896;  // gains in 1/4096
constexpr int kGainBits = 12;

}  // namespace

// Weights of left and right surround in each output.
struct CDownMixSurround2::Matrix {
    bool shifted;
    int32_t left[2], right[2];
};

namespace {

// Taps at odd distances 1, 3, 5 ... from the middle; the others are 0 and the two sides differ in sign.
template <int kReach>
struct PhaseShifter {
    static constexpr int kTaps = (kReach + 1) / 2;
    std::array<float, kTaps> taps;

    PhaseShifter() {
        for (int i = 0; i < kTaps; ++i) {
            const int distance = 2 * i + 1;
            const double angle = std::numbers::pi * distance / kReach;
            const double blackman = 0.42 + 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle);
            taps[static_cast<size_t>(i)] = static_cast<float>(2 / (std::numbers::pi * distance) * blackman);
        }
    }
};

constexpr int kTile = 64;  // samples whose sums stay in registers

// By 90 degrees ahead. The samples are those around the first one to give out.
CORVEX_TARGET_CLONES void ShiftPhase(const float* taps, int tapCount, const float* samples, float* output) {
    float sums[kTile] = {};
    for (int t = 0; t < tapCount; ++t) {
        const float tap = taps[t];
        const float* const after = samples + 2 * t + 1;
        const float* const before = samples - 2 * t - 1;
        for (int i = 0; i < kTile; ++i) sums[i] += tap * (after[i] - before[i]);
    }
    for (int i = 0; i < kTile; ++i) output[i] = sums[i];
}

}  // namespace

CDownMixSurround2::CDownMixSurround2() : sides_(2) {}

void CDownMixSurround2::SetSampleWidth(int bits) {
    limit_ = bits == 24 ? 8388607 : 32767;
}

void CDownMixSurround2::LtRt(const Channels& channels, int count) {
    static constexpr Matrix kMatrix{true, {-kMinus3Db, -kMinus3Db}, {kMinus3Db, kMinus3Db}};
    Mix(kMatrix, channels, count);
}
void CDownMixSurround2::LtRtAlt(const Channels& channels, int count) {
    static constexpr Matrix kMatrix{false, {-kMinus3Db, -kMinus3Db}, {kMinus3Db, kMinus3Db}};
    Mix(kMatrix, channels, count);
}
void CDownMixSurround2::LtRt2(const Channels& channels, int count) {
    static constexpr Matrix kMatrix{true, {-3344, -2365}, {2365, 3344}};
    Mix(kMatrix, channels, count);
}
void CDownMixSurround2::LtRt2Alt(const Channels& channels, int count) {
    static constexpr Matrix kMatrix{false, {-3344, -2365}, {2365, 3344}};
    Mix(kMatrix, channels, count);
}
void CDownMixSurround2::LoRo(const Channels& channels, int count) {
    static constexpr Matrix kMatrix{false, {kMinus3Db, 0}, {0, kMinus3Db}};
    Mix(kMatrix, channels, count);
}
void CDownMixSurround2::LoRo90(const Channels& channels, int count) {
    static constexpr Matrix kMatrix{true, {kMinus3Db, 0}, {0, kMinus3Db}};
    Mix(kMatrix, channels, count);
}

void CDownMixSurround2::Mix(const Matrix& matrix, const Channels& channels, int count) {
    if (matrix_ != &matrix) {
        matrix_ = &matrix;
        std::fill(sides_.begin(), sides_.end(), Side{});
    }
    for (int done = 0; done < count; done += kChunk) {
        const int length = std::min(kChunk, count - done);
        MixSide(sides_[0], matrix, matrix.left, channels.left, channels, done, length);
        MixSide(sides_[1], matrix, matrix.right, channels.right, channels, done, length);
    }
}

void CDownMixSurround2::MixSide(Side& side, const Matrix& matrix, const int32_t* weights, int32_t* output,
                                const Channels& channels, int offset, int count) const {
    int32_t* const front = side.front.data() + kReach;
    std::array<int32_t, kChunk> surround;
    for (int i = 0; i < count; ++i) {
        const int at = offset + i;
        front[i] = output[at] + static_cast<int32_t>(int64_t{channels.centre[at]} * kMinus3Db >> kGainBits);
        surround[static_cast<size_t>(i)] = static_cast<int32_t>(
            (int64_t{channels.leftSurround[at]} * weights[0] + int64_t{channels.rightSurround[at]} * weights[1]) >>
            kGainBits);
    }
    if (!matrix.shifted) {
        for (int i = 0; i < count; ++i)
            output[offset + i] = std::clamp(front[i] + surround[static_cast<size_t>(i)], -limit_ - 1, limit_);
        return;
    }
    static const PhaseShifter<kReach> shifter;
    std::copy_n(surround.begin(), count, side.surround.begin() + 2 * kReach);
    std::array<float, kChunk> shifted;
    for (int tile = 0; tile < count; tile += kTile)
        ShiftPhase(shifter.taps.data(), shifter.kTaps, side.surround.data() + kReach + tile, shifted.data() + tile);
    for (int i = 0; i < count; ++i)
        output[offset + i] =
            std::clamp(side.front[static_cast<size_t>(i)] + static_cast<int32_t>(shifted[static_cast<size_t>(i)]),
                       -limit_ - 1, limit_);
    std::copy_n(side.front.begin() + count, kReach, side.front.begin());
    std::copy_n(side.surround.begin() + count, 2 * kReach, side.surround.begin());
}
