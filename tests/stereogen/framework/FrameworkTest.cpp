#include <cmath>
#include <numbers>
#include <stdexcept>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenLastError.h"
#include "stereogen/chain/FrameworkBlock.h"
#include "stereogen/framework/FaultHistory.h"
#include "stereogen/framework/Framework.h"
#include "stereogen/rds/RdsGenerator.h"

namespace {

using Frame = std::complex<float>;

// Passes all blocks through but those that shall fail.
class IdentityChain : public FrameworkChain {
public:
    void AllocateSlot(FrameworkBlock&) override {}
    void ProcessFront(FrameworkBlock& block) override {
        if (block.number == failing_block || always_fails) throw std::runtime_error("broken module");
    }
    void ProcessMain(FrameworkBlock&) override {}
    void MeterOutput(const FrameworkBlock&, const float*, const float*, int) override {}

    uint32_t failing_block = ~0u;
    bool always_fails = false;
};

// 48 kHz in frames of 5120, of which the chain sees 4096 samples.
constexpr int kLength = 5120, kHop = 2560;
constexpr FrameworkGeometry kGeometry{.order = 12, .decimated = {5120, 2560, 48000}, .chain = {4096, 2048, 38400}};

Frame Programme(int i) {
    const double t = i / 48000.0;
    const auto tone = [t](double hz) { return std::sin(2 * std::numbers::pi * hz * t); };
    return {static_cast<float>(9000 * tone(61.3) + 7000 * tone(1234.5) + 5000 * tone(14321)),
            static_cast<float>(12000 * tone(997) + 8000 * tone(11111.1))};
}

std::vector<Frame> Feed(int workers, int count, IdentityChain& chain) {
    RdsGenerator rds;
    Framework framework(chain, rds, nullptr);
    framework.SetRunSettings({.workers = workers, .geometry = kGeometry});
    std::vector<Frame> back(count);
    for (int i = 0; i < count; ++i) back[i] = framework.PushFrame(Programme(i));
    return back;
}

int DelayOf(int workers) {
    return kLength - 1 + std::max(0, workers - 1) * kHop;
}

TEST(Framework, GivesTheProgrammeBackAtAConstantDelayForAnyNumberOfWorkers) {
    constexpr int kCount = 25 * kHop;
    IdentityChain chain;
    const std::vector<Frame> inline_run = Feed(0, kCount, chain);
    double residue = 0, power = 0;
    for (int i = DelayOf(0) + kLength; i < kCount; ++i) {
        const Frame expected = Programme(i - DelayOf(0));
        residue += std::norm(inline_run[i] - expected);
        power += std::norm(expected);
    }
    EXPECT_LT(10 * std::log10(residue / power), -110);

    for (const int workers : {1, 2, 3, 7}) {
        const std::vector<Frame> run = Feed(workers, kCount, chain);
        const int later = DelayOf(workers) - DelayOf(0);
        for (int i = 0; i < kCount; ++i) {
            ASSERT_EQ(run[i], i < later ? Frame(0) : inline_run[i - later]) << workers << " workers, frame " << i;
        }
    }
}

TEST(Framework, LosesOneBlockToAnException) {
    constexpr int kCount = 25 * kHop, kFailing = 12;
    IdentityChain sound, broken;
    broken.failing_block = kFailing;
    for (const int workers : {0, 3}) {
        StGenTakeFailedAsserts([](const std::string&) {});
        const std::vector<Frame> expected = Feed(workers, kCount, sound);
        const std::vector<Frame> run = Feed(workers, kCount, broken);
        // A frame reaches over two hops, in which its neighbours fade out and in.
        const int first = (kFailing + std::max(1, workers)) * kHop - 1;
        int differing = 0;
        for (int i = 0; i < kCount; ++i) {
            if (run[i] == expected[i]) continue;
            ++differing;
            ASSERT_GE(i, first);
            ASSERT_LT(i, first + 2 * kHop);
        }
        EXPECT_GT(differing, kHop);
        std::vector<std::string> lines;
        StGenTakeFailedAsserts([&](const std::string& line) { lines.push_back(line); });
        ASSERT_EQ(lines.size(), 1u);
        EXPECT_NE(lines[0].find("one block is lost"), std::string::npos);
    }
}

TEST(Framework, CountsAsFailedAfterTenFaultsWithinTenMinutes) {
    IdentityChain broken;
    broken.always_fails = true;
    for (const int blocks : {9, 10}) {
        StGenClearFaultFlags();
        const int before = StGenThreadFaultCount();
        Feed(0, blocks * kHop, broken);
        EXPECT_TRUE(StGenHasFault());
        EXPECT_EQ(StGenHasFailed(), blocks == 10);
        EXPECT_EQ(StGenThreadFaultCount() - before, 9);
    }
    StGenClearFaultFlags();
    StGenTakeFailedAsserts([](const std::string&) {});

    FaultHistory seldom;
    for (platform::TickMs now = -200000, count = 0; count < 30; ++count, now += 70000) EXPECT_FALSE(seldom.Note(now));
}

TEST(Framework, GivesTheFeedWhatItsModeAsksForAndReportsEachBlockOnce) {
    IdentityChain chain;
    RdsGenerator rds;
    Framework framework(chain, rds, nullptr);
    framework.SetRunSettings({.geometry = kGeometry});
    const FeedMode modes[] = {FeedMode::unchanged, FeedMode::silence, FeedMode::processed};
    for (int i = 0; i < 6 * kHop; ++i) {
        framework.next_settings.feed_mode = modes[i % 3];
        const Frame back = framework.PushFrame(Programme(i));
        ASSERT_EQ(framework.TakeResultFlag(), i % kHop == kHop - 1);
        const Frame expected[] = {Programme(i), 0, Programme(i - DelayOf(0))};
        if (i > 4 * kHop) {
            ASSERT_LT(std::abs(back - expected[i % 3]), 1) << i;
        }
    }
}

}  // namespace
