#include <memory>

#include "stereogen/clip/ClipBench.h"
#include "stereogen/idle/clip/IdleClip.h"
#include "support/Signals.h"

namespace {

struct IdleBench : ClipBench {
    IdleBench() {
        clip.stereo_limit = clip.mode_enable = clip.full_passes = true;
        clip.top_frequency = 16400;
        clip.blend = 0.09f;
    }

    void Process() override {
        clip.multicore_process({record, memory, composite ? &encoder : nullptr, assistant.get()}, rows.data());
    }

    void UseAssistant() {
        assistant = std::make_unique<FrameworkWorkerRecord>();
        assistant->start_thread();
    }

    // Of the left channel in the middle half of the block; 1 is full scale.
    double ChannelPeak() const {
        double peak = 0;
        for (int i = kSize / 4; i < 3 * kSize / 4; ++i) {
            peak = std::max<double>(peak, std::abs(rows[i]) / masks.window[i]);
        }
        return peak / 32768;
    }

    IdleClip clip{settings};
    std::unique_ptr<FrameworkWorkerRecord> assistant;
    bool composite = true;
};

struct IdleForm {
    const char* name;
    void (*set_up)(IdleBench&);
    double peak = 1.025;  // that is left to the peak limiter
};

const IdleForm kIdleForms[] = {
    {"usual", [](IdleBench&) {}},
    {"halves", [](IdleBench& b) { b.UseAssistant(); }},
    {"no_rf_mask", [](IdleBench& b) { b.encoder.settings.mask_on = b.clip.stereo_limit = false; }},
    {"long_rf_frames", [](IdleBench& b) { b.settings.short_mask = false, b.settings.fine_frames = true; }},
    {"no_bands", [](IdleBench& b) { b.settings.bass_protection_on = false; }},
    {"bands_last", [](IdleBench& b) { b.settings.multiband_first = false, b.settings.prioritize_mids = true; }},
    {"composite_only", [](IdleBench& b) { b.settings.composite_only = b.settings.mid_im_control = true; }},
    {"composite_only_in_halves",
     [](IdleBench& b) {
         b.UseAssistant();
         b.settings.composite_only = b.settings.final_clip_oversampled = true;
         b.settings.bass_post_clip = true;
         b.settings.prepass_fade_mode = 2;
         b.settings.allow_quadrature = 0.3f;
     }},
    {"low_band_trials",
     [](IdleBench& b) { b.settings.soft_passes = 0, b.settings.trial_first = b.settings.trial_first_full = true; }},
    {"compensating", [](IdleBench& b) { b.settings.use_weights = false, b.settings.preclip_frame_order = 12; }, 1.04},
    {"short_run_at_8x",
     [](IdleBench& b) {
         b.encoder.settings.mask_on = b.clip.stereo_limit = false;
         b.settings.iterations = 6;
     }},
    {"reduced", [](IdleBench& b) { b.clip.reduced = true; }, 1.04},
};

void PrintTo(const IdleForm& form, std::ostream* out) {
    *out << form.name;
}

class IdleClipForms : public testing::TestWithParam<IdleForm> {};

TEST_P(IdleClipForms, HoldTheCompositeOfLoudProgrammeAndSpareQuietOne) {
    const auto bench = std::make_unique<IdleBench>();
    GetParam().set_up(*bench);
    for (int block = 0; block < 3; ++block) {
        const auto before = bench->RunDense(2.5);
        EXPECT_LT(bench->CompositePeak(bench->settings.allow_quadrature > 0), GetParam().peak) << block;
        EXPECT_GT(bench->LevelDb(before), -2.5) << block;
    }
    const auto before = bench->RunDense(0.3);
    EXPECT_LT(bench->LevelDb(before, true), -50);
}

INSTANTIATE_TEST_SUITE_P(All, IdleClipForms, testing::ValuesIn(kIdleForms));

struct RunningBench : ClipBench {
    void Process() override { clip.multicore_process({record, memory, encoder}, rows.data()); }

