#include <numeric>

#include <gtest/gtest.h>

#include "nfcommonlib/audio/streams/StreamBuffer.h"
#include "support/WaitUntil.h"

namespace {

constexpr int kWrittenBlock = 100;

class CStreamBufferTest : public ::testing::Test {
protected:
    void SetUp() override {
        CStreamBufferSettings settings;
        settings.sampleRate = 1000;
        settings.target = 300;
        settings.keepSpan = 5000;
        settings.channelCount = 2;
        settings.channelShifts = {0, 1};
        settings.timerDriven = false;
        ASSERT_TRUE(buffer.Configure(settings));
    }
    // A block whose samples carry their place in the stream, 1 for the first.
    void Add(int64_t number) {
        auto block = std::make_unique<CStreamBufferBlock>(kWrittenBlock, 2, std::vector<int>{0, 1});
        std::iota(block->GetChannel(0), block->GetChannel(0) + kWrittenBlock, number * kWrittenBlock + 1);
        std::iota(block->GetChannel(1), block->GetChannel(1) + 2 * kWrittenBlock, number * 2 * kWrittenBlock + 1);
        block->position = 5000 + number * kWrittenBlock;
        buffer.AddBlock(std::move(block));
    }
    // The first sample of the next piece; 0 when it isn't one unbroken run in both channels.
    int Read(int frames) {
        std::vector<int32_t> base(frames), doubled(2 * frames);
        int32_t* channels[] = {base.data(), doubled.data()};
        buffer.ReadSamples(channels, frames);
        for (int i = 0; i < frames; ++i) {
            if (base[i] != base[0] + i || doubled[2 * i + 1] != 2 * base[i]) return 0;
        }
        return base[0];
    }

    CStreamBuffer buffer;
};

}  // namespace

TEST_F(CStreamBufferTest, PlaysInOrderFromTheTargetOn) {
    Add(0);
    Add(2);
    EXPECT_TRUE(buffer.IsActive());
    Add(1);  // out of order, but in time
    EXPECT_EQ(Read(130), 1);
    Add(0);  // too late
    EXPECT_EQ(Read(130), 131);
}

TEST_F(CStreamBufferTest, NeverRepeatsAfterAnUnderrun) {
    for (int i = 0; i < 3; ++i) Add(i);
    EXPECT_EQ(Read(300), 1);
    EXPECT_EQ(Read(50), 0);
    EXPECT_FALSE(buffer.IsActive());
    Add(3);
    Add(4);
    EXPECT_FALSE(buffer.IsActive());
    EXPECT_EQ(Read(50), 0);
    Add(5);
    EXPECT_EQ(Read(50), 301);
}

TEST_F(CStreamBufferTest, JumpsWhenFarBehindAndFollowsANewTarget) {
    for (int i = 0; i < 13; ++i) Add(i);
    EXPECT_EQ(Read(50), 1);
    Add(13);  // 1250 frames behind, the limit is 1200
    EXPECT_EQ(Read(50), 1001);
    buffer.SetTarget(500);
    EXPECT_EQ(Read(50), 801);
}

TEST(StreamBuffer, SteersTheRateInSteps) {
    const struct {
        int error;
        double factor;
    } cases[] = {{500, 1.002},      {50, 1.001},       {20, 1.0005},     {5, 1.0},
                 {-30, 1 / 1.0005}, {-100, 1 / 1.001}, {-600, 1 / 1.002}};
    for (const auto& c : cases) EXPECT_DOUBLE_EQ(CStreamBuffer::ChooseRate(48000, 1000, c.error), 48000 * c.factor);
}

TEST(StreamBuffer, TimerPlaysAtTheStreamsPace) {
    constexpr int kPlayed = 9600;
    class CCollector : public CStreamBufferCallback {
    public:
        void OnStreamBlock(CStreamBuffer&, int32_t* const* channels, int frames, bool active) override {
            if (!active || last >= kPlayed) return;
            for (int i = 0; i < frames; ++i) wrong += channels[0][i] != last + i + 1;
            last += frames;
        }
        std::atomic<int> last{0}, wrong{0};
    } collector;
    CStreamBuffer buffer(&collector);
    CStreamBufferSettings settings;
    settings.target = 4800;
    settings.channelCount = 1;
    settings.outputBlockSize = 480;
    const int64_t startUs = platform::MonotonicUs();
    ASSERT_TRUE(buffer.Configure(settings));
    int next = 0;
    for (int i = 0; i < 20; ++i) {
        auto block = std::make_unique<CStreamBufferBlock>(960, 1);
        for (int k = 0; k < 960; ++k) block->GetChannel(0)[k] = ++next;
        buffer.AddBlock(std::move(block));
    }
    EXPECT_TRUE(WaitUntil([&] { return collector.last >= kPlayed; }));
    const int64_t elapsedUs = platform::MonotonicUs() - startUs;
    buffer.Stop();
    EXPECT_EQ(collector.wrong, 0);
    EXPECT_GT(elapsedUs, 180'000);  // 200 ms, less the first block and what it is faster
}
