#include <atomic>
#include <cmath>
#include <functional>
#include <memory>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfaudioout/files/readers/SoundFileReader.h"
#include "nfaudioout/files/writers/WavRecorder.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/NfPbAudioWatchdog.h"
#include "nfprocbase/audio/device/NfPbAudioASIO.h"
#include "nfprocbase/audio/device/NfPbAudioASIOList.h"
#include "platform/files/File.h"
#include "platform/sound/SimulatedSound.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

namespace {

constexpr uint32_t kPatienceMs = 20000;

// The part of an engine that matters to its sound device: programme in and out, composite in and out, and settings.
class CStation : public CNfPbAudioCallback {
public:
    enum Channel { InL, InR, MpxIn, OutL, OutR, MpxOut };
    using Process = std::function<void(int block, int32_t* const* rows, int frames)>;

    CStation() {
        file.ConstructFromPath("settings.ini");
        file.Load();
        const CNfPbAudioSetTemplate common;
        CreateStereoSet(list, true, MakeTitle("Input 1|In 1"), "in_1", common);
        CreateChannelSet(list, true, eNfAudioSet_MPX, MakeTitle("MPX In"), "mpx_in", {{MakeTitle("MPX"), "mpx_in_1"}},
                         2, common);
        CreateStereoSet(list, false, MakeTitle("Processed Output|Proc Out"), "pgm_out", common);
        CreateChannelSet(list, false, eNfAudioSet_MPX, MakeTitle("MPX Out"), "mpx_out",
                         {{MakeTitle("MPX"), "mpx_out_1"}}, 2, common);
        list.AddDevice(std::make_unique<CNfPbAudioASIO>(*this, CNfPbAudioSetup{.title = MakeTitle("ASIO"),
                                                                               .keyPrefix = "asio",
                                                                               .lowestOwnRate = 176400,
                                                                               .isMaster = true,
                                                                               .is24Bit = true,
                                                                               .offersClockSource = true}));
        list.ConfigureDevices(*file.FindOrAddSection("AudioList0"));
        device().AddParametersTo(tree);
        device().DeclareRuntimeStatus(tree, true);
        tree.usesVisualisation = false;
        tree.Finalize();
    }
    ~CStation() {
        tree.StopMaintenanceThread();
        device().StopDevice();
    }

    CNfPbAudio& device() { return *list.GetDevices().Find("ASIO"); }
    CNfParameter& operator[](const char* key) { return *tree.FindParameterByName(key); }
    void Choose(const char* key, const std::string& text) { (*this)[key].SetValueText(nullptr, text, NF_CLIENT); }

    bool AwaitBlocks(int count) {
        awaitedBlocks = blocks + count;
        return awaited.Wait(kPatienceMs);
    }

