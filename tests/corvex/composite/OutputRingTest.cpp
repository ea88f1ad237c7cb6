#include <algorithm>
#include <climits>
#include <complex>
#include <deque>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/composite/OutputRing.h"

namespace {

// Composite whose samples tell of which frame of the programme they were made. It lags by a delay and comes in pieces
// of another size than anything else, some of them late.
class CFakeGenerator {
public:
    static constexpr int kDelay = 100, kPiece = 170;  // frames

    void Feed(const int32_t* programme, int frames) { waiting_.insert(waiting_.end(), programme, programme + frames); }
    void Deliver(COutputRing& ring) {
        constexpr int kFactor = COutputRing::kCompositeFactor;
        while (waiting_.size() >= kDelay + kPiece) {
            std::vector<std::complex<float>> composite;
            std::vector<float> pilot;
            for (int i = 0; i < kPiece * kFactor; ++i) {
                const auto value = static_cast<float>(waiting_[static_cast<size_t>(i / kFactor)]) / 8126464;
                composite.emplace_back(value, 0);
                pilot.push_back(-value);
            }
            ring.AddComposite(composite.data(), pilot.data(), kPiece * kFactor);
            waiting_.erase(waiting_.begin(), waiting_.begin() + kPiece);
        }
    }

private:
    std::deque<int32_t> waiting_ = std::deque<int32_t>(kDelay, 0);
};

class CRingRun {
public:
    // From here on frames carry their number.
    void Restart(int blockFrames) {
        ASSERT_TRUE(ring.Restart(blockFrames, CFakeGenerator::kDelay));
        EXPECT_EQ(ring.GetLatency() % blockFrames, 0);
        first_ = next_;
    }
    void RunBlocks(int blocks, bool generatorWorks = true, bool processingWorks = true) {
        const int frames = ring.GetBlockFrames();
        for (int block = 0; block < blocks; ++block) {
            ASSERT_TRUE(ring.BeginBlock(frames));
            for (int i = 0; i < frames; ++i) ring.GetInput()[0][i] = ring.GetInput()[1][i] = next_ + i;
            ring.CommitInput();
            int32_t* const* const out = ring.TakeOutput();
            for (int i = 0; i < frames; ++i) Check(out, next_ + i - ring.GetLatency(), i);
            next_ += frames;
            if (processingWorks) Process();
            if (generatorWorks) generator_.Deliver(ring);
        }
    }
    void Process(int mostPieces = INT_MAX) {
        const auto feed = [&](int32_t* const* p, int count, bool isForGenerator) {
            if (isForGenerator) generator_.Feed(p[0], count);
            mostPieces -= isForGenerator;  // the others take no time
        };
        while (mostPieces > 0 && ring.ProcessNext(feed)) {
        }
    }
    // On another thread than the blocks.
    void GenerateUntil(const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            Process();
            generator_.Deliver(ring);
        }
    }

    COutputRing ring;
    int silentFrames = 0, wrongFrames = 0;

private:
    void Check(int32_t* const* out, int frame, int i) {
        const int expected = frame < first_ ? 0 : frame;
        if (out[COutputRing::kLeft][i] != expected || out[COutputRing::kRight][i] != expected) ++wrongFrames;
        for (int k = 4 * i; k < 4 * i + 4; ++k) {
            const int32_t composite = out[COutputRing::kComposite][k];
            if (composite == 0 && expected != 0) {
                ++silentFrames;
            } else if (composite != expected || out[COutputRing::kPilot][k] != -expected) {
                ++wrongFrames;
            }
        }
    }

    CFakeGenerator generator_;
    int next_ = 1, first_ = 1;
};

TEST(OutputRing, ProgrammeLeavesWithItsComposite) {
    CRingRun run;
    for (const int blockFrames : {64, 256, 1024, 147, 64}) {  // each restart leaves composite of before under way
        run.Restart(blockFrames);
        run.RunBlocks(40000 / blockFrames);
        EXPECT_EQ(run.wrongFrames, 0) << blockFrames;
        EXPECT_EQ(run.silentFrames, 0) << blockFrames;
        EXPECT_EQ(run.ring.GetLateCount(), 0) << blockFrames;
    }
    EXPECT_FALSE(run.ring.BeginBlock(65));
}

