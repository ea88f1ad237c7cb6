#include <functional>
#include <random>
#include <set>
#include <thread>

#include <gmock/gmock.h>

#include "ProcessorBench.h"
#include "corvexlib/processor/GlisseoNfSupport.h"
#include "newframeworklib/groups/NfAdjLevels.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "support/AllocationCounter.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

using testing::ElementsAre;

namespace {

using Options = std::function<void(GlisseoNfInit&)>;

void Everything(GlisseoNfInit& init) {
    init.speechDetection = init.loudnessLimiter = init.monoBassOption = init.monitorTaps = init.presetTags = true;
    init.finalLimitersParam = init.noBypassProcessingParam = init.presetProtection = true;
}

void FourBands(GlisseoNfInit& init) {
    init.maxBands = init.peqBands = 4;
    init.latencyFixedLow = true;
}

struct Bench : CProcessorTree {
    explicit Bench(const Options& options, CVirtualPreset_file* settings = nullptr) : CProcessorTree(settings) {
        auto list = std::make_unique<CNfVisMeters>();
        GlisseoNfInit init;
        init.builder = &builder;
        init.visMeters = meters = list.get();
        init.metersTitle = MakeTitle("Processor");
        init.channels = 2;
        init.samples24 = true;
        options(init);
        builder.AddPresetManager(
            std::make_unique<CNfPresetFileManager>(MakeTitle("Preset"), "amx", "preset", "d:/presets/"));
        processor.Init(init);
        builder.AddVis(std::move(list));
        builder.Finalize();
        builder.StopVis();  // ReadMeters ticks by itself
    }
    ~Bench() { builder.Stop(); }

    double Play(double seconds, double hz, double dbfs) {
        return PlayTone(seconds, hz, dbfs, [this](auto rows, int frames) { processor.Process(rows, rows, frames); });
    }
    std::vector<int> Values(std::initializer_list<const char*> keys) {
        std::vector<int> values;
        for (const char* key : keys) values.push_back((*this)[key]);
        return values;
    }
    // Of the meters that are shown now, by name.
    std::map<std::string, CNfMeterSource> ReadMeters() {
        for (int i = 0; i < 2; ++i) meters->OnVisTick(time += 10);
        CNfVisClientMeters client;
        EXPECT_TRUE(meters->GetMeterData(&client, time));
        std::map<std::string, CNfMeterSource> shown;
        for (const uint16_t index : client.data.order)
            shown[client.data.sources[index].name] = client.data.sources[index];
        return shown;
    }

    CGlisseoNfSupport processor;
    CNfVisMeters* meters = nullptr;
    uint32_t time = 1000;
};

std::vector<std::string> KeysOf(const std::vector<CNfParameter*>& parameters) {
    std::vector<std::string> keys;
    for (const CNfParameter* parameter : parameters) keys.push_back(parameter->key);
    return keys;
}

using ProcessorParameters = CTempFolderTest;
using BasicLevel = CTempFolderTest;
using Processor = CTempFolderTest;

}  // namespace

TEST_F(ProcessorParameters, EveryVariantHasASoundTree) {
    const Options kVariants[] = {Everything, FourBands, [](GlisseoNfInit& init) { init.voiceOver = true; },
                                 [](GlisseoNfInit& init) { init.basicOnly = true; },
                                 [](GlisseoNfInit& init) { init.adjustmentLevels = init.bassClipperSection = false; }};
    for (const Options& variant : kVariants) {
        Bench bench(variant);
        std::set<std::string> ids;
        for (CNfParameter* const parameter : *bench.GetCore().parameters) {
            SCOPED_TRACE(parameter->key);
            const bool isOfCore = parameter->groupTitle.first.Identifier.starts_with("gnf_");
            EXPECT_TRUE(!isOfCore || parameter->shortId.empty() || ids.insert(parameter->shortId).second);
            EXPECT_TRUE(parameter->controlType != nfcoupler || !parameter->members.empty());
            if (!parameter->Has(NfFlag::Visible) || parameter->controlType == nfedit) continue;
            CStringAbbr titles;
            parameter->GetTitleWithValue(titles);
            EXPECT_LE(titles.GetShortest().size(), isOfCore ? 16U : 18U) << titles.GetShortest();
            EXPECT_LE(parameter->groupTitle.first.GetShortest().size(), 10U);
            const std::string& page = parameter->groupTitle.first.Identifier;
            if (page == "Prot") continue;  // the object model's own
            for (const std::string& id : {parameter->helpId, "cathelp_" + MakeSafeDashNameLower(page)})
                EXPECT_TRUE(bench.builder.GetOnlineHelpMgr().Find(id)) << id;
        }
    }
}

