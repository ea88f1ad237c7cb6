#include "glisseo/dynamics/BassClipper.h"
#include "glisseo/dynamics/SoftClipper.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

constexpr int kClipperRate = 48000;
constexpr int32_t kLevel = 4000000;

std::vector<int32_t> LoudBass() {
    return signals::ToInt(signals::Sine(kClipperRate, 50, kClipperRate, 2.0 * kLevel));
}

double HarmonicDb(const std::vector<int32_t>& signal, int harmonic) {
    const std::span lastSecond = std::span(signal).last(kClipperRate / 2);
    const auto level = [&](int n) { return std::abs(signals::ResponseAt(lastSecond, 50.0 * n, kClipperRate)); };
    return signals::Db(level(harmonic) / level(1));
}

}  // namespace

TEST(BassClipper, ClipsWithoutHighHarmonics) {
    std::vector<int32_t> signal = LoudBass();
    CBassClipper clipper(512);
    clipper.SetMode(kClipperRate, kLevel, 1);
    clipper.Process(signal.data(), nullptr, signal.data(), nullptr, kClipperRate);
    const auto settled = std::span(signal).last(kClipperRate / 2);
    EXPECT_NEAR(signals::Db(*std::max_element(settled.begin(), settled.end()) / double{kLevel}), 0.7, 0.1);
    EXPECT_NEAR(HarmonicDb(signal, 3), -16, 1);  // hard clipping: -13
    EXPECT_NEAR(HarmonicDb(signal, 5), -35, 1);  // -27
    EXPECT_NEAR(HarmonicDb(signal, 7), -48, 1);  // -36
}

TEST(BassClipper, SoundsTheSameInAnyBlocksAndDelaysBothSignalsAlike) {
    const std::vector<int32_t> side = signals::ToInt(signals::Noise(kClipperRate, 1000000));
    const struct { int kind, delay; } cases[] = {{0, 0}, {1, 77}, {2, 57}, {3, 31}};
    for (const auto& each : cases) {
        const auto make = [&each] {
            auto clipper = std::make_shared<CBassClipper>(128);
            clipper->SetMode(kClipperRate, kLevel, each.kind);
            EXPECT_EQ(clipper->GetDelay(), each.delay);
            return [clipper](int32_t** in, int32_t** out, int count) {
                clipper->Process(in[0], in[1], out[0], out[1], count);
            };
        };
        ExpectSameInAnyBlocks({LoudBass(), side}, 2, make);
        const Rows output = RunInBlocks({side, side}, 2, 480, make());  // never reaches the level
        EXPECT_TRUE(std::equal(side.begin(), side.end() - each.delay, output[0].begin() + each.delay));
        EXPECT_EQ(output[0], output[1]);
    }
}

TEST(BassClipper, StartsWithoutOldSound) {
    std::vector<int32_t> signal = LoudBass();
    CBassClipper clipper(kClipperRate);
    clipper.SetMode(kClipperRate, kLevel, 1);
    clipper.Process(signal.data(), nullptr, signal.data(), nullptr, kClipperRate - 240);
    clipper.SetMode(kClipperRate, kLevel, 0);
    std::vector<int32_t> silence(200);
    clipper.Process(silence.data(), nullptr, silence.data(), nullptr, 200);
    clipper.SetMode(kClipperRate, kLevel, 1);
    clipper.Process(silence.data(), nullptr, silence.data(), nullptr, 200);
    EXPECT_EQ(silence, std::vector<int32_t>(200));
}

TEST(SoftClipper, BendsAboveTheKnee) {
    std::vector<int32_t> samples = {0, 16000, -16000, 16001, 1000000, -1000000, INT32_MAX, INT32_MIN};
    CSoftClipper().Process(samples.data(), static_cast<int>(samples.size()));
    EXPECT_EQ(samples, (std::vector<int32_t>{0, 16000, -16000, 16033, 46209, -46209, 47148, -47148}));
}
