#include "glisseo/dynamics/CommonCoreFunctions.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kIndexBase = 1.08;
constexpr double kFineIndexBase = 1.042465761;
constexpr int kIndexOffset = 10;

int32_t ToCoefficient(double base, int index, double factor, double rateFactor) {
    return TruncateToInt32(rateFactor * std::pow(base, index + kIndexOffset) * factor);
}

int32_t ToLogWord(double ratio, double stepsPerDecade) {
    constexpr double kReferenceWord = 64000;
    return std::clamp(TruncateToInt32(CCommonCoreFunctions::SafeLog10(ratio) * stepsPerDecade * 256 + kReferenceWord),
                      0, 65535);
}

}  // namespace

int32_t RatioExponent(double ratio) {
    if (ratio < 0) return kUnityExponent;
    return TruncateToInt32((1 - 1 / ratio) * kUnityExponent);
}

int32_t CCommonCoreFunctions::AttackToCoef(uint8_t index) const {
    return ToCoefficient(kIndexBase, index, 6, rateFactor);
}
int32_t CCommonCoreFunctions::ReleaseToCoef(uint8_t index) const {
    return ToCoefficient(kIndexBase, index, 16, rateFactor);
}
int32_t CCommonCoreFunctions::AttackToCoefFine(int16_t index) const {
    return ToCoefficient(kFineIndexBase, index, 36, rateFactor);
}
int32_t CCommonCoreFunctions::ReleaseToCoefFine(int16_t index) const {
    return ToCoefficient(kFineIndexBase, index, 14, rateFactor);
}

float CCommonCoreFunctions::PercentToRatio(uint8_t percent) {
    const int rest = std::clamp(100 - percent, 0, 100);
    return rest >= 1 ? 100.0f / static_cast<float>(rest) : -1.0f;
}

double CCommonCoreFunctions::SafeLog10(double value) {
    return std::log10(std::max(value, 0.000001));
}

int32_t CCommonCoreFunctions::GainToAttenWord(int32_t gain) {
    return std::clamp(TruncateToInt32(SafeLog10(static_cast<double>(gain) / kUnityGain) * -106240), 0, 65535);
}
int32_t CCommonCoreFunctions::LevelToLogWord80(int32_t level, float reference) {
    return ToLogWord(static_cast<double>(level) / reference, 80);
}
int32_t CCommonCoreFunctions::LevelToLogWord64(int32_t level, float reference) {
    return ToLogWord(0.25 / reference * level, 64);
}
int32_t CCommonCoreFunctions::LevelToCentiDb(int32_t level, float reference) {
    const int32_t value = TruncateToInt32(SafeLog10(static_cast<double>(level) / reference) * 2000);
    return value < INT16_MIN || value > INT16_MAX ? INT16_MAX : value;
}

void CCommonCoreFunctions::PeakHoldU16(uint16_t& hold, uint16_t value) {
    hold = std::max(hold, value);
}
void CCommonCoreFunctions::PeakHoldS16(int16_t& hold, int16_t value) {
    hold = std::max(hold, value);
}
uint16_t CCommonCoreFunctions::ClampU16(int32_t value) {
    return static_cast<uint16_t>(std::clamp(value, 0, 65535));
}
uint8_t CCommonCoreFunctions::ClampU8(int32_t value) {
    return static_cast<uint8_t>(std::clamp(value, 0, 255));
}
