#include <cstdlib>
#include <map>
#include <thread>

#include <gmock/gmock.h>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfguipages/audio/listening/ListeningPost.h"
#include "nfguipages/audio/local/VoDivLocalAudio.h"
#include "nfguipages/fixture/MainWindowBench.h"
#include "support/SimulatedRoom.h"
#include "support/WaitUntil.h"

namespace nfgui {
namespace {

constexpr int kGain04 = 80;  // the volume that multiplies by 0.4

// A window on an engine with two audio lists, whose sets the test feeds as the link would.
class Listening : public CMainWindowBench {
protected:
    Listening() {
        Mirror([](CNfBuilder& engine) {
            engine.GetProductInfo().mpxMonitor = 1;
            const auto add = [&](int list, const char* key, int type, int rate, uint32_t flags = kNfAudioRoutable) {
                engine.NeedLists(list, MakeTitle(list == 0 ? "FM" : "HD"));
                engine.GetAudioList(list)->CreateAudioSet({.title = MakeTitle(key),
                                                           .groupTitle = MakeTitle("Program", "program"),
                                                           .type = type,
                                                           .sampleRate = rate,
                                                           .flags = flags});
            };
            add(0, "input", eNfAudioSet_Stereo, 48000);
            add(0, "hidden", eNfAudioSet_Stereo, 48000, 0);
            add(0, "mpx", eNfAudioSet_MPX, 192000, kNfAudioRoutable | kNfAudio24Bit);
            add(0, "quad", eNfAudioSet_Quad, 48000);
            add(0, "surround", eNfAudioSet_5_1, 48000);
            add(1, "hd", eNfAudioSet_Stereo, 44100, kNfAudioRoutable | kNfAudio24Bit);
        });
        Open();
    }
    ~Listening() override { main.reset(); }

    CListeningPost& Post(int output = kProgrammeOutput) { return *Parts().audio.GetPost(output); }
    CVoDivAudio_AI& Output(int output = kProgrammeOutput) { return Post(output).GetOutput(); }
    CVoDivLocalAudio& LocalAudio() { return *Parts().audio.GetLocalAudio(); }
    CNfAudioSet& Set(const char* key) { return *client.GetMasterAudioList()->FindAudioSet(key); }
    CNfParameter& Local(int core, const char* key) { return *Parts().context.localTree->FindParameter(0, core, key); }

    // Never on this computer's own loudspeakers.
    void SwitchOn(CVoDivAudio_AI& output) {
        output.GetRefreshParameter()->TriggerCommand(nullptr);
        output.SelectDevice(output.GetDeviceList().entries.back().index);
        ASSERT_EQ(output.GetDeviceList().GetSelected()->title.Get(0), platform::kSimulatedSoundName);
        output.GetEnableParameter()->SetValue(nullptr, 1, NF_CLIENT);
    }

    // Feeds constants, one for each channel, until the first channels of the device play those that are expected.
    bool Hears(const char* key, const std::vector<int32_t>& fed, const std::vector<int>& expected) {
        constexpr int kFrames = 480;
        std::vector<std::vector<int32_t>> rows;
        std::vector<const int32_t*> table;
        for (const int32_t value : fed) table.push_back(rows.emplace_back(kFrames, value).data());
        return WaitUntil([&] {
            Set(key).DeliverTimed(table.data(), kFrames);
            const std::vector<int> frame = room.GetLastFrame();
            return std::equal(expected.begin(), expected.end(), frame.begin(),
                              [](int a, int b) { return std::abs(a - b) <= 2; });
        });
    }

    int GetMeteredLevel() {
        speakercomp::speakercompMeterData meters;
        LocalAudio().GetCore(0)->GetProcessor().GetCore()->GetMeterData(meters, 1, -1);
        return meters.outputLevel[0];
    }

    bool StatusBecomes(const std::string& start) {
        return WaitUntil([&] {
            Advance(100);
            return Output().GetStatusParameter()->GetTitle().first.Get(0).starts_with(start);
        });
    }

