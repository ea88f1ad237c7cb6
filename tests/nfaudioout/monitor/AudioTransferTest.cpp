#include <cmath>
#include <numbers>
#include <numeric>

#include "nfaudioout/monitor/AudioTransfer.h"
#include "nfaudioout/monitor/MonitorBench.h"
#include "support/AllocationCounter.h"

namespace {

using Mode = CAudioTransfer::Mode;

// The samples count from 1, so that a gap or a repeat shows.
struct Counting {
    explicit Counting(bool hasOneClock = true) {
        transfer.Init({.channels = 1, .fifoFrames = 8192, .hasOneClock = hasOneClock});
        transfer.Restart(48000);
    }
    void Put(int frames) {
        std::iota(block.begin(), block.begin() + frames, put + 1);
        put += frames;
        const int32_t* const row = block.data();
        transfer.Put(&row, frames);
    }
    void Get(int frames) {
        int32_t* const row = block.data();
        transfer.Get(&row, frames);
        for (const int32_t sample : std::span(row, frames)) {
            if (last != 0 && sample != last + 1) ++breaks;
            last = sample;
        }
    }

    CAudioTransfer transfer;
    std::vector<int32_t> block = std::vector<int32_t>(4096);
    int32_t put = 0, last = 0;
    int breaks = 0;
};

}  // namespace

TEST(AudioTransfer, CarriesEverySampleBetweenAnyBlocksOfOneClock) {
    const struct {
        int in, out;
        bool isOtherThread;
        Mode mode;
        int mostDelay;
    } cases[] = {{256, 256, false, Mode::Direct, 0},
                 {1024, 256, false, Mode::Fifo, 3072},
                 {160, 1000, false, Mode::Fifo, 3000},
                 {256, 256, true, Mode::Fifo, 512}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.in << " to " << c.out);
        Counting link;
        CSteppedThread other;
        const long allocations = AllocationCount();
        for (int got = 0; got < 64000; got += c.out) {
            while (link.put < got + c.out) c.isOtherThread ? other.Run([&] { link.Put(c.in); }) : link.Put(c.in);
            link.Get(c.out);
        }
        EXPECT_LT(AllocationCount() - allocations, 20) << "the other thread may just be starting";
        const CAudioTransfer::Report report = link.transfer.GetReport();
        EXPECT_EQ(report.mode, c.mode);
        EXPECT_EQ(link.breaks + report.overruns + report.underruns, 0);
        EXPECT_LE(link.put - link.last, c.mostDelay);
    }
}

TEST(AudioTransfer, CountsAStallOfEitherSideAndRecovers) {
    Counting link;
    const auto play = [&](int rounds) {
        for (int i = 0; i < 2 * rounds; ++i) {
            if (i % 2 == 0) link.Put(512);
            link.Get(256);
        }
    };
    play(10);
    for (int i = 0; i < 20; ++i) link.Get(256);
    EXPECT_EQ(link.last, 0) << "silence, not the old block again";
    EXPECT_EQ(link.transfer.GetReport().underruns, 1);
    play(10);
    EXPECT_NE(link.last, 0);
    for (int i = 0; i < 20; ++i) link.Put(512);
    EXPECT_GT(link.transfer.GetReport().overruns, 0);

    link.transfer.Restart(48000);
    link.Put(3000);  // longer than any block may be
    link.Get(2048);
    EXPECT_EQ(link.transfer.GetReport().mode, Mode::Direct);
    EXPECT_EQ(link.transfer.GetReport().overruns, 0);
}

// A sine obeys x[n+1] = 2 cos(w) x[n] - x[n-1]; a lost or repeated sample breaks that by a tenth of its peak.
TEST(AudioTransfer, FollowsASecondClockWithoutAStepInThePhase) {
    constexpr int kSeconds = 60, kBlock = 1024;
    constexpr double kPeak = 4e6, kStep = 2 * std::numbers::pi * 1000 / 48000;
    for (const double ppm : {100, -100}) {
        Counting link(false);
        CSteppedThread producer;
        int32_t* const row = link.block.data();
        int64_t made = 0;
        double before = 0, last = 0, worst = 0, peak = 0;
        for (int64_t played = 0; played < kSeconds * 48000; played += kBlock) {
            while (static_cast<double>(made) < static_cast<double>(played) * (1 + ppm * 1e-6)) {
                producer.Run([&] {
                    for (int i = 0; i < kBlock / 4; ++i) row[i] = std::lround(kPeak * std::sin(kStep * made++));
                    link.transfer.Put(&row, kBlock / 4);
                });
            }
            link.transfer.Get(&row, kBlock);
            peak = 0;
            for (const double sample : std::span(row, kBlock)) {
                if (played > 48000) worst = std::max(worst, std::abs(sample - 2 * std::cos(kStep) * last + before));
                before = std::exchange(last, sample);
                peak = std::max(peak, sample);
            }
        }
        EXPECT_EQ(link.transfer.GetReport().mode, Mode::Resampler);
        EXPECT_NEAR(peak, kPeak, kPeak / 100);
        EXPECT_LT(worst, kPeak / 1000) << ppm;
        RecordProperty(ppm > 0 ? "worstFast" : "worstSlow", std::to_string(worst / kPeak));
    }
}
