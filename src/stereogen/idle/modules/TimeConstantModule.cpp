#include "stereogen/idle/modules/TimeConstantModule.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float kOffSeconds = 4.5f;
constexpr double kRunawayState = 3.99999995e27;

float rate_of(float time_constant) {
    return std::abs(time_constant) < kOffSeconds ? 1 / time_constant : 0;
}

}  // namespace

void TimeConstantModule::Reset() {
    time_constant_1 = time_constant_2 = derived_time_constant = 5;
    single = true;
    depth = 1;
    derived = {1, 0};
    second = {};
    state.fill(0);
}

void TimeConstantModule::UpdateCoefficients() {
    for (double& value : state) {
        if (!(std::abs(value) < kRunawayState)) value = 0;
    }
    const float other = single ? time_constant_1 : time_constant_2;
    const float difference = rate_of(time_constant_1) - rate_of(other);
    const float slowest = 1 / std::max(0.00001f, std::abs(difference));
    derived_time_constant = std::min(5.0f, difference > 0 ? slowest : -slowest);
    derived = coefficients_of(derived_time_constant);
    second = coefficients_of(other);
}

TimeConstantModule::Coefficients TimeConstantModule::coefficients_of(float time_constant) const {
    const double magnitude = std::abs(time_constant);
    if (magnitude > kOffSeconds) return {};
    const double length = depth > 0.99f ? 2 * magnitude : magnitude;
    const double q = 1 - length / (1.0 / sample_rate + length);
    return {1 - depth * q, time_constant < 0 ? -q : q};
}
