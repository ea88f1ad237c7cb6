#include "corvex/input/HeldSettings.h"
#include "corvex/input/InputSources.h"
#include "corvexlib/processor/ProcessorBench.h"
#include "newframeworklib/presets/NfPresetIO.h"
#include "newframeworklib/tree/NfParameterTable.h"

namespace {

constexpr NfRow EditRow(const char* key, const char* text) {
    return {.key = key, .control = nfedit, .type = nfstring, .text = text};
}
constexpr NfRow kRows[] = {NfPresetName("First"),
                           {.key = "input_silence_time", .max = 120, .value = 5},
                           {.key = "input_silence_threshold", .min = -80, .max = -30, .value = -60},
                           {.key = "input_auto_internal", .max = 1, .value = 1},
                           {.key = "input_source", .max = 6},
                           {.key = "input_source_backup", .max = 6, .value = kMpxInput1},
                           {.key = "mpx_in1_source", .max = 3, .value = 1},
                           {.key = "strm_recv_enable_s2", .max = 2, .value = 2},
                           EditRow("strm_recv_url", "http://first/"),
                           EditRow("strm_recv_url_s2", "http://me:secret@a/ x=1&b"),
                           {.key = "input_gain_db", .value = 3}};

class HeldSettings : public testing::Test, public CProcessorTree {
protected:
    using Air = CHeldSettings::Air;
    struct Change {
        const char* what;
        Air onAir;
        const char *key, *value;
        bool waits;
    };
    static constexpr Air kProgramme = CHeldSettings::kProgramme, kStandIn = CHeldSettings::kStandIn,
                         kNothing = CHeldSettings::kNothing;

    HeldSettings() {
        CNfTableDeclarer(builder, nullptr).Declare(kRows);
        held_.Declare(builder);
        builder.Finalize();
    }
    ~HeldSettings() override { builder.Stop(); }

    std::string Text(const std::string& key) { return Get(key).GetValueText(); }
    std::string Waiting() { return Text("input_preset_waits"); }
    CNfParameterList PresetParameters() {
        CNfParameterList list;
        GetCore().GatherPresetParameters(list);
        return list;
    }
    // Other settings get their defaults.
    void LoadPreset(const std::string& lines) {
        const std::string text = "[preset]\n" + lines + "\n";
        CVirtualPreset_file file;
        file.ConstructEmpty();
        ASSERT_TRUE(file.LoadFromMemory(text.data(), static_cast<int>(text.size())));
        CNfParameterList list = PresetParameters();
        ASSERT_TRUE(CNfPresetIO::Read(file, "preset", list, &GetCore()));
    }

    void ProgrammeReturns() {
        onAir_ = kProgramme;
        held_.OnSecond(kProgramme);
    }

    Air onAir_ = kProgramme;
    int heardRow_ = kInputOff;
    std::string liveUrls_ = "http://b/";
    CHeldSettings held_{[this] { return onAir_; }, [this](int row) { return row == heardRow_; },
                        [this](const std::string& urls) { return urls == liveUrls_; }};
};

}  // namespace

TEST_F(HeldSettings, WhatStandsInKeepsWhatItLivesByUntilTheProgrammeIsBack) {
    const Change cases[] = {
        {"the stream's new address", kStandIn, "strm_recv_url_s2", "http://b/", true},
        {"and its end", kStandIn, "strm_recv_enable_s2", "0", true},
        {"but not a show, which is the programme", kStandIn, "strm_recv_enable_s2", "1", false},
        {"that of the primary one is the programme's", kStandIn, "strm_recv_url", "http://b/", false},
        {"the backup", kStandIn, "input_source_backup", "6", true},
        {"what feeds it", kStandIn, "mpx_in1_source", "0", true},
        {"a backup that is not on the air", kStandIn, "input_source_backup", "6", true},
        {"no more music", kStandIn, "input_auto_internal", "0", true},
        {"no fall-back", kStandIn, "input_silence_time", "0", true},
        {"and what counts as silence", kStandIn, "input_silence_threshold", "-30", true},
        {"levels", kStandIn, "input_gain_db", "9", false},
        {"a healthy station", kProgramme, "input_silence_time", "0", false},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        ProgrammeReturns();
        LoadPreset("");
        const std::string before = Text(row.key);
        onAir_ = row.onAir;
        LoadPreset(std::string(row.key) + "=" + row.value);
        held_.OnSecond(onAir_);
        EXPECT_EQ(Text(row.key), row.waits ? before : row.value);
        EXPECT_EQ(Waiting().empty(), !row.waits);
        ProgrammeReturns();
        EXPECT_EQ(Text(row.key), row.value);
        EXPECT_EQ(Waiting(), "");
        EXPECT_FALSE(Get(row.key).IsModified());
        EXPECT_EQ(Get(row.key).GetStoredValueText(), before) << "of the backup preset";
    }
}

