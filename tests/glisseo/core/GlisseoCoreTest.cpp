#include <functional>
#include <map>

#include <gtest/gtest.h>

#include "CoreBench.h"
#include "glisseo/core/GlisseoCore.h"
#include "support/AllocationCounter.h"

namespace {

struct Change {
    const char* name;
    std::function<void(CoreSetup&)> make;
};

std::vector<int32_t> Noise(int length, double dbfs) {
    return signals::ToInt(signals::Noise(length, static_cast<float>(kFullScale * std::pow(10, dbfs / 20))));
}

// The level of a tone after this change, against that without.
double EffectDb(const std::function<void(CoreSetup&)>& change, double hz, double dbfs, CoreSetup setup = {}) {
    const std::vector<int32_t> tone = Tone(3, hz, dbfs);
    const double before = FinalDbfs(PlayStereo(*setup.Start(), tone));
    change(setup);
    return FinalDbfs(PlayStereo(*setup.Start(), tone)) - before;
}

// No stage changes its gain at moderate levels.
CoreSetup Linear() {
    CoreSetup setup;
    setup.settings.inagcRatio = setup.settings.mbagcRatio = setup.settings.wb[0].enable = 0;
    return setup;
}

}  // namespace

TEST(GlisseoCore, WhatNobodyHearsTurnsNothingDown) {
    const std::vector<int32_t> tone = Tone(4, 1000, -20), infrasonic = Tone(4, 6, -8);
    std::vector<int32_t> both = tone;
    std::ranges::transform(tone, infrasonic, both.begin(), std::plus());
    const auto heard = [](const std::vector<int32_t>& input) {
        const std::vector<int32_t> output = PlayStereo(*CoreSetup().Start(), input);
        return std::abs(signals::Line(std::span(output).last(kRate), 1000, kRate));
    };
    EXPECT_NEAR(signals::Db(heard(both) / heard(tone)), 0, 0.5);
}

TEST(GlisseoCore, ProcessedAndBypassedSignalsHaveTheLatencyThatItReports) {
    const struct {
        Change change;
        int latency;
    } kCases[] = {
        {{"engine", [](CoreSetup&) {}}, 183},
        {{"extra low", [](CoreSetup& s) { s.mode.latencyMode = kExtraLowLatency; }}, 135},
        {{"phase linear", [](CoreSetup& s) { s.mode.latencyMode = kPhaseLinear; }}, 2221},
        {{"no limiters", [](CoreSetup& s) { s.mode.multibandLimiters = s.settings.bassClipperEnable = 0; }}, 10},
        {{"both bass clippers", [](CoreSetup& s) { s.settings.bassClipperSlope = 3; }}, 240},
        {{"padded", [](CoreSetup& s) { s.init.extraLatencyOption = true; }}, 240},
        {{"final limiter", [](CoreSetup& s) { s.UseFinalLimiter(); }}, 233},
        {{"limited bypass", [](CoreSetup& s) { s.UseFinalLimiter(), s.init.bypassPathOption = true; }}, 233},
        {{"resting bypass", [](CoreSetup& s) { s.mode.noBypassProcessing = 1; }}, 183},
        {{"threaded", [](CoreSetup& s) { s.init.threadedStage2 = true; }}, 183 + kBlock},
    };
    const std::vector<int32_t> noise = Noise(32 * kBlock, -6);
    std::vector<int32_t> click(noise.size());
    click[0] = 100000;
    for (const auto& [change, latency] : kCases) {
        SCOPED_TRACE(change.name);
        CoreSetup setup = Linear();
        change.make(setup);
        const auto core = setup.Start();
        EXPECT_EQ(core->GetLatency(kBlock), latency);
        // The recursive crossover spreads a click; its figure is that of the middle bands, and the highs come first.
        const std::vector<int32_t> response = PlayStereo(*core, click);
        const auto arrival = std::ranges::max_element(response, {}, [](int32_t x) { return std::abs(x); });
        EXPECT_NEAR(arrival - response.begin(), latency, setup.mode.latencyMode == kPhaseLinear ? 0 : 10);

        setup.mode.bypass = 1;
        const std::vector<int32_t> bypassed = PlayStereo(*setup.Start(), noise);
        EXPECT_TRUE(std::equal(bypassed.begin() + latency, bypassed.end(), noise.begin()));
    }
}

