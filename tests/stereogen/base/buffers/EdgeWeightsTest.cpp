#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/buffers/EdgeWeights.h"

TEST(EdgeWeights, CountOnlyWhereTheyAreAskedFor) {
    const std::vector<float> source = {1, 2, 3, 4, 5, 6}, weights = {0.5f, 0.5f, 9, 9, 0.25f, 0.25f};
    std::vector<float> out(6, 10.0f);
    copy_with_edge_weights(out.data(), source.data(), 6, 2, true, false, weights.data());
    EXPECT_EQ(out, (std::vector<float>{0.5f, 1, 3, 4, 5, 6}));
    overlap_add_with_edge_weights(source.data(), out.data(), 6, 2, true, true, weights.data());
    EXPECT_EQ(out, (std::vector<float>{1, 2, 3, 4, 1.25f, 1.5f}));
}
