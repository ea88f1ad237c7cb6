#include <gtest/gtest.h>

#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfcommonlib/audio/rates/SamplerateCounter.h"

namespace {

// Blocks of 10 ms at this rate, from now on for some seconds; returns the time of the last one.
int64_t Stream(CMeasureSampleRate& meter, double rate, double seconds, int64_t startUs) {
    int64_t now = startUs;
    for (int i = 1; i * 480 / rate < seconds; ++i) {
        now = startUs + static_cast<int64_t>(i * 480 * 1e6 / rate);
        meter.AddSamples(480, now);
    }
    return now;
}

}  // namespace

TEST(Averager, KeepsTheNewestAfterWarmUp) {
    CAverager averager;
    averager.SetLength(4, 2);
    EXPECT_EQ(averager.Add(1000), 0);
    EXPECT_EQ(averager.Add(1000), 0);
    for (int value : {10, 20, 30, 40}) averager.Add(value);
    EXPECT_EQ(averager.Add(50), 35);
    EXPECT_EQ(averager.GetMin(), 20);
    EXPECT_EQ(averager.GetMax(), 50);
    averager.KeepNewest(2);
    EXPECT_EQ(averager.GetAverage(), 45);
    EXPECT_EQ(averager.Add(0), 30);
}

TEST(MeasureSampleRate, FindsTheRateOfAForeignClock) {
    CMeasureSampleRate meter;
    meter.Start(48000, 48000, 1);
    EXPECT_TRUE(meter.IsSignalMissing(2));
    EXPECT_FALSE(meter.IsSignalLost(400000));
    int64_t now = Stream(meter, 48004.8, 60, 1);
    EXPECT_NEAR(meter.GetRate(now), 48004.8, 0.5);
    EXPECT_LT(meter.GetJitterMax(now), 0.2);

    now += 12500;
    meter.AddSamples(480, now);
    EXPECT_NEAR(meter.GetJitter(now), 25.0, 0.1);
    EXPECT_NEAR(meter.GetJitterMax(now), 25.0, 0.2);

    EXPECT_TRUE(meter.IsAlive(now + 99000));
    EXPECT_EQ(meter.GetRate(now + 101000), 0.0) << "ten blocks without data";
    EXPECT_TRUE(meter.IsSignalLost(now + 101000));
}

TEST(MeasureSampleRate, StartsAnewWhenTheRateJumps) {
    CMeasureSampleRate meter;
    meter.Start(48000, 0, 1);
    int64_t now = Stream(meter, 48000, 20, 1);
    EXPECT_FALSE(meter.GetMeasurement().TakeRateChanged());
    now = Stream(meter, 44100, 10, now);
    EXPECT_TRUE(meter.GetMeasurement().TakeRateChanged());
    EXPECT_NEAR(meter.GetRate(now), 44100, 5);
}

TEST(SamplerateCounter, AveragesIntervals) {
    CMeasureSamplerate counter;
    counter.Start(1000, 4, 0);
    counter.ResetTimer();  // the test ends the intervals
    for (int samples : {48000, 48004}) {
        counter.AddSamples(samples);
        counter.OnTimer(nullptr);
    }
    EXPECT_EQ(counter.GetRate(), 48002);
}