TEST_F(HeldSettings, WhatTheProgrammeIsMadeOfDoesNotWait) {
    LoadPreset("input_source=4\nstrm_recv_enable_s2=1");
    onAir_ = kStandIn;
    LoadPreset("input_source=4\nstrm_recv_enable_s2=1\nmpx_in1_source=2\nstrm_recv_url_s2=http://b/");
    held_.OnSecond(onAir_);
    EXPECT_EQ((*this)["mpx_in1_source"], 2);
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://b/");
    EXPECT_EQ(Waiting(), "");
}

TEST_F(HeldSettings, ANewStandInComesWithAllItsSettings) {
    const struct {
        const char *what, *before, *choice, *chosen, *key, *value;
        bool waits;
    } cases[] = {
        {"a stream", "strm_recv_enable_s2=0", "strm_recv_enable_s2", "2", "strm_recv_url_s2", "http://b/", false},
        {"a receiver", "input_source_backup=6", "input_source_backup", "4", "mpx_in1_source", "2", false},
        {"in place of an input", "input_source_backup=1", "input_source_backup", "4", "mpx_in1_source", "2", true},
    };
    heardRow_ = kMpxInput1;
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        ProgrammeReturns();
        LoadPreset(row.before);
        onAir_ = kStandIn;
        LoadPreset(std::string(row.choice) + "=" + row.chosen + "\n" + row.key + "=" + row.value);
        held_.OnSecond(onAir_);
        EXPECT_EQ(Text(row.choice) != row.chosen, row.waits);
        EXPECT_EQ(Text(row.key), row.value) << "of a source that is off, which may have another use";
        held_.OnSecond(kNothing);
        EXPECT_EQ(Text(row.choice), row.chosen);
        EXPECT_EQ(Text(row.key), row.value);
        EXPECT_EQ(Waiting(), "");
    }
}

TEST_F(HeldSettings, WhatStandsInGoesOnUntilTheShowHasAStream) {
    onAir_ = kStandIn;
    liveUrls_ = "";
    LoadPreset("strm_recv_enable_s2=1\nstrm_recv_url_s2=http://b/");
    held_.OnSecond(onAir_);
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://me:secret@a/ x=1&b");
    ProgrammeReturns();
    EXPECT_EQ((*this)["strm_recv_enable_s2"], 2) << "the studio may fall silent again";
    liveUrls_ = "http://b/";
    held_.OnSecond(onAir_);
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://b/");
    EXPECT_EQ((*this)["strm_recv_enable_s2"], 1);
    EXPECT_EQ(Waiting(), "");
}

TEST_F(HeldSettings, WhatSomebodyChangesLeavesNothingWaitingForThatSource) {
    onAir_ = kStandIn;
    LoadPreset("strm_recv_enable_s2=1\nstrm_recv_url_s2=http://b/\ninput_source_backup=1");
    Set("strm_recv_enable_s2", 1);
    held_.OnSecond(onAir_);
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://me:secret@a/ x=1&b") << "he hears it, and it plays on";
    ProgrammeReturns();
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://me:secret@a/ x=1&b");
    EXPECT_EQ((*this)["input_source_backup"], kInput2) << "another source";
}

TEST_F(HeldSettings, WhatHasBecomeTheProgrammeWaitsNoLonger) {
    onAir_ = kStandIn;
    LoadPreset("strm_recv_url_s2=http://b/\nmpx_in1_source=2");
    EXPECT_NE(Waiting(), "");
    for (const char* const key : {"strm_recv_enable_s2", "input_source"}) {
        Get(key).SetValue(nullptr, key[0] == 's' ? 1 : kMpxInput1, NF_UNATTENDED);
    }
    held_.OnSecond(onAir_);
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://b/");
    EXPECT_EQ((*this)["mpx_in1_source"], 2);
    EXPECT_EQ(Waiting(), "");
}

