#include "corvex/input/CorvexInput.h"
#include "corvexlib/processor/ProcessorBench.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "support/AllocationCounter.h"
#include "support/TempFolder.h"

namespace {

constexpr int32_t kRipple = 18000;  // just enough to count as sound

// A level by which the test knows a source at the end of each block, with a ripple towards zero.
void FillLevel(int32_t* row, int frames, int32_t level, int32_t ripple = kRipple) {
    const int32_t depth = std::clamp(level, -ripple, ripple);
    for (int i = 0; i < frames; ++i) row[i] = level - depth * std::min(i + 1, frames - 1 - i) / (frames / 2);
}

bool PlayLevel(bool isOn, int32_t level, int32_t* const* programme, int frames) {
    for (int c = 0; isOn && c < 2; ++c) FillLevel(programme[c], frames, level);
    return isOn;
}

struct Stream : CStreamOverlay {
    explicit Stream(int32_t level) : level(level) {}
    bool ProcessBlock(int32_t* const* rows, int frames) override { return PlayLevel(playing, level, rows, frames); }
    CNfParameter* GetSwitch() const override { return nullptr; }
    bool IsSwitchedOn() const override { return on; }
    bool IsStandbyMode() const override { return standby; }
    bool IsInTrouble() const override { return inTrouble; }
    bool IsPanicking() const override { return false; }
    void SetMonitored(bool isOn) override { monitored = isOn; }
    void GetReady(bool hurry) override { ++(hurry ? hurried : warned); }

    int32_t level;
    bool on = false, standby = false, playing = false, inTrouble = false, monitored = false;
    int warned = 0, hurried = 0;
};

struct Sender : CInputOverlay {
    bool ProcessBlock(int32_t* const* rows, int frames) override { return PlayLevel(on, level, rows, frames); }

    bool on = false;
    int32_t level = 0;
};

struct Playback : CPlaybackOverlay {
    bool ProcessBlock(int32_t* const* rows, int frames) override {
        return PlayLevel((enabled || standsIn) && !isStuck, level, rows, frames);
    }
    bool IsReady() override { return hasFolders && !isStuck; }
    CNfParameter* GetSwitch() const override { return button; }
    bool IsEnabled() const override { return enabled; }
    void SetStandIn(bool on) override { standsIn = on; }
    void PlayNext() override { ++skipped; }

    bool hasFolders = true, enabled = false, standsIn = false, isStuck = false;
    int32_t level = 300000;
    int skipped = 0;
    CNfParameter* button = nullptr;  // tells who switches; the test moves enabled itself
};

// The log "Event".
class CEventLog {
public:
    explicit CEventLog(const std::string& folder) : folder_(folder) {
        logs_.Configure({.logs = {{.name = "Event"}}, .programName = "Corvex", .folder = folder});
        SetGlobalLogMgr(&logs_);
    }
    ~CEventLog() { SetGlobalLogMgr(nullptr); }
    long Count(const char* words) {
        logs_.Flush();
        long count = 0;
        for (const auto& file : platform::ListFolder(folder_ + "/Event logs")) {
            const auto text = platform::ReadWholeFile(folder_ + "/Event logs/" + file.name);
            for (const std::string& line : SplitString(text.value_or(""), '\n')) count += line.find(words) != line.npos;
        }
        return count;
    }

private:
    const std::string folder_;
    CLogMgr logs_;
};

class Input : public CTempFolderTest, public CProcessorTree {
protected:
    static constexpr int32_t kMainLevel = 4000000, kBackupLevel = -2000000, kPrimaryLevel = 100000,
                             kSecondaryLevel = 200000;

