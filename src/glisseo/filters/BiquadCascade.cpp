#include "glisseo/filters/BiquadCascade.h"

#include <algorithm>

float CBiquadCascade::Load(const BiquadRow* denominators, const BiquadRow* numerators, int order) {
    count_ = std::clamp(order / 2, 0, kMaxSections);
    float gain = 1;
    for (int i = 0; i < count_; ++i) {
        const BiquadRow& a = denominators[i];
        const BiquadRow& b = numerators[i];
        const auto normalised = [&a](double coefficient) { return static_cast<float>(coefficient / a[3]); };
        sections_[static_cast<size_t>(i)] = {
            normalised(b[3]), normalised(b[4]), normalised(b[5]), normalised(a[4]), normalised(a[5]), 0, 0, 0, 0};
        gain *= static_cast<float>(b[0]);
    }
    return gain;
}

// All sections take one sample after another, so that the processor overlaps their work.
template <int kCount>
void CBiquadCascade::Run(Section* sections, const float* in, float* out, int samples, float gain) {
    std::array<Section, kCount> s;
    std::copy_n(sections, kCount, s.begin());
    for (int i = 0; i < samples; ++i) {
        float x = in[i];
        for (Section& section : s) {
            const float known =
                section.b0 * x + section.b1 * section.x1 + section.b2 * section.x2 - section.a2 * section.y2;
            const float y = known - section.a1 * section.y1;
            section.x2 = section.x1;
            section.x1 = x;
            section.y2 = section.y1;
            section.y1 = y;
            x = y;
        }
        out[i] = x * gain;
    }
    std::copy_n(s.begin(), kCount, sections);
}

void CBiquadCascade::Process(const float* in, float* out, int samples, float outputGain) {
    int done = 0;
    for (; count_ - done > 2; done += 2, in = out) Run<2>(sections_.data() + done, in, out, samples, 1);
    switch (count_ - done) {
        case 2:
            return Run<2>(sections_.data() + done, in, out, samples, outputGain);
        case 1:
            return Run<1>(sections_.data() + done, in, out, samples, outputGain);
        default:
            for (int i = 0; i < samples; ++i) out[i] = in[i] * outputGain;
    }
}