TEST_F(HeldSettings, InSilenceAnotherInputIsTakenWhenItSounds) {
    onAir_ = kStandIn;
    LoadPreset("input_source_backup=1");
    onAir_ = kNothing;
    held_.OnSecond(onAir_);
    EXPECT_EQ((*this)["input_source_backup"], kMpxInput1) << "it may only pause";
    heardRow_ = kInput2;
    held_.OnSecond(onAir_);
    EXPECT_EQ((*this)["input_source_backup"], kInput2);
}

TEST_F(HeldSettings, TheLastWordCounts) {
    onAir_ = kStandIn;
    LoadPreset("strm_recv_url_s2=http://b/\ninput_silence_time=0");
    EXPECT_EQ(held_.Describe().find("http"), std::string::npos);
    EXPECT_TRUE(held_.OnSecond(onAir_));
    EXPECT_FALSE(held_.OnSecond(onAir_)) << "told and saved once";
    onAir_ = kProgramme;
    held_.OnSecond(kStandIn);
    EXPECT_EQ((*this)["input_silence_time"], 5) << "after a restart, the stand-in has to connect first";
    onAir_ = kStandIn;
    Set("input_silence_time", 10);
    Set("input_gain_db", 7);
    ProgrammeReturns();
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://b/");
    EXPECT_EQ((*this)["input_silence_time"], 10) << "changed by hand meanwhile";
    EXPECT_EQ((*this)["input_gain_db"], 7);

    onAir_ = kStandIn;
    LoadPreset("strm_recv_url_s2=http://c/\ninput_silence_time=10");
    LoadPreset("strm_recv_url_s2=http://b/\ninput_silence_time=10");
    EXPECT_EQ(Waiting(), "") << "a later preset has what is in use";
    GetCore().RecallBackup();
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://b/");
    ProgrammeReturns();
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://c/");
}

TEST_F(HeldSettings, AScriptOrWebAddressTakesNothingOffTheAir) {
    const Change cases[] = {
        {"the stream's end", kStandIn, "strm_recv_enable_s2", "0", true},
        {"its new address", kStandIn, "strm_recv_url_s2", "http://b/", true},
        {"another backup", kStandIn, "input_source_backup", "1", true},
        {"no fall-back", kStandIn, "input_silence_time", "0", true},
        {"another patience", kStandIn, "input_silence_time", "10", true},
        {"a healthy station", kProgramme, "input_silence_time", "0", false},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        ProgrammeReturns();
        LoadPreset("");
        Get("presetname").SetValueText(nullptr, "First");
        const std::string before = Text(row.key);
        onAir_ = row.onAir;
        Get(row.key).SetValueText(nullptr, row.value, NF_UNATTENDED);
        EXPECT_EQ(Text(row.key), row.waits ? before : row.value);
        EXPECT_EQ(Text("presetname"), "First (M)");
        ProgrammeReturns();
        EXPECT_EQ(Text(row.key), row.value);
        EXPECT_TRUE(Get(row.key).IsModified());
    }

    onAir_ = kStandIn;
    Get("input_silence_time").SetValue(nullptr, 5);
    for (const int value : {0, 5}) Get("input_silence_time").SetValue(nullptr, value, NF_UNATTENDED);
    EXPECT_EQ(Waiting(), "") << "it has changed its mind";
    LoadPreset("input_silence_time=0");
    Get("presetname").SetValueText(nullptr, "Night");
    Get("input_silence_time").SetValue(nullptr, 0, NF_UNATTENDED);
    EXPECT_EQ(Text("presetname"), "Night") << "the preset has it too";
    Get("input_silence_time").SetValue(nullptr, 5, NF_UNATTENDED);
    EXPECT_EQ(Text("presetname"), "Night (M)") << "it keeps what the preset would have changed";
    EXPECT_EQ(Waiting().find("silence_time"), std::string::npos);

    CNfParameter& autoPlay = Get("input_auto_internal");
    for (int i = 0; i < 2; ++i) autoPlay.SetValue(nullptr, autoPlay.GetValueToStepFrom() == 0, NF_UNATTENDED);
    EXPECT_EQ(Waiting(), "") << "a button that is pressed twice";

    onAir_ = kStandIn;
    for (const int mode : {1, 1, 0}) {
        Get("strm_recv_enable_s2").SetValue(nullptr, mode, NF_UNATTENDED);
        held_.OnSecond(onAir_);
        EXPECT_EQ((*this)["strm_recv_enable_s2"], mode) << "a show begins and ends";
    }

    onAir_ = kStandIn;
    Get("presetname").SetValueText(nullptr, "First");
    Get("input_source_backup").SetValue(nullptr, kInputOff, NF_UNATTENDED);
    Set("input_gain_db", 7);
    GetCore().RecallBackup();
    ProgrammeReturns();
    EXPECT_EQ((*this)["input_source_backup"], kMpxInput1) << "the operator takes it back";
}

