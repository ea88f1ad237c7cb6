#include <vector>

#include <gtest/gtest.h>

#include "stereogen/clip/composite/CompositeKernels.h"

namespace {

// Each case fills the second of two rows, whose limit is 10; the first has no room at all.
TEST(CompositeKernels, PullPeaksUnderTheLimitOfTheirRow) {
    struct Case {
        const char* name;
        void (*kernel)(const ClipRows&, float* memory);
        float sample, memory, wanted_sample, wanted_memory;
    };
    const auto compensating = [](const ClipRows& rows, float* memory) { clip_compensating(rows, memory, 0.75f); };
    const auto thrice = [](const ClipRows& rows, float*) { clip_partial(rows, 3); };
    const Case cases[] = {
        {"hard", [](const ClipRows& rows, float*) { clip_hard(rows); }, -12, 5, -10, 5},
        {"residual", clip_hard_residual, -12, 5, -10, 2},
        {"half has regrown", compensating, -12, 4, -8, 4},
        {"regrowth at its cap", compensating, 12, 0, 4, 8},
        {"not across zero", compensating, 20, 0, 0, 20},
        {"inside", compensating, 10, 4, 10, 0},
        {"partial", thrice, -12, 0, -6, 0},
        {"partial, not across zero", thrice, 20, 0, 0, 0},
        {"partial, inside", thrice, -7, 0, -7, 0},
    };
    const float limits[] = {0, 5};
    for (const Case& c : cases) {
        for (const int length : {4, 8, 16}) {
            std::vector<float> samples(2 * length, c.sample), memory(2 * length, c.memory);
            c.kernel({samples.data(), limits, 2, 2, length}, memory.data());
            for (int i = 0; i < length; ++i) {
                EXPECT_EQ(samples[i], 0) << c.name;
                EXPECT_FLOAT_EQ(samples[length + i], c.wanted_sample) << c.name;
                EXPECT_FLOAT_EQ(memory[length + i], c.wanted_memory) << c.name;
            }
        }
    }
}

}  // namespace
