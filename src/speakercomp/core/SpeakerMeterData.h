#pragma once

#include <cstdint>

#include "speakercomp/core/SpeakerCompSettings.h"

namespace speakercomp {

// What one block measured. Levels have 1024 steps a dB and 64000 at +12 dBFS; reductions have 5312 steps a dB.
struct speakercompMeterData {
    int32_t ringPosition = 0;
    int32_t blocks = 0;  // the format's meter block value
    uint8_t channelCount = 0;
    uint8_t bypass = 0;
    PerChannel<uint16_t> inputLevel{};
    PerChannel<uint16_t> bassPeakReduction{}, bassReduction{};
    PerChannel<uint16_t> protectionPeakReduction{}, protectionReduction{};
    PerChannel<uint16_t> levelAfterBassLimiter{};
    PerChannel<uint16_t> outputLevel{};
    PerChannel<int16_t> outputCentiDb{};  // 0 at +12 dBFS
    struct {
        PerChannel<uint8_t> inputLevel{}, protectionPeakReduction{}, protectionReduction{}, outputLevel{};
    } summary;                         // the high bytes
    PerChannel<int32_t> outputPeak{};  // in sample units
    uint8_t showLimiters = 0;
    uint8_t limitsBass = 0;
};

}  // namespace speakercomp