TEST_F(ProcessorParameters, CouplersLinksGreyStatesAndLevels) {
    Bench bench(FourBands);
    EXPECT_THAT(KeysOf(bench.Get("mbagc_drv_cpl_b2").members), ElementsAre("mbagc_threshold[1]", "outmix[1]"));
    EXPECT_EQ(bench.Get("mbpeaksense_coupler").members2.back()->key, "mbagc_rel[3]");
    bench.Set("outmix[3]_link", 70);
    bench.Set("mblim_threshold[0]", -100);
    bench.Set("peq_freq[0]", 5000);
    EXPECT_THAT(bench.Values({"outmix[3]", "mblim_threshold[0]"}), ElementsAre(70, -33));
    EXPECT_NEAR(bench.Get("peq_freq[0]").GetDisplayValue(), 22050, 10);

    bench.Set("stereo_enhancer_enable", 1);
    const auto grey = [&](const char* key) { return bench.Get(key).IsGrayed(); };
    EXPECT_TRUE(grey("stereo_enhancer_attack[1]") && !grey("outmix[3]_link") && !grey("wb1.peq_level[0]"));
    bench.Set("num_bands", 3);
    bench.Set("wb1.peq_mode[0]", kEqHighPass);
    EXPECT_TRUE(!grey("stereo_enhancer_attack[1]") && grey("outmix[3]_link") && grey("wb1.peq_level[0]"));

    const auto levels = [&](const char* key) { return bench.Get(key).exclusionBits & 7; };
    EXPECT_EQ(levels("basic_high"), 0b110U);
    EXPECT_EQ(levels("wb1.atk"), 0b001U);
    EXPECT_EQ(levels("wb1.peq_q[2]"), 0b011U);
}

TEST_F(ProcessorParameters, ASideChainIsCopiedToAnother) {
    Bench bench(FourBands);
    bench.Get("copy_button_glisseonf_sc_peq_0").TriggerCommand(nullptr);
    bench.Get("paste_button_glisseonf_sc_peq_2").TriggerCommand(nullptr);
    EXPECT_THAT(bench.Values({"wb2.peq_level[0]", "wb2.peq_freq[2]", "wb1.peq_level[0]"}), ElementsAre(-33, 99, 21));
}

TEST_F(ProcessorParameters, SpeechTargetsBeginWithValuesForTheBandCount) {
    Bench bench(Everything);
    EXPECT_THAT(
        bench.Values({"num_bands", "mbagc_alt_threshold[2]", "mblim_alt_threshold[4]", "mblim_alt_threshold[3]"}),
        ElementsAre(6, 38, 55, 100));
    bench.Set("mbagc_alt_threshold[2]", 10);
    EXPECT_EQ(bench["mbagc_alt_threshold[2]"], 10);
}

TEST_F(BasicLevel, AFirstStartShowsTheSettingsWithNoControlGrey) {
    Bench bench(FourBands);
    EXPECT_THAT(bench.Values({"basic_agc_range", "basic_agc_ratio", "basic_agc_speed", "basic_mb_range",
                              "basic_mb_ratio", "basic_mb_speed", "basic_ng_range"}),
                ElementsAre(56, 67, 10, 58, 50, 47, 0));
    for (const char* tone : {"basic_deep_bass", "basic_mid_bass", "basic_presence", "basic_high"}) {
        EXPECT_EQ(bench[tone], 50) << tone;
        EXPECT_FALSE(bench.Get(tone).IsGrayed()) << tone;
    }
    EXPECT_EQ(bench.Get("presetname").GetValueText(), "Reference Settings");
}

