#include "glisseo/noise/SweepableToneGenerator.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kStepGlide = 0.0003, kLevelGlide = 0.001;  // share of the way that one sample covers

bool HasArrived(double value, double target) {
    return std::abs(value - target) <= std::abs(target) * 1e-10;
}

}  // namespace

void CSweepableToneGenerator::Generate(int32_t* const* buffers, bool add, int channels, int count) {
    if (step_ == 0 || HasArrived(step_, targetStep)) step_ = targetStep;
    if (HasArrived(smoothedLevel_.back(), level)) smoothedLevel_.fill(level);

    for (int i = 0; i < count; ++i) {
        step_ += (targetStep - step_) * kStepGlide;
        double amplitude = level;
        for (double& stage : smoothedLevel_) amplitude = stage += (amplitude - stage) * kLevelGlide;

        const double dither = static_cast<double>((random_() >> 8 & 63) * 16 + 15) / 1024;
        const auto sample = static_cast<int32_t>(std::sin(phase_) * amplitude + dither);
        phase_ += step_;
        if (phase_ >= kTurn) phase_ -= kTurn;
        for (int c = 0; c < channels; ++c) buffers[c][i] = add ? buffers[c][i] + sample : sample;
    }
}
