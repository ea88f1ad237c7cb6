#include "glisseo/dynamics/NewNatl.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

constexpr int32_t kThreshold = 32700 * 256;

CNewNatl MakeLimiter(int delay, int lookahead) {
    CNewNatl limiter;
    limiter.ConfigureForLookahead(delay, CNewNatl::LookaheadTable(lookahead, false));
    limiter.SetThreshold(kThreshold);
    limiter.SetReleaseShifts(6, 8);
    return limiter;
}

// A sine burst, noise and single peaks, up to 12 dB over the threshold.
std::vector<int32_t> LoudSignal() {
    constexpr float kPeak = 4.0f * kThreshold;
    std::vector<int32_t> signal = signals::ToInt(signals::Sine(9600, 440, 48000, kPeak));
    const std::vector<int32_t> noise = signals::ToInt(signals::Noise(9600, kPeak));
    signal.insert(signal.end(), noise.begin(), noise.end());
    signal.resize(40000);
    for (size_t i = 20000; i < signal.size(); i += 1777)
        signal[i] = static_cast<int32_t>(kPeak * static_cast<float>(i) / 40000) * (i % 2 ? 1 : -1);
    return signal;
}

}  // namespace

TEST(NewNatl, HoldsTheThreshold) {
    for (const int lookahead : {25, 36, 48, 60, 96, 192}) {
        CNewNatl limiter = MakeLimiter(lookahead, lookahead);
        std::vector<int32_t> signal = LoudSignal();
        limiter.Process(signal.data(), signal.data(), static_cast<int>(signal.size()));
        double peak = 0;
        for (const int32_t sample : signal) peak = std::max(peak, std::abs(static_cast<double>(sample)));
        const double overDb = signals::Db(peak / kThreshold);
        // What the smoothing still lacks when a peak of 12 dB arrives.
        EXPECT_LT(overDb, lookahead <= 96 ? 0.13 : 0.21) << lookahead;
        EXPECT_GT(overDb, -0.5) << lookahead;
        EXPECT_LT(limiter.minimumGain, kUnityGain / 3);
    }
}

TEST(NewNatl, SoundsTheSameInAnyBlocks) {
    for (const int lookahead : {96, 36})
        ExpectSameInAnyBlocks({LoudSignal()}, 1, [lookahead] {
            return [limiter = MakeLimiter(96, lookahead)](int32_t** in, int32_t** out, int count) mutable {
                limiter.Process(in[0], out[0], count);
            };
        });
}

TEST(NewNatl, OnlyDelaysWhatIsBelowTheThreshold) {
    const std::vector<int32_t> quiet = signals::ToInt(signals::Noise(5000, kThreshold));
    std::vector<int32_t> expected(quiet.size());
    std::copy(quiet.begin(), quiet.end() - 96, expected.begin() + 96);

    std::vector<int32_t> output(quiet.size());
    const int count = static_cast<int>(quiet.size());
    CNewNatl limiter = MakeLimiter(96, 60);
    limiter.Process(quiet.data(), output.data(), count);
    EXPECT_EQ(output, expected);

    limiter = MakeLimiter(96, 60);
    limiter.SetThreshold(10);
    limiter.SetBypass(true);
    limiter.Process(quiet.data(), output.data(), count);
    EXPECT_EQ(output, expected);

    // Both ways of running it share one history, also for blocks that are shorter than the delay.
    limiter = MakeLimiter(96, 60);
    for (int done = 0; done < count; done += 50) {
        const auto process = done % 100 ? &CNewNatl::Process : &CNewNatl::DelayOnly;
        (limiter.*process)(quiet.data() + done, output.data() + done, 50);
    }
    EXPECT_EQ(output, expected);
}

// With nothing to hold down it works no more, and the next peak finds it as if it had never rested.
TEST(NewNatl, RestsWithoutATrace) {
    std::vector<int32_t> signal = LoudSignal();
    const std::vector<int32_t> quiet = signals::ToInt(signals::Noise(200001, kThreshold / 2)), loud = signal;
    signal.insert(signal.end(), quiet.begin(), quiet.end());
    signal.insert(signal.end(), loud.begin(), loud.end());
    for (const auto& [lookahead, expected] : {std::pair(25, 1647194211U), std::pair(96, 1405943125U)}) {
        CNewNatl limiter = MakeLimiter(96, lookahead);
        std::vector<int32_t> output(signal.size());
        limiter.Process(signal.data(), output.data(), static_cast<int>(signal.size()));
        uint32_t checksum = 0;
        for (const int32_t sample : output) checksum = checksum * 31 + static_cast<uint32_t>(sample);
        EXPECT_EQ(checksum, expected) << lookahead << ": not what a limiter gives that never rests";
    }
}