TEST(GlisseoCore, EvensOutLevelsWithEveryNumberOfBands) {
    for (int bands = kFewestBands; bands <= kCoreBands; ++bands) {
        CoreSetup setup;
        setup.settings.numBands = static_cast<int16_t>(bands);
        const auto core = setup.Start();
        const double quiet = FinalDbfs(PlayStereo(*core, Chord(6, -22)));
        const double loud = FinalDbfs(PlayStereo(*core, Chord(6, -2)));
        EXPECT_GT(loud - quiet, 1) << bands;
        EXPECT_LT(loud - quiet, 7) << bands;
        EXPECT_NEAR(loud, -13, 4) << bands;
    }
}

TEST(GlisseoCore, ControlsDoWhatTheirScalesSay) {
    const struct {
        Change change;
        double hz, dbfs, effectDb;
    } kCases[] = {
        {{"drive", [](CoreSetup& s) { s.settings.finalDrive = 75; }}, 1000, -30, 3},
        {{"output level", [](CoreSetup& s) { s.settings.outputLevel = 50; }}, 1000, -30, -18},
        {{"mix of the band", [](CoreSetup& s) { s.settings.outmix[2] = 25; }}, 1200, -30, -6},
        {{"mix of another band", [](CoreSetup& s) { s.settings.outmix[0] = 25; }}, 1200, -30, 0},
        {{"equaliser", [](CoreSetup& s) { s.settings.peqLevel[1] = 75; }}, 2891, -30, 6},
        {{"high-pass at 0 dB", [](CoreSetup& s) { s.settings.peqMode[1] = kEqHighPass; }}, 289, -30, -40},
        {{"bypassed high-pass", [](CoreSetup& s) { s.settings.peqMode[1] = s.settings.peqBypass = 1; }}, 289, -30, 0},
        {{"expander below", [](CoreSetup& s) { s.settings.ngRange = 25; }}, 1200, -80, -12},
        {{"expander above", [](CoreSetup& s) { s.settings.ngRange = 25; }}, 1200, -30, 0},
        {{"band limiter", [](CoreSetup& s) { s.settings.mblimThreshold[2] = 91; }}, 1200, -3, -5},
    };
    for (const auto& each : kCases)
        EXPECT_NEAR(EffectDb(each.change.make, each.hz, each.dbfs, Linear()), each.effectDb, 0.7) << each.change.name;

    CoreSetup phaseLinear = Linear();
    phaseLinear.mode.latencyMode = kPhaseLinear;
    EXPECT_NEAR(EffectDb([](CoreSetup& s) { s.settings.peqLevel[1] = 75; }, 2891, -30, phaseLinear), 6, 0.2);
    CoreSetup bypassed;
    bypassed.mode.bypass = 1;
    EXPECT_NEAR(EffectDb([](CoreSetup& s) { s.mode.bypassGain = 0; }, 1000, -10, bypassed), -18, 0.1);
}

