#include <limits>

#include <gtest/gtest.h>

#include "stereogen/idle/modules/TimeConstantModule.h"

TEST(TimeConstantModule, DerivesBothFilters) {
    TimeConstantModule module;
    module.sample_rate = 48000;
    module.UpdateCoefficients();
    EXPECT_EQ(module.derived.feedback, 0) << "off by default";
    EXPECT_EQ(module.second.feedback, 0);

    module.single = false;
    module.time_constant_1 = 0.5f;
    module.time_constant_2 = 1;
    module.state[3] = std::numeric_limits<double>::quiet_NaN();
    module.UpdateCoefficients();
    EXPECT_FLOAT_EQ(module.derived_time_constant, 1);
    const double q = 1.0 / (1 + 96000);
    EXPECT_NEAR(module.derived.feedback, 1 - q, 1e-12);
    EXPECT_NEAR(module.derived.input, q, 1e-12);
    EXPECT_EQ(module.state[3], 0);
}
