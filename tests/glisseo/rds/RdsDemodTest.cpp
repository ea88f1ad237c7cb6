#include <gtest/gtest.h>

#include "glisseo/rds/RdsDemod.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"
#include "support/Signals.h"

namespace {

// A station: pilot, loud stereo sound right up to 53 kHz and RDS at 2 kHz deviation.
class CStation {
public:
    CStation(int rate, double clockError) : rate_(rate) {
        StGen_SetModulatorRate(rds, rate * (1 + clockError));
        StGen_SetRdsOutputEnabled(rds, true);
        StGen_SetPsText(rds, "CORVEX", true);
        StGen_SetRtText(rds, "Evening Song", true);
        StGen_SetRtEnabled(rds, true);
        StGen_SetClockTimeEnabled(rds, true);
    }

    std::vector<int32_t> Make(int count) {
        constexpr float kFullDeviation = 8126464;
        std::vector<int32_t> composite(static_cast<size_t>(count));
        for (int32_t& sample : composite) {
            const RdsSample carriers = rds.NextSample();
            const double t = static_cast<double>(position_++) / rate_;
            const auto side = static_cast<float>(0.2 * std::sin(2 * std::numbers::pi * 14900 * t) +
                                                 0.2 * std::sin(2 * std::numbers::pi * 7000 * t));
            const float sum = 0.4f * side + side * carriers.subcarrierSine + 0.09f * carriers.pilot +
                              0.027f * carriers.carrier * carriers.baseband;
            sample = static_cast<int32_t>(kFullDeviation * sum);
        }
        return composite;
    }

    RdsGenerator rds{[this] {  // a minute lasts two seconds, so clock times come often
        time_ += static_cast<int64_t>(0.0876 * 30 * 1e7);
        return RdsWallTime{time_, 2 * 36'000'000'000LL};
    }};

private:
    int rate_;
    int64_t position_ = 0;
    int64_t time_ = platform::SystemTimeToFileTime({.year = 2026, .month = 12, .day = 31, .hour = 22, .minute = 30});
};

void Receive(CRdsDemod& demod, CStation& station, int rate, double seconds) {
    for (int i = 0; i < static_cast<int>(seconds * rate / 1000); ++i)
        demod.Process(station.Make(1000).data(), rate, 1000);
}

// Also from a station whose clock is 50 ppm off.
class RdsDemodTest : public testing::TestWithParam<std::pair<int, double>> {};

TEST_P(RdsDemodTest, ReadsAStation) {
    platform::StopTicksForTest(true);
    const auto [rate, clockError] = GetParam();
    CStation station(rate, clockError);
    CRdsDemod demod;
    platform::SystemTime time;
    EXPECT_EQ(demod.GetPs(), "");
    EXPECT_FALSE(demod.GetClockTime(time));
    Receive(demod, station, rate, 5);
    EXPECT_EQ(demod.GetPs(), " CORVEX ");
    EXPECT_EQ(demod.GetRt().substr(0, 12), "Evening Song");
    ASSERT_TRUE(demod.GetClockTime(time));
    EXPECT_EQ(time.year, 2027);
    EXPECT_EQ(time.month * 100 + time.day, 101);
    EXPECT_EQ(time.hour, 0);

    StGen_SetPsText(station.rds, "NEWNAME", true);
    Receive(demod, station, rate, 2.5);
    EXPECT_EQ(demod.GetPs(), "NEWNAME ");

    platform::SetTickOffsetForTest(1100);  // nothing came for a second
    EXPECT_EQ(demod.GetPs(), "");
    EXPECT_EQ(demod.GetRt(), "");
    EXPECT_FALSE(demod.GetClockTime(time));
    platform::SetTickOffsetForTest(0);
    platform::StopTicksForTest(false);
}

INSTANTIATE_TEST_SUITE_P(Rates, RdsDemodTest,
                         testing::Values(std::pair(192000, 0.0), std::pair(176400, 5e-5), std::pair(128000, -5e-5)));

RdsWords RadioText(int flag, int segment, const char* characters) {
    return {0xD314, static_cast<uint16_t>(0x2000 | flag << 4 | segment),
            static_cast<uint16_t>(characters[0] << 8 | characters[1]),
            static_cast<uint16_t>(characters[2] << 8 | characters[3])};
}

// With and without an end mark, and never half of one text and half of the next.
TEST(RdsTexts, RadioTextAppearsWhole) {
    CRdsTexts texts;
    const auto take = [&](int flag, int segment, const char* characters) {
        return texts.TakeGroup(RadioText(flag, segment, characters), 1);
    };
    EXPECT_FALSE(take(0, 0, "Good"));
    EXPECT_TRUE(take(0, 1, "ies\r"));
    EXPECT_STREQ(texts.Get().rt.data(), "Goodies");
    EXPECT_FALSE(take(1, 1, "cdef"));
    EXPECT_FALSE(take(1, 2, "ghij"));
    EXPECT_TRUE(take(1, 0, "Abcd"));  // begins anew
    EXPECT_STREQ(texts.Get().rt.data(), "Abcdcdefghij");
    EXPECT_FALSE(take(1, 1, "xxxx"));  // another text under the same flag
    EXPECT_FALSE(take(1, 15, "xx\r "));
    EXPECT_FALSE(texts.TakeGroup({0xD314, 0x2810, 0xD314, 0x4142}, 1));  // and one in short segments
    EXPECT_STREQ(texts.Get().rt.data(), "Abcdcdefghij");
}

TEST(RdsTexts, ZerosAreNoClockTime) {
    CRdsTexts texts;
    EXPECT_TRUE(texts.TakeGroup({0xD314, 0x4001, 0xDFB5, 0x6780}, 7));
    EXPECT_EQ(texts.Get().clockTick, 7U);
    EXPECT_EQ(texts.Get().clockTime.hour, 22);
    EXPECT_TRUE(texts.TakeGroup({0xD314, 0x4000, 0, 0}, 8));
    EXPECT_EQ(texts.Get().clockTick, 0U);
}

// Whatever a broken encoder sends stays inside the texts.
TEST(RdsTexts, TakesAnything) {
    CRdsTexts texts;
    std::minstd_rand random(1);
    const auto word = [&] { return static_cast<uint16_t>(random() >> 8); };
    for (int i = 0; i < 200000; ++i) {
        texts.TakeGroup({word(), static_cast<uint16_t>(word() & 0x6FFF), word(), word()}, 1);
        ASSERT_EQ(texts.Get().ps.back(), 0);
        ASSERT_EQ(texts.Get().rt.back(), 0);
        ASSERT_LE(texts.Get().clockTime.hour, 23);
    }
}

}  // namespace
