#include "nfaudioout/monitor/MonitorBench.h"
#include "nfaudioout/monitor/NfAudioOut.h"
#include "support/WaitUntil.h"

namespace {

class MonitorOutput : public testing::Test, public CMonitorTree {
protected:
    static constexpr int kBlock = 480;
    static constexpr int32_t kUntouched = 77;

    MonitorOutput() {
        config_.tree = &tree;
        config_.settingsFile = &settings;
        config_.outputKey = "phones";
        config_.defaultSourceName = "stereo";
    }
    ~MonitorOutput() override {
        tree.Stop();
        output_.Shutdown();
        tree.Destroy();
    }

    void Start() {
        tree.SetGroupTitle(MakeTitle("Headphone Output|HP"), "hp");
        output_.Init(config_);
        output_.CreateStatusItems(tree, {});
        tree.Finalize();
    }
    // The last frame of half a second.
    std::vector<int32_t> Play(CNfAudioSet& set, const std::vector<int32_t>& levels, int channels = 2) {
        CChannelRows rows(channels, kBlock);
        for (int block = 0; block < 50; ++block) {
            for (int c = 0; c < channels; ++c) std::fill_n(rows[c], kBlock, kUntouched);
            Push(set, levels, kBlock);
            output_.GetBlock(rows.Get(), channels, kBlock);
        }
        std::vector<int32_t> frame;
        for (int c = 0; c < channels; ++c) frame.push_back(rows[c][kBlock - 1]);
        return frame;
    }
    std::string Offered() {
        std::string keys;
        for (const auto& choice : *Find("fwk_audio_sel")->GetMultistringList()) keys += choice.Identifier + " ";
        return keys;
    }
    bool Shows(const char* key, const char* text) {
        return WaitUntil([&] { return Find(key)->GetTitle().first.Get(0) == text; });
    }

    CNfAudioSet& mono_ = AddSet("mono", eNfAudioSet_Mono);
    CNfAudioSet& stereo_ = AddSet("stereo", eNfAudioSet_Stereo);
    CVoDivAudioInitStruct config_;
    CNfAudioOut output_;
};

using Frame = std::vector<int32_t>;

}  // namespace

TEST_F(MonitorOutput, PlaysTheChosenSourceAndTellsHow) {
    config_.hasLocalProcessing = false;
    config_.hasEnableParameter = true;
    Store("fwk_audio_sel", "gone");
    Start();
    EXPECT_EQ(Play(stereo_, {1000, -2000}), (Frame{1000, -2000}));
    EXPECT_TRUE(Shows("phones_status1", "Current: stereo"));
    EXPECT_TRUE(Shows("phones_status2", "Mode: Synchronous"));
    EXPECT_EQ(Play(mono_, {500}), (Frame{0, 0})) << "a source that stands still";
    EXPECT_EQ(Play(stereo_, {1, 1}, 3), (Frame{0, 0, 0})) << "not its number of channels";

    Set("fwk_audio_sel", "mono");
    EXPECT_EQ(Play(mono_, {500}), (Frame{500, 500}));
    EXPECT_FALSE(stereo_.IsInUse());
    Set("fwk_audio_enable", "0");
    EXPECT_EQ(Play(mono_, {500}), (Frame{kUntouched, kUntouched}));
    EXPECT_FALSE(mono_.IsInUse());
    EXPECT_TRUE(Shows("phones_status1", "Current: N/A"));
    EXPECT_TRUE(Shows("phones_status2", "Mode: N/A"));
    EXPECT_FALSE(Find("fwk_audio_downmix"));
}

