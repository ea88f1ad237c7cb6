#include <algorithm>

#include "stereogen/DenseProgramme.h"
#include "stereogen/feed/GeneratorBench.h"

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
    Framework& framework = bench.State().GetFramework();
    change(framework.next_settings);
    framework.next_settings.output_to_ring = false;
    Frames back;
    for (int i = 0; i < frames; ++i) back.push_back(framework.PushFrame(programme(i / 48000.0) * 32768.0f) / 32768.0f);
    return back;
}

TEST(IdleStages, PowerLimiterHoldsLoudProgrammeNearTheBudget) {
    const auto power = [](bool on) {
        GeneratorBench bench;
        bench.Change([=](StGenSettings& s) { s.chain.mode.bs412On = on, s.chain.mode.demodClipOn = true; });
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
    const Case cases[] = {{"composite", [](auto&) {}, true, MeteredSignal::composite},
                          {"no output", [](auto&) {}, false, MeteredSignal::dry},
                          {"emphasis taken back", [](auto& s) { s.chain.mode.pilotOn = s.chain.mode.rdsOn = false; },
                           true, MeteredSignal::dry}};
    for (const Case& c : cases) {
        const auto run = [&](int workers) {
            GeneratorBench bench(workers);
            bench.Change([](StGenSettings& s) { s.chain.mode.bs412On = s.chain.mode.demodClipOn = true; });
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
        s.set_up({.workerThreads = 0, .mode = 2}), s.chain.multipath.phase_ramp_low = true;
        s.chain.lowpass.alt2_hz = 16000;
    };
    const Case cases[] = {
        {"rotator", [](auto&) {}, [](auto& s) { s.chain.rotator.on = true; }},
        {"late rotator", [](auto& s) { s.switchP = false; }, [](auto& s) { s.chain.rotator.on = true; }},
        {"main low-pass", [](auto& s) { s.chain.lowpass.alt1_valid = false, s.chain.lowpass.cut_off_hz = 5000; },
         [](auto& s) { s.lowpassOn = true; }},
        {"bass protection", [](auto&) {}, [](auto& s) { s.chain.bass.on = true; }},
        {"assist threads, which clip in halves", [](auto&) {}, [](auto& s) { s.multiCoreOk = true; }},
        {"second low-pass first",
         [](auto& s) { s.lowpassOn = s.chain.mode.bs412On = true, s.chain.lowpass.high_pass_hz = 90; },
         [](auto& s) { s.chain.lowpass_direct = true; }},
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
    bench.Change([](StGenSettings& s) { s.chain.mode.mpxOn = false; });
    const auto equalise = [](BlockSettings& block) { block.switches.cl_eq_on = true, block.switches.cl_eq_param = 75; };
    const Frames back = Feed(bench, false, equalise, 60000, Tone(10000, 0.1, 0));
    EXPECT_NEAR(Db(std::abs(Line(back, 48000, 10000)) / 0.1), -13.66, 0.05);
}

TEST(IdleStages, OutputEmphasisTakesOverWithItsThirdBlock) {
    GeneratorBench bench(0, 32000);
    bench.Change([](StGenSettings& s) { s.set_up({.workerThreads = 0, .mode = 2}), s.shapeValue = 50; });
    const auto next_block = [&] { return PowerDbr(bench.Run(0.064, Tone(4000, 0.1, 0.1)), 2048); };
    next_block(), next_block();
    const double plain = next_block();
    bench.Change([](StGenSettings& s) { s.shapeFlag = true; });
    for (const double gain_db : {0.0, 0.0, 4.1, 4.1}) EXPECT_NEAR(next_block() - plain, gain_db, 0.3);
}

TEST(IdleStages, TwoOfTheTimeConstantsFollowTheInputRate) {
    GeneratorBench bench;
    for (TimeConstantModule& module : bench.State().timeConstants) module.time_constant_1 = 0.5f;
    ASSERT_TRUE(bench.State().Configure(44100, true));
    EXPECT_NEAR(bench.State().timeConstants[1].second.input, 1 / 44101.0, 1e-12);
    EXPECT_EQ(bench.State().timeConstants[2].second.input, 0);
}

}  // namespace