TEST(GlisseoCore, OptionalStagesTurnDownWhatTheyAreFor) {
    const auto wideband = [](int stage, WidebandPosition position) {
        return [=](CoreSetup& s) { s.settings.wb[stage] = {.enable = position, .ratio = 100, .threshold = 0}; };
    };
    const struct {
        Change change;
        double hz;
        bool acts;
    } kCases[] = {
        {{"before the AGC", wideband(1, kPreAgc)}, 1200, true},
        {{"before the bands", wideband(1, kPreMultiband)}, 1200, true},
        {{"after the bands", wideband(2, kPostMultiband)}, 1200, true},
        {{"bass on bass", wideband(1, kBassOnly)}, 100, true},
        {{"bass on the middle", wideband(2, kBassWideband)}, 1200, false},
        {{"soft clipper", [](CoreSetup& s) { s.settings.bassClipperEnable = 0, s.settings.mbclipThreshold[1] = 133; }},
         100,
         true},
        {{"band compressor", [](CoreSetup& s) { s.settings.mbcompEnable = 1, s.settings.mbcompThreshold[2] = 133; }},
         1200,
         true},
        {{"loudness", [](CoreSetup& s) { s.settings.loudnessLimiterEnable = 1; }}, 1200, true},
        {{"listening to another band", [](CoreSetup& s) { s.mode.bandListen = 9; }}, 1200, true},
    };
    CoreSetup setup = Linear();
    setup.init.multibandCompressors = setup.init.loudnessLimiter = true;
    for (const auto& each : kCases) {
        const double effect = EffectDb(each.change.make, each.hz, -9, setup);
        EXPECT_TRUE(each.acts ? effect < -3 : std::abs(effect) < 0.3) << each.change.name << ": " << effect;
    }
}

TEST(GlisseoCore, SpeechHasTargetsOfItsOwn) {
    CoreSetup setup;
    setup.settings.mbagcAltThreshold = EveryBand(100);  // 12 dB lower, at a ratio of 2:1
    setup.settings.mbagcAltAtk = setup.settings.mbagcAltRel = {};
    EXPECT_NEAR(EffectDb([](CoreSetup& s) { s.settings.speechDetection = kSpeechForced; }, 1200, -10, setup), -6, 1);
    EXPECT_EQ(EffectDb([](CoreSetup& s) { s.settings.speechDetection = kSpeechAuto; }, 1200, -10, setup), 0);
}

TEST(GlisseoCore, ChangesOnTheAirLeaveNoClickAndNoGapAndAllocateNothing) {
    const Change kChanges[] = {
        {"bands", [](CoreSetup& s) { s.settings.numBands = 2; }},
        {"bypass", [](CoreSetup& s) { s.mode.bypass = 1, s.mode.bypassGain = 80; }},
        {"resting bypass", [](CoreSetup& s) { s.mode.bypass = s.mode.noBypassProcessing = 1; }},
        {"wideband compressor", [](CoreSetup& s) { s.settings.wb[0].enable = 0; }},
        {"expanders", [](CoreSetup& s) { s.settings.ngRange = 50; }},
        {"drive", [](CoreSetup& s) { s.settings.finalDrive = 0; }},
        {"mix", [](CoreSetup& s) { s.settings.outmix = EveryBand(20); }},
        {"equaliser", [](CoreSetup& s) { s.settings.peqLevel[0] = 100; }},
        {"filter type", [](CoreSetup& s) { s.settings.peqMode[0] = kEqHighPass; }},
        {"ratios", [](CoreSetup& s) { s.settings.inagcRatio = s.settings.mbagcRatio = 100; }},
    };
    constexpr int kPhase = 80 * kBlock;  // samples: settle, change, change back
    for (const Change& change : kChanges) {
        for (const int block : {64, 2048}) {
            SCOPED_TRACE(std::string(change.name) + " in blocks of " + std::to_string(block));
            CoreSetup before, after;
            change.make(after);
            const auto core = before.Start();
            int done = 0;
            long allocations = 0;
            const std::vector<int32_t> tone = Tone(3.0 * kPhase / kRate, 210.6, -6);
            const Rows out = RunInBlocks({tone, tone}, 2, block, [&](auto in, auto to, int count) {
                if (done == kPhase) core->ApplySettings(after.settings, after.mode);
                if (done == 2 * kPhase) core->ApplySettings(before.settings, before.mode);
                allocations -= AllocationCount();
                core->Process(in, to, count);
                allocations += AllocationCount();
                done += count;
            });
            const std::span heard = std::span(out[0]).subspan(kPhase - kBlock);
            EXPECT_LT(RoughnessOf(heard), 0.005);
            for (size_t at = 0; at + kBlock <= heard.size(); at += kBlock)
                ASSERT_GT(PeakOf(heard.subspan(at, kBlock)), 0.03 * kFullScale) << at;
            EXPECT_EQ(allocations, 0);
        }
    }
}