    CVirtualPreset_file file;
    CNfBuilder tree;
    CNfPbAudioList list{0};
    Process process;
    std::atomic<int> blocks{0}, awaitedBlocks{-1}, restartNotices{0};
    platform::CEvent awaited;

private:
    void OnDeviceBlock(CNfPbAudio&, int32_t* const* rows, int frames) override {
        if (process) process(blocks, rows, frames);
        if (++blocks == awaitedBlocks) awaited.Set();
    }
    void OnDeviceRestart(CNfPbAudio&) override { ++restartNotices; }
};

class DeviceBlock : public CTempFolderTest {
protected:
    static void WriteFiles(const std::string& simulated, const std::string& settings) {
        ASSERT_TRUE(platform::WriteWholeFile("simulated_audio.ini", "[Simulated Audio]\n" + simulated));
        // Of two equal keys the first counts.
        ASSERT_TRUE(platform::WriteWholeFile(
            "settings.ini",
            "[AudioList0][asio]\n" + settings + "asio_device=Simulated Audio\nasio_allow_set_device_sr=0\n"));
    }
};

// Of a cable from an output to an input of the simulated device.
int OwnDelay() {
    struct CSilence : CNfPbAudioASIO_EngineCallback {
        void ProcessBlock(int32_t* const*, int) override {}
    } silence;
    CMultiASIO_V2_host noChannels;
    CNfPbAudioASIO_Engine engine(silence);
    engine.SetHostInfo(&noChannels);
    engine.SetDriverName(platform::kSimulatedSoundName);
    EXPECT_TRUE(engine.InitASIO());
    return engine.GetInputLatency() + engine.GetOutputLatency();
}

struct Road {
    const char* name;
    int deviceRate;
    CStation::Channel out, in;
    int samplesPerFrame;
};
class ImpulseRoad : public DeviceBlock, public testing::WithParamInterface<Road> {};

TEST_P(ImpulseRoad, AddsExactlyOneBlockToTheDriversOwnDelay) {
    const auto& [name, deviceRate, out, in, samplesPerFrame] = GetParam();
    constexpr int kDeviceBlock = 64;
    WriteFiles("free_run=1\nbuffer=64\nin0=output 1\nrate=" + std::to_string(deviceRate),
               out == CStation::OutL ? "asio_in_1_r=0\nasio_pgm_out_l=1\n" : "asio_mpx_in_1=0\nasio_mpx_out_1=1\n");
    constexpr int kSentAt = 20 * kDeviceBlock + 5;
    std::vector<int> heardAt;
    CStation station;
    station.process = [&](int block, int32_t* const* rows, int frames) {
        for (int i = 0; i < frames * samplesPerFrame; ++i) {
            const int time = block * kDeviceBlock + i;
            if (rows[in][i] != 0) heardAt.push_back(time);
            rows[out][i] = time == kSentAt ? 1000 : 0;
        }
    };
    ASSERT_TRUE(station.device().StartDevice()) << station.device().GetStartStatus().GetLongestText();
    ASSERT_TRUE(station.AwaitBlocks(40));
    station.device().StopDevice();
    EXPECT_EQ(heardAt, std::vector<int>{kSentAt + OwnDelay() + kDeviceBlock});
}

INSTANTIATE_TEST_SUITE_P(Roads, ImpulseRoad,
                         testing::Values(Road{"Programme", 48000, CStation::OutL, CStation::InR, 1},
                                         Road{"Composite", 192000, CStation::MpxOut, CStation::MpxIn, 4}),
                         [](const auto& test) { return std::string(test.param.name); });

// A sine that is sent through a cable and measured once it has come round.
class CSineRound {
public:
    CSineRound(CStation::Channel out, CStation::Channel in, int samplesPerFrame, double hz)
        : out_(out),
          in_(in),
          samplesPerFrame_(samplesPerFrame),
          step_(2 * std::numbers::pi * hz / (48000.0 * samplesPerFrame)) {}