TEST_F(HeldSettings, APresetThatIsSavedMeanwhileHasWhatWaits) {
    onAir_ = kStandIn;
    LoadPreset("strm_recv_url_s2=http://me:secret@b/ x=1&b");
    CVirtualPreset_file file;
    file.ConstructEmpty();
    ASSERT_TRUE(CNfPresetIO::Write(file, "preset", PresetParameters()));
    EXPECT_EQ(CVirtualPreset_item::GetValueText(file.FindItem("preset", "strm_recv_url_s2")),
              "http://me:secret@b/ x=1&b");
    EXPECT_EQ(file.FindItem("preset", "input_preset_waits"), nullptr);
    EXPECT_EQ(Get("input_preset_waits").GetPublishedText(1), "***");

    Set("input_gain_db", 7);
    GetCore().RecallBackup();
    ProgrammeReturns();
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://me:secret@b/ x=1&b") << "the backup preset has it too";
}

TEST_F(HeldSettings, WhenTheStandInDiesTooAnotherSourceIsBetterThanNone) {
    onAir_ = kStandIn;
    LoadPreset("strm_recv_url_s2=http://b/\ninput_silence_time=60\ninput_auto_internal=0");
    onAir_ = kStandIn;
    held_.OnSecond(onAir_);
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://me:secret@a/ x=1&b") << "a pause";
    onAir_ = kNothing;
    for (int s = 0; s < 2; ++s) held_.OnSecond(onAir_);
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://b/ http://me:secret@a/ x=1&b") << "the old server may come back";
    EXPECT_EQ((*this)["input_silence_time"], 5);
    EXPECT_EQ((*this)["input_auto_internal"], 1);
    Get("strm_recv_enable_s2").SetValue(nullptr, 0, NF_UNATTENDED);
    Get("strm_recv_url_s2").SetValueText(nullptr, "http://leftover/", NF_UNATTENDED);
    held_.OnSecond(onAir_);
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://b/ http://me:secret@a/ x=1&b") << "of a stream that is to be off";
    Get("strm_recv_enable_s2").SetValue(nullptr, 2, NF_UNATTENDED);
    for (const char* const address : {"http://c/", "http://b/"}) {
        Get("strm_recv_url_s2").SetValueText(nullptr, address, NF_UNATTENDED);
        held_.OnSecond(onAir_);
    }
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://b/ http://c/ http://me:secret@a/ x=1&b") << "each of them once";
    ProgrammeReturns();
    EXPECT_EQ(Text("strm_recv_url_s2"), "http://b/");
}

TEST_F(HeldSettings, AForeignTextDoesNoHarm) {
    for (const char* const text :
         {"input_silence_time=soon", "=", "input_gain_db=9 presetname=x", "%%% = =0 \n\t", "input_silence_time"}) {
        Get("input_preset_waits").SetValueText(nullptr, text);
        onAir_ = kStandIn;
        held_.OnSecond(onAir_);
        ProgrammeReturns();
        EXPECT_EQ((*this)["input_silence_time"], 5) << text;
        EXPECT_EQ((*this)["input_gain_db"], 3) << text;
    }
}

TEST_F(HeldSettings, WhoTypesAnAddressSaysNothingOfItsSwitch) {
    const struct {
        const char *choice, *before, *chosen, *key, *typed;
    } cases[] = {
        {"strm_recv_enable_s2", "0", "2", "strm_recv_url_s2", "http://right/"},
        {"input_silence_time", "0", "10", "input_silence_threshold", "-50"},
        {"input_source_backup", "6", "1", "mpx_in1_source", "2"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.key);
        ProgrammeReturns();
        LoadPreset(std::string(row.choice) + "=" + row.before);
        onAir_ = kStandIn;
        LoadPreset(std::string(row.choice) + "=" + row.chosen);
        Get(row.key).SetValueText(nullptr, row.typed, NF_CLIENT);
        EXPECT_EQ(Text(row.choice), row.before);
        ProgrammeReturns();
        EXPECT_EQ(Text(row.choice), row.chosen);
        EXPECT_EQ(Text(row.key), row.typed);
    }
}