    Clip clip{settings};
};

// So what is switched on one day begins at the sound that the clipper had.
TEST(IdleClip, GivesTheSamplesOfTheClipperThatRunsWhileNothingIsSwitchedOn) {
    const auto idle = std::make_unique<IdleBench>();
    const auto running = std::make_unique<RunningBench>();
    running->clip.top_frequency = idle->clip.top_frequency;
    idle->clip.blend = 0.01f * idle->encoder.settings.pilot_level;
    for (int block = 0; block < 3; ++block) {
        idle->clip.full_passes = block > 0;
        idle->clip.pre_emphasis = running->clip.pre_emphasis =
            block > 0 ? EmphasisSettings::k50us : EmphasisSettings::kNone;
        for (ClipBench* bench : std::initializer_list<ClipBench*>{idle.get(), running.get()}) {
            bench->settings.soft_passes = 3;
            bench->settings.clip_level = 0.8f;
            bench->settings.prioritize_mids = true;
            bench->settings.allow_quadrature = 0.3f;
            bench->settings.bass_protection_on = block < 2;
            bench->RunDense(2.5);
        }
        EXPECT_TRUE(idle->Copy() == running->Copy()) << block;
    }
}

TEST(IdleClip, HoldsTheChannelsThemselvesWhenAskedTo) {
    const auto channel_peak = [](auto set_up) {
        const auto bench = std::make_unique<IdleBench>();
        set_up(*bench);
        bench->RunDense(2.5);
        return bench->ChannelPeak();
    };
    EXPECT_LT(channel_peak([](IdleBench& b) { b.composite = b.clip.stereo_limit = false; }), 1.03);
    EXPECT_LT(channel_peak([](IdleBench& b) { b.settings.band_limit_at_4x = 1, b.settings.clip_level_4x = 0.7f; }),
              0.75);
}

TEST(IdleClip, WithoutCompositeAllowsLessDifferenceBesideALoudSum) {
    for (const auto& [difference, kept] : {std::pair{0.1, 0.1}, {0.4, 0.31}}) {
        const auto bench = std::make_unique<IdleBench>();
        bench->composite = false;
        const auto sum = ClipBench::Sine(1200, 0.55), side = ClipBench::Sine(4800, difference);
        bench->Run([&](double t) { return sum(t) + side(t); }, [&](double t) { return sum(t) - side(t); });
        const std::span<const float> left(bench->rows.data(), ClipBench::kSize);
        const double scale = 32768 * bench->masks.window_sum / ClipBench::kSize;
        EXPECT_NEAR(std::abs(signals::Line(left, 1200, ClipBench::kRate)) / scale, 0.55, 0.01);
        EXPECT_NEAR(std::abs(signals::Line(left, 4800, ClipBench::kRate)) / scale, kept, 0.03);
    }

    // Opposed channels may reach 80 %. The rounds bring all peaks of this programme under that by themselves.
    const auto bench = std::make_unique<IdleBench>();
    bench->composite = false;
    bench->Run([](double t) { return 1.2 * DenseProgramme(t, 0); },
               [](double t) { return -1.2 * DenseProgramme(t, 0); });
    EXPECT_LT(bench->ChannelPeak(), 0.82);
}

TEST(IdleClip, LetsThePreClipBeListenedTo) {
    const auto tone = ClipBench::Sine(1200, 3);
    std::vector<float> heard[2];
    for (const bool difference : {false, true}) {
        const auto bench = std::make_unique<IdleBench>();
        bench->settings.bass_protection_on = false;
        bench->settings.composite_only = bench->settings.preclip_only = true;
        bench->settings.output_difference = difference;
        const auto before = bench->Run(tone, tone);
        heard[difference] = bench->Copy();
        if (!difference) continue;
        EXPECT_GT(bench->LevelDb(before), -10);
        for (int i = 0; i < ClipBench::kSize; ++i) ASSERT_NEAR(heard[0][i] - heard[1][i], before[i], 0.1) << i;
    }
}

}  // namespace