    void Process(int block, int32_t* const* rows, int frames) {
        for (int i = 0; i < frames * samplesPerFrame_; ++i) {
            const double sample = rows[in_][i];
            if (block >= kFirstBlock) power_ += sample * sample;
            if (block >= kFirstBlock) ++samples_;
            rows[out_][i] = static_cast<int32_t>(kAmplitude * std::sin(phase_));
            phase_ += step_;
        }
    }
    double GetLevelDb() const { return 10 * std::log10(2 * power_ / samples_ / (kAmplitude * kAmplitude)); }

private:
    static constexpr int kFirstBlock = 20;
    static constexpr double kAmplitude = 4e6;
    const CStation::Channel out_, in_;
    const int samplesPerFrame_;
    const double step_;
    double phase_ = 0, power_ = 1e-9;
    int samples_ = 1;
};

TEST_F(DeviceBlock, ChannelsKeepTheirRatesWhateverTheDeviceHas) {
    constexpr char kChannels[] = "asio_in_1_l=0\nasio_pgm_out_l=0\nasio_mpx_in_1=1\nasio_mpx_out_1=1\n";
    for (const int deviceRate : {48000, 96000, 192000}) {
        WriteFiles("free_run=1\nbuffer=1024\nin0=output 0\nin1=output 1\nrate=" + std::to_string(deviceRate),
                   kChannels);
        CSineRound programme(CStation::OutL, CStation::InL, 1, 10000);
        CSineRound pilot(CStation::MpxOut, CStation::MpxIn, 4, 15000);
        int wrongBlocks = 0;
        CStation station;
        station.process = [&](int block, int32_t* const* rows, int frames) {
            wrongBlocks += frames != 1024 * 48000 / deviceRate;
            programme.Process(block, rows, frames);
            pilot.Process(block, rows, frames);
        };
        ASSERT_TRUE(station.device().StartDevice()) << station.device().GetStartStatus().GetLongestText();
        ASSERT_TRUE(station.AwaitBlocks(120));
        station.device().StopDevice();
        EXPECT_EQ(wrongBlocks, 0) << deviceRate;
        EXPECT_NEAR(programme.GetLevelDb(), 0, 0.05) << deviceRate;
        EXPECT_NEAR(pilot.GetLevelDb(), deviceRate == 48000 ? -0.14 : 0, 0.05) << deviceRate;
    }
}

// The watchdog tries an absent card every few seconds, for months if need be.
TEST_F(DeviceBlock, AnAbsentCardLeavesALogThatCanBeRead) {
    CLogMgrConfig config;
    config.logs.resize(2);
    config.logs[0].name = "ASIO";
    config.logs[1].name = "Audio I/O";
    config.folder = folder_;
    CLogMgr logs;
    logs.Configure(config);
    SetGlobalLogMgr(&logs);
    const auto countLines = [&] {
        logs.Flush();
        int64_t lines = 0;
        for (const auto& log : platform::ListFolder(folder_)) {
            if (!log.name.ends_with(" logs")) continue;
            for (const auto& file : platform::ListFolder(folder_ + "/" + log.name)) {
                const auto text = platform::ReadWholeFile(folder_ + "/" + log.name + "/" + file.name).value_or("");
                lines += std::count(text.begin(), text.end(), '\n');
            }
        }
        return lines;
    };
    WriteFiles("", "asio_device=Studio Card (hw:CARD=Absent)\nasio_pgm_out_l=0\n");
    {
        CStation station;
        EXPECT_FALSE(station.device().StartDevice());
        const int64_t first = countLines();
        EXPECT_GT(first, 6);  // in both logs
        for (int i = 0; i < 20; ++i) EXPECT_FALSE(station.device().StartDevice());
        const int64_t lines = countLines();
        for (int i = 0; i < 20; ++i) EXPECT_FALSE(station.device().StartDevice());
        EXPECT_EQ(countLines(), lines);
    }
    SetGlobalLogMgr(nullptr);
}

// In real time: the watchdog gives a device a second to come back by itself.
TEST_F(DeviceBlock, WatchdogBringsBackADeviceThatStopped) {
    WriteFiles("rate=48000\nbuffer=64\n", "asio_pgm_out_l=0\n");
    CStation station;
    ASSERT_TRUE(station.device().StartDevice());
    CNfPbAudioWatchdog watchdog;
    watchdog.SetDevices({&station.device()});
    ASSERT_TRUE(station.AwaitBlocks(20));

    platform::GetSimulatedSoundTrouble().resetRequest = true;
    int starts = station.restartNotices;
    ASSERT_TRUE(station.AwaitBlocks(200));
    EXPECT_GT(station.restartNotices, starts);

    platform::GetSimulatedSoundTrouble().stallMs = -1;
    const int64_t stalledUs = platform::MonotonicUs();
    starts = station.restartNotices;
    ASSERT_TRUE(WaitUntil([&] { return station.restartNotices > starts; }));
    const int64_t silenceMs = (platform::MonotonicUs() - stalledUs) / 1000;
    RecordProperty("silenceMs", static_cast<int>(silenceMs));
    EXPECT_GT(silenceMs, 500);
    ASSERT_TRUE(station.AwaitBlocks(200));
    EXPECT_TRUE(WaitUntil([&] { return station.device().IsRunning(); }));
    watchdog.Stop();
}

TEST_F(DeviceBlock, WithoutAClockIsNotTakenForDeadInALongBlock) {
    WriteFiles("free_run=1\nrate=48000\nbuffer=64\n", "asio_pgm_out_l=0\n");
    CStation station;
    std::atomic<bool> isRunning{false};
    station.process = [&](int block, int32_t* const*, int) {
        if (block != 20) return;
        platform::SleepMs(300);
        isRunning = station.device().IsRunning();
    };
    ASSERT_TRUE(station.device().StartDevice());
    ASSERT_TRUE(station.AwaitBlocks(30));
    EXPECT_TRUE(isRunning);
}

TEST_F(DeviceBlock, KeepsTheOperatorsChoicesAlsoWithoutTheDevice) {
    constexpr char kCard[] = "Studio Card (hw:CARD=Studio)";
    WriteFiles("rate=48000\n", "");
    {
        CStation station;
        EXPECT_EQ(station["asio_device"].GetValueText(), "Simulated Audio");
        station.Choose("asio_in_1_l", "7");
        station.Choose("asio_pgm_out_r", "3");
        station.Choose("asio_samplerate", "44100");
        ASSERT_TRUE(station.file.Save());
    }
    std::string text = platform::ReadWholeFile("settings.ini").value_or("");
    SearchReplace(text, "Simulated Audio", kCard);  // the card is pulled out
    ASSERT_TRUE(platform::WriteWholeFile("settings.ini", text));
    {
        CStation station;
        EXPECT_TRUE(station.device().IsEnabled());
        EXPECT_EQ(station.device().GetCurrentDeviceItem().GetLongestText(), kCard);
        EXPECT_FALSE(station.device().StartDevice());
        EXPECT_EQ(station.device().GetStartStatus().GetLongestText(), "ASIO init error");
        station["asio_reload_driver"].TriggerCommand(nullptr);
        EXPECT_EQ(station["asio_device"].GetValueText(), kCard);
        EXPECT_EQ(station["asio_in_1_l"].GetValue(), 7);
        station.Choose("asio_in_1_r", "8");
        ASSERT_TRUE(station.file.Save());
    }
    CStation station;
    EXPECT_EQ(station["asio_device"].GetValueText(), kCard);
    station.Choose("asio_device", "Simulated Audio");  // another one takes over its connections
    EXPECT_TRUE(station.device().StartDevice());
    EXPECT_EQ(station["asio_in_1_l"].GetValue(), 7);
    EXPECT_EQ(station["asio_in_1_r"].GetValue(), 8);
    EXPECT_EQ(station["asio_pgm_out_r"].GetValue(), 3);
    EXPECT_EQ(station["asio_samplerate"].GetValue(), 44100);
    EXPECT_EQ(station.device().GetReport().name, "Simulated Audio");
    station.Choose("asio_device", "Disabled");
    EXPECT_FALSE(station.device().IsEnabled());
    EXPECT_EQ(station.device().GetReport().name, "");
    EXPECT_EQ(CVirtualPreset_item::GetValueText(
                  station.file.FindSection("AudioList0")->FindSection("asio")->FindItem("asio_device")),
              "Disabled");
}

// At the programme's rate it would carry neither stereo nor RDS.
TEST_F(DeviceBlock, AFastCardIsNotHeldAtTheRateOfASlowOne) {
    WriteFiles("rate=192000\n", "asio_pgm_out_l=0\nasio_device=Old Card (hw:CARD=Old)\nasio_allow_set_device_sr=1\n");
    CStation station;
    station.Choose("asio_device", "Simulated Audio");
    EXPECT_EQ(station["asio_allow_set_device_sr"].GetValue(), 0);
    EXPECT_TRUE(station.device().StartDevice());
    EXPECT_EQ(station.device().GetReport().rateHz, 192000);

    ASSERT_TRUE(platform::WriteWholeFile("simulated_audio.ini", "[Simulated Audio]\nrate=96000\n"));
    station.Choose("asio_device", "Disabled");
    station.Choose("asio_device", "Simulated Audio");
    EXPECT_TRUE(station.device().StartDevice());
    EXPECT_EQ(station.device().GetReport().rateHz, 48000);
    ASSERT_TRUE(station.file.Save());
    EXPECT_NE(platform::ReadWholeFile("settings.ini")->find("asio_allow_set_device_sr=1"), std::string::npos);
}

TEST_F(DeviceBlock, ReportsOfTwoChannelsOnOneOutputOnlyTheOneThatIsHeard) {
    WriteFiles("rate=192000\n", "asio_pgm_out_l=0\nasio_pgm_out_r=1\nasio_mpx_out_1=0\n");
    CStation station;
    ASSERT_TRUE(station.device().StartDevice());
    std::vector<std::string> keys;
    for (const auto& output : station.device().GetReport().outputs) keys.push_back(output.key);
    EXPECT_EQ(keys, (std::vector<std::string>{"mpx_out_1", "pgm_out_r"}));
}

TEST_F(DeviceBlock, SaysWhyItDoesNotStart) {
    struct Case {
        const char *simulated, *settings, *status;
        bool isFine;
    };
    constexpr char kOutput[] = "asio_pgm_out_l=0\n";
    for (const Case& c :
         {Case{"rate=48000\nbuffer=4096\n", kOutput, "Error - Buffer size 4096 too large! Maximum is 2048\n", false},
          Case{"rate=96000\nbuffer=4096\n", kOutput, "OK", true},
          Case{"rate=192000\nbuffer=65\n", kOutput, "Error - Blocks of 65 samples at 192000 Hz are not supported\n",
               false},
          Case{"rate=32000\nbuffer=64\n", kOutput, "Error - Blocks of 64 samples at 32000 Hz are not supported\n",
               false},
          Case{"in0=missing.wav:0\n", kOutput, "Error - Cannot play \"missing.wav:0\"", false},
          Case{"", "asio_pgm_out_l=77\n", "No Channels Selected", false},
          Case{"", "asio_device=Disabled\n", "Device Disabled", true}}) {
        WriteFiles(c.simulated, c.settings);
        CStation station;
        EXPECT_EQ(station.device().StartDevice(), c.isFine) << c.status;
        EXPECT_EQ(station.device().GetStartStatus().GetLongestText(), c.status);
    }
}

TEST_F(DeviceBlock, TestTonesTakeThePlaceOfTheProgramme) {
    WriteFiles("free_run=1\nrate=48000\nbuffer=480\nrecord0=tone.wav\nrecord0_channels=0 1\nrecord0_seconds=0.05\n",
               "asio_pgm_out_l=0\nasio_pgm_out_r=1\n");
    CStation station;
    station.Choose("asio_test_pgm_out_r", "1");
    station.Choose("asio_test", "1");
    EXPECT_EQ(station["asio_status"].GetValueText(), "OK");
    EXPECT_TRUE(station.device().GetReport().isTest);
    const auto isRecorded = [] {
        const auto file = platform::GetFileInfo("tone.wav");
        return file && file->size >= CWavRecorder::kHeaderBytes + 2 * 3 * 2400;
    };
    EXPECT_TRUE(WaitUntil(isRecorded));
    station.device().OnTimer500();
    EXPECT_NE(station["asio_runtimestatus"].GetTitle().first.GetLongestText(), "Interface Closed");
    std::string page;
    CNfPbAudioASIO_List::Get().AppendData("Corvex", page);
    EXPECT_NE(page.find("<td>0/1</td>"), std::string::npos) << page;
    station.Choose("asio_test", "0");
    EXPECT_EQ(station.blocks, 0);
    EXPECT_FALSE(CNfPbAudioASIO_List::Get().HasData());

    const auto recording = OpenSoundFile("tone.wav");
    ASSERT_TRUE(recording);
    std::vector<int32_t> samples(2 * 2400);
    ASSERT_EQ(recording->Read(samples.data(), 2400), 2400);
    int64_t peaks[2] = {0, 0};
    for (size_t i = 0; i < samples.size(); ++i)
        peaks[i & 1] = std::max<int64_t>(peaks[i & 1], std::abs(int64_t{samples[i]}));
    EXPECT_EQ(peaks[0], 0);
    EXPECT_NEAR(static_cast<double>(peaks[1]) / (1LL << 31), 0.25, 0.001);
}

}  // namespace
