#include "glisseo/core/records/GlisseoMeterData.h"

#include <algorithm>
#include <cmath>

namespace {

template <size_t kCount>
void KeepLarger(std::array<uint16_t, kCount>& holds, const std::array<uint16_t, kCount>& values, int used) {
    for (int i = 0; i < used; ++i) CCommonCoreFunctions::PeakHoldU16(holds[i], values[i]);
}

uint8_t HighByte(uint16_t word) {
    return static_cast<uint8_t>(word >> 8);
}

template <size_t kCount>
std::array<uint8_t, kCount> HighByte(const std::array<uint16_t, kCount>& words) {
    std::array<uint8_t, kCount> bytes;
    for (size_t i = 0; i < kCount; ++i) bytes[i] = HighByte(words[i]);
    return bytes;
}

}  // namespace

void CGlisseoMeterRing::Merge(const glisseoMeterDataTag& record, glisseoMeterDataTag& into) {
    using Record = glisseoMeterDataTag;
    for (const auto bar : {&Record::inputLevel, &Record::limiterTotal, &Record::limiterLast, &Record::outputLevel})
        KeepLarger(into.*bar, record.*bar, record.channelCount);
    for (const auto bar : {&Record::bandTotal, &Record::bandAgc, &Record::bandWithCompressor})
        KeepLarger(into.*bar, record.*bar, into.bandCount);
}

void CGlisseoMeterRing::Finish(glisseoMeterDataTag& record) {
    record.compact = {.inputLevel = HighByte(record.inputLevel),
                      .inputTotal = HighByte(record.inputTotal),
                      .inputWithWb1 = HighByte(record.inputWithWb1),
                      .inputAgc = HighByte(record.inputAgc),
                      .preAgc = HighByte(record.preAgc),
                      .inputRange = HighByte(record.inputRange),
                      .expander = HighByte(record.expander),
                      .bandTotal = HighByte(record.bandTotal),
                      .bandAgc = HighByte(record.bandAgc),
                      .bandWithCompressor = HighByte(record.bandWithCompressor),
                      .bandRange = HighByte(record.bandRange),
                      .limiterTotal = HighByte(record.limiterTotal),
                      .limiterLast = HighByte(record.limiterLast),
                      .outputLevel = HighByte(record.outputLevel)};
}

int32_t ReductionWord(int32_t gain, int32_t maximumGain) {
    return TruncateToInt32(-35840 * CCommonCoreFunctions::SafeLog10(gain / (maximumGain + 0.01)));
}

uint16_t RangeWord(int32_t maximumGain) {
    return CCommonCoreFunctions::ClampU16(TruncateToInt32(-27213.234944 * std::log10(maximumGain * 0x1p-25) - 1));
}