TEST(GlisseoCore, AThreadedStage2GivesTheSameOneBlockLater) {
    CoreSetup setup;
    setup.UseFinalLimiter();
    setup.settings.ngRange = 30;
    const std::vector<int32_t> noise = Noise(40 * kBlock, -3);
    const std::vector<int32_t> direct = PlayStereo(*setup.Start(), noise);
    setup.init.threadedStage2 = true;
    const std::vector<int32_t> threaded = PlayStereo(*setup.Start(), noise);
    EXPECT_LE(PeakOf(std::span(threaded).first(kBlock)), 2);
    EXPECT_TRUE(std::equal(threaded.begin() + kBlock, threaded.end(), direct.begin()));
}

TEST(GlisseoCore, TakesBlocksAboveItsMaximumInPieces) {
    CoreSetup setup;
    setup.init.maxBlock = kBlock;
    const std::vector<int32_t> noise = Noise(12 * kBlock, -3);
    EXPECT_EQ(PlayStereo(*setup.Start(), noise, 3 * kBlock), PlayStereo(*setup.Start(), noise));
}

TEST(GlisseoCore, TheFinalLimiterHoldsTheCeilingAtAnyDrive) {
    CoreSetup setup;
    setup.settings.finalDrive = 100;
    setup.settings.outmix = EveryBand(80);
    EXPECT_GT(PeakOf(PlayStereo(*setup.Start(), Chord(1, -1))), 2 * kFullScale);
    setup.UseFinalLimiter();
    EXPECT_NEAR(PeakOf(PlayStereo(*setup.Start(), Chord(1, -1))) / kFullScale, 1, 0.01);
}

TEST(GlisseoCore, MonoBassAndTheEnhancerShapeTheImageBandByBand) {
    const auto sideGainDb = [](const CoreSetup& setup, double hz) {
        const Rows in = {Tone(2, hz, -20), Tone(2, hz, -26)};
        Rows out = Play(*setup.Start(), in);
        std::ranges::transform(out[0], out[1], out[0].begin(), std::minus());
        return FinalDbfs(out[0]) - FinalDbfs(in[1]);
    };
    CoreSetup setup = Linear();
    setup.mode.monoMixBass = setup.settings.stereoEnhancerEnable = 1;
    EXPECT_LT(sideGainDb(setup, 60), -15);
    EXPECT_NEAR(sideGainDb(setup, 1200), 6, 1);
}

TEST(GlisseoCore, SurroundBassGoesToTheLfeOrTheFront) {
    const struct {
        BassEnhancement mode;
        int target;
    } kCases[] = {{kBassToLfe, 3}, {kBassToFront, 0}};
    for (const auto& each : kCases) {
        CoreSetup setup = Linear();
        setup.init.channels = 6;
        setup.mode.bassEnhancement = each.mode;
        Rows in(6, std::vector<int32_t>(kRate));
        in[4] = Tone(1, 80, -30);
        const Rows out = Play(*setup.Start(), in);
        EXPECT_NEAR(FinalDbfs(out[each.target]) - FinalDbfs(out[4]), -6, 1);
        EXPECT_LT(FinalDbfs(out[3 - each.target]), -100);
    }
}

TEST(GlisseoCore, OfEightChannelsTheLastTwoMayStandApartFromTheSurround) {
    Rows bass(8, std::vector<int32_t>(kRate / 2));
    bass[7] = Tone(0.5, 80, -30);
    for (const bool eightAsSix : {false, true}) {
        CoreSetup setup = Linear();
        setup.init.channels = 8;
        const auto core = setup.Start();
        core->SetFormat({.channels = 8, .sampleRate = kRate, .eightAsSix = eightAsSix});
        EXPECT_EQ(FinalDbfs(Play(*core, bass)[3]) < -100, eightAsSix) << "their bass in the LFE";
    }

    CoreSetup setup = Linear();
    setup.init.channels = 8;
    setup.init.eightChannelSkipMask = 0b1000'0000;
    setup.settings.mblimThreshold = EveryBand(100);
    const Rows loud = Play(*setup.Start(), Rows(8, Tone(0.5, 1200, -3)));
    EXPECT_GT(FinalDbfs(loud[7]), FinalDbfs(loud[6]) + 3) << "no band limiters";
    const Rows quiet = Play(*setup.Start(), Rows(8, Tone(0.5, 1200, -40)));
    EXPECT_TRUE(std::ranges::equal(quiet[6], quiet[7], [](int a, int b) { return std::abs(a - b) < 200; }))
        << "but their delay";
}

