#include <gtest/gtest.h>

#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "nfaudioout/files/readers/SoundFileReader.h"
#include "nfguipages/audio/local/VoDivLocalAudio.h"
#include "nfguipages/fixture/MainWindowBench.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "support/SimulatedRoom.h"
#include "support/WaitUntil.h"

namespace nfgui {
namespace {

struct CListener : CNfAudioClient {
    ~CListener() override { Disconnect(); }
    void OnAudio(const int32_t* const* buffers, int, int frames) override { right = buffers[1][frames - 1]; }
    std::atomic<int32_t> right{0};
};

class ClientRecording : public CMainWindowBench {
protected:
    ClientRecording() {
        Mirror([](CNfBuilder& engine) {
            engine.NeedLists(0, MakeTitle("FM"));
            for (const char* const key : {"input", "output"}) {
                engine.GetAudioList(0)->CreateAudioSet({.title = MakeTitle(key), .groupTitle = MakeTitle("Program")});
            }
        });
        Open();
    }
    ~ClientRecording() override {
        main.reset();
        (void)platform::RemoveFolderTree(folder);
    }

    CNfParameter& Local(const char* key) { return *Parts().context.localTree->FindParameterByName(key); }
    CNfAudioSet& Microphone() { return *Parts().context.localTree->GetMasterAudioList()->FindAudioSet("claud_c_mic"); }
    bool Shows(const char* key, const std::string& text) {
        return WaitUntil([&] {
            Advance(10);
            return Local(key).GetTitle().first.Get(0).find(text) != std::string::npos;
        });
    }
    void ChooseMicrophone() {
        Local("mic_refresh_device_list").TriggerCommand(nullptr);
        ASSERT_TRUE(WaitUntil([&] { return Local("mic_input_device").SetText(platform::kSimulatedSoundName); }));
    }

    CSimulatedRoom room;
    const std::string folder = platform::TempFolder() + "/corvex-takes-" + std::to_string(platform::CurrentProcessId());
};

TEST_F(ClientRecording, ThePageRecordsTheChosenSetIntoTheChosenFolderUntilTheLinkIsLost) {
    ASSERT_TRUE(platform::MakeFolders(folder));
    Local("rec_folder_0").SetText(folder + "/./");
    Local("rec_vox_delay_0").SetRaw(0);
    ClickButton("Client Audio");
    ClickButton("Client File Recorder");
    ASSERT_EQ(GetOpenTitle(), "Client File Recorder 1");
    AnswerBox(platform::kKeyReturn);
    Click(CentreOf("rec_browse_0"));
    Advance(500);
    EXPECT_EQ(questions, std::vector<std::string>{"Destination"});
    ASSERT_EQ(Local("rec_folder_0").GetValueText(), folder + "/");

    const Rect page = Parts().pages.GetOpenPage()->GetRect();
    const auto clickSource = [&](int quarter) {
        Click({page.x + page.width * quarter / 4, page.y + page.height - 25});
    };
    clickSource(3);
    Click(CentreOf("record_0"));
    CNfAudioSet& output = *client.GetMasterAudioList()->FindAudioSet("output");
    ASSERT_TRUE(Shows("rec_status_0", "Starting..."));
    clickSource(1);
    EXPECT_EQ(Local("nfaudiorec_audio_sel_0").GetValue(), output.number);
    const std::vector<int32_t> samples(5000, 1024);
    const int32_t* const channels[] = {samples.data(), samples.data()};
    output.DeliverArrival(channels, 5000);
    client.NotifyConnectionLost();
    Advance(1500);

    const std::string day = folder + "/" + platform::ListFolder(folder).at(0).name + "/";
    const auto file = OpenSoundFile(day + platform::ListFolder(day).at(0).name);
    ASSERT_TRUE(file);
    std::vector<int32_t> frames(2 * 6000);
    EXPECT_EQ(file->Read(frames.data(), 6000), 5000);

    main->KeepRecordings();  // before a reconnection
    Open();
    EXPECT_TRUE(Shows("rec_status_0", "Starting..."));
    CVirtualPreset_section& recorder = *settings.FindOrAddSection("Local Audio")->FindOrAddSection("Rec0");
    CVirtualPreset_item::SetInt(recorder.FindOrAddItem("RecordingGoesOn"), 1);  // left by an earlier start
    Open();
    EXPECT_EQ(Local("record_0").GetValue(), 0);
}

TEST_F(ClientRecording, TheMicrophoneIsOpenOnlyWhileItIsChosenInThisWindowAndUsed) {
    CListener listener;
    ChooseMicrophone();
    listener.ConnectToAudioSet(&Microphone());
    EXPECT_TRUE(WaitUntil([&] { return listener.right == 512; }));
    EXPECT_TRUE(Shows("mic_status", "Running: "));
    listener.Disconnect();
    EXPECT_TRUE(Shows("mic_status", "Idle"));
    EXPECT_EQ(room.runningStreams, 0);
    EXPECT_EQ(room.starts, 1);

    Open();
    EXPECT_EQ(Local("mic_input_device").GetCurrentMultistringItem()->Get(0), "Off");
}

TEST_F(ClientRecording, AnUnpluggedMicrophoneIsNotReplacedAndComesBack) {
    CListener listener;
    listener.ConnectToAudioSet(&Microphone());
    ChooseMicrophone();
    ASSERT_TRUE(Shows("mic_status", "Running: "));

    platform::ISimulatedSoundSetup* const setup = platform::GetSimulatedSoundSetup();
    platform::SetSimulatedSoundSetup(nullptr);  // takes it off the list
    platform::GetSimulatedSoundTrouble().resetRequest = true;
    EXPECT_TRUE(Shows("mic_status", "input device"));
    EXPECT_EQ(Local("mic_input_device").GetCurrentMultistringItem()->Get(0), platform::kSimulatedSoundName);
    platform::SetSimulatedSoundSetup(setup);
    EXPECT_TRUE(Shows("mic_status", "Running: "));
}

TEST_F(ClientRecording, ALinkToTheWindowsOwnServerStartsNothingAndChoosesNoPath) {
    CNfTcpClient stranger;
    stranger.Connect({.port = Parts().audio.GetLocalAudio()->GetServers().GetServerPort(), .forcedBandwidth = 1 << 20});
    ASSERT_TRUE(WaitUntil([&] { return stranger.IsComplete() && !IsUnderWay(stranger.CheckHandshakeTimeout()); }));
    const char* const closed[] = {"record_0", "start_all_0", "rec_name_0", "rec_folder_0", "mic_input_device"};
    std::vector<std::string> before;
    for (const char* const key : closed) {
        before.push_back(Local(key).GetValueText());
        stranger.SetParameterByName(key, key == closed[4] ? "0" : "1", 0);
    }
    stranger.SetParameterByName("rec_gain_0", "1", 0);
    ASSERT_TRUE(WaitUntil([&] { return Local("rec_gain_0").GetValue() != 0; }));
    for (size_t i = 0; i < before.size(); ++i) EXPECT_EQ(Local(closed[i]).GetValueText(), before[i]) << closed[i];
}

}  // namespace
}  // namespace nfgui
