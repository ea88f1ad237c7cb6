#include <gtest/gtest.h>

#include "stereogen/idle/framework/IdleFramework.h"
#include "stereogen/rds/RdsGenerator.h"

TEST(IdleFramework, GivesTheFeedWhatItsModeAsksForAndReportsEachBlockOnce) {
    struct IdentityChain : FrameworkChain {
        void AllocateSlot(FrameworkBlock&) override {}
        void Process(FrameworkBlock&) override {}
    } chain;
    constexpr int kLength = 5120, kHop = 2560;
    RdsGenerator rds;
    IdleFramework framework(chain, rds, nullptr);
    framework.SetRunSettings(
        {.geometry = {.order = 12, .decimated = {kLength, kHop, 48000}, .chain = {4096, 2048, 38400}}});
    const auto programme = [](int i) {
        return std::complex(9000 * std::sin(0.008F * static_cast<float>(i)),
                            12000 * std::cos(0.13F * static_cast<float>(i)));
    };
    const FeedMode modes[] = {FeedMode::unchanged, FeedMode::silence, FeedMode::processed};
    for (int i = 0; i < 6 * kHop; ++i) {
        framework.next_settings.feed_mode = modes[i % 3];
        const std::complex<float> back = framework.ExchangeFrame(programme(i));
        ASSERT_EQ(framework.TakeResultFlag(), i % kHop == kHop - 1);
        const std::complex<float> expected[] = {programme(i), 0, programme(i - (kLength - 1))};
        if (i > 4 * kHop) {
            ASSERT_LT(std::abs(back - expected[i % 3]), 1) << i;
        }
    }
}