TEST_F(BasicLevel, ControlsMoveTheirParametersAndBackAgain) {
    const struct {
        const char* control;
        int steps;
        std::vector<std::pair<const char*, int>> moves;
    } kCases[] = {
        {"basic_deep_bass", 10, {{"peq_level[0]", 15}, {"mbagc_threshold[0]", -5}, {"outmix[0]", 5}}},
        {"basic_mid_bass", 10, {{"peq_level[3]", 15}, {"outmix[1]", 5}}},
        {"basic_presence", -10, {{"peq_level[1]", -10}, {"outmix[2]", 0}}},
        {"basic_agc_speed", 5, {{"inagc_release[0]", 5}, {"inagc_attack[0]", 5}, {"wb1.rel", 5}, {"wb1.ratio", 0}}},
        {"basic_mb_speed", 50, {{"mbagc_atk[0]", 50}, {"mbagc_rel[3]", 40}}},
        {"basic_ng_thresh", -7, {{"ng_threshold[2]", -7}}},
        {"basic_stereo_amount", 20, {{"stereo_enhancer_target_width[2]", 30}, {"stereo_enhancer_max_gain[3]", 1}}},
        {"final_lim_drive_proxy", 9, {{"final_lim_drive", 9}}},
    };
    Bench bench(FourBands);
    for (const auto& [control, steps, moves] : kCases) {
        const int start = bench[control];
        for (const auto& [key, change] : moves) {
            const int before = bench[key];
            bench.Set(control, start + steps);
            EXPECT_EQ(bench[key] - before, change) << key;
            bench.Set(control, start);
            EXPECT_EQ(bench[key], before) << key;
        }
    }
}

TEST_F(BasicLevel, AnExpertsWorkBecomesTheNewBase) {
    Bench bench(FourBands);
    bench.Set("basic_high", 60);
    bench.Set("preset_adjustment_level", 2);
    EXPECT_EQ(bench.Get("base_preset").GetValueText(), "");
    bench.Set("num_bands", 3);
    bench.Set("mbagc_ratio", 90);
    for (const char* kind : {"peq_mode[0]", "peq_mode[3]"}) bench.Set(kind, kEqHighPass);
    bench.Set("peq_level[1]", 40);
    bench.Set("preset_adjustment_level", 0);
    EXPECT_THAT(bench.Values({"basic_mb_ratio", "basic_presence", "basic_high"}), ElementsAre(90, 40, 65));
    EXPECT_TRUE(bench.Get("basic_deep_bass").IsGrayed());
    bench.Set("basic_high", 75);
    EXPECT_EQ(bench["peq_level[2]"], 75);
}

// As from a web page, which knows no levels.
TEST_F(BasicLevel, AnExpertsChangeWhileBasicIsShownIsShownAndKept) {
    Bench bench(FourBands);
    bench.Set("basic_mb_speed", 100);
    bench.Set("final_lim_drive_proxy", 60);  // a Basic control, which keeps the way back
    bench.Set("basic_mb_speed", 47);
    EXPECT_EQ(bench["mbagc_rel[3]"], 60);

    bench.Set("mbagc_atk[0]", 20);
    bench.Set("mbagc_ratio", 30);
    bench.Set("peq_freq[3]", 2500);  // away from Warmth, and flat until the next step
    bench.Set("peq_level[3]", 60);
    EXPECT_EQ(bench["basic_mb_ratio"], 30);
    bench.Set("basic_mb_range", 40);
    EXPECT_THAT(bench.Values({"mbagc_range", "mbagc_atk[0]", "mbagc_ratio", "peq_freq[3]"}),
                ElementsAre(40, 20, 30, 2500));
}