    Input() {
        input_.Declare(builder, kRate, false);
        input_.DeclareStatus(builder);
        input_.DeclareAutoPlay(builder);
        input_.JoinStreams(primary_, secondary_);
        playback_.button = builder.AddParameter(NfMakeParameter({.key = "pb_enabled", .control = nftoggle, .max = 1}));
        input_.JoinPlayback(playback_);
        input_.JoinNetwork(network_);
        builder.Finalize();
        Set("input_silence_time", 10);
        Set("input_source_backup", kInput2);
    }
    ~Input() override { builder.Stop(); }

    // Steady levels on both rows. One letter for each second: Main, Backup, Stream, Playback, or '-' for silence.
    std::string Run(int seconds, int32_t main, int32_t backup) {
        for (int c = 0; c < 4; ++c) FillLevel(wires_[c], kBlock, c < 2 ? main : backup, c < 2 ? mainRipple_ : kRipple);
        if (mainRight_ != 0) FillLevel(wires_[1], kBlock, mainRight_);
        const InputRows rows{wires_.Get(), wires_.Get() + 2};
        std::string states;
        for (int s = 0; s < seconds; ++s) {
            const long allocations = AllocationCount();
            for (int done = 0; done < kRate; done += kBlock) {
                input_.Select(rows, out_.Get(), kBlock);
                for (const int32_t sample : std::span(out_[0], kBlock)) {
                    largestStep_ = std::max(largestStep_, std::abs(sample - std::exchange(last_, sample)));
                }
            }
            hasQuietSecond_ |= AllocationCount() == allocations;  // the tree's own thread may allocate now and then
            input_.OnSecond();
            input_.UpdateStatus();
            states += "MBSP-"[Get("input_status").GetValue()];
        }
        return states;
    }
    std::string OnAir() { return Get("status_input").GetValueText(); }
    double Condition(double seconds, double hz, double dbfs) {
        return PlayTone(seconds, hz, dbfs, [this](auto rows, int frames) { input_.InputStage(rows, frames, true); });
    }

    CEventLog log_{folder_};
    CCorvexInput input_;
    Stream primary_{kPrimaryLevel}, secondary_{kSecondaryLevel};
    Sender network_;
    Playback playback_;
    CChannelRows wires_{4, kBlock}, out_{2, kBlock};
    int32_t mainRipple_ = kRipple, mainRight_ = 0, last_ = 0, largestStep_ = 0;
    bool hasQuietSecond_ = false;
};

}  // namespace

TEST_F(Input, BackupFadesInAfterTheSetTimeAndTheMainReturns) {
    EXPECT_EQ(Run(2, kMainLevel, kBackupLevel), "MM");
    EXPECT_EQ(last_, kMainLevel);
    mainRipple_ = 16700;
    EXPECT_EQ(Run(9, kMainLevel, kBackupLevel), "MMMMMMMMM") << "direct current, and hiss just below -60 dB";
    largestStep_ = 0;
    EXPECT_EQ(Run(2, kMainLevel, kBackupLevel), "BB");
    mainRipple_ = kRipple;
    EXPECT_EQ(last_, kBackupLevel);
    EXPECT_EQ(OnAir(), "Input 2");
    EXPECT_FALSE(input_.IsMain());
    EXPECT_TRUE(Get("alarm_input_silence").IsAlarmActive() && Get("input_status").IsAlarmActive());

    EXPECT_EQ(Run(2, kMainLevel, kBackupLevel), "BB");
    EXPECT_EQ(Run(6, 0, kBackupLevel), "BBBBBB") << "too short a return";
    EXPECT_EQ(Run(3, kMainLevel, kBackupLevel), "BBB");
    EXPECT_EQ(Run(1, 0, kBackupLevel), "B");
    EXPECT_EQ(Run(3, kMainLevel, kBackupLevel), "BMM") << "a breath does not begin the count anew";
    EXPECT_EQ(last_, kMainLevel);
    EXPECT_LT(largestStep_, (kMainLevel - kBackupLevel) / 3000);
    EXPECT_FALSE(Get("alarm_input_silence").IsAlarmActive() || Get("input_status").IsAlarmActive());
    EXPECT_TRUE(hasQuietSecond_);
}

