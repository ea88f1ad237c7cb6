#include <algorithm>
#include <atomic>
#include <random>
#include <set>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "speakercomp/SpeakerCompNf.h"
#include "support/WaitUntil.h"

using namespace speakercomp;

namespace {

class SpeakerBlock : public testing::Test {
protected:
    SpeakerBlock() {
        tree.SetContext({.instance = 0, .core = 0});
        init.tree = &tree;
        init.wideSamples = true;
        init.sampleRate = 48000;
    }
    ~SpeakerBlock() override {
        block.Shutdown();
        tree.Destroy();
        platform::SetTickOffsetForTest(0);
    }

    void AllOptions(int channels) {
        init.channelCount = channels;
        init.routingInputCount = 2;
        init.allPassCount = 2;
        SpeakerCompOptions& o = init.options;
        o.lock = o.volumeLimits = o.signalGenerator = o.masterMute = o.autoMute = o.ping = o.eq = o.stereoWidth =
            o.startupVolume = o.keyboardVolume = true;
        init.readVolumeKeys = [this] { return platform::VolumeKeyState{.down = isDownPressed}; };
    }
    void Start() {
        block.Init(init);
        tree.Finalize();
    }
    CNfParameter* Find(const char* key) { return tree.FindParameterInCurrentCore(key); }
    CNfParameter& Get(const char* key) { return *Find(key); }
    std::vector<CNfParameter*> All() {
        std::vector<CNfParameter*> all;
        for (int i = 0; i < tree.GetParameterCount(); ++i) all.push_back(tree.GetParameter(i));
        return all;
    }
    // What comes out of a channel for a constant input on the first.
    int32_t Settle(size_t channel) {
        PerChannel<std::vector<int32_t>> signals;
        PerChannel<int32_t*> rows;
        for (size_t c = 0; c < rows.size(); ++c) {
            signals[c].assign(24000, c == 0 ? 1000000 : 0);
            rows[c] = signals[c].data();
        }
        block.GetCore()->Process(rows.data(), rows.data(), 24000);
        return signals[channel].back();
    }

    SpeakerCompExternal external;
    std::atomic<bool> isDownPressed{false};
    CSpeakerCompNf block;
    CNfBuilder tree;
    SpeakerCompInit init;
};

}  // namespace

TEST_F(SpeakerBlock, SurroundHasEveryPageOnceAndTheLockGreysThem) {
    AllOptions(8);
    Start();
    std::set<std::string> keys;
    std::vector<std::string> pages;
    for (CNfParameter* parameter : All()) {
        EXPECT_TRUE(keys.insert(parameter->key).second) << parameter->key;
        EXPECT_EQ((parameter->key + parameter->GetTitle().first.Get(0)).find('{'), std::string::npos) << parameter->key;
        const std::string page = parameter->groupTitle.first.GetIdentifier();
        if (pages.empty() || pages.back() != page) pages.push_back(page);
    }
    EXPECT_EQ(std::set(pages.begin(), pages.end()).size(), pages.size());
    for (const char* key : {"volume_main_link", "bass_redir[7]", "common_center_sub_delay", "route_out7_in1",
                            "loudness.enable_link2", "eq[7].peq[23].level", "allpass[7].peq[1].poles"}) {
        EXPECT_TRUE(keys.contains(key)) << key;
    }
    EXPECT_FALSE(keys.contains("stereo_width"));
    CStringAbbr title;
    Get("eq[4].highpass").GetTitleWithValue(title);
    EXPECT_EQ(title.Get(0), "Left Surround High pass filter: Off");
    EXPECT_EQ(title.GetShortest(), "LS HPF: Off");

    EXPECT_TRUE(Get("eq[1].peq[0].level").IsGrayed());
    EXPECT_FALSE(Get("eq[3].peq[0].level").IsGrayed());
    Get("lock_settings").SetRaw(1);
    const std::set<std::string> free = {"lock_settings", "testtone_freq", "auto_mute", "placeholder_audiopage",
                                        "placeholder_presetpages"};
    for (CNfParameter* parameter : All()) {
        EXPECT_NE(parameter->IsGrayed(), free.contains(parameter->key)) << parameter->key;
    }
}

TEST_F(SpeakerBlock, ParametersReachTheSound) {
    AllOptions(2);
    Start();
    EXPECT_NEAR(Settle(0), 1000000, 20);
    Get("volume_main_link").SetRaw(50);
    EXPECT_NEAR(Settle(0), 88390, 20);
    Get("route_out1_in0").SetRaw(1);
    Get("phase_invert[1]").SetRaw(1);
    EXPECT_TRUE(WaitUntil([&] { return Settle(1) < -88000; }));
    EXPECT_TRUE(WaitUntil([&] { return Get("loudness.band[0].peq.current_level").GetValue() / 10 == 93; }));
    Get("mute").SetRaw(1);
    EXPECT_EQ(Settle(0), 0);

    Get("mute").SetRaw(0);
    Get("volume").SetRaw(100);
    Get("lim_threshold[1]").SetRaw(0);
    EXPECT_TRUE(WaitUntil([&] {
        Settle(0);
        const std::vector<uint8_t> limiting = Get("volume").GetAuxBytes();
        return limiting.size() == 2 && limiting[0] == 0 && limiting[1] > 0;
    }));
    Get("speaker_ping").TriggerCommand(nullptr);
    EXPECT_TRUE(block.IsTestSignalActive());
}

