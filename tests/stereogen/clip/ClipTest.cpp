#include <memory>

#include "stereogen/DenseProgramme.h"
#include "stereogen/clip/ChainBlockBench.h"
#include "stereogen/clip/Clip.h"
#include "stereogen/clip/rf/SpectralFilterModule.h"
#include "support/Signals.h"

namespace {

using signals::Db;

// A Clip as the chain sets it up for a composite with 9 % pilot.
struct ClipBench : ChainBlockBench {
    ClipBench() {
        encoder.settings.pilot_level = 9;
        encoder.settings.mask_on = encoder.settings.rotate_allowed = true;
        clip.stereo_limit = clip.mode_enable = clip.full_passes = clip.top_frequency_on = true;
        clip.top_frequency = 16400;
        clip.blend = 0.09f;
    }

    void UseAssistant() {
        assistant = std::make_unique<FrameworkWorkerRecord>();
        assistant->start_thread(0);
    }

    // Returns the block as it was before.
    std::vector<float> Run(const Signal& left, const Signal& right) {
        NextBlock(left, right);
        const std::vector<float> before = Copy();
        clip.multicore_process({record, memory, composite ? &encoder : nullptr, assistant.get()}, rows.data());
        return before;
    }
    std::vector<float> RunDense(double gain) {
        return Run([=](double t) { return gain * DenseProgramme(t, 0); },
                   [=](double t) { return gain * DenseProgramme(t, 1); });
    }

    // Of the block, or of its difference to another, against that one; as they count in the output.
    double LevelDb(const std::vector<float>& other, bool difference = false) const {
        double own = 1e-9, others = 0;
        for (const int row : {0, kRow}) {
            for (int i = 0; i < kSize; ++i) {
                const double weight = masks.shape_over_window[i], sample = other[row + i];
                own += std::pow((rows[row + i] - (difference ? sample : 0)) * weight, 2);
                others += std::pow(sample * weight, 2);
            }
        }
        return 10 * std::log10(own / others);
    }

    // Of the left channel in the middle half of the block; 1 is full scale.
    double ChannelPeak() const {
        double peak = 0;
        for (int i = kSize / 4; i < 3 * kSize / 4; ++i) {
            peak = std::max<double>(peak, std::abs(rows[i]) / masks.window[i]);
        }
        return peak / 32768;
    }

    // The worst ratio of the RF spectrum to its mask in the middle half of the block.
    float RfExcessRatio() {
        std::vector<float> mpx(16 * kSize + 2), right(4 * kSize + 2), unwindow(16 * kSize);
        std::copy_n(rows.data(), kSize, mpx.begin());
        std::copy_n(rows.data() + kRow, kSize, right.begin());
        for (float* channel : {mpx.data(), right.data()}) fft_upsample(channel, kOrder, 4);
        encoder.ComposeMpx(3, mpx.data(), right.data(), kSize, 4, false);
        fft_upsample(mpx.data(), kOrder + 2, 4);
        for (int i = 0; i < 16 * kSize; ++i) unwindow[i] = masks.inv_window_raw[i / 16];
        SpectralFilterModule mask;
        RfExcess excess;
        mask.update_mask(record, settings);
        mask.measure_short({.composite = mpx.data(), .weights = unwindow.data(), .dense = true, .extent = 0.5f},
                           excess);
        return *std::max_element(excess.cells(), excess.cells() + kSize);
    }