TEST_F(Input, OperatorsChoiceIsFadedInAndEndsTheSwitchOver) {
    EXPECT_EQ(Run(11, 0, kBackupLevel), "MMMMMMMMMBB");
    Set("input_source_backup", kMpxInput1);
    Run(2, 0, kBackupLevel);
    EXPECT_EQ(last_, 0) << "another backup, even if it is silent";
    Set("input_source", kInput2);
    EXPECT_EQ(Run(2, 0, kBackupLevel), "MM");
    EXPECT_EQ(last_, kBackupLevel);
    Set("input_source", kInputOff);
    EXPECT_EQ(Run(12, kMainLevel, kBackupLevel), "MMMMMMMMMMMM");
    EXPECT_EQ(last_, 0);
    EXPECT_LT(largestStep_, 1000);

    input_.SetSonaplexText(1, "Studio B");
    Set("input_source", kSonaplex2);
    Run(1, 0, 0);
    EXPECT_EQ(OnAir(), "Sonaplex 2: Studio B");
    Get("input_source").SetValue(nullptr, kSonaplex2, NF_FORCE);
    EXPECT_EQ(log_.Count("Input: "), 3) << "each choice has its line, once";
    EXPECT_EQ(log_.Count("Input: Sonaplex 2: Studio B"), 1);
}

TEST_F(Input, StandInsAreTriedInTheirOrder) {
    Set("input_auto_internal", 1);
    secondary_.standby = true;
    EXPECT_EQ(Run(10, 0, kBackupLevel), "MMMMMMMMMB");
    EXPECT_EQ(secondary_.warned, 3) << "from half the time on";
    EXPECT_EQ(secondary_.hurried, 3) << "and in its last two seconds";
    EXPECT_EQ(Run(2, 0, kBackupLevel), "BB");
    EXPECT_EQ(Run(11, 0, 0), "BBBBBBBBBPP") << "a stream that does not come is not waited for";
    EXPECT_EQ(OnAir(), "Internal Playback");
    secondary_.playing = true;
    EXPECT_EQ(Run(6, 0, 0), "PPPPSS");
    EXPECT_EQ(OnAir(), "Secondary Stream");
    EXPECT_EQ(Run(1, 0, kBackupLevel), "S") << "a click on the backup's line";
    EXPECT_EQ(Run(3, 0, 0), "SSS");
    EXPECT_EQ(Run(5, 0, kBackupLevel), "SSSSB");

    secondary_.standby = secondary_.playing = false;
    EXPECT_EQ(Run(10, 0, 0), "BBBBBBBBBP");
    EXPECT_EQ(Run(1, 0, kBackupLevel), "P");
    Set("input_auto_internal", 0);
    EXPECT_EQ(Run(11, 0, 0).back(), '-');
    EXPECT_EQ(Run(1, 0, kBackupLevel), "B") << "anything is better than silence";
}

TEST_F(Input, MusicPlaysAsTheProgrammeOrForASilentOne) {
    playback_.enabled = true;
    Set("input_auto_internal", 1);
    EXPECT_EQ(Run(12, 0, 0), "MMMMMMMMMMMM") << "switched on, it is the programme";
    playback_.enabled = playback_.hasFolders = false;
    EXPECT_EQ(Run(1, 0, 0), "-");
    playback_.hasFolders = true;
    EXPECT_EQ(Run(2, 0, 0), "PP");
    playback_.enabled = true;
    EXPECT_EQ(Run(6, kMainLevel, 0), "MMMMMM") << "a daypart wants it";
    EXPECT_EQ(last_, playback_.level);
    playback_.enabled = false;
    EXPECT_EQ(Run(1, kMainLevel, 0), "M");
    EXPECT_EQ(last_, kMainLevel);
    EXPECT_EQ(Run(10, 0, 0), "MMMMMMMMMP");
    EXPECT_EQ(Run(5, kMainLevel, 0), "PPPPM");
    EXPECT_FALSE(playback_.standsIn);
}

