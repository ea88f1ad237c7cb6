#include "glisseo/dynamics/VantorWidener.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

constexpr int kWidenerRate = 48000;

// Independent mid and side signals, 10 s; returns how wide it leaves, side / mid.
double WidthAfter(const VantorWidenerSettings& settings, double width) {
    const std::vector<float> mid = signals::Noise(10 * kWidenerRate, 2000000),
                             side = signals::Noise(10 * kWidenerRate, 2000000, 12345);
    Rows rows(2);
    for (size_t i = 0; i < mid.size(); ++i) {
        const double s = side[i] * width;
        rows[0].push_back(static_cast<int32_t>(mid[i] + s));
        rows[1].push_back(static_cast<int32_t>(mid[i] - s));
    }
    CVantorWidener widener;
    widener.Init(kWidenerRate, true);
    widener.ApplySettings(settings);
    const Rows output = RunInBlocks(rows, 2, 512, [&](int32_t** in, int32_t** out, int count) {
        for (int c = 0; c < 2; ++c) std::copy_n(in[c], count, out[c]);
        widener.Process(out, count);
    });
    double sides = 0, mids = 0;
    for (size_t i = output[0].size() / 2; i < output[0].size(); ++i) {
        sides += std::pow(static_cast<double>(output[0][i]) - output[1][i], 2);
        mids += std::pow(static_cast<double>(output[0][i]) + output[1][i], 2);
    }
    return std::sqrt(sides / mids);
}

}  // namespace

TEST(VantorWidener, BringsTheWidthToItsTarget) {
    const struct {
        VantorWidenerSettings settings;
        double before, after, tolerance;
    } cases[] = {
        {{.targetWidth = -50}, 0.3, 0.5, 0.06},
        {{.targetWidth = 0}, 0.3, 0.6, 0.01},    // 6 dB more at most
        {{.targetWidth = -50}, 0.9, 0.9, 0.01},  // only widens by default
        {{.targetWidth = -50, .maxAttenuation = 12}, 0.9, 0.5, 0.06},
        {{.targetWidth = 0}, 0, 0, 0.0001},  // mono stays mono
    };
    for (const auto& each : cases)
        EXPECT_NEAR(WidthAfter(each.settings, each.before), each.after, each.tolerance)
            << each.settings.targetWidth << ", " << each.before;
}

// An operator drags "Max Gain" or "Max Gain Reduction" to 0 dB when the gain has reached that limit at its own speed.
TEST(VantorWidener, GlidesToLimitsThatHaveMoved) {
    const struct {
        VantorWidenerSettings settings;
        float side;
        double soonDb;  // the gain after half a second
    } cases[] = {{{.targetWidth = 100, .maxGain = 18}, 0.2F, 6}, {{.targetWidth = -100, .maxAttenuation = 18}, 2, -12}};
    for (const auto& each : cases) {
        CVantorWidener widener;
        widener.Init(kWidenerRate, true);
        const auto play = [&](int count) {
            const std::vector<float> tone = signals::Sine(count, 1000, kWidenerRate, 1000000);
            Rows rows(2);
            for (const float mid : tone) {
                rows[0].push_back(static_cast<int32_t>(mid * (1 + each.side)));
                rows[1].push_back(static_cast<int32_t>(mid * (1 - each.side)));
            }
            int32_t* const channels[] = {rows[0].data(), rows[1].data()};
            widener.Process(channels, count);
            return static_cast<double>(widener.GetGain()) / kUnityGain;
        };
        widener.ApplySettings(each.settings);
        EXPECT_NEAR(signals::Db(play(kWidenerRate / 2)), each.soonDb, 0.3);
        const double before = play(5 * kWidenerRate);
        EXPECT_NEAR(std::abs(signals::Db(before)), 18, 0.1);
        widener.ApplySettings({.targetWidth = each.settings.targetWidth, .maxGain = 0});
        EXPECT_NEAR(play(48) / before, 1, 0.02);
        EXPECT_NEAR(play(kWidenerRate), 1, 0.001);
    }
}
