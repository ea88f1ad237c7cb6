#include "StreamServer.h"
#include "bassstreaming/BassStreamRecvNf.h"
#include "bassstreaming/net/StreamTags.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "support/SineAnalysis.h"
#include "support/WaitUntil.h"

namespace bassstreaming {
namespace {

constexpr int kInputBlock = 480;
constexpr int32_t kWiredInput = 1234;

// A block with every feature. Its server sends three seconds at once and then stalls.
class StreamInput : public testing::Test {
protected:
    StreamInput() {
        const std::string second = ReadTone("tone.mp3");
        server_.Answer("GET /live",
                       kOk + "icy-name: 100% \" task=\"evil\r\nicy-br:64\r\n\r\n" + second + second + second,
                       CStreamServer::kStall);
        server_.Answer("HEAD /live", kOk + "icy-name:Radio\r\nicy-br:64\r\n\r\n");
        presets_.ConstructEmpty();
        tree_.SetContext({.instanceTitle = {}, .coreTitle = {}, .listTitle = {}, .instance = 0, .core = 0});
        block_.BuildParameters({.builder = &tree_,
                                .sampleRate = 48000,
                                .hasGain = true,
                                .hasStandby = true,
                                .hasSilence = true,
                                .defaultBufferMs = 1000,
                                .keepBlock = true,
                                .presetContainer = &presets_,
                                .presetCount = 2,
                                .hasStatus = true,
                                .hasOldBufferSlider = true,
                                .hasTasks = true,
                                .hasStrategy = true,
                                .runTask = [this](const std::string& name) { lastTask_ = name[0]; }});
        for (const char* const key :
             {"enable", "url", "gain", "status0", "status1", "status2", "status_code", "run_task", "run_task_stop",
              "status_receiving_url", "status_silence", "preset_assign", "preset0", "preset1"}) {
            the[key] = tree_.FindParameterInCurrentCore((std::string("strm_recv_") + key).c_str());
        }
        for (const char* const key :
             {"strm_strategy", "silence_sense", "strm_desired_buffer", "strm_desired_buffer_new"}) {
            the[key] = tree_.FindParameterInCurrentCore(key);
        }
        the["strm_desired_buffer"]->SetValue(nullptr, 12);  // as an earlier version has saved it
        tree_.Finalize();
        the["strm_strategy"]->SetValue(nullptr, 1);
        the["url"]->SetText(server_.Url("/live"));
    }
    ~StreamInput() override {
        block_.Stop();
        tree_.Stop();
    }

    bool Process() {
        left_.fill(kWiredInput);
        right_.fill(kWiredInput);
        int32_t* const channels[] = {left_.data(), right_.data()};
        return block_.ProcessBlock(channels, kInputBlock);
    }
    bool AwaitPlaying() {
        return WaitUntil([&] { return Process(); }, 60000);
    }
    bool AwaitTitle(const char* key, const std::string& title) {
        return WaitUntil([&] { return Process(), the[key]->GetTitle().first.Get(0) == title; });
    }

