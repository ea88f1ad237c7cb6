#include <atomic>
#include <set>
#include <thread>

#include "EngineBench.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/RawPeer.h"
#include "stereogen/DenseProgramme.h"
#include "stereogen/EngineSettings.h"
#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenLastError.h"
#include "stereogen/clip/ChainBlockBench.h"
#include "stereogen/clip/Clip.h"
#include "support/TempFolder.h"

namespace {

using Core = CEngineBench::Core;
constexpr Core kIo = CEngineBench::kIo, kLocal = CEngineBench::kLocalProcessor, kRds = CEngineBench::kRds;

TEST(GeneratorParameters, EachReachesItsField) {
    struct Case {
        Core core;
        const char* key;
        const char* text;
        std::function<double(const StGenSettings&)> read;
        double expected;
    };
    const auto clip = [](auto member) {
        return [member](const StGenSettings& s) { return static_cast<double>(s.chain.clip.*member); };
    };
    const auto mode = [](auto member) {
        return [member](const StGenSettings& s) { return static_cast<double>(s.chain.mode.*member); };
    };
    const auto phase = [](auto member) {
        return [member](const StGenSettings& s) { return static_cast<double>(s.chain.phase_correction.*member); };
    };
    const auto emphasis = [](const StGenSettings& s) { return s.chain.pre_emphasis.mode; };
    using Clip = GeneratorClipSettings;
    using Mode = ModeSettings;
    using Phase = PhaseCorrectionSettings;

    const Case cases[] = {
        {kIo, "clip_demodulated_peaks", "0", emphasis, EmphasisSettings::kNone},
        {kIo, "clip_demodulated_peaks", "75", emphasis, EmphasisSettings::k75us},
        {kIo, "clip_demodulated_peaks", "50", emphasis, EmphasisSettings::k50us},
        {kIo, "allow_quadrature", "50", clip(&Clip::allow_quadrature), 0.5},
        {kIo, "phase_correction", "20", phase(&Phase::largest_delay), 20},
        {kIo, "phase_correction", "20", phase(&Phase::on), 1},
        {kIo, "phase_correction", "19", phase(&Phase::on), 0},
        {kIo, "rf_mask_on", "1", clip(&Clip::rf_bandwidth_control), 1},
        {kIo, "hpf", "3", mode(&Mode::high_pass_filter), 1},
        {kIo, "fm_out_test_mode", "0", mode(&Mode::full_clipper), 0},
        {kIo, "pilot_level", "8.5", mode(&Mode::pilot_level), 8.5},
        {kIo, "pilot_level", "8.5", mode(&Mode::keep_subcarrier), 1},
        {kIo, "pilot_level", "0", mode(&Mode::keep_subcarrier), 0},
        {kIo, "stereo_mode", "1", mode(&Mode::mono), 1},
        {kRds, "rds_enable", "1", mode(&Mode::rds_on), 1},
        {kRds, "rds_level_mono", "6.1", mode(&Mode::rds_level), 6.1},  // the programme is still mono
        {kIo, "stereo_mode", "0", mode(&Mode::mono), 0},
        {kRds, "rds_level", "3.2", mode(&Mode::rds_level), 3.2},
        {kIo, "adbp_on", "0", clip(&Clip::bass_protection_on), 0},
        {kIo, "bass_protect_thresh", "-6", clip(&Clip::protection_threshold), 0.501},
        {kIo, "bass_clip_thresh", "3", clip(&Clip::clip_threshold), 1},
        {kIo, "bass_punch_thresh", "3", clip(&Clip::punch_threshold), 1.413},
        {kIo, "bass_punch_duration", "100", clip(&Clip::punch_duration), 0.1},
        {kIo, "bass_shape_strength_new", "25", clip(&Clip::bass_shape_strength), 0.25},
        {kIo, "bass_shape_freq_code", "100", clip(&Clip::bass_shape_frequency), 100},
        {kIo, "sparkling_highs", "0", clip(&Clip::sparkling_highs), 0},
        {kIo, "sparkling_dirty", "1", clip(&Clip::phat_mids), 1},
        {kIo, "prioritize_mids", "1", clip(&Clip::prioritize_mids), 1},
        {kIo, "trevo_hf_edge", "100", [](const StGenSettings& s) { return s.chain.clip.high_frequency_edge.grid[45]; },
         0},
        {kIo, "trevo_hf_edge", "100", [](const StGenSettings& s) { return s.chain.clip.high_frequency_edge.grid[46]; },
         1.8},
        {kIo, "trevo_hf_edge", "100", [](const StGenSettings& s) { return s.chain.clip.high_frequency_edge.grid[63]; },
         10},
    };
    CEngineBench engine;
    for (const Case& c : cases) {
        engine.Set(c.core, c.key, c.text);
        engine.Play(0.01);
        EXPECT_NEAR(c.read(engine.GetSettings()), c.expected, 0.001) << c.key << " " << c.text;
    }
}

TEST(GeneratorParameters, BeginAsTheGeneratorsOwnTestsDo) {
    using Clip = GeneratorClipSettings;
    CEngineBench engine;
    const ChainSettings begun = engine.GetSettings().chain;
    ChainSettings tested;
    SetAsTheEngine(tested);
    EXPECT_EQ(begun.pre_emphasis.mode, tested.pre_emphasis.mode);
    for (const auto field : {&Clip::protection_threshold, &Clip::clip_threshold, &Clip::punch_threshold,
                             &Clip::punch_duration, &Clip::bass_shape_strength, &Clip::bass_shape_frequency}) {
        EXPECT_NEAR(begun.clip.*field / tested.clip.*field, 1, 0.001) << tested.clip.*field;
    }
}

TEST(GeneratorParameters, ArriveInTheClipEnginesInTheirUnits) {
    CEngineBench engine;
    engine.Set(kIo, "trevo_hf_edge", "100");
    engine.Set(kIo, "bass_protect_thresh", "-2");
    const GeneratorClipSettings settings = engine.GetSettings().chain.clip;
    ChainBlockBench block;
    block.NextBlock(ChainBlockBench::Sine(1000, 0.5), ChainBlockBench::Sine(400, 0.5));
    const auto memory = std::make_unique<ClipMemory>();
    const auto clip = std::make_unique<Clip>(settings);
    block.encoder.settings.pilot_level = 9;
    block.encoder.settings.rds_level = 4;
    clip->multicore_process({block.record, *memory, block.encoder}, block.rows.data());

    const ClipCoreSettings& arrived = clip->engine(1).settings;
    EXPECT_NEAR(arrived.protection_threshold, 0.716, 0.001);
    EXPECT_NEAR(arrived.clip_threshold, 0.803, 0.001);
    EXPECT_NEAR(arrived.punch_threshold, 0.902, 0.001);
    EXPECT_NEAR(arrived.punch_duration, 0.037, 0.001);
    EXPECT_NEAR(arrived.bass_shape_strength, 0.5, 0.001);
    EXPECT_NEAR(arrived.bass_shape_frequency, 160, 2);  // the nearest step of its slider
    EXPECT_NEAR(clip->high_frequency_edge()[clip->engine(0).format().bin(10000)], 2.16, 0.02);
    EXPECT_EQ(clip->high_frequency_edge()[clip->engine(0).format().bin(1000)], 0);
}

TEST(GeneratorParameters, ActOnTheComposite) {
    struct Case {
        Core core;
        const char* key;
        const char* text;
        double hz, percent;
    };
    const Case cases[] = {
        {kIo, "clip_demodulated_peaks", "0", 10000, 1},
        {kIo, "clip_demodulated_peaks", "50", 10000, 3.296},
        {kIo, "pilot_level", "8", 19000, 8},
        {kIo, "stereo_mode", "1", 19000, 0},
        {kIo, "stereo_mode", "0", 28000, 1.648},
    };
    CEngineBench engine;
    for (const Case& c : cases) {
        engine.Set(c.core, c.key, c.text);
        engine.Play(0.8, 10000, 0.02);
        EXPECT_NEAR(engine.Line(c.hz), c.percent, 0.01) << c.key << " " << c.text;
    }
}

// Each one alone, beside the defaults of all others.
TEST(GeneratorParameters, ArePlainToMeasureOnDenseProgramme) {
    struct Case {
        const char* key;
        const char* text;
        int mids = 0, highs = 0;  // 1 louder, -1 softer, where the control promises that
    };
    constexpr Case kCases[] = {
        {"sparkling_highs", "0", 0, -1},
        {"sparkling_dirty", "1", 1},
        {"prioritize_mids", "1"},
        {"trevo_hf_edge", "100"},
        {"adbp_on", "0"},
        {"bass_clip_thresh", "-6"},
        {"bass_punch_thresh", "3"},
        {"bass_shape_strength_new", "100"},
        {"allow_quadrature", "100"},
    };
    const auto play = [](const char* key, const char* text) {
        CEngineBench engine;
        engine.Set(kIo, "clip_demodulated_peaks", "0");  // the programme is bright enough
        if (key) engine.Set(kIo, key, text);
        engine.Play(1, [](double time, int channel) { return 2 * DenseProgramme(time, channel); });
        return std::vector<float>(engine.composite.begin(), engine.composite.end());
    };
    const std::vector<float> usual = play(nullptr, nullptr);
    const auto bandDb = [](const std::vector<float>& composite, double from, double to) {
        double power = 0;
        const auto end = std::span(composite).last(CEngineBench::kCompositeRate / 5);
        for (double hz = from; hz < to; hz += 50) {
            power += std::norm(signals::ResponseAt(end, hz, CEngineBench::kCompositeRate));
        }
        return signals::Db(std::sqrt(power));
    };
    for (const Case& c : kCases) {
        const std::vector<float> changed = play(c.key, c.text);
        std::vector<float> difference(usual.size());
        std::ranges::transform(changed, usual, difference.begin(), std::minus());
        const auto rms = [](const std::vector<float>& signal) { return signals::Rms(std::span(signal)); };
        EXPECT_GT(signals::Db(rms(difference) / rms(usual)), -50) << c.key;
        EXPECT_LT(*std::ranges::max_element(changed), 1.002F * 8126464) << c.key;
        const double mids = bandDb(changed, 500, 3000) - bandDb(usual, 500, 3000);
        const double highs = bandDb(changed, 7000, 14000) - bandDb(usual, 7000, 14000);
        EXPECT_TRUE(c.mids == 0 || c.mids * mids > 0.3) << c.key << " " << mids;
        EXPECT_TRUE(c.highs == 0 || c.highs * highs > 0.3) << c.key << " " << highs;
    }
}

// Two operators, the housekeeping of the tree and the sound at once.
TEST(GeneratorParameters, ChangeWhileTheGeneratorPlays) {
    constexpr const char* kIoKeys[] = {"pilot_level", "allow_quadrature", "hpf", "bass_clip_thresh", "trevo_hf_edge"};
    constexpr const char* kRdsKeys[] = {"rds_ps", "rds_rt", "rds_level", "rds_eon_1_pi", "rds_ta"};
    CEngineBench engine;
    engine.Set(kRds, "rds_enable", "1");
    std::atomic<bool> isDone{false};
    const auto operate = [&](Core core, std::span<const char* const> keys) {
        for (int i = 0; !isDone; ++i) {
            engine.Set(core, keys[static_cast<size_t>(i) % keys.size()], std::to_string(i % 7));
            if (core == kIo) engine.params.UpdateStatus(i % 20 > 10, platform::TickCount());
        }
    };
    std::thread first(operate, kIo, std::span(kIoKeys)), second(operate, kRds, std::span(kRdsKeys));
    engine.Play(2, 1000, 0.1);
    isDone = true;
    first.join();
    second.join();
    for (const int32_t sample : engine.composite) ASSERT_LT(std::abs(sample), 0.3 * 8126464);
    engine.params.UpdateStatus(false, 1);
    engine.Set(kIo, "pilot_level", "9");
    engine.Play(1);
    EXPECT_NEAR(engine.Line(19000), 9, 0.01);
}

// The second set is that of the local processor.
TEST(GeneratorParameters, OnlyTheClipperSetInEffectActs) {
    CEngineBench engine;
    const auto ceiling = [&] { return engine.GetSettings().chain.clip.protection_threshold; };
    engine.Set(kIo, "bass_protect_thresh", "-3");
    engine.Set(kLocal, "bass_protect_thresh", "-6");
    EXPECT_NEAR(ceiling(), 0.708, 0.001);
    engine.params.UpdateStatus(true, 1);
    EXPECT_NEAR(ceiling(), 0.501, 0.001);

    // A change in the other one has no effect, and its labels say so.
    CNfParameter& label = engine.Get(kIo, "bass_clip_status_1");
    EXPECT_EQ(label.GetTitle().first.GetShortest(), "Not in effect");
    const auto countRed = [&](platform::TickMs later) {
        int count = 0;
        const platform::TickMs start = platform::TickCount() + later;
        for (platform::TickMs time = start; time < start + 1000; time += 50) {
            engine.params.UpdateStatus(true, time);
            count += label.GetColour() == 0xFF4040;
        }
        return count;
    };
    EXPECT_EQ(countRed(0), 0);
    engine.Set(kIo, "bass_protect_thresh", "0");
    EXPECT_NEAR(ceiling(), 0.501, 0.001);
    EXPECT_EQ(countRed(0), 10) << "half the time";
    EXPECT_EQ(countRed(5001), 0);
    engine.params.UpdateStatus(false, 1);
    EXPECT_EQ(ceiling(), 1);
    EXPECT_TRUE(label.GetTitle().first.IsEmpty());
}

TEST(GeneratorParameters, ClipMetersFollowTheSoundAndTheBassProtection) {
    const StGenClipLevels levels{.bassLow = {0.5F, 1}, .bassHigh = {1, 2}, .reduction = {1, 0.1F}};
    const Corvex_Trevo_ClipMeters meters = ClipMetersOfLevels(levels, true);
    EXPECT_NEAR(meters.bassLow[0], 64000 * (6 + 6.02) / 14, 20);
    EXPECT_NEAR(meters.bassHigh[0], 64000 * 6 / 14.0, 20);
    EXPECT_EQ(meters.bassHigh[1], 0);
    EXPECT_EQ(meters.reduction[0], 0);
    EXPECT_EQ(meters.reduction[1], 64000);
    EXPECT_EQ(ClipMetersOfLevels(levels, false).bassLow[1], 64000);

    CCorvex_Trevo_MeterDelay delay;
    delay.SetSize(200);
    Corvex_Trevo_ClipMeters read;
    delay.Push({.timeStamp = 1000, .bassLow = {10, 0}, .bassHigh = {0, 30}, .reduction = {100, 0}});
    delay.Push({.timeStamp = 1050, .bassLow = {20, 0}, .bassHigh = {0, 40}, .reduction = {200, 0}});
    ASSERT_TRUE(delay.GetDelayed(read, 1025, 1));
    EXPECT_EQ(read.bassLow[0], 15);
    EXPECT_EQ(read.bassHigh[1], 35);
    EXPECT_EQ(read.reduction[0], 150);

    CEngineBench engine;
    CNfVisClientMeters client;
    const auto listShown = [&] {
        engine.builder.StopVis();  // the test ticks by itself
        for (uint32_t i = 0; i < 2; ++i) engine.meters->OnVisTick(engine.builder.GetSyncedTickCount());
        engine.meters->GetMeterData(&client, engine.builder.GetSyncedTickCount());
        std::set<std::string> names;
        for (const uint16_t source : client.data.order) names.insert(client.data.sources[source].name);
        return names;
    };
    const std::set<std::string> withBass = listShown();
    engine.Set(kIo, "adbp_on", "0");
    const std::set<std::string> withoutBass = listShown();
    for (const char* const name : {"clip_in_out", "clip_bass_level_0", "clip_bass_level_1"}) {
        EXPECT_TRUE(withBass.contains(name) && !withoutBass.contains(name)) << name;
    }
    for (const char* const name : {"clip_reduction", "clip_reduction_0", "clip_reduction_1"}) {
        EXPECT_TRUE(withBass.contains(name) && withoutBass.contains(name)) << name;
    }
}

struct Collector : CCorvex_TrevoClipCallback {
    void OnComposite(CCorvex_Trevo*, const std::complex<float>* frames, const float*, float rate, int count) override {
        EXPECT_EQ(rate, 192000);
        for (int i = 0; i < count; ++i) composite.push_back(CompositeToInt24(frames[i].real()));
    }
    std::vector<int32_t> composite;
};

TEST(Generator, DeliversTheSameCompositeFromItsOwnThreads) {
    std::vector<int32_t> left(1024), right(1024), expected, out(4096);
    const int32_t* const programme[] = {left.data(), right.data()};
    int32_t* const outputs[] = {out.data(), nullptr};
    Collector collector;
    CCorvex_Trevo alone, threaded;
    ASSERT_TRUE(alone.Setup({.sampleRate = 48000, .workerThreads = 0}));
    ASSERT_TRUE(threaded.Setup({.sampleRate = 48000, .workerThreads = 2, .outputCallback = &collector}));
    for (int block = 0; block < 60; ++block) {
        for (size_t i = 0; i < left.size(); ++i) left[i] = static_cast<int32_t>((block * 1024 + i) * 7919 % 2000000);
        const int count = alone.ProcessBlock(nullptr, programme, outputs, 1024);
        expected.insert(expected.end(), out.begin(), out.begin() + count);
        EXPECT_EQ(threaded.ProcessBlock(nullptr, programme, outputs, 1024), 0);
    }
    threaded.Close();
    ASSERT_GE(collector.composite.size(), expected.size());
    collector.composite.resize(expected.size());
    EXPECT_EQ(collector.composite, expected);
    EXPECT_EQ(threaded.ProcessBlock(nullptr, programme, outputs, 1024), 0) << "after the end";
}

TEST(Generator, HasALinkOnlyWhenAskedAndForAWholeComposite) {
    for (const auto& [mode, codecOn] : {std::pair{0, true}, {0, false}, {1, true}}) {
        CCorvex_Trevo generator;
        ASSERT_TRUE(generator.Setup({.sampleRate = 48000, .workerThreads = 0, .mode = mode, .codecOn = codecOn}));
        EXPECT_EQ(generator.GetLink() != nullptr, mode == 0 && codecOn);
    }
}

using GeneratorReports = CTempFolderTest;

TEST_F(GeneratorReports, HowLongItTakesAndWhatFailed) {
    CLogMgr logs;
    logs.Configure({.logs = {{.name = "Pellux"}}, .programName = "Corvex", .folder = folder_});
    logs.StopThread();
    SetGlobalLogMgr(&logs);
    auto engine = std::make_unique<CEngineBench>();
    CNfParameter shown(nullptr);
    engine->generator.SetStatsParameter(&shown);
    StGenAssert(false, "one block is lost");  // as a processing thread reports its fault
    StGenFaultFilter("Framework", {});
    const int64_t start = platform::MonotonicUs();
    engine->Play(0.1);
    const double percent = 100e-6 * static_cast<double>(platform::MonotonicUs() - start) / 0.1;
    double average = 0;
    EXPECT_TRUE(WaitUntil(
        [&] { return std::sscanf(shown.GetTitle().first.Get(3).c_str(), "%*f/%lf/", &average) == 1 && average > 0; }));
    EXPECT_LT(average, percent + 0.1);

    const auto readLog = [&] {
        logs.Flush();
        std::string text;
        for (const auto& file : platform::ListFolder(folder_ + "/Pellux logs")) {
            text += platform::ReadWholeFile(folder_ + "/Pellux logs/" + file.name).value_or("");
        }
        return text;
    };
    EXPECT_TRUE(WaitUntil([&] { return readLog().find("EROR Framework (Exception 0xe06d7363") != std::string::npos; }))
        << readLog();
    engine.reset();
    SetGlobalLogMgr(nullptr);
    logs.Shutdown();
}

TEST(Generator, CompositeSamplesStayIn24Bits) {
    const std::pair<float, int32_t> cases[] = {
        {1, 8126464}, {-0.09F, -731382}, {4e27F, 8388607}, {-2, -8388608}, {std::nanf(""), 0}};
    for (const auto& [value, sample] : cases) EXPECT_EQ(CompositeToInt24(value), sample);
}

}  // namespace