    CSimulatedRoom room;
};

TEST_F(Listening, PlaysTheChosenSetAtItsVolumeOnlyWhileItIsSwitchedOn) {
    EXPECT_FALSE(Set("input").IsInUse());
    SwitchOn(Output());
    EXPECT_TRUE(Hears("input", {8000, -4000}, {8000, -4000}));
    EXPECT_EQ(std::pair(room.rateHz.load(), room.bufferFrames.load()), std::pair(48000, 960));
    EXPECT_TRUE(StatusBecomes("SRC: "));
    Advance(200);
    EXPECT_TRUE(Parts().displays.GetArea().IsMonitorPlaybackActive());
    EXPECT_GT(Parts().displays.GetArea().GetMonitorLatency(), 0);

    Output().GetVolumeParameter(0)->SetValue(nullptr, kGain04, NF_CLIENT);
    EXPECT_TRUE(Hears("input", {8000, -4000}, {3200, -1600}));
    EXPECT_GT(GetMeteredLevel(), 0);

    Output().GetEnableParameter()->SetValue(nullptr, 0, NF_CLIENT);
    EXPECT_EQ(GetMeteredLevel(), 0);
    EXPECT_EQ(room.runningStreams, 0);
    EXPECT_FALSE(Set("input").IsInUse());
    EXPECT_FALSE(Parts().displays.GetArea().IsMonitorPlaybackActive());
    EXPECT_TRUE(StatusBecomes("Idle"));
    Output().GetEnableParameter()->SetValue(nullptr, 1, NF_CLIENT);
    EXPECT_TRUE(Hears("input", {1000, 2000}, {400, 800}));
}

// Bars of one group stand under the title of the first.
TEST_F(Listening, OutputAndMicrophoneHaveMetersOfTheirOwn) {
    CNfMeterData frame;
    LocalAudio().GetMeters().OnVisTick(1000);
    ASSERT_TRUE(LocalAudio().GetMeters().CopyFrame(0, frame));
    std::map<int, std::string> titles;
    for (const CNfMeterSource& source : frame.sources) {
        if (source.type == kNfMeterScale) continue;
        const std::string title = source.title.Get(0);
        EXPECT_EQ(titles.try_emplace(source.groupId, title).first->second, title);
    }
    EXPECT_EQ(titles.size(), 5U);
}

TEST_F(Listening, TheDeviceFollowsTheSetsFormat) {
    SwitchOn(Output());
    Local(0, "patch_point").SetValueText(nullptr, "hd");
    Advance(50);
    EXPECT_TRUE(Hears("hd", {256000, 512000}, {1000, 2000}));
    EXPECT_EQ(std::pair(room.rateHz.load(), room.bufferFrames.load()), std::pair(44100, 882));
    Output().GetConversionParameter()->SetValueText(nullptr, "48000", NF_CLIENT);
    EXPECT_TRUE(Hears("hd", {768000, 0}, {3000, 0}));
    EXPECT_EQ(room.rateHz, 48000);

    Post().SelectSet(Set("quad"));
    EXPECT_EQ(room.runningStreams, 0);
    Post().SelectSet(Set("surround"));
    Output().GetDownmixParameter()->SetValue(nullptr, kPlay51, NF_CLIENT);
    EXPECT_TRUE(Hears("surround", {100, 200, 300, 400, 500, 600}, {100, 200, 300, 400, 500, 600}));
    Output().GetDownmixParameter()->SetValue(nullptr, kPlayLoRo, NF_CLIENT);
    EXPECT_TRUE(Hears("surround", {0, 0, 1000, 0, 0, 0}, {707, 707, 0}));
}

TEST_F(Listening, TheMpxOutputPlaysOnlyCompositesAndOnBothChannels) {
    EXPECT_EQ(Post().GetAudioMgr()->GetSetCount(), 5) << "with the microphone, without the hidden set";
    EXPECT_EQ(Post(kMpxOutput).GetAudioMgr()->GetSetCount(), 1);
    SwitchOn(Output(kMpxOutput));
    EXPECT_TRUE(Hears("mpx", {2560000}, {7070, 7070})) << "the calibration starts at -3 dB";
    EXPECT_EQ(room.rateHz, 192000);
}

TEST_F(Listening, ADeviceThatWasUnpluggedPlaysAgain) {
    SwitchOn(Output());
    room.isPluggedIn = false;
    platform::GetSimulatedSoundTrouble().resetRequest = true;
    const auto isOpenAfterTick = [&] {
        Advance(100);
        return Output().IsDeviceOpen();
    };
    EXPECT_TRUE(WaitUntil([&] { return !isOpenAfterTick(); }));
    EXPECT_TRUE(StatusBecomes("ERROR - Couldn't open 48000 hz, 2 ch, 16 bits (Unplugged)"));
    room.isPluggedIn = true;
    EXPECT_TRUE(WaitUntil(isOpenAfterTick));
    EXPECT_TRUE(Hears("input", {500, 600}, {500, 600}));
}

TEST_F(Listening, TheNextWindowGoesOnAlsoWhenItsDeviceComesLate) {
    SwitchOn(Output());
    Post().GetSelection().SetIndex(1);
    Output().GetVolumeParameter(0)->SetValue(nullptr, kGain04, NF_CLIENT);
    EXPECT_EQ(Local(0, "patch_point").GetValue(), Set("hd").number);

    platform::ISimulatedSoundSetup* const setup = platform::GetSimulatedSoundSetup();
    platform::SetSimulatedSoundSetup(nullptr);
    Output().GetRefreshParameter()->TriggerCommand(nullptr);
    Open();
    EXPECT_TRUE(StatusBecomes("No Output Device Selected"));
    platform::SetSimulatedSoundSetup(setup);
    EXPECT_TRUE(WaitUntil([&] {
        Advance(100);
        return Output().IsDeviceOpen();
    }));
    EXPECT_TRUE(Hears("hd", {2560000, 0}, {4000, 0}));
}

TEST_F(Listening, ThePageSwitchesOnAndALostLinkFreesTheDevice) {
    SwitchOn(Output());
    ClickButton("Client Audio");
    ASSERT_EQ(GetOpenTitle(), "Patch Point");
    Click(CentreOf("nfguiaudio_enable"));
    EXPECT_EQ(room.runningStreams, 0);
    Click(CentreOf("nfguiaudio_enable"));
    EXPECT_EQ(room.runningStreams, 1);

    client.NotifyConnectionLost();
    Advance(1500);
    EXPECT_EQ(room.runningStreams, 0);
    EXPECT_EQ(Parts().audio.GetLocalAudio()->GetServers().GetWebPort(), 0);
}

TEST_F(Listening, TheAudioFollowsTheDisplaysToListsThatMayBeChosen) {
    CVirtualPreset_file file;
    file.FindOrAddItemWith("CurAudioMgrIdx", 7);
    std::vector<int> attached;
    const auto note = [&](int index) { attached.push_back(index); };
    CVoDivAudioManagerSelection selection(client, file, "", note);
    for (const int shown : {0, 0, 1, 0}) selection.Apply(shown);
    client.GetAudioList(1)->excluded = true;
    selection.Apply(1);
    EXPECT_THAT(attached, testing::ElementsAre(1, 0));

    client.GetAudioList(0)->excluded = true;
    client.GetAudioList(1)->excluded = false;
    EXPECT_EQ(CVoDivAudioManagerSelection(client, file, "", note).GetIndex(), 1);
}

TEST_F(Listening, AnOutputWithoutLoudspeakerManagementHasItsOwnVolumeLimiterAndDeviceChoice) {
    Output().GetRefreshParameter()->TriggerCommand(nullptr);
    CVirtualPreset_file file;
    CVoDivAudioOutputSettings plain;
    plain.section = file.FindOrAddSection("Plain");
    plain.hasVolume = plain.hasChannelProcessing = true;
    plain.hasDeviceParameter = plain.offersDisable = plain.startsDisabled = true;
    const std::unique_ptr<CNfParameter> buffer = NfMakeParameter({.key = "audio_buffer", .max = 500, .value = 100});
    plain.audioBuffer = buffer.get();
    CVoDivAudio_AI output;
    output.Init(plain);
    output.Play(&Set("input"));
    output.GetEnableParameter()->SetValue(nullptr, 1, NF_CLIENT);
    EXPECT_FALSE(output.IsDeviceOpen());

    output.GetDeviceParameter()->SetValueText(nullptr, platform::kSimulatedSoundName, NF_CLIENT);
    EXPECT_EQ(room.bufferFrames, 480) << "a short buffer of the link asks for low latency";
    EXPECT_TRUE(Hears("input", {32767, 1000}, {32700, 1000}));
    output.GetVolumeParameter(0)->SetValue(nullptr, kGain04, NF_CLIENT);
    buffer->SetValue(nullptr, 150);
    EXPECT_EQ(room.bufferFrames, 960);
    EXPECT_TRUE(Hears("input", {8000, 1000}, {3200, 400}));
}

// For the thread sanitiser.
TEST_F(Listening, AStreamMayChangeItsFormatWhileItsOutputStops) {
    const std::unique_ptr<CNfParameter> buffer = NfMakeParameter({.key = "audio_buffer", .max = 500, .value = 100});
    std::jthread link([this](const std::stop_token& stop) {
        for (int i = 0; !stop.stop_requested(); ++i) Set("input").SetSampleRate(i % 2 != 0 ? 44100 : 48000);
    });
    for (int i = 0; i < 20; ++i) {
        CVoDivAudioOutputSettings settings;
        settings.hasDeviceParameter = settings.offersDisable = settings.startsDisabled = true;
        settings.audioBuffer = buffer.get();
        CVoDivAudio_AI output;
        output.Init(settings);
        output.Play(&Set("input"));
        output.GetDeviceParameter()->SetValueText(nullptr, platform::kSimulatedSoundName, NF_CLIENT);
        output.GetEnableParameter()->SetValue(nullptr, 1, NF_CLIENT);
        output.Stop();
        EXPECT_FALSE(output.IsDeviceOpen());
    }
}

// Ten minutes on a stepped clock, with the short buffers.
TEST(MonitorPath, FollowsAWrongClockWithoutAGapAndKnowsItsDelay) {
    constexpr int kFrames = 480, kBlocks = 60000;
    for (const double ppm : {-100.0, 100.0}) {
        CMonitorPath path;
        path.Configure(
            {.inputRate = 48000, .outputRate = 48000, .channels = 1, .bufferFrames = kFrames, .bufferCount = 4});
        std::vector<int32_t> in(kFrames, 1 << 20), out(kFrames);
        int32_t *const inRows[] = {in.data()}, *const outRows[] = {out.data()};
        int put = 0, gaps = 0, stepHeardAt = 0;
        for (int got = 0; got < kBlocks; ++got) {
            for (; put <= got * (1 + ppm * 1e-6); ++put) {
                if (put == kBlocks - 100) std::ranges::fill(in, 1 << 22);
                path.Put(inRows, 1, kFrames, true);
            }
            path.Get(outRows, 1, kFrames);
            gaps += got > 20 && std::ranges::min(out) < 1 << 18;
            if (stepHeardAt == 0 && out.back() > 1 << 21) stepHeardAt = got;
        }
        EXPECT_EQ(gaps, 0) << ppm;
        EXPECT_NEAR(path.GetDelayMs(), 10 * (stepHeardAt - (kBlocks - 100) / (1 + ppm * 1e-6)), 15) << ppm;
    }
}

}  // namespace
}  // namespace nfgui