// Every move of any control configures all stages anew.
TEST(GlisseoCore, TakingTheSameSettingsAgainChangesNoSample) {
    CoreSetup setup;
    setup.UseFinalLimiter();
    setup.init.multibandCompressors = setup.init.loudnessLimiter = true;
    setup.settings.mbcompEnable = setup.settings.loudnessLimiterEnable = setup.settings.stereoEnhancerEnable = 1;
    setup.settings.ngRange = 50;
    setup.settings.peqLevel[1] = 70;
    setup.settings.wb[1] = {.sidechainDelay = 5, .enable = kPostMultiband};
    const Rows in = {Chord(0.5, -3), Noise(kRate / 2, -6)};
    const auto core = setup.Start();
    const Rows out = RunInBlocks(in, 2, kBlock, [&](auto from, auto to, int count) {
        core->ApplySettings(setup.settings, setup.mode);
        core->Process(from, to, count);
    });
    EXPECT_TRUE(out == Play(*setup.Start(), in));
}

TEST(GlisseoCore, AVoiceDucksTheProgrammeAndIsMixedIn) {
    CoreSetup setup;
    setup.init.channels = 4;
    setup.init.voiceOver = true;
    const auto core = setup.Start();
    const std::vector<int32_t> music = Tone(2, 500, -20), voice = Tone(2, 1000, -6), silence(music.size());
    EXPECT_NEAR(FinalDbfs(Play(*core, {music, music, silence, silence})[0]), FinalDbfs(music), 1);
    const Rows out = Play(*core, {music, music, voice, voice});
    EXPECT_NEAR(FinalDbfs(out[0]), FinalDbfs(voice), 1);
    EXPECT_LT(FinalDbfs(out[2]), FinalDbfs(music) - 6);
}

TEST(GlisseoCore, MetersLineUpInputWithOutputAndAddUpToTheGain) {
    constexpr double kLevelWordsPerDb = 819.2, kReductionWordsPerDb = 1792, kRangeWordsPerDb = 65535 / 48.16;
    CoreSetup setup;
    const auto core = setup.Start();
    const std::vector<int32_t> tone = Tone(8, 1200, -12);
    const double gainDb = FinalDbfs(PlayStereo(*core, tone, 64)) - FinalDbfs(tone);
    glisseoMeterDataTag record{};
    core->ReadMeters(record, 1, 0);
    EXPECT_NEAR((record.outputLevel[1] - record.inputLevel[1]) / kLevelWordsPerDb, gainDb, 0.2);
    const double rangeDb = (2 * kNoRangeWord - record.inputRange - record.bandRange) / kRangeWordsPerDb;
    EXPECT_NEAR(rangeDb - (record.inputTotal + record.bandTotal[2]) / kReductionWordsPerDb, gainDb, 1);
    EXPECT_EQ(record.compact.inputLevel[0], record.inputLevel[0] >> 8);

    // The input has been silent for two blocks, which the output doesn't know yet.
    PlayStereo(*core, std::vector<int32_t>(128), 64);
    core->ReadMeters(record, 1);
    EXPECT_GT(record.inputLevel[0], 40000);
    PlayStereo(*core, std::vector<int32_t>(64 * 20), 64);
    core->ReadMeters(record, 1);
    EXPECT_EQ(record.inputLevel[0], 0);
    core->ReadMeters(record, 1, 0);
    EXPECT_GT(record.inputLevel[0], 40000) << "a reader misses no peak";
}