TEST_F(BasicLevel, AFlatEqualiserBandKeepsItsFrequencyUntilAToneControlNeedsIt) {
    CVirtualPreset_file settings;
    {
        Bench bench(FourBands, &settings);
        bench.Set("peq_freq[3]", 2500);  // away from Warmth
        bench.builder.SaveState();
    }
    Bench bench(FourBands, &settings);
    bench.Set("preset_adjustment_level", 2);
    bench.Set("preset_adjustment_level", 0);
    bench.Set("basic_mb_range", 40);
    EXPECT_EQ(bench["peq_freq[3]"], 2500);
    bench.Set("basic_mid_bass", 60);
    EXPECT_THAT(bench.Values({"peq_freq[3]", "peq_level[3]"}), ElementsAre(1300, 65));
}

TEST_F(BasicLevel, AnExpertsPresetIsShownRightEachTimeItIsLoaded) {
    Bench bench(FourBands);
    bench.Set("preset_adjustment_level", 2);
    bench.Set("mbagc_ratio", 90);
    ASSERT_TRUE(bench.GetCore().SavePresetWithFlag("Mine", false));  // with the Basic controls where they were
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(bench.GetCore().LoadPreset("Mine"));
        bench.Set("preset_adjustment_level", 0);
        EXPECT_EQ(bench["basic_mb_ratio"], 90) << time;
    }
}

TEST_F(BasicLevel, TheBackupPresetComparesBeforeWithAfter) {
    Bench bench(FourBands);
    const auto values = [&] { return bench.Values({"basic_deep_bass", "peq_level[0]"}); };
    bench.Set("basic_deep_bass", 60);
    bench.GetCore().RecallBackup();
    EXPECT_THAT(values(), ElementsAre(50, 50));
    bench.GetCore().RecallBackup();
    EXPECT_THAT(values(), ElementsAre(60, 65));
    bench.Set("basic_deep_bass", 70);
    EXPECT_THAT(values(), ElementsAre(70, 80));
}

TEST_F(BasicLevel, TheBaseTravelsInPresetsAndSettings) {
    CVirtualPreset_file settings;
    const auto expectTheWayBack = [](Bench& bench) {
        EXPECT_THAT(bench.Values({"basic_mb_speed", "mbagc_rel[3]", "final_lim_drive_proxy"}),
                    ElementsAre(100, 100, 80));
        bench.Set("basic_mb_speed", 47);
        EXPECT_EQ(bench["mbagc_rel[3]"], 60);
    };
    {
        Bench bench(FourBands, &settings);
        ASSERT_TRUE(bench.GetCore().SavePresetWithFlag("Plain", false));
        bench.Set("basic_mb_speed", 100);  // further than the releases can follow
        bench.Set("final_lim_drive", 80);
        bench.builder.SaveState();
        ASSERT_TRUE(bench.GetCore().SavePresetWithFlag("Fast", false));
        ASSERT_TRUE(bench.GetCore().LoadPreset("Plain"));
        EXPECT_EQ(bench["basic_mb_speed"], 47);
        ASSERT_TRUE(bench.GetCore().LoadPreset("Fast"));
        expectTheWayBack(bench);
    }
    Bench restarted(FourBands, &settings);
    expectTheWayBack(restarted);
}

// Or the next step would throw the sound back to a base that the controls know nothing of.
TEST_F(BasicLevel, APresetThatHasLostHalfOfItsWayBackIsANewBase) {
    for (const char* lost : {"base_preset", "hl_base_preset"}) {
        SCOPED_TRACE(lost);
        Bench bench(FourBands);
        const auto reload = [&](const char* name) {
            ASSERT_TRUE(bench.GetCore().SavePresetWithFlag(name, false));
            ASSERT_TRUE(bench.GetCore().LoadPreset(name));
        };
        bench.Set("basic_deep_bass", 70);
        bench.Get(lost).SetValueText(nullptr, "");
        reload("Half");
        const int start = bench["basic_deep_bass"];
        bench.Set("basic_deep_bass", start + 10);
        EXPECT_EQ(bench["peq_level[0]"], 80 + 15);
        reload("Whole again");
        bench.Set("basic_deep_bass", start);
        EXPECT_EQ(bench["peq_level[0]"], 80);
    }
}

