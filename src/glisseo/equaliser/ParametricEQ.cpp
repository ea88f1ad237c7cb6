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
    EqHistory<float> history = history_;
    for (int i = 0; i < count; ++i) {
        const float y = history.Step(s, static_cast<float>(samples[i]));
        if constexpr (std::is_integral_v<Sample>)
            samples[i] = SaturateToInt32(y * gain);
        else
            samples[i] = y * gain;
    }
    history_ = history;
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