// The engine's generator works on blocks of two steps. It gets 2048 frames of time for that, and latency has nothing
// else in it than what a device's blocks make inevitable. If it needs longer and yet keeps up, it gets all programme
// too: only more latency can help, and each piece left out would be one more hole.
TEST(OutputRing, GivesTheGeneratorItsTime) {
    constexpr int kStep = 2560, kWorkFrames = 2048;
    const std::vector<std::complex<float>> composite(kStep * COutputRing::kCompositeFactor);
    const std::vector<float> pilot(composite.size());
    COutputRing ring;
    int64_t now = 0, fed = 0, leftOut = 0;
    std::deque<int64_t> deliveries;
    const auto run = [&](int blockFrames, int workFrames) {
        ASSERT_TRUE(ring.Restart(blockFrames, kStep));
        EXPECT_LT(ring.GetLatency(), 2 * kStep + kWorkFrames + std::max(2 * blockFrames, 1024)) << blockFrames;
        for (const int64_t end = now + 300000; now < end;) {
            ASSERT_TRUE(ring.BeginBlock(blockFrames));
            ring.CommitInput();
            now += blockFrames;
            for (; !deliveries.empty() && deliveries.front() <= now; deliveries.pop_front()) {
                ring.AddComposite(composite.data(), pilot.data(), static_cast<int>(composite.size()));
            }
            (void)ring.TakeOutput();
            const auto feed = [&](int32_t* const*, int frames, bool isForGenerator) {
                (isForGenerator ? fed : leftOut) += frames;
                if (isForGenerator && fed % kStep < frames) deliveries.push_back(now + workFrames);
            };
            for (bool isAwake = ring.IsGeneratorDue(); isAwake;) isAwake = ring.ProcessNext(feed);
        }
    };
    constexpr int kBlockFrames[] = {256, 240, 64, 512, 1024, 2048, 256};
    for (const int blockFrames : kBlockFrames) {
        run(blockFrames, kWorkFrames);
        EXPECT_EQ(ring.GetLateCount(), 0) << blockFrames;
    }
    for (const int blockFrames : kBlockFrames) {
        run(blockFrames, 2 * kWorkFrames);
        EXPECT_EQ(leftOut, 0) << blockFrames;
    }
    EXPECT_GT(ring.GetLateCount(), 0);
}

TEST(OutputRing, LateCompositeIsSilenceAndCounts) {
    CRingRun run;
    run.Restart(256);
    run.RunBlocks(100);
    run.RunBlocks(110, false);  // for half a second
    EXPECT_EQ(run.ring.GetLateCount(), 3) << "every 12000 frames";
    EXPECT_FALSE(run.ring.AwaitNextBlock(1));
    const int silent = run.silentFrames;
    EXPECT_GT(silent, 4 * 256 * 80);
    run.RunBlocks(100);
    EXPECT_TRUE(run.ring.AwaitNextBlock(1));
    EXPECT_LE(run.silentFrames, silent + 4 * 256);
    EXPECT_EQ(run.wrongFrames, 0) << "what came too late must never be heard";
}

// Latency grows while everything runs, for the price of a short silence, and stays for the next start.
TEST(OutputRing, TakesMoreTimeWithoutABreak) {
    CRingRun run;
    run.Restart(256);
    run.RunBlocks(100);
    const int before = run.ring.GetLatency();
    int steps = 0;
    while (run.ring.RaiseLatency()) {
        ++steps;
        const int silent = run.silentFrames;
        run.RunBlocks(300);
        EXPECT_EQ(run.silentFrames - silent, 4 * 2048);
    }
    EXPECT_EQ(steps, 16);
    EXPECT_EQ(run.ring.GetLatency(), before + 16 * 2048);
    EXPECT_EQ(run.wrongFrames, 0);
    EXPECT_EQ(run.ring.GetLateCount(), 0);
    run.Restart(256);
    EXPECT_EQ(run.ring.GetLatency(), before + 16 * 2048);
    run.RunBlocks(300);
    EXPECT_EQ(run.wrongFrames, 0);
}

// The audio thread never waits: it laps a processing thread that got no turn for seconds.
TEST(OutputRing, ComesBackAfterARestOfAnyLength) {
    CRingRun run;
    run.Restart(256);
    for (const int rest : {1, 60, 150, 171, 1000, 12345}) {
        run.RunBlocks(300);
        run.RunBlocks(rest, true, false);
        run.RunBlocks(300);
        run.silentFrames = run.wrongFrames = 0;
        const int late = run.ring.GetLateCount();
        run.RunBlocks(300);
        EXPECT_EQ(run.silentFrames, 0) << rest;
        EXPECT_EQ(run.wrongFrames, 0) << rest;
        EXPECT_EQ(run.ring.GetLateCount(), late) << rest;
    }
}

// If it did not leave out programme, it would be late nearly always.
TEST(OutputRing, GeneratorThatIsTooSlowLosesLittleMoreThanItMust) {
    CRingRun run;
    run.Restart(256);
    constexpr int kBlocks = 8000;
    for (int block = 0; block < kBlocks; ++block) {
        run.RunBlocks(1, true, false);
        run.Process(block % 20 == 0 ? 0 : block % 2);  // nine of ten pieces, which are two blocks long
    }
    EXPECT_LT(run.silentFrames, 4 * 256 * kBlocks * 0.15);
}

// Without a device's clock the audio thread laps the others in the middle of their work, again and again.
TEST(OutputRing, SurvivesBeingOvertaken) {
    CRingRun run;
    run.Restart(256);
    {
        const std::jthread generator([&run](const std::stop_token& stop) { run.GenerateUntil(stop); });
        run.RunBlocks(5000, false, false);
    }
    run.RunBlocks(300);
    run.silentFrames = run.wrongFrames = 0;
    run.RunBlocks(300);
    EXPECT_EQ(run.silentFrames, 0);
    EXPECT_EQ(run.wrongFrames, 0);
}

}  // namespace
