#include <algorithm>
#include <atomic>
#include <limits>
#include <map>
#include <string>
#include <thread>

#include "platform/signal/RealFft.h"
#include "stereogen/DenseProgramme.h"
#include "stereogen/base/StGenAssert.h"
#include "stereogen/feed/GeneratorBench.h"
#include "support/AllocationCounter.h"
#include "support/Signals.h"

namespace {

double Db(double ratio) {
    return 20 * std::log10(ratio);
}

double PeakWithoutPilot(const std::vector<StereoFrame>& output, int rate) {
    const std::complex<double> pilot = Line(output, rate, 19000);
    const auto step = std::polar(1.0, 2 * std::numbers::pi * 19000 / rate);
    double peak = 0;
    std::complex<double> phasor = 1;
    for (auto frame = output.end() - rate; frame != output.end(); ++frame, phasor *= step) {
        peak = std::max(peak, std::abs(frame->real() - (pilot * phasor).real()));
    }
    return peak;
}

// Eight times oversampled, away from the ends.
double TruePeak(const std::vector<float>& composite) {
    constexpr int kSize = 131072;
    std::vector<float> fine(8 * kSize + 2);
    platform::CRealFft(kSize).Forward(composite.data() + composite.size() - kSize, fine.data());
    platform::CRealFft(8 * kSize).Inverse(fine.data(), fine.data());
    const auto [lowest, highest] = std::minmax_element(fine.begin() + kSize / 2, fine.end() - kSize / 2);
    return 8 * std::max(-*lowest, *highest);
}

GeneratorBench::Programme Dense(double gain) {
    return [=](double t) { return StereoFrame(std::complex(DenseProgramme(t, 0), DenseProgramme(t, 1)) * gain); };
}

// Loud, and the right channel falls behind the left by 0.1 ms a second.
StereoFrame DriftingApart(double t) {
    const double right = 0.9 * DenseProgramme(t * (1 - 1e-4), 0) + 0.2 * DenseProgramme(t, 1);
    return StereoFrame(std::complex(DenseProgramme(t, 0), right) * 3.0);
}

struct Collector : QuillonExternalCallbacks {
    void OnLogMessage(uint32_t, const char*) override {}
    void OnOutputBlock(const StereoFrame* block, const float* pilot, float rate, int count) override {
        EXPECT_EQ(rate, 192000);
        for (int i = 0; i < count; ++i) frames.emplace_back(block[i].real(), pilot[i]);
    }
    std::vector<StereoFrame> frames;
};

TEST(Generator, PutsPilotAndRdsIntoASilentCompositeAtEveryRate) {
    const std::pair<float, int> rates[] = {
        {32000, 128000}, {44100, 176400}, {48000, 192000}, {96000, 192000}, {192000, 192000}};
    for (const auto& [input, output] : rates) {
        GeneratorBench bench(0, input);
        bench.Change([](StGenSettings& settings) { settings.chain.mode.rds_on = false; });
        const auto pilot_only = bench.Run(1.3);
        EXPECT_EQ(bench.outputRate, output);
        EXPECT_NEAR(std::abs(Line(pilot_only, output, 19000)), 0.09, 0.0001) << input;
        EXPECT_LT(Db(PeakWithoutPilot(pilot_only, output)), -90) << input;

        bench.Change([](StGenSettings& settings) {
            settings.chain.mode.rds_on = true;
            settings.chain.mode.rds_level = 4;
        });
        EXPECT_NEAR(PeakWithoutPilot(bench.Run(1.3), output), 0.039, 0.001) << input;
    }
}

TEST(Generator, ModulatesTheStereoDifferenceAndEmphasisesForReceivers) {
    using Emphasis = EmphasisSettings;
    struct Case {
        Emphasis::Mode emphasis;
        double hz, gain_db;
    };
    const Case cases[] = {{Emphasis::kNone, 1000, 0},      {Emphasis::k50us, 1000, 0.41},
                          {Emphasis::k75us, 1000, 0.87},   {Emphasis::kNone, 10000, 0},
                          {Emphasis::k50us, 10000, 10.36}, {Emphasis::k75us, 10000, 13.66}};
    for (const Case& c : cases) {
        GeneratorBench bench;
        bench.Change([&](StGenSettings& settings) { settings.chain.pre_emphasis.mode = c.emphasis; });
        const auto output = bench.Run(1.3, Tone(c.hz, 0.02, 0));
        const double sum = std::abs(Line(output, 192000, c.hz));
        EXPECT_NEAR(Db(sum / 0.01), c.gain_db, 0.02) << c.hz;
        EXPECT_NEAR(Db(std::abs(Line(output, 192000, 38000 - c.hz)) / sum), -6.02, 0.01) << c.hz;
        EXPECT_NEAR(Db(std::abs(Line(output, 192000, 38000 + c.hz)) / sum), -6.02, 0.01) << c.hz;
        EXPECT_LT(Db(std::abs(Line(output, 192000, 38000)) / sum), -60) << c.hz;
    }
}

// As a receiver does it: the subcarrier is twice the pilot, both through zero at once and upwards.
TEST(Generator, KeepsTheChannelsApartForASynchronousReceiver) {
    GeneratorBench bench;
    const auto output = bench.Run(1.3, Tone(1000, 0.1, 0));
    auto difference = output;
    const double pilot_phase = std::arg(Line(output, 192000, 19000)) + std::numbers::pi / 2;  // of the sine
    for (int i = 0; i < 192000; ++i) {
        const double phase = pilot_phase + 2 * std::numbers::pi * 19000 * i / 192000;
        difference[difference.size() - 192000 + i] *= static_cast<float>(2 * std::sin(2 * phase));
    }
    const std::complex<double> sum = Line(output, 192000, 1000), side = Line(difference, 192000, 1000);
    EXPECT_NEAR(std::abs(sum + side), 0.1048, 0.001);  // 0.1, and 0.4 dB of pre-emphasis
    EXPECT_LT(Db(std::abs(sum - side) / std::abs(sum + side)), -60);
}

TEST(Generator, PilotFollowsItsLevelTheProgrammeAndTheReference) {
    constexpr int kHop = 10240;
    GeneratorBench bench;
    bench.Change([](StGenSettings& settings) { settings.chain.mode.rds_on = false; });
    const auto reference_error = [](const std::vector<StereoFrame>& output) {
        double worst = 0;
        for (size_t i = 2 * kHop; i < output.size(); ++i) {
            worst = std::max(worst, std::abs(output[i].real() / 0.09 - output[i].imag()));
        }
        return worst;
    };
    EXPECT_LT(reference_error(bench.Run(3)), 0.002);  // 0.1 degrees

    // A change is over two hops later: one to go round, one to fade.
    const auto peak_after = [&](auto&& change) {
        bench.Change(change);
        const auto output = bench.Run(0.4);
        double peak = 0;
        for (size_t i = 2 * kHop; i < output.size(); ++i) peak = std::max<double>(peak, std::abs(output[i].real()));
        return peak;
    };
    EXPECT_NEAR(peak_after([](StGenSettings& settings) { settings.chain.mode.pilot_level = 5; }), 0.05, 0.0002);
    EXPECT_LT(peak_after([](StGenSettings& settings) { settings.chain.mode.mono = true; }), 1e-5);
    EXPECT_NEAR(peak_after([](StGenSettings& settings) { settings.chain.mode.mono = false; }), 0.05, 0.0002);
}

TEST(Generator, HighPassCutsOnlyTheLowestBass) {
    GeneratorBench bench;
    bench.Change([](StGenSettings& settings) { settings.chain.mode.high_pass_filter = true; });
    for (const auto& [hz, db] : std::map<double, double>{{10, -21}, {40, 0}, {1000, 0}}) {
        const auto output = bench.Run(1.5, Tone(hz, 0.1, 0));
        EXPECT_NEAR(Db(std::abs(Line(output, 192000, hz)) / 0.05), db, 1) << hz;
        EXPECT_NEAR(std::abs(Line(output, 192000, 38000 - hz)), std::abs(Line(output, 192000, 38000 + hz)), 1e-5) << hz;
    }
}

// The clipper's look-ahead and releases reach from block to block, and show when a slot keeps them to itself.
TEST(Generator, MakesTheSameCompositeWithAnyNumberOfWorkers) {
    const auto run = [](GeneratorBench&& bench) {
        bench.Change([](StGenSettings& settings) {
            settings.chain.pre_emphasis.mode = EmphasisSettings::k50us;
            settings.chain.phase_correction = {.on = true, .speed = 4};
            settings.chain.clip.mid_im_control = true;
        });
        std::vector<StereoFrame> output;
        for (int part = 0; part < 12; ++part) {  // an ordered stage that some blocks skip
            bench.Change([=](StGenSettings& settings) { settings.chain.clip.rf_bandwidth_control = part % 2 == 0; });
            const auto more = bench.Run(0.08, DriftingApart);
            output.insert(output.end(), more.begin(), more.end());
        }
        return output;
    };
    const auto expected = run(GeneratorBench(0));
    for (const int workers : {2, 3, 7}) {
        Collector collector;
        const std::vector<StereoFrame> fetched = run(GeneratorBench(workers, 48000, {&collector}));
        ASSERT_EQ(collector.frames.size(), expected.size());  // the last blocks are delivered before the threads end
        EXPECT_EQ(collector.frames, expected) << workers << " workers";
        ASSERT_GE(fetched.size(), expected.size() - workers * 10240);
        EXPECT_TRUE(std::equal(fetched.begin(), fetched.end(), expected.begin())) << workers << " workers";
    }
}

TEST(Generator, HoldsDenseProgrammeAtFullModulationByClippingIt) {
    const auto run = [](bool clipper) {
        GeneratorBench bench;
        bench.Change([=](StGenSettings& settings) {
            settings.chain.pre_emphasis.mode = EmphasisSettings::k50us;
            settings.chain.clipper_on = clipper;
        });
        const std::vector<StereoFrame> output = bench.Run(1, Dense(4));
        const StGenClipLevels levels = bench.State().TakeClipLevels();
        EXPECT_EQ(levels.reduction[1] < 0.9 && levels.bassLow[1] < 0.8, clipper);
        std::vector<float> composite;
        for (const StereoFrame& frame : output) composite.push_back(frame.real());
        return composite;
    };
    const std::vector<float> clipped = run(true), limited = run(false);
    EXPECT_NEAR(TruePeak(clipped), 0.999, 0.002);
    EXPECT_GT(Db(signals::Rms<float>(clipped) / signals::Rms<float>(limited)), 4);
}

TEST(Generator, EveryClipperSettingOfTheOperatorActsOnLoudProgramme) {
    using Change = void (*)(ChainSettings&);
    const std::pair<const char*, Change> cases[] = {
        {"RF mask", [](ChainSettings& s) { s.mode.full_clipper = false; }},
        {"quadrature", [](ChainSettings& s) { s.clip.allow_quadrature = 0.5f; }},
        {"bass protection", [](ChainSettings& s) { s.clip.bass_protection_on = false; }},
        {"lowest bass ceiling", [](ChainSettings& s) { s.clip.protection_threshold = 0.5f; }},
        {"highest bass ceiling", [](ChainSettings& s) { s.clip.clip_threshold = 0.75f; }},
        {"punch", [](ChainSettings& s) { s.clip.punch_threshold = 1.4f; }},
        {"punch duration", [](ChainSettings& s) { s.clip.punch_duration = 0.005f; }},
        {"harmonics", [](ChainSettings& s) { s.clip.bass_shape_strength = 0; }},
        {"their corner", [](ChainSettings& s) { s.clip.bass_shape_frequency = 60; }},
        {"treble edge", [](ChainSettings& s) { s.clip.high_frequency_edge_on = false; }},
        {"highs give way", [](ChainSettings& s) { s.clip.sparkling_highs = false; }},
        {"phat mids", [](ChainSettings& s) { s.clip.phat_mids = true; }},
        {"mids first", [](ChainSettings& s) { s.clip.prioritize_mids = true; }},
    };
    const auto run = [](Change change) {
        GeneratorBench bench;
        bench.Change([=](StGenSettings& settings) {
            settings.chain.pre_emphasis.mode = EmphasisSettings::k50us;
            std::fill_n(settings.chain.clip.high_frequency_edge.grid + 46, 18, 6.0f);
            change(settings.chain);
        });
        return bench.Run(0.4, [](double t) { return Dense(3.5)(t) + Tone(4000, 0.4, 0.4)(t); });
    };
    const auto usual = run([](ChainSettings&) {});
    for (const auto& [name, change] : cases) {
        const auto output = run(change);
        float largest = 0;
        for (size_t i = 0; i < usual.size(); ++i) largest = std::max(largest, std::abs(output[i] - usual[i]));
        EXPECT_GT(largest, 0.002) << name;
    }
}

TEST(Generator, SpectrumLimiterLowersOnlyWhatLeavesTheRfMask) {
    const auto run = [](bool on, double level) {
        GeneratorBench bench;
        bench.Change([=](StGenSettings& settings) {
            settings.chain.clip.rf_bandwidth_control = on;
            settings.chain.clip.slew_speed = 100;  // leaves it something to do
        });
        return bench.Run(1.2, Tone(12000, level, -level));  // 11.8 dB louder by pre-emphasis
    };
    EXPECT_EQ(run(true, 0.05), run(false, 0.05));
    EXPECT_LT(std::abs(Line(run(true, 0.23), 192000, 50000)), 0.95 * std::abs(Line(run(false, 0.23), 192000, 50000)));
}

TEST(Generator, TakesSettingsFromOtherThreadsWhileItRuns) {
    GeneratorBench bench(2);
    std::atomic<bool> done = false;
    std::thread operating([&] {
        for (int i = 0; !done; ++i) {
            bench.Change([i](StGenSettings& settings) {
                ModeSettings& mode = settings.chain.mode;
                mode.pilot_level = static_cast<float>(i % 10);
                mode.high_pass_filter = i % 3 != 0;
                settings.chain.pre_emphasis.mode = static_cast<EmphasisSettings::Mode>(i % 3 - 1);
                settings.chain.clip.high_frequency_edge.grid[i % 64] = 1;
                ++settings.chain.clip.high_frequency_edge.grid_version;
            });
            std::this_thread::yield();
        }
    });
    const auto output = bench.Run(1, Tone(997, 0.3, 0.3));
    done = true;
    operating.join();
    for (const StereoFrame& frame : output) ASSERT_LT(std::abs(frame.real()), 0.6);
}

TEST(Generator, FinishesWhatIsUnderWayWhenItIsDestroyed) {
    for (const int workers : {1, 2, 7}) {
        for (const int blocks : {0, 3, 30}) {
            Collector collector;
            GeneratorBench(workers, 48000, {&collector}).Run(blocks * 1024 / 48000.0);
            EXPECT_EQ(collector.frames.size(), blocks * 1024 / 2560 * 10240) << workers << ", " << blocks;
        }
    }
}

TEST(Generator, SurvivesAnOwnerThatThrows) {
    struct Thrower : Collector {
        void OnOutputBlock(const StereoFrame* block, const float* pilot, float rate, int count) override {
            if (++calls == 3) throw std::runtime_error("broken owner");
            Collector::OnOutputBlock(block, pilot, rate, count);
        }
        int calls = 0;
    } thrower;
    GeneratorBench(2, 48000, {&thrower}).Run(1);
    EXPECT_EQ(thrower.frames.size(), (thrower.calls - 1) * 10240);
    EXPECT_GT(thrower.calls, 10);
}

TEST(Generator, AllocatesNothingOnceItRuns) {
    std::vector<StereoFrame> input(1024, 1000), output(16384);
    for (const int workers : {0, 2}) {
        GeneratorBench bench(workers);
        for (int i = 0; i < 20; ++i) bench.Process(input, output);
        const long before = AllocationCount();
        for (int i = 0; i < 200; ++i) bench.Process(input, output);
        EXPECT_EQ(AllocationCount(), before) << workers << " workers";
    }
}

TEST(Generator, GoesOnAfterAChangeOfRateAndWorkers) {
    GeneratorBench bench(2);
    bench.Run(0.5);
    for (const int workers : {7, 0, 3, 1}) {
        bench.Change([&](StGenSettings& settings) {
            settings.worker_threads = workers;
            settings.chain.lower_chain_rate = workers != 0;
        });
        EXPECT_NEAR(std::abs(Line(bench.Run(1.7), 192000, 19000)), 0.09, 0.0001) << workers;
    }
}

TEST(Generator, RefusesImpossibleRatesAndGoesOn) {
    GeneratorBench bench;
    std::vector<StereoFrame> input(1024), output(16384);
    for (const float rate : {-1.0f, 0.0f, 1e9f, std::numeric_limits<float>::quiet_NaN()}) {
        EXPECT_FALSE(bench.State().Configure(rate, true)) << rate;
        StGenBlock block{.inputCount = 1024, .inputRate = rate, .input = input.data(), .output = output};
        bench.Process(block);
        EXPECT_EQ(block.outputCount, 0) << rate;
    }
    EXPECT_NEAR(std::abs(Line(bench.Run(1.2), 192000, 19000)), 0.09, 0.0001);
}

TEST(Generator, DropsAnOutputThatNobodyFetches) {
    StGenTakeFailedAsserts([](const std::string&) {});
    GeneratorBench bench;
    bench.Run(0.5);
    std::vector<StereoFrame> input(1024), one(1);
    for (int i = 0; i < 100; ++i) bench.Process(input, one);
    bench.Run(0.1);
    const auto output = bench.Run(1.2);
    EXPECT_NEAR(std::abs(Line(output, 192000, 19000)), 0.09, 0.0001);
    int lines = 0;
    StGenTakeFailedAsserts([&](const std::string&) { ++lines; });
    EXPECT_EQ(lines, 1);
}

}  // namespace
