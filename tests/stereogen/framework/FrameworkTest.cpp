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
#include "stereogen/framework/QuillonExternalCallbacks.h"
#include "stereogen/rds/RdsGenerator.h"

namespace {

// Passes all blocks through but those that shall fail.
class IdentityChain : public FrameworkChain {
public:
    void AllocateSlot(FrameworkBlock&) override {}
    void Process(FrameworkBlock& block) override {
        if (block.number == failing_block || always_fails) throw std::runtime_error("broken module");
    }

    uint32_t failing_block = ~0u;
    bool always_fails = false;
};

// 48 kHz in frames of 5120, of which the chain sees 4096 samples.
constexpr int kLength = 5120, kHop = 2560;
constexpr FrameworkGeometry kGeometry{.order = 12, .decimated = {5120, 2560, 48000}, .chain = {4096, 2048, 38400}};

double Programme(int i) {
    const double t = i / 48000.0;
    const auto tone = [t](double hz) { return 0.25 * std::sin(2 * std::numbers::pi * hz * t); };
    return tone(61.3) + tone(1234.5) + tone(14321);
}

// The composite of a mono programme, which is that programme.
std::vector<float> Deliver(int workers, int count, IdentityChain& chain) {
    RdsGenerator rds;
    Framework framework(chain, rds, nullptr);
    framework.next_settings.encoder.pilot_enabled = false;
    framework.next_settings.output_to_ring = true;
    framework.SetRunSettings({.workers = workers, .geometry = kGeometry});
    for (int i = 0; i < count; ++i) {
        const auto sample = static_cast<float>(32768 * Programme(i));
        framework.PushFrame({sample, sample});
    }
    framework.Stop();
    std::vector<std::complex<float>> frames(CompositeRing::kFrames);
    frames.resize(framework.composite_ring.Read(frames));
    std::vector<float> composite;
    for (const std::complex<float> frame : frames) composite.push_back(frame.real());
    return composite;
}

TEST(Framework, DeliversTheProgrammeAtAConstantDelayFromAnyNumberOfWorkers) {
    constexpr int kCount = 25 * kHop;
    IdentityChain chain;
    const std::vector<float> inline_run = Deliver(0, kCount, chain);
    ASSERT_EQ(inline_run.size(), kCount);
    double residue = 0, power = 0;
    for (int i = kLength; i < kCount; ++i) {
        const double expected = Programme(i - kHop);
        residue += std::pow(inline_run[i] - expected, 2);
        power += expected * expected;
    }
    EXPECT_LT(10 * std::log10(residue / power), -110);
    for (const int workers : {1, 2, 3, 7})
        EXPECT_EQ(Deliver(workers, kCount, chain), inline_run) << workers << " workers";
}

TEST(Framework, LosesOneBlockToAnException) {
    constexpr int kCount = 25 * kHop, kFailing = 12;
    IdentityChain sound, broken;
    broken.failing_block = kFailing;
    for (const int workers : {0, 3}) {
        StGenTakeFailedAsserts([](const std::string&) {});
        const std::vector<float> expected = Deliver(workers, kCount, sound), run = Deliver(workers, kCount, broken);
        // A frame reaches over two hops, in which its neighbours fade out and in.
        const int first = kFailing * kHop;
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
        EXPECT_NE(StGenLastError().find("broken module"), std::string::npos);
    }
}

TEST(Framework, TellsWhatFailedOnItsCollectingThreadAndGoesOn) {
    struct Owner : QuillonExternalCallbacks {
        void OnLogMessage(uint32_t, const char*) override {}
        void OnOutputBlock(const std::complex<float>*, const float*, float, int) override {
            if (++blocks == 2) throw std::runtime_error("broken owner");
        }
        int blocks = 0;
    } owner;
    IdentityChain chain;
    RdsGenerator rds;
    Framework framework(chain, rds, &owner);
    framework.SetRunSettings({.workers = 2, .geometry = kGeometry});
    for (int i = 0; i < 4 * kHop; ++i) framework.PushFrame({});
    framework.Stop();
    EXPECT_EQ(owner.blocks, 4);
    EXPECT_EQ(StGenLastError(),
              "Framework<LQLL>::Collect thread (Exception 0xe06d7363 at address 0x0). Offset-info: 0x0: broken owner");
    StGenClearFaultFlags();
    StGenTakeFailedAsserts([](const std::string&) {});
}

TEST(Framework, CountsAsFailedAfterTenFaultsWithinTenMinutes) {
    IdentityChain broken;
    broken.always_fails = true;
    for (const int blocks : {9, 10}) {
        StGenClearFaultFlags();
        const int before = StGenThreadFaultCount();
        Deliver(0, blocks * kHop, broken);
        EXPECT_TRUE(StGenHasFault());
        EXPECT_EQ(StGenHasFailed(), blocks == 10);
        EXPECT_EQ(StGenThreadFaultCount() - before, 9);
    }
    StGenClearFaultFlags();
    StGenTakeFailedAsserts([](const std::string&) {});

    FaultHistory seldom;
    for (platform::TickMs now = -200000, count = 0; count < 30; ++count, now += 70000) EXPECT_FALSE(seldom.Note(now));
}

}  // namespace
