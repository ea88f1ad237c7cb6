#include <algorithm>

#include "stereogen/DenseProgramme.h"
#include "stereogen/feed/GeneratorBench.h"
#include "stereogen/idle/feed/StGenFeatureRecord.h"
#include "stereogen/idle/framework/IdleFramework.h"

// What the generator can do although no operator setting asks for it.

namespace {

using signals::Db;
using Frames = std::vector<StereoFrame>;
using Change = std::function<void(StGenSettings&)>;

StereoFrame Loud(double t) {
    return StereoFrame(std::complex(DenseProgramme(t, 0), DenseProgramme(t + 0.77, 1)) * 2.0);
}

// Of the last samples, against a sine of 19 kHz deviation.
double PowerDbr(const Frames& output, size_t samples) {
    double sum = 0;
    for (const StereoFrame& frame : std::span(output).last(samples)) sum += frame.real() * frame.real();
    return Db(std::sqrt(2 * sum / static_cast<double>(samples)) / (19.0 / 75));
}

// Runs with block settings that the owner's can't bring about. Returns what the feed gets back.
Frames Feed(GeneratorBench& bench, bool outputWanted, const std::function<void(BlockSettings&)>& change, int frames,
            const GeneratorBench::Programme& programme) {
    EXPECT_TRUE(bench.State().Configure(48000, outputWanted));
    auto& framework = dynamic_cast<IdleFramework&>(bench.State().GetFramework());
    change(framework.next_settings);
    framework.next_settings.output_to_ring = false;
    Frames back;
    for (int i = 0; i < frames; ++i) {
        back.push_back(framework.ExchangeFrame(programme(i / 48000.0) * 32768.0f) / 32768.0f);
    }
    return back;
}

TEST(IdleStages, PowerLimiterHoldsLoudProgrammeNearTheBudget) {
    const auto power = [](bool on) {
        GeneratorBench bench;
        bench.Change(
            [=](StGenSettings& s) { s.chain.mpx_power.on = on, s.chain.pre_emphasis.mode = EmphasisSettings::k50us; });
        return PowerDbr(bench.Run(2, Loud), 192000);
    };
    EXPECT_GT(power(false), 5);
    EXPECT_NEAR(power(true), 0, 1);
}

// The budget is so small that it is spent within a second, but only if the limiter hears of the output.
TEST(IdleStages, PowerLimiterIsFedBackFromEveryKindOfOutputAndWithAnyWorkers) {
    struct Case {
        const char* name;
        Change change;
        bool output_wanted;
        MeteredSignal metered;
    };
    const Case cases[] = {
        {"composite", [](auto&) {}, true, MeteredSignal::composite},
        {"no output", [](auto&) {}, false, MeteredSignal::dry},
        {"emphasis taken back", [](auto& s) { s.chain.output_kind.pilot = s.chain.mode.rds_on = false; }, true,
         MeteredSignal::dry}};
    for (const Case& c : cases) {
        const auto run = [&](int workers) {
            GeneratorBench bench(workers);
            bench.Change([](StGenSettings& s) {
                s.chain.mpx_power.on = true, s.chain.pre_emphasis.mode = EmphasisSettings::k50us;
            });
            bench.Change(c.change);
            const auto shrink_budget = [&](BlockSettings& block) {
                EXPECT_EQ(block.metered, c.metered) << c.name;
                block.settings.mpx_power.reference = 300;
            };
            return Feed(bench, c.output_wanted, shrink_budget, 60000, Tone(1000, 0.1, 0.1));
        };
        const Frames alone = run(0);
        EXPECT_GT(PowerDbr(Frames(alone.begin(), alone.begin() + 19200), 4800), -12) << c.name;
        EXPECT_LT(PowerDbr(alone, 4800), -20) << c.name;
        if (c.metered != MeteredSignal::composite) continue;
        for (const int workers : {2, 7}) {
            const Frames shared = run(workers);
            EXPECT_TRUE(std::equal(shared.begin() + (workers - 1) * 2560, shared.end(), alone.begin())) << workers;
        }
    }
}

TEST(IdleStages, ChangeLoudProgrammeWhenSwitchedOn) {
    struct Case {
        const char* name;
        Change before, switch_on;
    };
    const Change left_and_right = [](auto& s) {
        s.set_up({.worker_threads = 0, .mode = 2}), s.chain.multipath.phase_ramp_low = true;
        s.chain.lowpass.left_right_hz = 16000;
    };
    const Case cases[] = {
        {"rotator", [](auto&) {}, [](auto& s) { s.chain.rotator.on = true; }},
        {"late rotator", [](auto& s) { s.chain.rotator.before_dynamics = false; },
         [](auto& s) { s.chain.rotator.on = true; }},
        {"main low-pass", [](auto& s) { s.chain.lowpass.composite_valid = false, s.chain.lowpass.main_hz = 5000; },
         [](auto& s) { s.chain.lowpass.main_on = true; }},
        {"bass protection", [](auto&) {}, [](auto& s) { s.chain.bass.on = true; }},
        {"assist threads, which clip in halves", [](auto&) {}, [](auto& s) { s.chain.assist_threads = true; }},
        {"second low-pass first",
         [](auto& s) { s.chain.lowpass.main_on = s.chain.mpx_power.on = true, s.chain.lowpass.high_pass_hz = 90; },
         [](auto& s) { s.chain.lowpass.second_first = true; }},
        {"clean-up of the early image", left_and_right, [](auto& s) { s.chain.multipath.active = true; }},
    };
    for (const Case& c : cases) {
        GeneratorBench off, on;
        off.Change(c.before), on.Change(c.before), on.Change(c.switch_on);
        const Frames usual = off.Run(0.5, Loud), changed = on.Run(0.5, Loud);
        float largest = 0;
        for (size_t i = 0; i < usual.size(); ++i) largest = std::max(largest, std::abs(changed[i] - usual[i]));
        EXPECT_GT(largest, 0.002) << c.name;
    }
}

TEST(IdleStages, EqualiserBeforeTheClipperHasItsOwnTimeConstant) {
    GeneratorBench bench;
    bench.Change([](StGenSettings& s) { s.chain.output_kind.composite = false; });
    const auto equalise = [](BlockSettings& block) { block.switches.clipper_de_emphasis_us = 75; };
    const Frames back = Feed(bench, false, equalise, 60000, Tone(10000, 0.1, 0));
    EXPECT_NEAR(Db(std::abs(Line(back, 48000, 10000)) / 0.1), -13.66, 0.05);
}

TEST(IdleStages, OutputEmphasisTakesOverWithItsThirdBlock) {
    GeneratorBench bench(0, 32000);
    bench.Change([](StGenSettings& s) { s.set_up({.worker_threads = 0, .mode = 2}); });
    const auto next_block = [&] { return PowerDbr(bench.Run(0.064, Tone(4000, 0.1, 0.1)), 2048); };
    next_block(), next_block();
    const double plain = next_block();
    bench.Change([](StGenSettings& s) { s.chain.output_kind.output_emphasis_us = 50; });
    for (const double gain_db : {0.0, 0.0, 4.1, 4.1}) EXPECT_NEAR(next_block() - plain, gain_db, 0.3);
}

TEST(IdleStages, TwoOfTheTimeConstantsFollowTheInputRate) {
    GeneratorBench bench;
    for (TimeConstantModule& module : bench.State().GetFeatures().time_constants) module.time_constant_1 = 0.5f;
    ASSERT_TRUE(bench.State().Configure(44100, true));
    const auto& modules = bench.State().GetFeatures().time_constants;
    EXPECT_NEAR(modules[1].second.input, 1 / 44101.0, 1e-12);
    EXPECT_EQ(modules[2].second.input, 0);
}

TEST(IdleStages, ChangeNothingWithEverythingOff) {
    constexpr int kDelay = 5119, kHop = 2560;
    const auto programme = Tone(1234.5, 0.6, 0.2);
    Frames inline_run;
    for (const int workers : {0, 1, 2, 3, 7}) {
        GeneratorBench bench(workers);
        bench.Change([](StGenSettings& s) { s.chain.output_kind.composite = false; });
        const Frames run = Feed(
            bench, false, [](BlockSettings&) {}, 48000, programme);
        if (workers == 0) inline_run = run;
        const int later = std::max(0, workers - 1) * kHop;
        EXPECT_TRUE(std::equal(run.begin() + later, run.end(), inline_run.begin())) << workers;
    }
    double residue = 0;
    for (int i = 2 * kDelay; i < 48000; ++i) {
        residue = std::max<double>(residue, std::abs(inline_run[i] - programme((i - kDelay) / 48000.0)));
    }
    EXPECT_LT(Db(residue), -100);
}

// A quiet tone shows that the signal finds its way.
TEST(IdleStages, KeepAQuietToneThroughStagesThatAreNormallyOff) {
    struct Case {
        const char* name;
        std::function<void(StGenSettings&)> change;
        double tone = 0.05, pilot = 0.09;
        float rate = 48000;
    };
    const Case cases[] = {
        {"rotator", [](auto& s) { s.chain.rotator.on = true; }},
        {"late rotator", [](auto& s) { s.chain.rotator.on = true, s.chain.rotator.before_dynamics = false; }},
        {"power limiter", [](auto& s) { s.chain.mpx_power.on = true; }},
        {"bass protection", [](auto& s) { s.chain.bass.on = true; }},
        {"assist threads", [](auto& s) { s.chain.assist_threads = true; }},
        {"main low-pass", [](auto& s) { s.chain.lowpass.main_on = true; }},
        {"removed treble", [](auto& s) { s.chain.lowpass.hear_removed_treble = true; }, 0},
        {"no carriers", [](auto& s) { s.set_up({.worker_threads = 0, .mode = 1}); }, 0.05, 0},
        {"emphasis taken back",  // for a composite that is nothing but audio
         [](auto& s) {
             s.chain.output_kind.pilot = s.chain.mode.rds_on = false;
             s.chain.pre_emphasis.mode = EmphasisSettings::k75us;
         },
         0.05, 0},
        // This output shares the level of each bin evenly between the channels.
        {"left and right", [](auto& s) { s.set_up({.worker_threads = 0, .mode = 2}); }, 0.025, 0},
        {"test tone",
         [](auto& s) {
             s.chain.test_signal.on = s.chain.test_signal.osc_on = true, s.chain.test_signal.osc_freq = 1000;
         },
         1, 0},
        {"output emphasis",
         [](auto& s) { s.set_up({.worker_threads = 0, .mode = 2}), s.chain.output_kind.output_emphasis_us = 50; },
         0.0262, 0, 32000},
    };
    for (const Case& c : cases) {
        GeneratorBench bench(0, c.rate);
        bench.Change([](StGenSettings& s) { s.chain.pre_emphasis.mode = EmphasisSettings::kNone; });
        bench.Change(c.change);
        const auto output = bench.Run(1.3, Tone(1000, 0.1, 0));
        const int rate = static_cast<int>(bench.outputRate);
        EXPECT_NEAR(std::abs(Line(output, rate, 1000)), c.tone, 0.0005) << c.name;
        EXPECT_NEAR(std::abs(Line(output, rate, 19000)), c.pilot, 0.0005) << c.name;
    }
}

TEST(IdleStages, TakePreEmphasisOutOfTheProgramme) {
    GeneratorBench bench;
    bench.Change([](StGenSettings& s) { s.chain.pre_emphasis.mode = EmphasisSettings::k50us; });
    const auto take_out = [](BlockSettings& block) { block.switches.de_emphasis = true; };
    const Frames back = Feed(bench, false, take_out, 60000, Tone(10000, 0.02, 0));
    EXPECT_NEAR(std::abs(Line(back, 48000, 10000)), 0.02, 0.0002);
}

// What ProcessingChain and Framework do is done by their idle forms as well, or a stage that is switched on one day
// would change the rest.
TEST(IdleStages, LeaveTheCompositeAsItIsWhileTheyHaveNothingToDo) {
    const auto run = [](bool idle) {
        GeneratorBench bench(2);
        bench.Change([=](StGenSettings& s) {
            s.chain.pre_emphasis.mode = EmphasisSettings::k50us;
            s.chain.phase_correction = {.on = true, .speed = 4};
            s.chain.mode.high_pass_filter = s.chain.clip.rf_bandwidth_control = true;
            s.chain.clip.allow_quadrature = 0.5f;
            s.chain.lowpass.main_hz = idle ? 15000 : 20000;  // which isn't in use
        });
        Frames output = bench.Run(0.5, Loud);
        output.resize(80000);  // the workers may or may not have delivered one more block
        EXPECT_EQ(dynamic_cast<IdleFramework*>(&bench.State().GetFramework()) != nullptr, idle);
        return output;
    };
    Frames with_idle = run(true), without = run(false);
    const size_t delivered = std::min(with_idle.size(), without.size());  // by then; the workers may be a block behind
    EXPECT_GT(delivered, 60000);
    with_idle.resize(delivered), without.resize(delivered);
    EXPECT_EQ(with_idle, without);
}

}  // namespace
