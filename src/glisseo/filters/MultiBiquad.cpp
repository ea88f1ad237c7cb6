#include "glisseo/filters/MultiBiquad.h"

#include <algorithm>
#include <array>

#include "glisseo/math/SampleConversion.h"

void CMultiBiquad::Load(const BiquadRow* denominators, const BiquadRow* numerators, double outputGain, int order) {
    outputGain_ = static_cast<float>(outputGain) * cascade_.Load(denominators, numerators, order);
}

void CMultiBiquad::Process(const int32_t* in, int32_t* out, int samples) {
    if (cascade_.GetSectionCount() == 0) {
        if (in != out) std::copy_n(in, samples, out);
        return;
    }
    std::array<float, 256> piece;
    for (int done = 0, count; done < samples; done += count) {
        count = std::min(samples - done, static_cast<int>(piece.size()));
        IntToFloat(in + done, piece.data(), count);
        ProcessFloat(piece.data(), piece.data(), count);
        FloatToInt(piece.data(), out + done, count);
    }
}
