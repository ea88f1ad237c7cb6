#include "newframeworklib/tree/NfParameterTable.h"
#include "nfaudioout/monitor/MonitorBench.h"
#include "nfaudioout/monitor/VoDivAudio.h"

namespace {

// An output as the remote GUI has it: with devices to choose from, and switches of its own.
struct ListeningOutput : CVoDivAudio {
    ~ListeningOutput() override { Shutdown(); }
    bool HasDeviceList() override { return true; }
    int GetDeviceCount() override { return static_cast<int>(devices.size()); }
    void GetDeviceInfo(int index, std::string& title, std::string& name) override { title = name = devices[index]; }
    void OpenDevice(const std::string& name, CNfAudioSet&) override { open = name; }
    void CloseDevice() override { open.clear(); }
    bool HasEnableParameter() override { return true; }
    void InitSubclassParameters() override {
        mute = AddOwnParameter(NfMakeParameter({.key = "mute", .control = nftoggle}, this));
        volume = AddOwnParameter(NfMakeParameter({.key = "volume", .title = "Volume"}, this));
    }
    CNfParameter* GetMuteParameter() override { return mute; }
    void PushAudio(const int32_t* const*, int, int frames) override {
        pushed += frames;
        if (const auto once = std::exchange(whilePushing, nullptr)) once();
    }

    std::vector<std::string> devices = {"WAVE_MAPPER", "USB"};
    std::string open;
    CNfParameter *mute = nullptr, *volume = nullptr;
    int pushed = 0;
    std::function<void()> whilePushing;
};

class LocalOutput : public testing::Test, public CMonitorTree {
protected:
    void Start(const char* device) {
        CVirtualPreset_item::SetValue(section_.FindOrAddItem("sssDevice"), device);
        CVirtualPreset_item::SetValue(section_.FindOrAddItem("nfguiaudio_enable_2"), "1");
        output_.Init({.section = &section_, .sources = &tree, .keySuffix = "_2"});
        output_.SetAudioSet(&set_);
    }

    CNfAudioSet& set_ = AddSet("Input", eNfAudioSet_Stereo);
    CVirtualPreset_section& section_ = *settings.FindOrAddSection("listening");
    ListeningOutput output_;
};

}  // namespace

TEST_F(LocalOutput, OpensTheStoredDeviceAndFollowsItsSwitches) {
    Start("usb");
    EXPECT_EQ(output_.open, "USB");
    output_.AttachTitleDisplay(*output_.volume);
    output_.mute->SetValue(nullptr, 1, NF_CLIENT);
    EXPECT_EQ(output_.volume->GetTitle().first.Get(0), "Volume - MUTE\nInput");

    output_.devices.insert(output_.devices.begin(), "HDMI");
    output_.GetRefreshParameter()->TriggerCommand(nullptr);
    EXPECT_EQ(output_.GetDeviceList().selected, 2);

    output_.GetEnableParameter()->SetValue(nullptr, 0, NF_CLIENT);
    EXPECT_EQ(output_.open, "");
    EXPECT_FALSE(set_.IsInUse());
    EXPECT_EQ(output_.volume->GetTitle().first.Get(0), "Volume - MUTE");
    EXPECT_EQ(CVirtualPreset_item::GetInt(section_.FindItem("nfguiaudio_enable_2"), -1), 0);
}

TEST_F(LocalOutput, StaysClosedWhenItsDeviceHasGone) {
    Start("Bluetooth");
    EXPECT_EQ(output_.open, "");
    EXPECT_FALSE(set_.IsInUse());
    EXPECT_EQ(CVirtualPreset_item::GetValueText(section_.FindItem("sssDevice")), "Bluetooth") << "it may come back";
}

TEST_F(LocalOutput, TakesEachBlockOnceAndDropsOneThatComesMeanwhile) {
    Start("USB");
    CSteppedThread other;
    const int32_t* const silence = nullptr;
    output_.whilePushing = [&] {
        other.Run([&] { static_cast<CNfAudioCallback&>(output_).OnAudio2(&silence, 1, 7); });
    };
    Push(set_, {1, 1}, 100);
    EXPECT_EQ(output_.pushed, 100);
}