TEST_F(Input, PresetOrScriptWithoutFallBackTakesNothingOffTheAir) {
    Set("input_auto_internal", 1);
    EXPECT_EQ(Run(10, 0, 0), "MMMMMMMMMP");
    const auto switchOff = [&](int setFlags) {
        for (const char* const key : {"input_auto_internal", "input_silence_time"}) {
            Get(key).SetValue(nullptr, 0, setFlags);
            EXPECT_EQ(Get(key).GetValue(), 0);
        }
    };
    switchOff(0);
    EXPECT_EQ(Run(3, 0, kBackupLevel), "PPP");
    EXPECT_EQ(Run(5, kMainLevel, 0), "PPPPM");
    EXPECT_EQ(Run(12, 0, kBackupLevel), "MMMMMMMMMMMM") << "it is off";

    Set("input_silence_time", 5);
    EXPECT_EQ(Run(5, 0, kBackupLevel), "MMMMB");
    switchOff(NF_UNATTENDED);
    Get("input_source_backup").SetValue(nullptr, kInputOff, NF_UNATTENDED);
    EXPECT_EQ(Run(2, 0, kBackupLevel), "BB");
    EXPECT_EQ(last_, kBackupLevel);
    EXPECT_TRUE(input_.Uses(kInput2)) << "an MPX input has to be decoded";

    Set("input_auto_internal", 1);
    EXPECT_EQ(Run(1, 0, kBackupLevel), "M") << "the operator chooses anew, and nothing is allowed";
}

TEST_F(Input, AWrongThresholdIsCorrectedWhileTheBackupPlays) {
    mainRipple_ = kRipple / 4;
    EXPECT_EQ(Run(11, kMainLevel, kBackupLevel), "MMMMMMMMMBB");
    Get("input_silence_threshold").SetValue(nullptr, -75, NF_UNATTENDED);
    EXPECT_EQ(Run(5, kMainLevel, kBackupLevel), "BBBBM");
}

TEST_F(Input, MusicOnPurposeThatDoesNotPlayIsNoProgramme) {
    playback_.enabled = true;
    EXPECT_EQ(Run(12, 0, kBackupLevel), "MMMMMMMMMMMM");
    playback_.isStuck = true;
    EXPECT_EQ(Run(3, 0, kBackupLevel), "BBB") << "its disk is gone, and the studio has been dead for long";
    EXPECT_EQ(last_, kBackupLevel);
    playback_.isStuck = false;
    EXPECT_EQ(Run(6, 0, kBackupLevel), "BBBBMM");
}

TEST_F(Input, StreamsCoverTheInputAndEachOther) {
    Set("input_auto_internal", 1);
    secondary_.on = secondary_.playing = true;
    EXPECT_EQ(Run(12, 0, 0), "MMMMMMMMMMMM") << "a secondary stream that is simply on is the programme";
    EXPECT_EQ(last_, kSecondaryLevel);
    EXPECT_EQ(secondary_.hurried, 0);

    secondary_.standby = primary_.on = primary_.playing = true;
    EXPECT_EQ(Run(6, 0, 0), "MMMMMM");
    EXPECT_EQ(last_, kPrimaryLevel);
    EXPECT_TRUE(primary_.monitored);
    secondary_.warned = secondary_.hurried = 0;
    Set("input_silence_time", 0);
    primary_.inTrouble = true;
    Run(1, 0, 0);
    EXPECT_EQ(std::pair(secondary_.warned, secondary_.hurried), std::pair(1, 0));
    primary_.playing = false;
    Run(1, 0, 0);
    EXPECT_EQ(secondary_.hurried, 1);
}

