#include <gtest/gtest.h>

#include "glisseo/crossovers/UtilityCrossover1.h"
#include "glisseo/crossovers/XoverPl.h"
#include "support/Signals.h"

namespace {

using namespace signals;

// Doubles the input, and expects it in whole blocks.
class COwner : public CXover_Callback {
public:
    int OnXover(const CXover_CallbackRecord& record) override {
        if (record.kind == CXover_CallbackRecord::kLatency) return 1024;
        EXPECT_EQ(record.count, 1024);
        for (int i = 0; i < record.count; ++i) record.samples[i] *= 2;
        return 0;
    }
};

template <class Crossover>
std::vector<std::vector<int32_t>> Split(Crossover& crossover, const std::vector<int32_t>& input, int callLength) {
    std::vector<std::vector<int32_t>> bands(CXoverTemplate::kMaxBands, std::vector<int32_t>(input.size()));
    for (size_t start = 0; start < input.size(); start += static_cast<size_t>(callLength)) {
        std::array<int32_t*, CXoverTemplate::kMaxBands> pointers;
        for (size_t i = 0; i < pointers.size(); ++i) pointers[i] = bands[i].data() + start;
        crossover.ProcessInt(input.data() + start, pointers.data(),
                             std::min(callLength, static_cast<int>(input.size() - start)));
    }
    return bands;
}

TEST(XoverPl, BandsAddUpToTheDelayedInput) {
    const std::vector<int32_t> input = ToInt(Noise(10000, 4e6f));
    CXover_PL_Core crossover;
    crossover.Init(2048);
    for (int count = 2; count <= 7; ++count) {
        for (const int rate : {48000, 96000}) {
            SCOPED_TRACE(testing::Message() << count << " bands at " << rate);
            crossover.SetBands(count, rate);
            crossover.NotifyCallback(0);
            ASSERT_EQ(crossover.GetLatency(), 1536);
            const auto bands = Split(crossover, input, 480);
            for (size_t i = 0; i < input.size(); ++i) {
                int64_t sum = 0;
                for (const auto& band : bands) sum += band[i];
                ASSERT_NEAR(sum, i < 1536 ? 0 : input[i - 1536], 2) << i;
            }
        }
    }
}

TEST(XoverPl, SplitsAtItsEdgesWhatTheOwnerMadeOfTheInput) {
    COwner owner;
    CXover_PL crossover;
    crossover.Init(2048);
    crossover.SetCallback(&owner, 1, 0);
    crossover.SetBands(4, 48000);
    crossover.SetBandGain(2, 0.5);
    EXPECT_EQ(crossover.GetLatency(), 2048);
    const auto bands = Split(crossover, ToInt(Sine(20000, 1000, 48000, 1e6)), 333);
    const auto level = [&](size_t band) { return Rms(std::span<const int32_t>(bands[band]).last(9600)) / 1e6; };
    EXPECT_NEAR(level(2), std::sqrt(0.5), 0.01);
    for (const size_t band : {0, 1, 3}) EXPECT_LT(level(band), 0.002) << band;
}

TEST(UtilityCrossover1, BothBandsAreFlatTogether) {
    CUtilityCrossover1 crossover;
    crossover.SetBlockLength(512);
    crossover.SetRate(48000, 2);
    std::vector<int32_t> impulse(48000);
    impulse[0] = 1 << 30;
    auto bands = Split(crossover, impulse, 480);
    EXPECT_NEAR(Db(std::abs(ResponseAt(std::span<const int32_t>(bands[0]), 120, 48000)) / impulse[0]), -6.02, 0.05);
    EXPECT_NEAR(Db(std::abs(ResponseAt(std::span<const int32_t>(bands[0]), 480, 48000)) / impulse[0]), -48.2, 0.5);
    for (size_t i = 0; i < impulse.size(); ++i) bands[0][i] += bands[1][i];
    for (const double frequency : {20.0, 80.0, 120.0, 200.0, 1000.0, 15000.0})
        EXPECT_NEAR(Db(std::abs(ResponseAt(std::span<const int32_t>(bands[0]), frequency, 48000)) / impulse[0]), 0, 0.1)
            << frequency;
}

}  // namespace
