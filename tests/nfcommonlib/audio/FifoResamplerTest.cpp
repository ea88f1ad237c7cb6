#include <numbers>
#include <thread>

#include <gtest/gtest.h>

#include "nfcommonlib/audio/resamplers/FifoResampler.h"
#include "nfcommonlib/net/RawPeer.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "support/SineAnalysis.h"

namespace {

constexpr int kBlock = 480;

// The last part of two seconds of tone at 48 kHz, at the output rate, as floats.
std::vector<double> Resample(int quality, double outputRate, double toneHz, SampleType feed, double fullScale) {
    CFifoResamplerSettings settings;
    settings.adaptive = false;
    settings.quality = quality;
    settings.channels = 1;
    settings.inputRate = 48000;
    settings.outputRate = outputRate;
    settings.blockSize = kBlock;
    settings.targetLatency = 4 * kBlock;
    CFifoResampler resampler;
    resampler.Init(settings);
    const int outFrames = static_cast<int>(kBlock * outputRate / 48000);
    std::vector<int32_t> block(kBlock);
    std::vector<float> out(outFrames);
    const void* in[] = {block.data()};
    void* outs[] = {out.data()};
    std::vector<double> result;
    for (int first = 0; first < 96000; first += kBlock) {
        for (int i = 0; i < kBlock; ++i) {
            const double angle = 2.0 * std::numbers::pi * std::fmod(toneHz / 48000.0 * (first + i), 1.0);
            block[i] = static_cast<int32_t>(std::lround(std::sin(angle) * fullScale));
        }
        resampler.Put(in, kBlock, feed);
        resampler.Get(outs, outFrames, SampleType::Float32);
        if (first > 48000) result.insert(result.end(), out.begin(), out.end());
    }
    EXPECT_EQ(resampler.GetUnderruns(), 0);
    return result;
}

struct LoopResult {
    double meanRatio = 0.0;  // after the first five minutes
    int lowestFill = INT32_MAX, highestFill = 0;
    int underruns = 0, overruns = 0;
};

// Two devices whose clocks differ: the producer's runs fast by this much.
LoopResult RunLoop(double offsetPpm, int seconds) {
    CFifoResamplerSettings settings;
    settings.channels = 1;
    settings.quality = -2;
    settings.inputRate = settings.outputRate = 48000;
    settings.blockSize = 2048;
    CFifoResampler resampler;
    resampler.Init(settings);
    std::vector<int32_t> block(2048), out(1024);
    const int32_t* in[] = {block.data()};
    int32_t* outs[] = {out.data()};

    LoopResult result;
    int64_t puts = 0, gets = 0, measured = 0;
    const double putSeconds = 2048 / (48000 * (1 + offsetPpm * 1e-6)), getSeconds = 1024 / 48000.0;
    for (double now = 0; now < seconds;) {
        const double nextPut = puts * putSeconds, nextGet = (gets + 0.37) * getSeconds;
        now = std::min(nextPut, nextGet);
        if (nextPut <= nextGet) {
            resampler.PutSamples(in, 2048);
            ++puts;
            continue;
        }
        resampler.GetSamples(outs, 1024);
        ++gets;
        if (now < 300) continue;
        result.meanRatio += resampler.GetRatio();
        ++measured;
        result.lowestFill = std::min(result.lowestFill, resampler.GetMarginLow());
        result.highestFill = std::max(result.highestFill, 2 * 4096 - resampler.GetMarginHigh());
    }
    result.meanRatio /= measured;
    result.underruns = resampler.GetUnderruns();
    result.overruns = resampler.GetOverruns();
    return result;
}

void CheckLoop(std::initializer_list<double> offsetsPpm, int seconds, double ratioTolerance) {
    for (const double ppm : offsetsPpm) {
        const LoopResult result = RunLoop(ppm, seconds);
        SCOPED_TRACE(::testing::Message() << ppm << " ppm: ratio " << result.meanRatio << ", fill " << result.lowestFill
                                          << " to " << result.highestFill);
        EXPECT_EQ(result.underruns, 0);
        EXPECT_EQ(result.overruns, 0);
        EXPECT_NEAR(result.meanRatio, 1 / (1 + ppm * 1e-6), ratioTolerance);
        // The target, less half a read and the swing of the blocks.
        EXPECT_GE(result.lowestFill, 1700);
        EXPECT_LE(result.highestFill, 5200 + 1024);
    }
}

}  // namespace

TEST(FifoResampler, PassBandAndImages) {
    const struct {
        int quality;
        double toneHz, levelDb, toleranceDb, imageBelowDb;
    } cases[] = {
        {-1, 15000, 0.0, 0.01, -85},
        {-1, 18000, -0.15, 0.05, -80},
        {0, 20000, -0.26, 0.05, -50},
        {2, 20000, 0.0, 0.01, -94.5},
    };
    for (const auto& c : cases) {
        auto signal = Resample(c.quality, 192000, c.toneHz, SampleType::Int24In32, 8388607);
        EXPECT_NEAR(ToDb(TakeOutTone(signal, c.toneHz / 192000)), c.levelDb, c.toleranceDb) << c.quality;
        EXPECT_LT(ToDb(TakeOutTone(signal, (48000 - c.toneHz) / 192000)), c.imageBelowDb) << c.quality;
    }
}