TEST_F(Input, StandbyStreamIsHeardOnlyWhenTheSilenceHasLasted) {
    secondary_.standby = secondary_.playing = true;
    Run(2, kMainLevel, 0);
    EXPECT_EQ(last_, kMainLevel) << "it was told to get ready, and then the pause was over";
    EXPECT_EQ(OnAir(), "Input 1");
    EXPECT_EQ(Run(9, 0, 0), "MMMMMMMMM");
    EXPECT_EQ(last_, 0) << "a pause that is allowed";
    EXPECT_EQ(Run(2, 0, 0), "SS");
    EXPECT_EQ(last_, kSecondaryLevel);
    largestStep_ = 0;
    EXPECT_EQ(Run(6, kMainLevel, 0), "SSSSMM");
    EXPECT_EQ(last_, kMainLevel) << "it stays connected, unheard";
    EXPECT_LT(largestStep_, kMainLevel / 2000);
    EXPECT_EQ(Run(11, 0, kBackupLevel), "MMMMMMMMMBB");
    EXPECT_EQ(last_, kBackupLevel);
}

TEST_F(Input, SilentSenderGivesWayUntilItsSoundLasts) {
    network_.on = true;
    network_.level = 3000000;
    EXPECT_EQ(Run(12, 0, kBackupLevel), "MMMMMMMMMMMM");
    EXPECT_EQ(last_, 3000000);
    network_.level = 0;
    EXPECT_EQ(Run(1, 0, kBackupLevel), "M");
    largestStep_ = 0;
    EXPECT_EQ(Run(10, 0, kBackupLevel), "MMMMMMMMBB");
    EXPECT_EQ(last_, kBackupLevel);
    EXPECT_TRUE(Get("alarm_input_silence").IsAlarmActive());
    network_.level = 3000000;
    Run(1, 0, kBackupLevel);
    EXPECT_EQ(last_, kBackupLevel) << "a click";
    network_.level = 0;
    Run(3, 0, kBackupLevel);
    network_.level = 3000000;
    EXPECT_EQ(Run(12, 0, kBackupLevel).back(), 'M');
    EXPECT_EQ(last_, 3000000);
    EXPECT_LT(largestStep_, 2000);

    network_.on = false;
    Run(12, 0, kBackupLevel);
    network_.on = true;
    network_.level = 0;
    EXPECT_EQ(Run(12, 0, kBackupLevel), "BBBBBBBBBBBB") << "one that connects in silence ends no alarm";
    EXPECT_EQ(last_, kBackupLevel);
}

TEST_F(Input, SilentStreamsGiveWayToTheNextInLine) {
    Set("input_auto_internal", 1);
    primary_.on = primary_.playing = secondary_.standby = true;
    EXPECT_EQ(Run(12, 0, 0), "MMMMMMMMMMMM");
    EXPECT_EQ(secondary_.hurried, 0);
    primary_.level = 0;
    EXPECT_EQ(Run(11, 0, 0), "MMMMMMMMMPP");
    EXPECT_GT(secondary_.hurried, 0);
    secondary_.playing = true;
    EXPECT_EQ(Run(6, 0, 0), "PPPPSS");
    EXPECT_EQ(last_, kSecondaryLevel);
    secondary_.level = 0;
    EXPECT_EQ(Run(11, 0, 0), "SSSSSSSSSPP");
}

TEST_F(Input, StationThatIsFedByAStreamAloneIsWatched) {
    Set("input_source", kInputOff);
    Set("input_source_backup", kInputOff);
    primary_.on = primary_.playing = true;
    EXPECT_EQ(Run(2, 0, 0), "MM");
    primary_.level = 0;
    EXPECT_EQ(Run(12, 0, 0), "MMMMMMMMM---");
    primary_.level = kPrimaryLevel;
    for (int block = 0; block < 20; ++block) input_.Select({}, out_.Get(), kBlock);
    EXPECT_EQ(out_[0][kBlock - 1], kPrimaryLevel) << "nothing else is on the air, so its first sound is heard";

    Set("input_auto_internal", 1);
    EXPECT_EQ(Run(6, 0, 0), "----MM");
    primary_.on = primary_.playing = false;  // it gave up
    EXPECT_EQ(Run(11, 0, 0), "MMMMMMMMMPP");
    EXPECT_TRUE(Get("alarm_input_silence").IsAlarmActive());
}