TEST_F(MonitorOutput, OffersSetsByFlagAndValueAndKeepsItsChoiceByKey) {
    AddSet("hidden", eNfAudioSet_Stereo, 48000, 0);
    AddSet("important", eNfAudioSet_Stereo, 48000, 0, 6);
    config_.minSetValue = 0;
    config_.maxSetValue = 5;
    Store("fwk_audio_sel", "late");
    tree.SetGroupTitle(MakeTitle("Headphone Output|HP"), "hp");
    output_.Init(config_);
    CNfAudioSet& late = AddSet("late", eNfAudioSet_Stereo);
    EXPECT_EQ(Offered(), "mono stereo important ");
    output_.RefreshSources();
    tree.Finalize();
    EXPECT_EQ(Offered(), "mono stereo important late ");
    EXPECT_TRUE(late.IsInUse());
    EXPECT_EQ(tree.GetMasterAudioList()->GetAudioSet(4)->GetTitle().first.Variants,
              (std::vector<std::string>{"Headphone Output (source)", "HP (src)", "HP (s)", "HPS"}));
}

TEST_F(MonitorOutput, VolumeActsButNotOnASetOfFixedLevel) {
    CNfAudioSet& reference = AddSet("reference", eNfAudioSet_Stereo, 48000, kNfAudioRoutable | kNfAudioFixedLevel);
    Start();
    Set("volume", "50");
    EXPECT_NEAR(Play(stereo_, {1000000, 0})[0], 88400, 500);
    Set("fwk_audio_sel", "reference");
    EXPECT_NEAR(Play(reference, {1000000, 0})[0], 1000000, 500);
}

TEST_F(MonitorOutput, RestsWhileItLeadsNowhereAndNobodyWatches) {
    Start();
    output_.SetConnected(false);
    EXPECT_FALSE(stereo_.IsInUse());
    EXPECT_EQ(Play(stereo_, {1000, 1000}), (Frame{0, 0}));
    CNfAudioClient analyser;
    analyser.ConnectToAudioSet(tree.GetMasterAudioList()->GetAudioSet(3));
    output_.SetConnected(false);
    EXPECT_NEAR(Play(stereo_, {100000, 0})[0], 100000, 100);
}

TEST_F(MonitorOutput, RestsWhileTurnedDownAndFadesInAtOnce) {
    config_.speakers.options.masterMute = true;
    Start();
    Play(stereo_, {1000000, 0});
    for (const auto& [key, down, up] : {std::tuple("volume", "0", "100"), std::tuple("mute", "1", "0")}) {
        Set(key, down);
        output_.SetConnected(true);
        EXPECT_TRUE(stereo_.IsInUse()) << "until the sound has faded";
        for (int halfSecond = 0; halfSecond < 4; ++halfSecond) Play(stereo_, {1000000, 0});
        output_.SetConnected(true);
        EXPECT_FALSE(stereo_.IsInUse()) << key;

        Set(key, up);
        CChannelRows rows(2, kBlock);
        int32_t last = 0, largestStep = 0;
        for (int block = 0; block < 50; ++block) {
            Push(stereo_, {1000000, 0}, kBlock);
            output_.GetBlock(rows.Get(), 2, kBlock);
            for (int i = 0; i < kBlock; ++i) {
                largestStep = std::max(largestStep, std::abs(rows[0][i] - last));
                last = rows[0][i];
            }
        }
        EXPECT_NEAR(last, 1000000, 500) << key;
        EXPECT_LT(largestStep, 2000) << key << ": a click";
    }
}

TEST_F(MonitorOutput, BringsSurroundDownToItsChannels) {
    CNfAudioSet& seven = AddSet("seven", eNfAudioSet_7_1);
    config_.hasLocalProcessing = false;
    config_.channelCount = 8;
    Start();
    EXPECT_TRUE(Find("fwk_audio_downmix")->IsGrayed());
    Set("fwk_audio_sel", "seven");
    EXPECT_FALSE(Find("fwk_audio_downmix")->IsGrayed());
    const Frame back = {0, 0, 0, 9, 0, 0, 4096, 0};
    EXPECT_EQ(Play(seven, back, 8), back);
    Set("fwk_audio_downmix", "5.1");
    EXPECT_EQ(Play(seven, back, 8), (Frame{0, 0, 0, 9, 2730, -1365, 0, 0}));
    Set("fwk_audio_downmix", "Lo/Ro");
    const Frame stereo = Play(seven, back, 8);
    EXPECT_GT(stereo[0], 1000);
    EXPECT_EQ(Frame(stereo.begin() + 1, stereo.end()), Frame(7, 0));
}
