#pragma once

#include <array>

#include "stereogen/modules/base/StGenModule.h"

// Coefficients of two one-pole filters from time constants. A time constant above 4.5 seconds, in either direction,
// means that its filter is off.
class TimeConstantModule : public StGenModule {
public:
    struct Coefficients {
        double feedback = 0;
        double input = 0;
    };

    void Reset() override;

    // Call after a change of the sample rate or of a setting.
    void UpdateCoefficients();

    float time_constant_1 = 5;  // seconds
    float time_constant_2 = 5;  // seconds
    bool single = true;         // time_constant_1 counts for both
    float depth = 1;            // of the feedback; above 0.99 the time constants count double

    float derived_time_constant = 5;  // what remains of the first when the second is taken out
    Coefficients derived{1, 0};
    Coefficients second;
    std::array<double, 8> state{};

private:
    Coefficients coefficients_of(float time_constant) const;
};