TEST_F(BasicLevel, ABaseOfAnotherVersionLacksNothing) {
    Bench bench(FourBands);
    CNfParameter& base = bench.Get("base_preset");
    for (const int speed : {48, 47}) bench.Set("basic_mb_speed", speed);
    std::string items = CNfAdjLevels::Decode(base.GetValueText());
    SearchReplace(items, "mr3=60,", "");
    base.SetValueText(nullptr, CNfAdjLevels::Encode(items));
    ASSERT_TRUE(bench.GetCore().SavePresetWithFlag("Old", false));

    bench.Set("mbagc_rel[3]", 20);
    bench.Set("basic_mb_speed", 0);
    ASSERT_TRUE(bench.GetCore().LoadPreset("Old"));
    bench.Set("basic_mb_speed", 52);
    EXPECT_EQ(bench["mbagc_rel[3]"], 60 + 5);
}

TEST_F(Processor, AProtectedPresetIsHeardButNotSeenUntilItIsUnlocked) {
    Bench bench([](GlisseoNfInit& init) { FourBands(init), init.presetProtection = true; });
    ASSERT_TRUE(bench.GetCore().SavePresetWithFlag("Open", false));
    bench.Set("basic_mb_speed", 60);
    bench.Set("output_level", 50);
    bench.Get("pp_password").SetValueText(nullptr, "s3cret", NF_CLIENT);
    bench.Set("pp_protected", 1);
    ASSERT_TRUE(bench.GetCore().SavePresetWithFlag("Secret", false));
    ASSERT_TRUE(bench.GetCore().LoadPreset("Open"));
    const double open = bench.Play(2, 1000, -10);

    ASSERT_TRUE(bench.GetCore().LoadPreset("Secret"));
    EXPECT_NEAR(bench.Play(1, 1000, -10), open - 18, 1);
    // Links, mirrors and the Basic level would all give the values away.
    for (const char* key :
         {"outmix[0]", "outmix[0]_link", "final_lim_drive_proxy", "basic_mb_speed", "base_preset", "hl_base_preset"})
        EXPECT_TRUE(bench.Get(key).IsProtected()) << key;

    bench.Get("pp_unlock").SetValueText(nullptr, "s3cret", NF_CLIENT);
    EXPECT_FALSE(bench.Get("final_lim_drive_proxy").IsProtected());
    bench.Set("basic_mb_speed", 47);
    EXPECT_EQ(bench["mbagc_rel[3]"], 60);
}

TEST_F(Processor, WithTwoCoresAPresetComesByACrossFade) {
    Bench bench([](GlisseoNfInit& init) { FourBands(init), init.twoCores = true; });
    bench.Set("output_level", 50);
    ASSERT_TRUE(bench.GetCore().SavePresetWithFlag("Quiet", false));
    bench.Set("output_level", 100);
    ASSERT_TRUE(WaitUntil([&] { return bench.Play(0.1, 1000, -10) > -20; }));
    const double loud = bench.Play(2, 1000, -10);

    ASSERT_TRUE(bench.GetCore().LoadPreset("Quiet"));
    double level = loud, largestStep = 0;
    EXPECT_TRUE(WaitUntil([&] {
        const double next = bench.Play(0.02, 1000, -10);
        largestStep = std::max(largestStep, std::abs(next - std::exchange(level, next)));
        return level < loud - 16;
    }));
    EXPECT_LT(largestStep, 2);
}

