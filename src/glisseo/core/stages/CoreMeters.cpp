#include "glisseo/core/stages/CoreMeters.h"

#include <algorithm>
#include <utility>

CCoreMeters::CCoreMeters(const CCoreContext& context) : context_(context) {
    ring_.SetSize(context.init.meterDelayA);
    inputRing_.SetSize(context.init.meterDelayB);
}

int32_t CCoreMeters::MeasureInput(const int32_t* const* in, int count) {
    int32_t peak = 0;
    for (int c = 0; c < context_.GetChannels(); ++c) {
        inputPeaks_[c].Measure(in[c], count);
        peak = std::max(peak, inputPeaks_[c].lastPeak);
    }
    return peak;
}

void CCoreMeters::MeasureOutput(const int32_t* const* out, int count) {
    for (int c = 0; c < context_.GetChannels(); ++c) outputPeaks_[c].Measure(out[c], count);
}

uint16_t CCoreMeters::ToLevelWord(int32_t peak) const {
    const auto fullScale = static_cast<float>(32768 * context_.sampleScale);
    return static_cast<uint16_t>(context_.init.meterLogOption ? CCoreContext::LevelToLogWord64(peak, fullScale)
                                                              : CCoreContext::LevelToLogWord80(peak, fullScale));
}

void CCoreMeters::Push(glisseoMeterDataTag& record, int latencyBlocks) {
    GlisseoCore_InputMeters input{};
    for (int c = 0; c < context_.GetChannels(); ++c) {
        input.level[c] = ToLevelWord(std::exchange(inputPeaks_[c].holds[0], 0));
        record.outputPeak[c] = std::exchange(outputPeaks_[c].holds[0], 0);
        record.outputLevel[c] = ToLevelWord(record.outputPeak[c]);
    }
    inputRing_.Push(input);
    inputRing_.Read(input, latencyBlocks + 1);
    record.inputLevel = input.level;
    ring_.Push(record);
}
