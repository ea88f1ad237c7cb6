#include <algorithm>
#include <set>

#include <gtest/gtest.h>

#include "stereogen/clip/engine/EngineBench.h"
#include "support/AllocationCounter.h"

namespace {

using Bench = EngineBench;
using Change = void (*)(ClipCoreSettings&);

double DifferenceDb(std::span<const float> output, std::span<const float> input) {
    const auto middle = input.subspan((input.size() - output.size()) / 2, output.size());
    std::vector<float> difference(output.size());
    vec::subtract(output.data(), middle.data(), difference.data(), std::ssize(output));
    return signals::Db(signals::Rms<float>(difference) / signals::Rms(middle));
}

std::vector<float> LoudProgramme(int order = 14) {
    return Bench::Signal(order, {{60, 1.0}, {700, 0.4}}, 0.8f);
}

TEST(ChannelClipper, ClipsBassAndToneWithoutTheSidebandsOfAPlainClip) {
    std::vector<float> input = Bench::Signal(15, {{60, 1.6}, {3000, 0.4}});
    const std::vector<float> output = Bench().Run(input);
    EXPECT_NEAR(signals::Db(Bench::Peak(output)), 0, 0.3);

    for (float& sample : input) sample = std::clamp(sample, -kClipFullScale, kClipFullScale);
    EXPECT_GT(Bench::LevelDb(input, 3120), -20);
    for (const double hz : {2880, 2940, 3060, 3120}) EXPECT_LT(Bench::LevelDb(output, hz), -90) << hz;
    EXPECT_GT(Bench::LevelDb(output, 3000), Bench::LevelDb(input, 3000) + 3) << "the bass gives way to the tone";
    EXPECT_GT(Bench::LevelDb(output, 60), -3);
    EXPECT_LT(Bench::LevelDb(output, 120), -50) << "both half waves are clipped alike";
}

// The bands ring beyond the ends of the window and are clipped there, which costs the four-band clip some accuracy.
TEST(ChannelClipper, LeavesQuietProgrammeAndSilenceAlone) {
    const std::vector<float> quiet = Bench::Signal(14, {{60, 0.1}, {700, 0.05}}, 0.1f);
    EXPECT_LT(DifferenceDb(Bench().Run(quiet), quiet), -55);

    Bench bench;
    bench.core.settings.bass_protection_on = false;
    EXPECT_LT(DifferenceDb(bench.Run(quiet), quiet), -85);
    EXPECT_NEAR(bench.core.output_level_ratio(), 1, 1e-3);

    EXPECT_EQ(Bench::Peak(Bench().Run(std::vector<float>(8192))), 0);
}

struct Form {
    const char* name;
    Change change;
    int order = 12;
    bool oversample = true;
    double most_overshoot_db = 0.3;
};

// clang-format off
const Form kForms[] = {
    {"defaults", [](ClipCoreSettings&) {}},
    {"base rate", [](ClipCoreSettings&) {}, 12, false},
    {"order 11", [](ClipCoreSettings&) {}, 11},
    {"order 10", [](ClipCoreSettings&) {}, 10},
    {"order 8", [](ClipCoreSettings&) {}, 8},
    {"bands after pre-clip", [](ClipCoreSettings& s) { s.multiband_first = false; s.preclip_frame_order = 12; }},
    {"fine frames", [](ClipCoreSettings& s) { s.frame_order = 7; s.short_frame_passes = 20; s.fine_hops = false; }},
    {"simple frames", [](ClipCoreSettings& s) { s.simple_frames = true; }},
    {"short run", [](ClipCoreSettings& s) { s.extra_passes = 2; }, 12, true, 1},
    {"short run folding back", [](ClipCoreSettings& s) { s.extra_passes = 2; }, 12, false, 1},
    {"long run", [](ClipCoreSettings& s) { s.extra_passes = 16; s.mask_spreading = true; }},
    {"trials", [](ClipCoreSettings& s) { s.trial_mode = 2; s.soft_passes = 0; s.prioritize_mids = true; }},
    {"soft passes", [](ClipCoreSettings& s) { s.soft_passes = 3; s.extra_soft_passes = 2; s.crossfade_low_band = true; }},
    {"fade by energy", [](ClipCoreSettings& s) { s.prepass_fade_mode = 3; }},
    {"no high rounds", [](ClipCoreSettings& s) { s.prepass_fade_mode = 0; }},
    {"light", [](ClipCoreSettings& s) { s.light_mode = true; }},
    {"oversampled bands", [](ClipCoreSettings& s) { s.final_clip_plain = false; s.final_clip_oversampled = true; }},
    {"bass extras", [](ClipCoreSettings& s) {
        s.deep_bass_clip = s.bass_post_clip = s.mid_im_control = true;
        s.skip_midbass_lows = false;
        s.midbass_lows_passes = 2; }},
    {"two bands", [](ClipCoreSettings& s) { s.separate_bass_clip = s.skip_bass_bands = true; }},
    {"adaptive", [](ClipCoreSettings& s) { s.adaptive_clip = true; }, 12, true, 1},
};
// clang-format on

TEST(ChannelClipper, EveryFormMeetsTheCeilingStaysLoudAndKeepsTheBandLimit) {
    const std::vector<float> input = LoudProgramme(15);
    const std::vector<float> default_output = Bench().Run(input);
    for (const Form& form : kForms) {
        SCOPED_TRACE(form.name);
        Bench bench(form.order);
        form.change(bench.core.settings);
        const std::vector<float> output = bench.Run(input, form.oversample);
        EXPECT_NEAR(signals::Db(Bench::Peak(output)), 0, form.most_overshoot_db);
        EXPECT_GT(signals::Rms<float>(output), 0.45 * kClipFullScale);
        EXPECT_LT(Bench::LevelDb(output, 18000), -90);
        EXPECT_EQ(output == default_output, &form == kForms);
    }
}

TEST(ChannelClipper, ScalesTheCeilingOfEachPolarity) {
    Bench bench;
    bench.core.settings.ceiling_positive = 1.25f;
    const auto [lowest, highest] = std::ranges::minmax(bench.Run(LoudProgramme()));
    EXPECT_NEAR(highest / kClipFullScale, 1.25, 0.04);
    EXPECT_NEAR(lowest / kClipFullScale, -1, 0.04);
}

// The slots of the chain take turns at the blocks of one programme.
TEST(ChannelClipper, EnginesThatShareTheirMemoryGiveTheSamplesOfOne) {
    std::vector<float> input = LoudProgramme(15);
    for (size_t i = 0; i < input.size(); ++i) input[i] *= i % 9000 < 4000 ? 0.2f : 1.3f;
    for (const Form& form : kForms) {
        Bench alone(form.order), even(form.order), odd(form.order);
        for (Bench* bench : {&alone, &even, &odd}) form.change(bench->core.settings);
        std::vector<float> expected(alone.size), output(alone.size);
        for (int block = 0; block < 7; ++block) {
            const std::vector<float> samples = alone.Windowed(std::span(input).subspan(block * alone.size / 2));
            alone.Process(samples, expected, form.oversample, *alone.memory);
            (block % 2 ? odd : even).Process(samples, output, form.oversample, *even.memory);
            ASSERT_TRUE(output == expected) << form.name << ", block " << block;
        }
    }
}

TEST(ChannelClipper, AllocatesNothingAndRecoversFromABlockThatIsNotANumber) {
    const std::vector<float> input = LoudProgramme();
    for (const Form& form : kForms) {
        SCOPED_TRACE(form.name);
        Bench bench(form.order);
        form.change(bench.core.settings);
        std::vector<float> block = bench.Windowed(input), output(bench.size);
        const long allocations = AllocationCount();
        for (const float sample : {0.0f, NAN, INFINITY, 1e30f}) {
            block[100] = sample;
            bench.Process(block, output, form.oversample, *bench.memory);
        }
        EXPECT_EQ(AllocationCount(), allocations);
        const std::vector<float> after = bench.Run(input, form.oversample);
        EXPECT_NEAR(Bench::Peak(after), 1, 0.15);
    }
}

TEST(ChannelClipper, StopsWhereTheCompositeClipperTakesOver) {
    Bench bench;
    bench.core.settings.stop_before_passes = true;
    const std::vector<float> block = bench.Windowed(Bench::Signal(12, {{60, 2}, {1500, 0.1}}));
    std::vector<float> output(bench.size, 7);
    bench.Process(block, output, true, *bench.memory);
    EXPECT_EQ(std::ranges::count(output, 7), bench.size);
    EXPECT_TRUE(std::equal(block.begin(), block.end() - 2, bench.core.passes.pass_buffer(0)));
    EXPECT_NEAR(Bench::Peak({&bench.core.bands.bass[0], 4096}), 1, 0.15);
    EXPECT_NEAR(Bench::Peak({&bench.core.bands.mid[0], 4096}), 0.1, 0.02);
}

TEST(ChannelClipper, PreClipTurnsDownOnlyWhatExceedsFullScaleByItself) {
    for (const int frame_order : {8, 12}) {
        const auto preclipped = [&](const std::vector<float>& input, bool difference) {
            Bench bench;
            ClipCoreSettings& settings = bench.core.settings;
            settings.bass_protection_on = false;
            settings.preclip_frame_order = frame_order;
            (difference ? settings.output_difference : settings.preclip_only) = true;
            return bench.Run(input);
        };
        const std::vector<float> output = preclipped(Bench::Signal(15, {{1500, 2.5}, {9000, 0.1}}), false);
        EXPECT_LT(Bench::LevelDb(output, 1500), signals::Db(2.5) - 3) << frame_order;
        EXPECT_NEAR(Bench::LevelDb(output, 9000), -20, 0.1) << frame_order;
        EXPECT_LT(Bench::LevelDb(output, 4500), -60) << frame_order;
        EXPECT_LT(Bench::Peak(preclipped(Bench::Signal(14, {{1500, 0.8}, {2400, 0.8}}), true)), 1e-5) << frame_order;
    }
}

TEST(ChannelClipper, ShowsAnObserverTheBandsAndEveryPass) {
    struct : ClipObserver {
        void on_buffer(const ProbeRecord& record) override {
            taps.insert(record.tap);
            if (record.tap == kTapBassClamped) bass_peak = Bench::Peak({record.buffers[record.channel], 4096});
        }
        std::set<int> taps;
        float bass_peak = 0;
    } observer;
    Bench bench;
    bench.clipper.taps = {&observer, 1, &bench.core};
    bench.Run(Bench::Signal(12, {{60, 2}}));
    for (const int tap : {-1, 0, 7, 22, 37, 44, 49, 55, 65, 71}) EXPECT_TRUE(observer.taps.contains(tap)) << tap;
    for (const int tap : {-2, 8, 23, 45, 56, 72}) EXPECT_FALSE(observer.taps.contains(tap)) << tap;
    EXPECT_NEAR(observer.bass_peak, 0.95, 0.06);
}

}  // namespace