TEST_F(Input, AfterScheduledMusicTheSilenceBeginsWithItsEnd) {
    Set("input_source", kInputOff);
    playback_.enabled = true;
    EXPECT_EQ(Run(15, 0, 0), "MMMMMMMMMMMMMMM");
    playback_.enabled = false;
    EXPECT_EQ(Run(11, 0, 0), "MMMMMMMMM--");
}

TEST_F(Input, PresetWithAnotherDeadInputLeavesTheStandInOnTheAir) {
    Set("input_auto_internal", 1);
    EXPECT_EQ(Run(11, 0, 0), "MMMMMMMMMPP");
    for (const InputRow row : {kMpxInput1, kInputOff}) {
        Get("input_source").SetValue(&GetCore(), row);
        EXPECT_EQ(Run(2, 0, 0), "PP") << row;
    }
    Get("input_source").SetValue(nullptr, kInput2, NF_UNATTENDED);
    EXPECT_EQ(Run(6, 0, kBackupLevel), "PPPPMM") << "it has to be heard first";
    EXPECT_EQ(last_, kBackupLevel);

    Set("input_source", kInput1);
    EXPECT_EQ(Run(11, 0, 0), "MMMMMMMMMMP");
    Set("input_source", kSonaplex1);
    EXPECT_EQ(Run(2, 0, 0), "MM") << "the operator is obeyed at once";
    EXPECT_EQ(last_, 0);
}

TEST_F(Input, MusicThatFallsSilentGoesOnWithItsNextTitle) {
    Set("input_auto_internal", 1);
    EXPECT_EQ(Run(13, 0, 0), "MMMMMMMMMPPPP");
    playback_.level = 0;
    EXPECT_EQ(Run(10, 0, 0), "PPPPPPPPPP");
    EXPECT_EQ(playback_.skipped, 1);
    EXPECT_EQ(Run(1, 0, kBackupLevel), "B") << "the next title is as silent";
}

TEST_F(Input, SoundIsWhatListenersWouldGet) {
    enum Mode { kStereo, kLeft, kRight, kMono };
    mainRight_ = kMainLevel;
    EXPECT_EQ(Run(12, 0, kBackupLevel), "MMMMMMMMMMMM");
    Set("input_channel_mode", kLeft);
    EXPECT_EQ(Run(11, 0, kBackupLevel), "MMMMMMMMMBB") << "hum on a lead that nobody uses";
    Set("input_channel_mode", kRight);
    EXPECT_EQ(Run(5, 0, kBackupLevel), "BBBBM");
    Set("input_channel_mode", kMono);
    EXPECT_EQ(Run(2, -kMainLevel, kBackupLevel), "MM");
    EXPECT_EQ(Run(11, -kMainLevel, kBackupLevel), "MMMMMMMBBBB") << "one side is reversed";
    Set("input_phase", 1);
    EXPECT_EQ(Run(5, -kMainLevel, kBackupLevel), "BBBBM");
}

TEST_F(Input, AfterARestartInASilenceNobodyWaitsForTheSetTimeAgain) {
    Set("input_source_backup", kInputOff);
    Set("input_auto_internal", 1);
    Get("input_status").SetValue(nullptr, CSilenceRule::kPlayback);  // as the settings have it
    input_.Start();
    EXPECT_EQ(Run(3, 0, 0), "PPP");
    EXPECT_EQ(last_, playback_.level);
    EXPECT_EQ(Run(5, kMainLevel, 0), "PPPPM");

    Get("input_status").SetValue(nullptr, CSilenceRule::kPlayback);
    input_.Start();
    EXPECT_EQ(Run(1, kMainLevel, 0), "M") << "the programme comes first if it sounds by then";
    EXPECT_EQ(last_, kMainLevel);
}