    CStreamServer server_;
    CVirtualPreset_file presets_;
    std::atomic<char> lastTask_{0};
    CBassStreamRecvNf block_;
    CNfBuilder tree_;
    std::map<std::string, CNfParameter*> the;
    std::array<int32_t, kInputBlock> left_{}, right_{};
};

TEST_F(StreamInput, PlaysTheAddressThatAnswersAndFadesOutBeforeItRunsDry) {
    the["url"]->SetText(server_.Url("/gone"));
    the["gain"]->SetValueFloat(nullptr, 3);
    the["enable"]->SetValue(nullptr, kModeOn);
    EXPECT_TRUE(AwaitTitle("status0", "Connecting [1]"));
    the["url"]->SetText(server_.Url("/gone ") + "me:secret@" + server_.Url("/live").substr(7));
    ASSERT_TRUE(AwaitPlaying());
    EXPECT_TRUE(WaitUntil([&] { return the["status_receiving_url"]->GetValueText().starts_with("http://***@127"); }));

    std::vector<double> heard;
    for (int i = 0; i < 50; ++i) {
        EXPECT_TRUE(Process());
        if (i >= 20) heard.insert(heard.end(), right_.begin(), right_.end());
    }
    EXPECT_NEAR(ToDb(TakeOutTone(heard, 1000.0 / 48000) / 0x1p22), 3, 0.7);

    for (int i = 0; i < 400 && Process(); ++i) {
    }
    EXPECT_FALSE(Process());
    EXPECT_EQ(right_.back(), kWiredInput);
    EXPECT_TRUE(AwaitTitle("status2", "Reconnects: 1, Dropouts: 1, SRC Ratio: 1.000"));
    EXPECT_TRUE(WaitUntil([&] { return server_.GetRequestCount() > 2; })) << "connected, but silent for too long";
}

TEST_F(StreamInput, TakesOverTheBufferOfAnEarlierVersion) {
    EXPECT_NEAR(the["strm_desired_buffer_new"]->GetFloatValue(), 1.2, 0.001);
    EXPECT_EQ(the["strm_desired_buffer"]->GetValue(), 1);
}

TEST_F(StreamInput, ASilentStreamLeavesTheAirAfterTheSetTime) {
    std::string silence;
    for (int i = 0; i < 120; ++i) silence += "\xFF\xFB\x90" + std::string(414, '\0');  // MP3 frames of 26 ms
    server_.Answer("GET /live", kOk + "\r\n" + ReadTone("tone.mp3") + silence, CStreamServer::kStall);
    the["silence_sense"]->SetValue(nullptr, 1000);
    the["strm_desired_buffer_new"]->SetValueFloat(nullptr, 3.5);
    the["enable"]->SetValue(nullptr, kModeOn);
    ASSERT_TRUE(AwaitPlaying());

    int blocks = 0;
    while (blocks < 400 && Process()) ++blocks;
    EXPECT_NEAR(blocks, 220, 20);  // a second of tone, 0.17 s until it counts as gone, and the set second
    EXPECT_TRUE(block_.IsSilentTooLong());
    for (int i = 0; i < 10; ++i) Process();
    EXPECT_EQ(right_.back(), kWiredInput);
    EXPECT_TRUE(WaitUntil([&] { return the["status_silence"]->GetValue() == 1; }));
}

// So there is no steady rate to wait for.
TEST_F(StreamInput, PlaysAFileThatAWebServerSendsAtOnce) {
    std::string song;
    for (int i = 0; i < 60; ++i) song += ReadTone("tone.mp3");
    server_.Answer("GET /song",
                   kOk + "Accept-Ranges: bytes\r\nContent-Length: " + std::to_string(song.size()) + "\r\n\r\n" + song);
    the["strm_strategy"]->SetValue(nullptr, 0);
    the["url"]->SetText(server_.Url("/song"));
    the["enable"]->SetValue(nullptr, kModeOn);
    ASSERT_TRUE(AwaitPlaying());
    EXPECT_EQ(server_.GetRequestCount(), 1);
    EXPECT_FALSE(ReadStreamHeaders({"Content-Length: 1000000000"}).isFile) << "a live stream, which would be late";
}

TEST_F(StreamInput, StandsByUntilItIsToldToGetReady) {
    the["url"]->SetText(server_.Url("/gone ") + server_.Url("/live"));
    the["enable"]->SetValue(nullptr, kModeStandby);
    EXPECT_TRUE(AwaitTitle("status1", "Error HTTP/1.0 404 Not Found"));
    EXPECT_TRUE(AwaitTitle("status2", "2. Radio - 64 kbps"));
    EXPECT_TRUE(AwaitTitle("status0", "Standby"));
    EXPECT_EQ(server_.GetRequestCount(), 2);

    ASSERT_TRUE(WaitUntil([&] { return block_.GetReady(true), Process(); }, 60000));
    EXPECT_EQ(server_.GetRequestCount(), 3);  // the live one first

    the["enable"]->SetValue(nullptr, kModeOff);
    EXPECT_TRUE(WaitUntil([&] { return the["status_code"]->GetValue() == kCodeIdle; }));
    EXPECT_TRUE(AwaitTitle("status0", "Idle"));
    EXPECT_TRUE(WaitUntil([&] { return !Process() && right_.front() == kWiredInput; }));
}

TEST_F(StreamInput, WhileTheAirIsSilentNoServerIsWaitedForThatNeverAnswers) {
    server_.Answer("GET /mute", "", CStreamServer::kStall);
    the["url"]->SetText(server_.Url("/mute ") + server_.Url("/live"));
    the["enable"]->SetValue(nullptr, kModeStandby);
    const auto hasAsked = [&](int times) { return block_.GetReady(true), server_.GetRequestCount() == times; };
    ASSERT_TRUE(WaitUntil([&] { return hasAsked(1); }));
    platform::SleepMs(200);  // the wait for an answer begins when the request is out
    platform::StopTicksForTest(true);
    platform::SetTickOffsetForTest(3000);  // at other times it has five seconds
    EXPECT_TRUE(WaitUntil([&] { return hasAsked(2); }));
    platform::SetTickOffsetForTest(0);
    platform::StopTicksForTest(false);
}

TEST_F(StreamInput, PresetsKeepAddressAndTaskWhateverTheStationCallsItself) {
    the["enable"]->SetValue(nullptr, kModeOn);
    the["run_task"]->SetText("play");
    the["run_task_stop"]->SetText("stop");
    ASSERT_TRUE(AwaitPlaying());
    the["preset_assign"]->SetValue(nullptr, 1);
    the["preset0"]->TriggerCommand(nullptr);
    EXPECT_EQ(the["preset0"]->GetTitle().first.Get(0), "100%%  task=evil");

    the["preset1"]->TriggerCommand(nullptr);  // an empty one
    EXPECT_FALSE(block_.IsSwitchedOn());
    EXPECT_TRUE(WaitUntil([&] { return !Process() && lastTask_ == 's'; }));

    the["preset0"]->TriggerCommand(nullptr);
    EXPECT_EQ(the["url"]->GetValueText(), server_.Url("/live"));
    EXPECT_TRUE(WaitUntil([&] { return Process(), lastTask_ == 'p'; }));
}

// As on the page of the engine's primary stream.
TEST(StreamStatus, TellsOfSilenceWithoutAnyOtherFeature) {
    CBassStreamRecvNf block;
    CNfBuilder tree;
    tree.SetContext({.instanceTitle = {}, .coreTitle = {}, .listTitle = {}, .instance = 0, .core = 0});
    block.BuildParameters({.builder = &tree, .sampleRate = 48000, .hasSilence = true});
    CNfParameter* const line = tree.FindParameterInCurrentCore("strm_recv_status4");
    CNfParameter* const enable = tree.FindParameterInCurrentCore("strm_recv_enable");
    ASSERT_TRUE(line);
    tree.Finalize();
    enable->SetValue(nullptr, kModeOn);
    std::array<int32_t, kInputBlock> left{}, right{};
    int32_t* const channels[] = {left.data(), right.data()};
    EXPECT_TRUE(WaitUntil([&] {
        block.ProcessBlock(channels, kInputBlock);
        return line->GetTitle().first.Get(0) == "Silence";
    }));
    block.Stop();
    tree.Stop();
}

}  // namespace
}  // namespace bassstreaming
