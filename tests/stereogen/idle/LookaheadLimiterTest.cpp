#include <gtest/gtest.h>

#include "stereogen/idle/modules/LookaheadLimiter.h"
#include "support/Signals.h"

namespace {

TEST(LookaheadLimiter, NeverExceedsTheLimitAndLeavesQuietSignalAlone) {
    for (const auto& [lookahead, subBlock] : {std::pair{16, 4}, {128, 4}, {128, 1}, {2048, 8}}) {
        std::vector<float> signal = signals::Noise(6000, 100000);
        const std::vector<float> sine = signals::Sine(14000, 100, 48000, 20000);
        signal.insert(signal.end(), sine.begin(), sine.end());
        signal[10000] = -65534;
        LookaheadLimiter limiter, remover;
        limiter.lookahead = lookahead, limiter.subBlock = subBlock;
        limiter.Configure();
        remover = limiter;
        remover.outputRemoved = true;
        const size_t delay = lookahead / 2;
        for (size_t i = 0; i < signal.size(); ++i) {
            float gain;
            const float removed = remover.ProcessSample(signal[i], gain), out = limiter.ProcessSample(signal[i], gain);
            const float in = i < delay ? 0 : signal[i - delay];
            ASSERT_LE(std::abs(out), 32767.5f) << lookahead << " at " << i;
            ASSERT_NEAR(out + removed, in, 0.02);
            if (i == 10000 + delay) {
                EXPECT_NEAR(gain, 0.5, 0.001) << lookahead;
            } else if (i > 15000) {
                ASSERT_NEAR(out, in, 0.1) << lookahead << " at " << i;
            }
        }
    }
}

TEST(LookaheadLimiter, WeighsThePolaritiesAndBeginsEarly) {
    for (const float peak : {30000.0f, -30000.0f}) {
        LookaheadLimiter limiter;
        limiter.negScale = 4;
        limiter.Configure();
        std::vector<float> gains(400);
        for (size_t i = 0; i < gains.size(); ++i) limiter.ProcessSample(i == 200 ? peak : 0, gains[i]);
        EXPECT_NEAR(gains[264], peak > 0 ? 1 : 32767.0 / 120000, 0.001);
        EXPECT_EQ(gains[240] < 0.6, peak < 0);
        EXPECT_EQ(gains[200], 1);
    }
}

}  // namespace