TEST_F(Input, EachChannelModeMendsAReversedRightLead) {
    enum Phase { kNormal, kInvertRight, kInvertBoth };
    const struct {
        const char* mode;
        Phase phase;
        int32_t left, right;
    } cases[] = {{"Stereo", kInvertRight, 10000, 30000}, {"Left", kInvertRight, 10000, 10000},
                 {"Right", kInvertRight, 30000, 30000},  {"Mono", kInvertRight, 20000, 20000},
                 {"Swap", kInvertRight, 30000, 10000},   {"Mono", kInvertBoth, 10000, 10000},
                 {"Stereo", kInvertBoth, -10000, 30000}, {"Stereo", kNormal, 10000, -30000}};
    for (const auto& row : cases) {
        Get("input_channel_mode").SetValueText(nullptr, row.mode, NF_CLIENT);
        Set("input_phase", row.phase);
        for (int block = 0; block < 12; ++block) {
            std::fill_n(out_[0], kBlock, 10000);
            std::fill_n(out_[1], kBlock, -30000);
            input_.InputStage(out_.Get(), kBlock, false);
        }
        EXPECT_NEAR(out_[0][0], row.left, 2) << row.mode << row.phase;
        EXPECT_NEAR(out_[1][0], row.right, 2) << row.mode << row.phase;
    }
}

TEST_F(Input, SubsonicFilterTakesAwayDirectCurrent) {
    const auto withOffset = [this](auto rows, int frames) {
        for (int c = 0; c < 2; ++c) std::for_each_n(rows[c], frames, [](int32_t& sample) { sample += 1000000; });
        input_.InputStage(rows, frames, true);
    };
    for (const int hz : {1, 30}) {  // the first is the default, which until now left processed programme alone
        Set("input_subsonic", hz);
        EXPECT_NEAR(PlayTone(1, 1000, -60, withOffset), -63.01, 0.02) << hz;
    }
}

TEST_F(Input, ShowsLoudnessAndLastingImbalance) {
    Condition(3.5, 1000, -23);
    input_.UpdateStatus();
    EXPECT_NEAR(Get("status_input_loudness").GetFloatValue(), -23, 0.11);
    for (int tick = 0; tick < 4; ++tick) input_.UpdateStatus();
    EXPECT_EQ(Get("status_input_loudness").GetFloatValue(), -144) << "no block for a second";
    input_.OnSecond();

    const auto play = [this](int seconds, double rightFactor, double db = -7) {
        for (int s = 0; s < seconds; ++s) {
            PlayTone(0.005, 1000, db, [&](auto rows, int frames) {
                std::for_each_n(rows[1], frames, [&](int32_t& sample) { sample *= rightFactor; });
                input_.InputStage(rows, frames, true);
            });
            input_.OnSecond();
        }
        return Get("alarm_input_ch_imbalance").GetValue();
    };
    EXPECT_EQ(play(89, 0.316), 0);
    EXPECT_EQ(play(5, 0.5), 0) << "6 dB neither count nor forgive";
    EXPECT_EQ(play(1, 0.316), 2);
    EXPECT_TRUE(Get("alarm_input_ch_imbalance").IsAlarmActive());
    EXPECT_EQ(play(1, 1), 0);
    EXPECT_EQ(play(90, 4), 1);

    EXPECT_EQ(play(20, 1), 0);
    for (int sentence = 0; sentence < 45; ++sentence) {
        EXPECT_EQ(play(1, 0.001, -20), 0);
        EXPECT_EQ(play(1, 1, -60), sentence == 44 ? 2 : 0) << "a pause";
    }
    EXPECT_EQ(play(20, 0.1, -40), 0) << "noise";
}