TEST_F(SpeakerBlock, ZoneControlAndKeysMoveTheVolume) {
    AllOptions(2);
    block.Init(init);
    Get("startup_volume").SetQuiet(1);
    Get("speaker_ping_on_startup").SetQuiet(1);
    Get("keyboard_volume_ctrl").SetQuiet(1);
    tree.Finalize();
    CNfParameter& volume = Get("volume");
    EXPECT_EQ(volume.GetValue(), 50);
    EXPECT_TRUE(WaitUntil([&] { return block.IsTestSignalActive(); }));

    // A key counts only after it was seen released.
    EXPECT_TRUE(WaitUntil([&] {
        isDownPressed = !isDownPressed;
        platform::SleepMs(25);
        return volume.GetValue() < 50;
    }));
    isDownPressed = false;

    Get("auto_mute").SetRaw(1800);
    volume.SetRaw(2);
    platform::SetTickOffsetForTest(1801000);
    EXPECT_TRUE(WaitUntil([&] { return volume.GetValue() == 0; }));
}

TEST_F(SpeakerBlock, ExternalEquipmentGetsTheRecordsAndFeedsTheMeters) {
    external.settings.masterGain = 80;
    external.meters = {.channelCount = 1, .bypass = 1, .outputLevel = {1234}};
    init.external = &external;
    auto owned = std::make_unique<CNfVisMeters>();
    CNfVisMeters& meters = *(init.meters = owned.get());
    tree.AddVis(std::move(owned));
    Start();
    EXPECT_EQ(block.GetCore(), nullptr);
    EXPECT_EQ(Get("master_gain").GetValue(), 80);
    Get("volume").SetRaw(33);
    EXPECT_EQ(external.live.volume, 33);

    tree.StopVis();  // the test ticks by itself
    for (uint32_t time : {1000, 1020}) meters.OnVisTick(time);
    CNfVisClientMeters client;
    ASSERT_TRUE(meters.GetMeterData(&client, 1020));
    std::vector<std::string> shown;
    for (const uint16_t index : client.data.order) shown.push_back(client.data.sources[index].name);
    EXPECT_EQ(shown, (std::vector<std::string>{"spk_input_range", "spk_input0", "spk_output_range", "spk_output0"}));
    const std::vector<CNfMeterDataItem>& bar = client.data.sources[client.data.order.back()].items;
    EXPECT_EQ(bar[0].value, 1234);
    EXPECT_EQ(bar[1].value, kNfMeterGrey);
}

// SPEAKER_STORM_CHANGES makes it as long as wanted, for a run under the thread sanitizer.
TEST_F(SpeakerBlock, NoChangeGetsPastTheProtectionLimiter) {
    AllOptions(6);
    Start();
    std::vector<CNfParameter*> changeable;
    for (CNfParameter* parameter : All()) {
        if (parameter->controlType == nfslider || parameter->controlType == nftoggle) changeable.push_back(parameter);
    }
    std::atomic<int> blocks{0};
    int32_t peak = 0;
    std::jthread audio([&](const std::stop_token& stop) {
        std::minstd_rand noise;
        CChannelRows rows(6, 256);
        while (!stop.stop_requested()) {
            for (int c = 0; c < 6; ++c) std::generate_n(rows[c], 256, [&] { return int(noise() >> 7) - (1 << 23); });
            block.GetCore()->Process(rows.Get(), rows.Get(), 256);
            for (int c = 0; c < 6; ++c) peak = std::max(peak, *std::max_element(rows[c], rows[c] + 256));
            ++blocks;
        }
    });
    std::mt19937 random;
    const char* const wanted = std::getenv("SPEAKER_STORM_CHANGES");
    for (int i = wanted ? std::atoi(wanted) : 1500; i > 0; --i) {
        CNfParameter& parameter = *changeable[random() % changeable.size()];
        parameter.SetRaw(std::uniform_int_distribution<int>(parameter.minValue, parameter.maxValue)(random));
        if (i % 10 != 0) continue;
        const int before = blocks;
        ASSERT_TRUE(WaitUntil([&] { return blocks > before; }));
    }
    audio = {};
    EXPECT_GT(peak, 1 << 20);
    EXPECT_LT(peak, 8388608 * 1.012);
}

TEST(ButtonRepeat, RepeatsAfterItsDelayAndIgnoresAKeyHeldAtTheStart) {
    struct : CNfMenuBrennFP_Button {
        int GetRepeatInterval() override { return 4; }
    } button;
    CNfMenuBrennFP_Button::Record record{.repeatDelay = 20};
    EXPECT_FALSE(button.CheckButton(record, true));
    EXPECT_FALSE(button.CheckButton(record, false));
    std::vector<int> events;
    for (int poll = 0; poll < 35; ++poll) {
        if (button.CheckButton(record, true)) events.push_back(poll);
    }
    EXPECT_EQ(events, (std::vector{0, 21, 26, 31}));
}
