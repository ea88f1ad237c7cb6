#pragma once

#include <array>
#include <cstdint>

inline constexpr int kLoudnessWindows = 10;
inline constexpr int kLoudnessChannels = 8;

struct Itu1770Settings {
    // Lengths of windows, in ms.
    enum SpecialWindow : int32_t { kOff = 0, kSinceReset = -1, kGated = -2 };  // kSinceReset is idle

    bool resetLock = true;  // off when Reset is called on the audio thread itself
    bool truePeak = false;  // peaks between the samples
    int32_t oversampling = 4;
    int32_t interpolationOrder = 8;
    int32_t overThreshold = 32766;                                 // 16-bit level that counts as over when exceeded
    std::array<int32_t, 3> peakDecay = {16377, 16377, 0};          // for each 64 samples; 16384 = 1
    std::array<int32_t, 3> peakHoldLength = {4800, 9600, 144000};  // samples
    int32_t sampleRate = 48000;
    int32_t channels = 5;
    std::array<int32_t, kLoudnessWindows> windowMs = {3000, 10000, 30000, 0, 0, 0, 0, 0, 0, 400};
    int32_t gatingWindow = 9;         // feeds the gated loudness; negative: no gating
    int32_t rangeWindow = 0;          // feeds the loudness range
    int32_t minimumBlockEnergy = -1;  // blocks below it feed no window; -1: all do
    int32_t levelShift = 0;           // bits that samples lose before they are squared; readings don't change
    int32_t ringLength = 500;
    int32_t overCount = 3;  // samples in a row that make an over; 0: no detection
    // Amplitude weights, 4096 = 1.
    std::array<int32_t, kLoudnessChannels> loudnessWeights = {4096, 4096, 4096, 4096, 4096, 4096, 4096, 4096};
    std::array<int32_t, kLoudnessChannels> displayWeights = {4096, 4096, 4096, 4096, 4096, 4096, 4096, 4096};
    bool samples24 = false;  // else samples have 16 bits
};