TEST_F(Processor, ExternalRecordsGetTheChangesAndHooksTheirPlaces) {
    struct Hooks : CGlisseoNfCallback {
        void HookSettingsDefaults(GlisseoSettings& settings, GlisseoMode&) override { settings.finalDrive = 12; }
        void HookAfterFinalDrive(Owner& owner) override {
            owner.GetInit().builder->AddParameter(NfMakeParameter({.key = "mine"}));
        }
    } hooks;
    GlisseoControls external;
    Bench bench([&](GlisseoNfInit& init) {
        init.externalSettings = true;
        init.externalSettingsRecord = &external.settings;
        init.externalModeRecord = &external.mode;
        init.hooks = &hooks;
    });
    bench.Set("bypass", 1);
    EXPECT_EQ(external.mode.bypass, 1);
    EXPECT_EQ(external.settings.finalDrive, 12);
    EXPECT_EQ(bench.Get("mine").index, bench.Get("final_lim_drive").index + 1);
}

TEST_F(Processor, MetersShowTheStagesInUse) {
    Bench bench(Everything);
    bench.Set("num_bands", 3);
    bench.Set("wb3.enable", kBassOnly);
    bench.Set("wb1.bypass", 1);
    bench.Play(2, 1000, -6);
    auto shown = bench.ReadMeters();
    for (const char* name : {"input1", "inagc", "mb2", "wb3", "lim1", "output1"})
        EXPECT_TRUE(shown.contains(name)) << name;
    for (const char* name : {"mb3", "wb1", "wb2", "ld_lim", "stereo_enh2"}) EXPECT_FALSE(shown.contains(name)) << name;
    const auto item = [&](const char* name, int kind) {
        return *std::ranges::find(shown.at(name).items, kind, &CNfMeterDataItem::kind);
    };
    EXPECT_NEAR(item("input0", kNfMeterLevel).value, 64000 - 18 * 819.2, 50);
    EXPECT_NEAR(item("mb_range", kNfMeterScaleOffset).value, 1390 / 2, 30);
    EXPECT_GT(item("mb1", kNfMeterLevel + 1).value, 5000);
    EXPECT_FALSE(item("inagc", kNfMeterGradient).value & kNfMeterGrey);
    EXPECT_TRUE(item("inagc", kNfMeterGradient + 1).value & kNfMeterGrey);
    const CNfMeterDataItem title = item("", kNfMeterText);
    EXPECT_EQ(static_cast<const CNfMeterDataItemExt_StringAbbr*>(title.GetExt())->text.Get(0),
              "Processor - Reference Settings (M)");
}

TEST_F(Processor, FiguresShownAreWhatHappens) {
    Bench bench(FourBands);
    for (const char* key : {"inagc_ratio[0]", "mbagc_ratio", "wb1.enable"}) bench.Set(key, 0);
    const double quiet = bench.Play(3, 1200, -80);
    bench.Set("ng_range", 25);
    const double reduction = quiet - bench.Play(3, 1200, -80);
    EXPECT_NEAR(reduction, 12, 0.7);
    EXPECT_NEAR(bench.Get("ng_range").GetDisplayValue(), reduction, 0.7);
    const auto meters = bench.ReadMeters();
    const auto bar = std::ranges::find(meters.at("mb2").items, kNfMeterLevel, &CNfMeterDataItem::kind);
    EXPECT_NEAR(bar->value / 1792.0, reduction, 0.7);

    for (const auto& [key, value] : {std::pair("wb1.enable", 1), {"wb1.ratio", 100}, {"wb1.maxgr", 100}})
        bench.Set(key, value);
    const auto hold = [&](int target) {
        bench.Set("wb1.threshold", target);
        return bench.Play(3, 1200, -10);
    };
    const double low = hold(0), lowShown = bench.Get("wb1.threshold").GetDisplayValue();
    const double high = hold(20), highShown = bench.Get("wb1.threshold").GetDisplayValue();
    EXPECT_NEAR(high - low, highShown - lowShown, 0.2);
}

