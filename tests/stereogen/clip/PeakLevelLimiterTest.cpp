#include "stereogen/clip/ChainBlockBench.h"
#include "stereogen/clip/PeakLevelLimiter.h"
#include "stereogen/modules/filters/SpectralBandFilter.h"

namespace {

class PeakLevelLimiterTest : public testing::Test, public ChainBlockBench {
protected:
    void Limit(bool use_quadrature = false) {
        limiter.process(scratch, record, rows.data(), resampler, encoder, use_quadrature);
    }

    PeakLevelLimiter limiter;
    SpectralBandFilter resampler;
};

TEST_F(PeakLevelLimiterTest, DipsAroundAPeakOfOneChannelAndPolarity) {
    const auto steady = [](double) { return 0.25; };
    NextBlock(steady, steady);
    limiter.positive_scale = 2;
    rows[1000] = 1.9f * 32768 * masks.window[1000];  // has room
    rows[kHop] = -2 * 32768 * masks.window[kHop];
    const auto before = Copy();
    limiter.process_channels(scratch, record, rows.data(), resampler, false);
    EXPECT_NEAR(rows[kHop], -32768, 1);
    for (const int i : {kHop - 200, kHop + 200}) EXPECT_NEAR(rows[i] / before[i], 0.5 + 200 * 17.64 / kRate, 0.003);
    EXPECT_EQ(rows[1000], before[1000]);
    EXPECT_TRUE(std::equal(before.begin() + kRow, before.end(), rows.data() + kRow));
}

// The sidebands of opposed treble reach 53 kHz. At these frequencies all crests meet the samples at the same few
// places.
TEST_F(PeakLevelLimiterTest, FindsTheCompositesPeaksBetweenItsSamples) {
    for (const double hz : {400.0, 13200.0, 14800.0}) {
        NextBlock(Sine(hz, 1.03), Sine(hz, -1.03));
        Limit();
        EXPECT_LT(CompositePeak(), 1.001) << hz;
        EXPECT_GT(CompositePeak(), 0.96) << hz;
    }
}

TEST_F(PeakLevelLimiterTest, LowersTheQuadratureComponentAsMuchAsTheChannels) {
    NextBlock(Sine(1000, 2), Sine(1000, 2));
    std::fill_n(encoder.quadrature(), 4 * kSize, 1.0f);
    Limit(true);
    EXPECT_NEAR(encoder.quadrature()[4 * kHop], 0.5, 0.01);
}

}  // namespace
