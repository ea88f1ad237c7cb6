#include <algorithm>
#include <cmath>
#include <deque>
#include <numbers>
#include <numeric>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/composite/MpxPowerLimiter.h"

namespace {

constexpr int kProgrammeRate = 2000, kFrames = 25,
              kBlocksPerSecond = kProgrammeRate / kFrames;  // the limiter works at any rate
constexpr int kGeneratorDelay = 100, kLateBlocks = 15;
constexpr double kZeroDbr = 0.0320889;  // a sine of 19 kHz of 75
constexpr double kCarriers = (0.09 * 0.09 + 0.04 * 0.04) / 2;
constexpr double kSilence = -200;

struct Passage {
    int seconds;
    double dbr;             // of the programme, before limiter and clipper
    double pauseShare = 0;  // of every half second, as in speech
};

struct Outcome {
    double worstMinuteDbr = -100, lastMinuteDbr = 0, shownDbr = 0;
    double largestStepDb = 0;  // of the gain, within a tenth of a second
    double lastGainDb = 0;
};

// A tone through the limiter and a generator that clips, adds pilot and RDS, and delivers late.
Outcome Play(const std::vector<Passage>& passages, const CMpxPowerLimiter::Settings& settings) {
    CMpxPowerLimiter limiter;
    limiter.Init(kProgrammeRate, kGeneratorDelay);
    std::deque<std::vector<std::complex<float>>> underWay(1, std::vector<std::complex<float>>(4 * kGeneratorDelay));
    std::vector<double> powers, gainsDb;
    Outcome outcome;
    for (const Passage& passage : passages) {
        for (int block = 0; block < passage.seconds * kBlocksPerSecond; ++block) {
            const bool isPause = block % (kBlocksPerSecond / 2) < passage.pauseShare * kBlocksPerSecond / 2;
            const double amplitude = std::sqrt(2 * kZeroDbr * std::pow(10, (isPause ? kSilence : passage.dbr) / 10));
            std::vector<int32_t> left(kFrames);
            for (int i = 0; i < kFrames; ++i) {
                left[i] = static_cast<int32_t>(0x1p23 * amplitude * std::cos(2 * std::numbers::pi * i / kFrames));
            }
            std::vector<int32_t> right = left;
            int32_t* const programme[] = {left.data(), right.data()};
            limiter.Process(programme, kFrames, settings);
            if (left[0] > 1000) gainsDb.push_back(20 * std::log10(left[0] / (0x1p23 * amplitude)));

            double power = kCarriers;
            for (const int32_t sample : left) power += std::min(std::pow(sample / 0x1p23, 2), 0.75) / kFrames;
            powers.push_back(power);
            underWay.emplace_back(4 * kFrames, static_cast<float>(std::sqrt(power)));
            if (underWay.size() <= kLateBlocks) continue;
            limiter.AddComposite(underWay.front().data(), static_cast<int>(underWay.front().size()));
            underWay.pop_front();
        }
    }
    std::partial_sum(powers.begin(), powers.end(), powers.begin());
    constexpr size_t kMinute = 60 * kBlocksPerSecond, kTenth = kBlocksPerSecond / 10;
    for (size_t end = kMinute; end < powers.size(); ++end) {
        outcome.lastMinuteDbr = 10 * std::log10((powers[end] - powers[end - kMinute]) / kMinute / kZeroDbr);
        outcome.worstMinuteDbr = std::max(outcome.worstMinuteDbr, outcome.lastMinuteDbr);
    }
    for (size_t i = kTenth; i < gainsDb.size(); ++i) {
        outcome.largestStepDb = std::max(outcome.largestStepDb, std::abs(gainsDb[i] - gainsDb[i - kTenth]));
    }
    outcome.lastGainDb = gainsDb.back();
    outcome.shownDbr = limiter.GetPowerDbr();
    return outcome;
}

TEST(MpxPowerLimiter, NoMinuteExceedsTheLimit) {
    struct Case {
        const char* name;
        double limitDbr;
        std::vector<Passage> passages;
        double largestStepDb;
    };
    const Case cases[] = {
        {"steady, a little over", 0, {{150, 3}}, 0.2},
        {"steady and clipped", 6, {{150, 15}}, 0.8},
        {"speech, music, a pause, music", 0, {{90, 3, 0.4}, {90, 7}, {60, kSilence}, {150, 7}}, 0.8},
        {"a quiet piece, then a loud one", 0, {{120, -10}, {150, 8}}, 1.2},
        {"silence, then a cruel tone", -3, {{70, kSilence}, {20, 20}, {30, -5}, {200, 20}}, 20},
    };
    for (const Case& c : cases) {
        const Outcome outcome = Play(c.passages, {.isOn = true, .limitDbr = c.limitDbr});
        EXPECT_LE(outcome.worstMinuteDbr, c.limitDbr + 0.2) << c.name;
        EXPECT_GE(outcome.lastMinuteDbr, c.limitDbr - 0.7) << c.name;
        EXPECT_LE(outcome.largestStepDb, c.largestStepDb) << c.name;
        EXPECT_NEAR(outcome.shownDbr, outcome.lastMinuteDbr, 0.05) << c.name;
    }
}

TEST(MpxPowerLimiter, LeavesAloneWhatIsBelowTheLimitAndEverythingWhenOff) {
    for (const Outcome& outcome : {Play({{70, -2}}, {.isOn = true}), Play({{70, 8}}, {.isOn = false})}) {
        EXPECT_NEAR(outcome.lastGainDb, 0, 0.001);
        EXPECT_LT(outcome.largestStepDb, 0.001);
    }
}

}  // namespace