TEST_F(Processor, ItsInsideCanBeListenedTo) {
    const struct {
        const char* title;
        double lowestDbfs, highestDbfs;
    } kCases[] = {{"Solo Band 3", -25, -5},
                  {"Solo Band 1", -200, -40},
                  {"Solo Band 7", -400, -200},
                  {"Post Multiband", -20, 0},
                  {"WB1 Sidechain Audio", -25, -3},
                  {"AGC Sidechain PEQ Preview", -35, -5},
                  {"WB3 Sidechain PEQ Preview", -35, -5},
                  {"Main Parametric EQ Preview", -35, -5}};
    Bench bench([](GlisseoNfInit& init) { FourBands(init), init.maxBands = 7, init.monitorTaps = true; });
    bench.Set("num_bands", 4);
    for (const auto& each : kCases) {
        const CAudioSetListener listener(bench.builder, each.title);
        bench.Play(0.5, 1000, -10);
        EXPECT_GT(listener.GetDbfs(), each.lowestDbfs) << each.title;
        EXPECT_LT(listener.GetDbfs(), each.highestDbfs) << each.title;
    }
}

TEST_F(Processor, EveryControlGoesThroughItsRangeWithoutHarm) {
    Bench bench(Everything);
    bench.Set("low_latency", kLowLatency);
    for (const char* key : {"wb2.enable", "mbcomp_enable", "stereo_enhancer_enable", "ng_range"}) bench.Set(key, 1);
    bench.Set("final_limiters", 0);
    bench.builder.Stop();  // no other thread allocates now
    for (CNfParameter* const parameter : *bench.GetCore().parameters) {
        if (parameter->shortId.empty()) continue;
        const int start = parameter->GetValue();
        for (const int value : {parameter->minValue.load(), parameter->maxValue.load(), start}) {
            bench.Set(parameter->key, value);
            long allocations = 0;
            const auto process = [&](auto rows, int frames) {
                allocations -= AllocationCount();
                bench.processor.Process(rows, rows, frames);
                allocations += AllocationCount();
            };
            bench.PlayTone(0.005, 200, -200, process);
            EXPECT_LT(bench.PlayTone(0.02, 200, 0, process), 24) << parameter->key << " " << value;
            EXPECT_EQ(allocations, 0) << parameter->key << " " << value;
        }
    }
    EXPECT_NEAR(bench.Play(2, 1000, -10), -12, 6);
}

// Mostly for the sanitizers.
TEST_F(Processor, OutlivesAStormOfChangesAndPresets) {
    for (const bool hasMoreThreads : {false, true}) {
        Bench bench([&](GlisseoNfInit& init) {
            Everything(init);
            init.twoCores = init.postFadeLimiter = init.threadedStage2 = init.speechThreaded = hasMoreThreads;
        });
        ASSERT_TRUE(bench.GetCore().SavePresetWithFlag("Start", false));
        const double calm = bench.Play(2, 1000, -10);
        std::atomic<int> operators{2};
        const auto storm = [&](unsigned seed) {
            std::minstd_rand random(seed);
            const CNfParameterList& all = *bench.GetCore().parameters;
            for (int i = 1; i <= 1500; ++i) {
                CNfParameter& parameter = *all.GetItem(static_cast<int>(random() % all.GetCount()));
                if (!parameter.shortId.empty() && parameter.controlType != nftext)
                    parameter.SetValue(nullptr, random() % 2 ? parameter.minValue : parameter.maxValue, NF_CLIENT);
                if (i % 500 == 0) bench.GetCore().LoadPreset("Start");
                if (i % 10 == 0) platform::SleepMs(1);
            }
            --operators;
        };
        {
            const std::jthread first(storm, 1), second(storm, 2);
            for (int i = 0; operators > 0; ++i) {
                bench.Play(0.02, 200, i % 4 == 0 ? 0 : -70);
                bench.ReadMeters();
            }
        }
        ASSERT_TRUE(bench.GetCore().LoadPreset("Start"));
        EXPECT_TRUE(WaitUntil([&] { return std::abs(bench.Play(0.5, 1000, -10) - calm) < 2; }, 200)) << hasMoreThreads;
    }
}
