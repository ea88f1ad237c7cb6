#include "glisseo/crossovers/UtilityCrossover1.h"

#include <algorithm>

#include "glisseo/equaliser/EqSection.h"
#include "glisseo/math/SampleConversion.h"

namespace {

constexpr double kSplitHz = 120;

}  // namespace

void CUtilityCrossover1::SetRate(int sampleRate, int /*mode*/) {
    SetBands(2, sampleRate);
}

void CUtilityCrossover1::Init(int maximumBlock) {
    CXoverTemplate::Init(maximumBlock);
    for (auto& buffer : work_) buffer.assign(static_cast<size_t>(maximumBlock), 0.0f);
}

void CUtilityCrossover1::SetBands(int /*count*/, int sampleRate) {
    if (sampleRate == sampleRate_ || sampleRate <= 0) return;
    bandCount_ = 2;
    sampleRate_ = sampleRate;
    // Two Butterworth sections in a row in each branch.
    for (const EqKind kind : {kEqLowPass, kEqHighPass}) {
        const EqSection<double> s = DesignButterworth(kind, kSplitHz, sampleRate);
        const BiquadRow denominator = {1, 0, 0, 1, s.a1, s.a2}, numerator = {1, 0, 0, s.b0, s.b1, s.b2};
        const BiquadRow denominators[] = {denominator, denominator}, numerators[] = {numerator, numerator};
        filters_[kind == kEqHighPass].Load(denominators, numerators, 4);
    }
}

void CUtilityCrossover1::SetBandGain(int band, double gain) {
    if (band == 0 || band == 1) gains_[static_cast<size_t>(band)] = static_cast<float>(gain);
}

void CUtilityCrossover1::ProcessFloat(float* input, float* const* bands, int count) {
    for (size_t band : {0, 1}) filters_[band].Process(input, bands[band], count, gains_[band]);
}

void CUtilityCrossover1::ProcessInt(const int32_t* input, int32_t* const* bands, int count) {
    for (int done = 0, piece; done < count && maximumBlock_ > 0; done += piece) {
        piece = std::min(count - done, maximumBlock_);
        IntToFloat(input + done, work_[2].data(), piece);
        float* const split[] = {work_[0].data(), work_[1].data()};
        ProcessFloat(work_[2].data(), split, piece);
        for (size_t band : {0, 1}) FloatToInt(split[band], bands[band] + done, piece);
    }
}