TEST(FifoResampler, NoiseStaysBelowTheStepsOfTheFeed) {
    const struct {
        SampleType feed;
        double fullScale, noiseBelowDb;
    } cases[] = {{SampleType::Int24In32, 8388607, -130}, {SampleType::Int16In32, 32767, -98}};
    for (const auto& c : cases) {
        auto signal = Resample(2, 96000, 997, c.feed, c.fullScale);
        TakeOutTone(signal, 997 / 96000.0);
        TakeOutTone(signal, 47003 / 96000.0);  // the image
        EXPECT_LT(ToDb(Rms(signal)), c.noiseBelowDb);
    }
}

TEST(FifoResampler, FollowsForeignClock) {
    CheckLoop({200.0, -50.0}, 1200, 3e-5);
}

// By hand: an hour of each clock takes some ten seconds in all.
TEST(FifoResampler, DISABLED_FollowsForeignClockForAnHour) {
    CheckLoop({0.0, 50.0, -50.0, 200.0, -200.0, 400.0}, 3600, 1e-5);
}

TEST(FifoResampler, FixedEqualRatesPassUnchangedAndPrimeAgainAfterAnUnderrun) {
    CFifoResamplerSettings settings;
    settings.adaptive = false;
    settings.inputRate = settings.outputRate = 48000;
    settings.targetLatency = 1000;
    settings.blockSize = 256;
    CFifoResampler resampler;
    resampler.Init(settings);
    std::vector<int32_t> in(500), out(500), other(500);
    const int32_t* ins[] = {in.data(), nullptr};
    int32_t* outs[] = {out.data(), other.data()};
    int next = 0, expected = 0;
    const auto put = [&] {
        for (int32_t& sample : in) sample = ++next * 7;
        resampler.PutSamples(ins, 500);
    };
    const auto isSilent = [&] {
        resampler.GetSamples(outs, 500);
        return out == std::vector<int32_t>(500);
    };
    EXPECT_TRUE(isSilent());
    put();
    EXPECT_TRUE(isSilent());
    for (int i = 0; i < 20; ++i) {
        put();
        resampler.GetSamples(outs, 500);
        for (int32_t sample : out) ASSERT_EQ(sample, ++expected * 7);
        ASSERT_EQ(other, std::vector<int32_t>(500));
    }
    resampler.GetSamples(outs, 500);
    EXPECT_EQ(out[499], next * 7);
    EXPECT_TRUE(isSilent());
    EXPECT_EQ(resampler.GetUnderruns(), 1);
    put();
    EXPECT_TRUE(isSilent());
    EXPECT_EQ(resampler.GetUnderruns(), 1);
    put();
    EXPECT_FALSE(isSilent());

    for (int i = 0; i < 12; ++i) put();
    EXPECT_GT(resampler.GetOverruns(), 0);
    CStringAbbr text;
    resampler.GetStatusText(text);
    EXPECT_NE(text.Get(0).find("%, 1 underruns, "), std::string::npos) << text.Get(0);
    resampler.SetTargetLatency(20000);
    EXPECT_EQ(resampler.GetTargetLatency(), 10813);
}

TEST(FifoResampler, ShowsOnAConsoleHowItSteers) {
    CFifoResamplerSettings settings;
    settings.name = "Link";
    settings.console = true;
    settings.channels = 1;
    CFifoResampler resampler;
    resampler.Init(settings);
    const auto consoles = GetTcpConsoleList();
    ASSERT_EQ(consoles.size(), 1u);
    EXPECT_EQ(consoles[0].title, "FifoResampler_Link");
    CRawPeer peer(consoles[0].port);
    const int32_t* const silence[] = {nullptr};
    resampler.PutSamples(silence, 1000);
    const std::string line = "P=1.00000 A=1.08844\r\n";
    EXPECT_TRUE(peer.ReceiveUntil(line).ends_with(line));
    resampler.FreeAll();
    EXPECT_TRUE(GetTcpConsoleList().empty());
}

// The sides run as fast as they can, so shortages are part of it; the stream must come back after every change.
TEST(FifoResampler, SurvivesChangesWhileBothSidesRun) {
    CFifoResamplerSettings settings;
    settings.channels = 1;
    settings.targetLatency = 2000;
    settings.blockSize = kBlock;
    CFifoResampler resampler;
    resampler.Init(settings);
    std::atomic<bool> stop{false};
    std::atomic<int> soundingBlocks{0};
    std::thread producer([&] {
        const std::vector<int32_t> block(kBlock, 1 << 20);
        const int32_t* in[] = {block.data()};
        while (!stop) {
            resampler.PutSamples(in, kBlock);
            std::this_thread::yield();
        }
    });
    std::thread consumer([&] {
        std::vector<int32_t> block(kBlock);
        int32_t* out[] = {block.data()};
        while (!stop) {
            resampler.GetSamples(out, kBlock);
            soundingBlocks += std::abs(block[kBlock / 2] - (1 << 20)) < 100;
            std::this_thread::yield();
        }
    });
    for (int change = 0; change < 20; ++change) {
        resampler.SetRates(change % 2 ? 48000 : 32000, change % 3 ? 44100 : 96000);
        resampler.SetTargetLatency(1000 + 100 * change);
        soundingBlocks = 0;
        EXPECT_TRUE(WaitUntil([&] { return soundingBlocks >= 5; })) << change;
        EXPECT_GT(resampler.GetRatio(), 0.0);
    }
    stop = true;
    producer.join();
    consumer.join();
}
