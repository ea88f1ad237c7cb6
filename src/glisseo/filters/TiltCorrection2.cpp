#include "glisseo/filters/TiltCorrection2.h"

#include <numbers>

#include "glisseo/math/SampleConversion.h"

void CTiltCorrection2::Set(double amount, double safety, double sampleRate) {
    constexpr double kCycle = 2 * std::numbers::pi;
    gain_ = kCycle * amount * 0.01 / sampleRate;
    leak_ = kCycle * (0.005 + safety * 0.005) / sampleRate;
}

void CTiltCorrection2::Process(const int32_t* in, int32_t* out, int count) {
    for (int i = 0; i < count; ++i) {
        const double x = in[i];
        integral_ = integral_ * (1 - leak_) + x;
        out[i] = SaturateToInt32(x + gain_ * integral_);
    }
}
