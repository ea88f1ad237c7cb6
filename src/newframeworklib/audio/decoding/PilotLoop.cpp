#include "newframeworklib/audio/decoding/PilotLoop.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kRadiansPerCycle = 2 * std::numbers::pi;
constexpr double kPilotHz = 19000, kMaxDriftHz = 10;
constexpr double kDetectorHz = 30, kLevelHz = 2;
constexpr double kPhaseGain = 30, kDriftGain = 400;  // per second, and per second squared
constexpr double kLockLevel = 0.03, kHoldLevel = 0.02;
constexpr double kNeverZero = 1e-20;  // against denormals in silence

}  // namespace

void CPilotLoop::Reset(int sampleRate, double fullScale) {
    *this = {};
    sampleRate_ = sampleRate;
    fullScale_ = fullScale;
    SetOffset(0);
}

void CPilotLoop::SetOffset(double radiansPerSecond) {
    const double step = (kRadiansPerCycle * kPilotHz + radiansPerSecond) / sampleRate_;
    stepSine_ = std::sin(step);
    stepCosine_ = std::cos(step);
}

void CPilotLoop::Correct() {
    const double seconds = kSamplesPerCorrection / sampleRate_;
    const double toAmplitude = 2 / (fullScale_ * kSamplesPerCorrection);
    inPhase_ += kRadiansPerCycle * kDetectorHz * seconds * (inPhaseSum_ * toAmplitude - inPhase_);
    quadrature_ += kRadiansPerCycle * kDetectorHz * seconds * (quadratureSum_ * toAmplitude - quadrature_);
    inPhaseSum_ = quadratureSum_ = kNeverZero;
    summed_ = 0;

    // Noise and a loop that still slips have a magnitude too, but no steady part in phase.
    level_ += kRadiansPerCycle * kLevelHz * seconds * (inPhase_ - level_);
    isLocked_ = level_ > (isLocked_ ? kHoldLevel : kLockLevel);

    // What is too weak to be a pilot hardly pulls the oscillator away.
    const double trust = std::min(std::sqrt(inPhase_ * inPhase_ + quadrature_ * quadrature_) / kHoldLevel, 1.0);
    const double error = trust * std::atan2(quadrature_, inPhase_);
    drift_ = std::clamp(drift_ + kDriftGain * error * seconds, -kRadiansPerCycle * kMaxDriftHz,
                        kRadiansPerCycle * kMaxDriftHz);
    SetOffset(drift_ + kPhaseGain * error);

    const double backToUnitCircle = 1.5 - 0.5 * (sine_ * sine_ + cosine_ * cosine_);
    sine_ *= backToUnitCircle;
    cosine_ *= backToUnitCircle;
}
