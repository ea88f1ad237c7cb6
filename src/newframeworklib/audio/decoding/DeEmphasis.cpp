#include "newframeworklib/audio/decoding/DeEmphasis.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kTwoPi = 2 * std::numbers::pi;
constexpr double kNrscPoleHz = 2122, kNrscZeroHz = 8700;
constexpr double kExactAtHz = 13000;

// Power gain of a first-order zero.
double Boost(double hz, double cornerHz) {
    return 1 + hz * hz / (cornerHz * cornerHz);
}

}  // namespace

void CDeEmphasis::Set(int microseconds, int sampleRate) {
    if (microseconds == microseconds_ && sampleRate == sampleRate_) return;
    microseconds_ = microseconds;
    sampleRate_ = sampleRate;
    const bool isNrsc = microseconds == kNrsc;
    if ((microseconds <= 0 && !isNrsc) || sampleRate <= 0) {
        direct_ = 1;
        delayed_ = pole_ = 0;
        return;
    }
    const double poleHz = isNrsc ? kNrscPoleHz : 1e6 / (kTwoPi * microseconds);
    const double pole = std::exp(-kTwoPi * poleHz / sampleRate);

    const double hz = std::min(kExactAtHz, 0.3 * sampleRate);
    const double cosine = std::cos(kTwoPi * hz / sampleRate);
    const double wantedPower = (isNrsc ? Boost(hz, kNrscZeroHz) : 1) / Boost(hz, poleHz);
    const double polePower = (1 - pole) * (1 - pole) / (1 + pole * pole - 2 * pole * cosine);
    // Two taps that add up to 1 have a power gain of 1 - 2 (1 - cos w) times their product.
    const double tapProduct = (1 - wantedPower / polePower) / (2 * (1 - cosine));
    const double firstTap = (1 + std::sqrt(std::max(1 - 4 * tapProduct, 0.0))) / 2;

    direct_ = static_cast<float>((1 - pole) * firstTap);
    delayed_ = static_cast<float>((1 - pole) * (1 - firstTap));
    pole_ = static_cast<float>(pole);
}
