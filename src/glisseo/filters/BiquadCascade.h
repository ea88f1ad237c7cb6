#pragma once

#include <array>
#include <span>

// Half of a second-order section as the filter tables have it: a gain, two values that nobody reads and the three
// coefficients. The gain counts in the numerators only.
using BiquadRow = std::array<double, 6>;

// Second-order sections one after another, in single precision. Nothing is allocated, so an audio thread may load it.
class CBiquadCascade {
public:
    static constexpr int kMaxSections = 16;

    // order / 2 sections, at rest. Returns the product of the numerators' gains.
    float Load(const BiquadRow* denominators, const BiquadRow* numerators, int order);
    int GetSectionCount() const { return count_; }

    // In and out may be the same.
    void Process(const float* in, float* out, int samples, float outputGain);

private:
    struct Section {
        float b0, b1, b2, a1, a2;
        float x1, x2, y1, y2;
    };
    template <int kCount>
    void Run(Section* sections, const float* in, float* out, int samples, float gain);

    std::array<Section, kMaxSections> sections_{};
    int count_ = 0;
};
