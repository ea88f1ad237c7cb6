#include <thread>

#include <gtest/gtest.h>

#include "nfcommonlib/audio/MeterDelayManager.h"

namespace {

struct Peak {
    int32_t ringPosition, blocks;
    int32_t number, peak;
};

class CPeakRing : public CMeterDelayManager<Peak> {
public:
    explicit CPeakRing(int size) { SetSize(size); }
    void PushNumbers(int from, int to) {
        for (int i = from; i <= to; ++i) Push({0, 0, i, i % 100 == 7 ? 1000 + i : 0});
    }
    Peak Get(int delay, int reader = -1) {
        Peak out{};
        Read(out, delay, reader);
        return out;
    }

protected:
    void Merge(const Peak& record, Peak& into) override { into.peak = std::max(into.peak, record.peak); }
    void Clear(Peak& record) override { record = {0, 0, -1, -1}; }
};

TEST(MeterDelayManager, GivesTheRecordOfAnEarlierBlock) {
    CPeakRing ring(10);
    EXPECT_EQ(ring.Get(1).number, -1);
    EXPECT_FALSE(ring.HasData());
    ring.PushNumbers(1, 25);
    EXPECT_TRUE(ring.HasData());
    ring.SetDefaultDelay(4);
    const int cases[][2] = {{0, 25}, {1, 25}, {2, 24}, {9, 17}, {-1, 22}, {5000, 17}};  // never beyond the ring
    for (const auto& [delay, number] : cases) EXPECT_EQ(ring.Get(delay).number, number) << delay;
    EXPECT_EQ(ring.Get(1).blocks, 1);
    ring.ResetRecords();
    EXPECT_EQ(ring.Get(1).number, -1);
}

TEST(MeterDelayManager, ASlowReaderMissesNoPeak) {
    CPeakRing ring(500);
    ring.PushNumbers(1, 90);
    EXPECT_EQ(ring.Get(1, 0).peak, 1007);
    EXPECT_EQ(ring.Get(1, 0).peak, 0);  // seen already
    ring.PushNumbers(91, 480);
    EXPECT_EQ(ring.Get(1, 0).peak, 1407);
    ring.PushNumbers(481, 530);  // over the end of the ring
    const Peak merged = ring.Get(10, 0);
    EXPECT_EQ(merged.peak, 1507);
    EXPECT_EQ(merged.number, 521);
    EXPECT_EQ(merged.ringPosition, 30);
    ring.PushNumbers(531, 1430);  // away for more than is merged
    EXPECT_EQ(ring.Get(12, 0).peak, 1000 + 1407);
}

struct Stamped {
    uint32_t timeStamp;
    float value;
};

class CStampedRing : public CMeterDelayManager<Stamped> {
public:
    bool interpolate = true;

protected:
    bool WantsInterpolation() const override { return interpolate; }
    void Interpolate(const Stamped& earlier, const Stamped& later, float weight, Stamped& out) override {
        out.value = earlier.value + weight * (later.value - earlier.value);
    }
};

// Also where the tick count wraps.
TEST(MeterDelayManager, GivesTheRecordOfAMoment) {
    CStampedRing ring;
    ring.SetSize(20);
    for (uint32_t i = 0; i < 30; ++i) ring.Push({i * 20 - 500, static_cast<float>(i)});
    Stamped out{};
    ASSERT_TRUE(ring.GetDelayed(out, 25U * 20 - 500, 1));
    EXPECT_FLOAT_EQ(out.value, 25);
    ASSERT_TRUE(ring.GetDelayed(out, 22U * 20 - 500 + 5, 1));
    EXPECT_FLOAT_EQ(out.value, 22.25);
    EXPECT_FALSE(ring.GetDelayed(out, 29U * 20 - 500 + 1, 1));  // not there yet
    EXPECT_FALSE(ring.GetDelayed(out, 5U * 20 - 500, 1));       // gone
    ring.interpolate = false;
    ASSERT_TRUE(ring.GetDelayed(out, 22U * 20 - 500 + 5, 1));
    EXPECT_FLOAT_EQ(out.value, 23);
}

TEST(MeterDelayManager, ReadersRunBesideTheAudioThread) {
    CPeakRing ring(100);
    std::thread audio([&] { ring.PushNumbers(1, 20000); });
    for (int last = -1; last < 20000;) {
        const Peak record = ring.Get(1, 3);
        ASSERT_GE(record.number, last);
        last = record.number;
    }
    audio.join();
}

}  // namespace
