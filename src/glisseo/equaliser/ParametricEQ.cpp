#include "glisseo/equaliser/ParametricEQ.h"

#include <type_traits>

#include "glisseo/math/SampleConversion.h"

void CParametricEQ::Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth,
                           double minimumBandwidth) {
    static_cast<void>(DesignEqSection(section_, kind, gainDb, frequency, sampleRate, bandwidth, minimumBandwidth));
}

void CParametricEQ::Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth) {
    Design(kind, gainDb, frequency, sampleRate, bandwidth, 0.02);
}

template <class Sample>
void CParametricEQ::Run(Sample* samples, int count) {
    const EqSection<float> s = section_;
    const float gain = outputGain;
    float x1 = x1_, x2 = x2_, y1 = y1_, y2 = y2_;
    for (int i = 0; i < count; ++i) {
        const auto x = static_cast<float>(samples[i]);
        // In this order a flat section, whose a and b are equal, returns exactly what it got.
        const float y = s.b0 * x + (s.b2 * x2 - s.a2 * y2) + (s.b1 * x1 - s.a1 * y1);
        x2 = x1;
        x1 = x;
        y2 = y1;
        y1 = y;
        if constexpr (std::is_integral_v<Sample>)
            samples[i] = SaturateToInt32(y * gain);
        else
            samples[i] = y * gain;
    }
    x1_ = x1;
    x2_ = x2;
    y1_ = y1;
    y2_ = y2;
}

void CParametricEQ::ProcessFloat(float* samples, int count) {
    Run(samples, count);
}

void CParametricEQ::ProcessInt(int32_t* samples, int count) {
    Run(samples, count);
}

void CBiQuad::Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth) {
    gainDb_ = gainDb;
    CParametricEQ::Design(kind, gainDb, frequency, sampleRate, bandwidth, 0.05);
}
