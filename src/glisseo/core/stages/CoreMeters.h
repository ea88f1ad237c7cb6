#pragma once

#include <array>

#include "glisseo/core/records/GlisseoMeterData.h"
#include "glisseo/core/stages/CoreContext.h"
#include "glisseo/detectors/GetPeak.h"

// Measures the core's input and output, and keeps the meter records of the last blocks for displays.
class CCoreMeters {
public:
    explicit CCoreMeters(const CCoreContext& context);

    int32_t MeasureInput(const int32_t* const* in, int count);  // returns the peak of all channels
    void MeasureOutput(const int32_t* const* out, int count);

    // Adds the levels since the last record. The input's are held back, so that both belong to the same moment.
    void Push(glisseoMeterDataTag& record, int latencyBlocks);

    CGlisseoMeterRing& GetRing() { return ring_; }

private:
    struct GlisseoCore_InputMeters {
        glisseoMeterDataTag::Channels level;
    };

    uint16_t ToLevelWord(int32_t peak) const;

    const CCoreContext& context_;
    std::array<CGetPeak, kCoreChannels> inputPeaks_, outputPeaks_;
    CMeterDelayManager<GlisseoCore_InputMeters> inputRing_;
    CGlisseoMeterRing ring_;
};