    GeneratorClipSettings settings;
    Clip clip{settings};
    ClipMemory memory;
    std::unique_ptr<FrameworkWorkerRecord> assistant;
    bool composite = true;
};

struct Form {
    const char* name;
    void (*set_up)(ClipBench&);
    double peak = 1.025;  // that is left to the peak limiter
};

const Form kForms[] = {
    {"usual", [](ClipBench&) {}},
    {"halves", [](ClipBench& b) { b.UseAssistant(); }},
    {"no_rf_mask", [](ClipBench& b) { b.encoder.settings.mask_on = b.clip.stereo_limit = false; }},
    {"long_rf_frames", [](ClipBench& b) { b.settings.short_mask = false, b.settings.fine_frames = true; }},
    {"no_bands", [](ClipBench& b) { b.settings.bass_protection_on = false; }},
    {"bands_last", [](ClipBench& b) { b.settings.multiband_first = false, b.settings.prioritize_mids = true; }},
    {"composite_only", [](ClipBench& b) { b.settings.composite_only = b.settings.mid_im_control = true; }},
    {"composite_only_in_halves",
     [](ClipBench& b) {
         b.UseAssistant();
         b.settings.composite_only = b.settings.final_clip_oversampled = true;
         b.settings.bass_post_clip = true;
         b.settings.prepass_fade_mode = 2;
         b.settings.allow_quadrature = 0.3f;
     }},
    {"low_band_trials",
     [](ClipBench& b) { b.settings.pre_passes = 0, b.settings.trial_first = b.settings.trial_first_full = true; }},
    {"compensating", [](ClipBench& b) { b.settings.use_weights = false, b.settings.preclip_frame_order = 12; }, 1.04},
    {"short_run_at_8x",
     [](ClipBench& b) {
         b.encoder.settings.mask_on = b.clip.stereo_limit = false;
         b.settings.composite_passes = 4;
     }},
    {"reduced", [](ClipBench& b) { b.clip.reduced = true; }, 1.04},
};

void PrintTo(const Form& form, std::ostream* out) {
    *out << form.name;
}

class ClipForms : public testing::TestWithParam<Form> {};

TEST_P(ClipForms, HoldsTheCompositeOfLoudProgrammeAndSparesQuietOne) {
    const auto bench = std::make_unique<ClipBench>();
    GetParam().set_up(*bench);
    for (int block = 0; block < 3; ++block) {
        const auto before = bench->RunDense(2.5);
        EXPECT_LT(bench->CompositePeak(bench->settings.allow_quadrature > 0), GetParam().peak) << block;
        EXPECT_GT(bench->LevelDb(before), -2.5) << block;
    }
    const auto before = bench->RunDense(0.3);
    EXPECT_LT(bench->LevelDb(before, true), -50);
}

INSTANTIATE_TEST_SUITE_P(All, ClipForms, testing::ValuesIn(kForms));

// Opposed treble puts the composite's power around 50 kHz, far out in the RF spectrum.
TEST(Clip, KeepsTheRfSpectrumInsideItsMaskWhenAskedTo) {
    float excess[2];
    for (const bool masked : {false, true}) {
        const auto bench = std::make_unique<ClipBench>();
        bench->encoder.settings.mask_on = masked;
        bench->Run([](double t) { return DenseProgramme(t, 0) + 0.5 * std::sin(70000 * t); },
                   [](double t) { return DenseProgramme(t, 1) - 0.5 * std::sin(70000 * t); });
        excess[masked] = bench->RfExcessRatio();
    }
    EXPECT_GT(excess[0], 1.15);
    EXPECT_LT(excess[1], 1);
}

TEST(Clip, UsesTheQuadratureComponentOnlyWhenAllowedAndWithinItsLimit) {
    double level_db[2];
    for (const bool allowed : {false, true}) {
        const auto bench = std::make_unique<ClipBench>();
        bench->settings.allow_quadrature = allowed ? 0.05f : 0;
        level_db[allowed] = bench->LevelDb(bench->RunDense(2.5));
        const float* const quadrature = bench->encoder.quadrature();
        const double peak = *std::max_element(quadrature, quadrature + 4 * ClipBench::kSize) / (46341.0 / 4);
        EXPECT_NEAR(peak, allowed ? 0.07 : 0, allowed ? 0.02 : 0);
    }
    EXPECT_GT(level_db[1], level_db[0]);
}

TEST(Clip, HoldsTheChannelsThemselvesWhenAskedTo) {
    const auto channel_peak = [](auto set_up) {
        const auto bench = std::make_unique<ClipBench>();
        set_up(*bench);
        bench->RunDense(2.5);
        return bench->ChannelPeak();
    };
    EXPECT_LT(channel_peak([](ClipBench& b) { b.composite = b.clip.stereo_limit = false; }), 1.03);
    EXPECT_LT(channel_peak([](ClipBench& b) { b.settings.band_limit_at_4x = 1, b.settings.clip_level_4x = 0.7f; }),
              0.75);
}

TEST(Clip, WithoutCompositeAllowsLessDifferenceBesideALoudSum) {
    for (const auto& [difference, kept] : {std::pair{0.1, 0.1}, {0.4, 0.31}}) {
        const auto bench = std::make_unique<ClipBench>();
        bench->composite = false;
        const auto sum = ClipBench::Sine(1200, 0.55), side = ClipBench::Sine(4800, difference);
        bench->Run([&](double t) { return sum(t) + side(t); }, [&](double t) { return sum(t) - side(t); });
        const std::span<const float> left(bench->rows.data(), ClipBench::kSize);
        const double scale = 32768 * bench->masks.window_sum / ClipBench::kSize;
        EXPECT_NEAR(std::abs(signals::Line(left, 1200, ClipBench::kRate)) / scale, 0.55, 0.01);
        EXPECT_NEAR(std::abs(signals::Line(left, 4800, ClipBench::kRate)) / scale, kept, 0.03);
    }

    // Opposed channels may reach 80 %. The rounds bring all peaks of this programme under that by themselves.
    const auto bench = std::make_unique<ClipBench>();
    bench->composite = false;
    bench->Run([](double t) { return 1.2 * DenseProgramme(t, 0); },
               [](double t) { return -1.2 * DenseProgramme(t, 0); });
    EXPECT_LT(bench->ChannelPeak(), 0.82);
}

TEST(Clip, LetsThePreClipBeListenedTo) {
    const auto tone = ClipBench::Sine(1200, 3);
    std::vector<float> heard[2];
    for (const bool difference : {false, true}) {
        const auto bench = std::make_unique<ClipBench>();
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

TEST(Clip, LeavesRoomForPilotAndRdsInTheBassAndShowsIt) {
    const auto bench = std::make_unique<ClipBench>();
    bench->settings.protection_threshold = 0.794f;
    bench->settings.clip_threshold = 0.891f;
    bench->clip.blend = 0.0985f;
    const auto before = bench->RunDense(2.5);
    EXPECT_NEAR(Db(bench->clip.stat_shown[0]), bench->LevelDb(before), 0.5);
    bench->RunDense(0.001);
    EXPECT_NEAR(bench->clip.stat_low[0], 0.716, 0.001);
    bench->clip.stat_restart[0] = true;
    bench->RunDense(0.001);
    EXPECT_NEAR(bench->clip.stat_low[0], 0.803, 0.001);
    EXPECT_NEAR(bench->clip.stat_shown[0], 1, 0.001);
}

TEST(Clip, ForgetsABlockOfBadSamples) {
    const auto bench = std::make_unique<ClipBench>();
    for (const double bad : {std::nan(""), 1e30}) {
        bench->RunDense(bad);
        for (const float sample : bench->Copy()) ASSERT_LT(std::abs(sample), 400000);
        for (int block = 0; block < 2; ++block) bench->RunDense(2.5);
        const auto before = bench->RunDense(2.5);
        EXPECT_GT(bench->LevelDb(before), -2.5);
        EXPECT_LT(bench->CompositePeak(), 1.03);
    }
}

}  // namespace
