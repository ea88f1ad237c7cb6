#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include "RunningEngine.h"
#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfaudioout/SoundFixtures.h"
#include "nfaudioout/files/readers/SoundFileReader.h"
#include "nfcommonlib/net/http/SimpleHTTP.h"
#include "nfcommonlib/net/http/WebAddress.h"
#include "nftcp/client/NfTcpClient.h"
#include "stereogen/rds/RdsReceiver.h"
#include "support/Signals.h"

namespace {

struct Listener : CNfAudioClient {
    ~Listener() override { Disconnect(); }
    void OnAudio(const int32_t* const* buffers, int, int count) override {
        peak = std::max<int>(peak, *std::max_element(buffers[0], buffers[0] + count));
        frames += count;
    }
    std::atomic<int> frames = 0, peak = 0;
};

class EngineProcess : public CRunningEngineTest {
protected:
    // With the local processor off, so that levels are those of the input.
    void WriteUnprocessedSettings(const std::string& more = "") const {
        EXPECT_TRUE(platform::WriteWholeFile(folder_ + "/" + name_ + " - Processing.ini",
                                             "[CVX: io]\nlocal_input_mode=0\n" + more));
    }
    // Of a file with one channel; full scale is 1.
    static std::vector<double> ReadSamples(const std::string& file) {
        std::vector<double> out;
        const auto reader = OpenSoundFile(file);
        std::vector<int32_t> samples(4096);
        for (int frames = reader ? 1 : 0; frames > 0;) {
            frames = reader->Read(samples.data(), 4096);
            for (int i = 0; i < frames; ++i) out.push_back(samples[static_cast<size_t>(i)] / 0x1p31);
        }
        return out;
    }
    static double GetPeak(const std::string& file) {
        double peak = 0;
        for (const double sample : ReadSamples(file)) peak = std::max(peak, std::abs(sample));
        return peak;
    }
    // Amplitude of one frequency in one second of a recording; 1 is full modulation.
    static double MeasureLine(const std::vector<double>& samples, size_t rate, size_t second, double hz) {
        const auto line = signals::Line(std::span(samples).subspan(second * rate, rate), hz, static_cast<double>(rate));
        return std::abs(line) * 0x1p23 / 8126464;
    }
    bool AwaitSamples(const std::string& name, size_t samples) const {
        return Await([&] {
            const auto file = platform::GetFileInfo(folder_ + "/" + name);
            return file && file->size >= 3 * samples;
        });
    }
    // At the address that the engine prints.
    std::string GetPage(platform::CProcess& engine, const std::string& path) {
        EXPECT_TRUE(AwaitOutput(engine, "refresh=15\n")) << output_;
        std::string page;
        const size_t start = output_.find("http://"), end = output_.find("/status", start);
        CSimpleHTTP_Options options;
        options.iMaxSize = 65536;
        EXPECT_TRUE(
            CSimpleHTTP::Request(CWebAddress::FromSetting(output_.substr(start, end - start) + path), page, &options))
            << options.sError;
        return page;
    }
};

// What a newcomer meets: no setting but perhaps those of an installer, and programme goes through.
TEST_F(EngineProcess, FirstStartIsOnTheAir) {
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/simulated_audio.ini",
                                         "[Simulated Audio]\nin0=sine 1000 -6\nrecord0=out.wav\nrecord0_channels=0\n"));
    const uint32_t start = platform::TickCount();
    platform::CProcess& engine = Run();
    ASSERT_TRUE(Await([&] { return GetPeak(folder_ + "/out.wav") > 0.2; }));
    RecordProperty("msUntilProgramme", static_cast<int>(platform::TickCount() - start));
    Stop(engine);
    EXPECT_EQ(ReadFile(name_ + " - CfgOpt.ini").find("Simulated"), std::string::npos);
}

TEST_F(EngineProcess, PlaysItsOwnMusicOnlyWhileTheInputIsSilent) {
    std::vector<int32_t> tone(44100);
    for (size_t i = 0; i < tone.size(); ++i) tone[i] = i % 100 < 50 ? 8000 : -8000;
    for (const std::string name : {"Jazz", "Night Music"}) {
        ASSERT_TRUE(platform::MakeFolders("d:/music_library/" + name));
        WriteFlac("d:/music_library/" + name + "/100% " + name + ".flac", tone, 1, 16, 44100);
    }
    WriteFlac("d:/music_library/Night Music/1 Jazz.flac", tone, 1, 16, 44100);
    WriteUnprocessedSettings(
        "input_auto_internal=1\ninput_silence_time=1\npb_folder=Night_Music\npb_mode2=repeat_file\n"
        "pb_filename=d:/music_library/Night Music/100% Night Music.flac\n");
    ASSERT_TRUE(
        platform::WriteWholeFile("simulated_audio.ini", "[Simulated Audio]\nrecord0=out.wav\nrecord0_channels=0\n"));
    platform::CProcess& engine = Run();
    ASSERT_TRUE(Await([&] { return GetPeak("out.wav") > 0.1; }));
    const std::string history = GetPage(engine, "/playback_log");
    EXPECT_TRUE(Count(history, ": 100% Night Music\n") > 0 && Count(history, "Jazz") == 0) << history;
    Stop(engine);
    EXPECT_EQ(Count(ReadFile(name_ + " - Processing.ini"), "pb_enabled=1"), 0);
}

// The studio's clock changes its family while the card plays, and the settings were damaged in the night.
TEST_F(EngineProcess, TellsOfTroubleAndComesBackAtTheCardsNewRate) {
    const auto setRate = [&](const std::string& hz) {
        const std::string text = "[Simulated Audio]\nreset_every=2\nrecord0=mpx.wav\nrecord0_channels=2\nrate=" + hz;
        ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/simulated_audio.ini", text));
    };
    setRate("192000");
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/" + name_ + " - Processing.ini", std::string(100, '\0')));
    platform::CProcess& engine = Run();
    ASSERT_TRUE(AwaitOutput(engine, "Settings file damaged"));
    ASSERT_TRUE(AwaitOutput(engine, "Simulated Audio, 192000 Hz"));
    EXPECT_TRUE(Await([&] { return Count(GetPage(engine, "/status"), "Settings file damaged") == 1; }));

    setRate("176400");
    ASSERT_TRUE(AwaitOutput(engine, "the composite is silenced"));
    ASSERT_TRUE(AwaitStart(2));
    // One recording for each start of the card.
    EXPECT_TRUE(Await([&] {
        const std::vector<double> composite = ReadSamples(folder_ + "/mpx.wav");
        return composite.size() >= 176400 && MeasureLine(composite, 176400, 0, 19000) > 0.03;
    }));
    Stop(engine);
}

// An operator without an editor: a password, a setting, and another sound device.
TEST_F(EngineProcess, IsSetUpOverTheRemoteLink) {
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/simulated_audio.ini",
                                         "[Simulated Audio]\nin0=sine 1000 -6\nrecord0=out.wav\nrecord0_channels=0\n"));
    platform::CProcess& engine = Run();
    CNfTcpClient remote, config;
    const auto set = [](CNfTcpClient& client, const char* key, const char* text) {
        EXPECT_TRUE(client.FindParameterByName(key)->SetText(text, NF_CLIENT)) << key;
    };
    const auto apply = [&] {
        output_.clear();
        config.FindParameterByName("apply_config")->TriggerCommand(nullptr);
        return Connect(config, engine, "configuration", "s3cret");
    };
    ASSERT_TRUE(Connect(remote, engine, "Remote control"));
    set(remote, "security_password", "s3cret");
    set(remote, "pilot_level", "8.5");
    EXPECT_TRUE(Await([&] { return remote.FindParameterByName("status_num_remotes")->GetValue() == 1; }));

    ASSERT_TRUE(Connect(config, engine, "configuration"));
    const auto listenToInput = [&] {
        Listener listener;
        listener.ConnectToAudioSet(config.GetMasterAudioList()->FindAudioSet("in_1"));
        EXPECT_TRUE(Await([&] { return listener.frames > 12000; }));
        return listener.peak.load();
    };
    EXPECT_GT(listenToInput(), 10000);
    set(config, "asio_device", "Disabled");
    set(config, "remote_ask_local", "1");
    set(config, "ftp_password", "s3cret");

    // While the disk refuses them the engine plays on, and says so.
    const std::string options = folder_ + "/" + name_ + " - CfgOpt.ini";
    ASSERT_TRUE(platform::DeleteFile(options) && platform::MakeFolders(options + "/x"));
    config.FindParameterByName("apply_config")->TriggerCommand(nullptr);
    EXPECT_TRUE(Await([&] { return remote.FindParameterByName("status_disk_trap")->GetValue() == 1; }));
    EXPECT_TRUE(Await([&] { return Count(GetPage(engine, "/status"), "Settings cannot be saved") == 1; }));
    EXPECT_EQ(remote.GetState(), NfTcpLinkState::Connected);
    ASSERT_TRUE(platform::RemoveFolderTree(options));

    ASSERT_TRUE(apply());
    EXPECT_EQ(config.FindParameterByName("asio_device")->GetDisplayText().Get(0), "Disabled");
    EXPECT_LT(listenToInput(), 1000);
    EXPECT_EQ(config.FindParameterByName("ftp_password")->GetValueText(), "s3cret");
    EXPECT_EQ(Count(ReadFile(name_ + " - CfgOpt.ini") + ReadFile(name_ + " - Processing.ini"), "s3cret"), 0);

    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/out.wav", ""));
    set(config, "asio_device", "Simulated Audio");
    ASSERT_TRUE(apply());
    EXPECT_TRUE(Await([&] { return GetPeak(folder_ + "/out.wav") > 0.1; }));
    EXPECT_FALSE(Connect(remote, engine, "Remote control"));
    ASSERT_TRUE(Connect(remote, engine, "Remote control", "s3cret"));
    EXPECT_EQ(remote.FindParameterByName("pilot_level")->GetValueText(), "8.5");
    Stop(engine);
}

// The main road as a transmitter sees it: a tone on the left alone, unprocessed, whatever clock the studio
// has. Without a clock a busy machine makes it slower, not different.
TEST_F(EngineProcess, MakesAnFmCompositeOfTheProgramme) {
    constexpr size_t kSeconds = 13;
    WriteUnprocessedSettings();
    for (const size_t rate : {192000, 176400}) {
        const std::string name = std::to_string(rate);
        ASSERT_TRUE(
            platform::WriteWholeFile(folder_ + "/simulated_audio.ini",
                                     "[Simulated Audio]\nbuffer=1024\nin0=sine 1000 -12\nfree_run=1\nrate=" + name +
                                         "\nrecord0=" + name + ".wav\nrecord0_channels=2\nrecord0_seconds=13\n"));
        platform::CProcess& engine = Run();
        ASSERT_TRUE(AwaitSamples(name + ".wav", rate * kSeconds));
        std::string page;
        EXPECT_TRUE(Await([&] { return Count(page = GetPage(engine, "/status"), "Sound Device: Simulated") == 1; }));
        EXPECT_NE(page.find("Composite: OK"), std::string::npos) << page;  // no block was late
        EXPECT_NEAR(std::stod(GetPage(engine, "/parameter/CVX/io/status_mpx_power?get")), -2.7, 0.2);
        const uint32_t start = platform::TickCount();
        Stop(engine);
        EXPECT_LT(platform::TickCount() - start, 15000u);

        const std::vector<double> composite = ReadSamples(folder_ + "/" + name + ".wav");
        ASSERT_EQ(composite.size(), rate * kSeconds);
        for (const size_t second : {3, 7, 12}) {
            const auto line = [&](double hz) { return MeasureLine(composite, rate, second, hz); };
            EXPECT_NEAR(line(19000), 0.09, 0.09 * 0.005) << name;
            EXPECT_NEAR(line(1000), 0.1317, 0.001) << name;
            EXPECT_NEAR(line(37000), line(1000) / 2, 0.0001) << name;
            EXPECT_NEAR(line(39000), line(1000) / 2, 0.0001) << name;
            EXPECT_LT(line(38000), 0.0001) << name;
        }
    }
}

// A bass tone 9 dB above full scale, as a processing core leaves its peaks. The generator takes it back to a sine, by
// the clipper drive, only if nothing has clamped it before.
TEST_F(EngineProcess, ClampsNothingOnTheWayToTheGenerator) {
    WriteUnprocessedSettings("input_gain_db=15\nclipper_drive=-12\n");
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/simulated_audio.ini",
                                         "[Simulated Audio]\nin0=sine 100 -6\nfree_run=1\n"
                                         "record0=mpx.wav\nrecord0_channels=2\nrecord0_seconds=4\n"));
    platform::CProcess& engine = Run();
    ASSERT_TRUE(AwaitSamples("mpx.wav", 4 * 192000));
    Stop(engine);
    const std::vector<double> composite = ReadSamples(folder_ + "/mpx.wav");
    EXPECT_NEAR(MeasureLine(composite, 192000, 2, 100), 0.354, 0.01);
    EXPECT_LT(MeasureLine(composite, 192000, 2, 300), 0.0001);
}

// A relay station: programme and RDS from the mother station's composite, a subcarrier from a generator of its own.
TEST_F(EngineProcess, RelaysAnotherEnginesComposite) {
    const auto record = [&](const std::string& inputs, const std::vector<std::pair<std::string, int>>& files) {
        std::string text = "[Simulated Audio]\nfree_run=1\n" + inputs;
        for (int i = 0; const auto& [file, channel] : files) {
            const std::string key = "record" + std::to_string(i++);
            text +=
                key + "=" + file + "\n" + key + "_channels=" + std::to_string(channel) + "\n" + key + "_seconds=7\n";
        }
        ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/simulated_audio.ini", text));
        platform::CProcess& engine = Run();
        for (const auto& file : files) ASSERT_TRUE(AwaitSamples(file.first, 7 * 192000));
        Stop(engine);
    };
    WriteUnprocessedSettings("[CVX: rds]\nrds_enable=1\nrds_ps=MOTHER\n");
    record("in0=sine 1000 -12\n", {{"mother.wav", 2}});
    WriteUnprocessedSettings("input_source=4\nsca_source=2\nsca_level=-6\n[CVX: rds]\nrds_enable=2\n");
    record("in4=mother.wav:0\nin5=sine 67000 -14\n",
           {{"left.wav", 0}, {"right.wav", 1}, {"relay.wav", 2}, {"pilot.wav", 3}, {"phones.wav", 4}});

    const auto levelDb = [&](const char* file, double hz) {
        return signals::Db(MeasureLine(ReadSamples(folder_ + "/" + file), 192000, 5, hz) * 8126464 / 0x1p23);
    };
    EXPECT_NEAR(levelDb("left.wav", 1000), -12, 0.2);
    EXPECT_LT(levelDb("right.wav", 1000), -12 - 40);
    EXPECT_NEAR(levelDb("relay.wav", 67000), -14 - 6, 0.05);
    EXPECT_NEAR(levelDb("phones.wav", 1000), -12 - 10, 0.4) << "decoded from the relay's composite";

    const auto lastSeconds = [&](const char* file) {
        const std::vector<double> samples = ReadSamples(folder_ + "/" + file);
        std::vector<int32_t> last;
        for (const double sample : std::span(samples).last(3 * 192000)) last.push_back(std::lround(sample * 0x1p23));
        return last;
    };
    RdsReceiver receiver(192000);
    receiver.Receive(lastSeconds("relay.wav"), lastSeconds("pilot.wav"));
    EXPECT_EQ(receiver.GetPs(), " MOTHER ");
}

TEST_F(EngineProcess, TheBackupGoesOnTheAirAndTheOperatorIsTold) {
    ASSERT_TRUE(
        platform::WriteWholeFile(folder_ + "/" + name_ + " - Processing.ini",
                                 "[CVX: io]\ninput_source_backup=1\ninput_silence_time=5\nlocal_input_mode=2\n"));
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/simulated_audio.ini",
                                         "[Simulated Audio]\nin2=sine 1000 -6\nrecord0=out.wav\nrecord0_channels=0\n"));
    platform::CProcess& engine = Run();
    ASSERT_TRUE(AwaitOutput(engine, " s: Backup"));
    EXPECT_TRUE(Await([&] { return GetPeak(folder_ + "/out.wav") > 0.2; }));
    EXPECT_TRUE(Await([&] { return Count(GetPage(engine, "/status"), "Input: Input 2") == 1; }));
    EXPECT_TRUE(Await([&] { return GetPage(engine, "/parameter/CVX/proc/status_local_processor?get") == "In Use"; }));
    Stop(engine);
}

TEST_F(EngineProcess, APresetFromTheWebPageIsHeardAndOutlastsARestart) {
    ASSERT_TRUE(
        platform::WriteWholeFile(folder_ + "/simulated_audio.ini",
                                 "[Simulated Audio]\nin0=sine 1000 -10\nrecord0=out.wav\nrecord0_channels=0\n"));
    ASSERT_TRUE(platform::MakeFolders(folder_ + "/presets"));
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/presets/Loud.amx",  // the operator's own
                                         "[Corvex_proc_preset]\nbypass=1\nbypass_gain=0\n"));
    const auto isHeard = [&] {
        const std::vector<double> samples = ReadSamples(folder_ + "/out.wav");
        return samples.size() > 4800 &&
               std::abs(signals::Db(signals::Rms(std::span(samples).last(4800))) - (-10 - 3 - 18)) < 0.1;
    };
    platform::CProcess& engine = Run();
    EXPECT_EQ(Count(GetPage(engine, "/parameter/CVX/proc/presetname?plain_list"), "\"Standard\""), 1);
    GetPage(engine, "/parameter/CVX/proc/presetname=Loud");
    EXPECT_TRUE(Await(isHeard));
    Stop(engine);

    ASSERT_TRUE(platform::DeleteFile(folder_ + "/out.wav"));
    platform::CProcess& again = Run();
    EXPECT_EQ(Count(GetPage(again, "/parameter/CVX/proc/presetname?plain_list"), "Current Preset: \"Loud\""), 1);
    EXPECT_TRUE(Await(isHeard));
    Stop(again);
}

TEST_F(EngineProcess, EachKindOfPresetIsSavedRemotelyAndLeavesTheOtherAlone) {
    platform::CProcess& engine = Run();
    CNfTcpClient remote;
    ASSERT_TRUE(Connect(remote, engine, "Remote control"));
    const auto saveWith = [&](const char* key, const char* text, const std::string& file) {
        CNfParameter& parameter = *remote.FindParameterByName(key);
        EXPECT_TRUE(parameter.SetText(text, NF_CLIENT));
        EXPECT_TRUE(remote.FindCoreDescriptor(parameter.instance, parameter.core)->SavePresetWithFlag("Mine", false));
        EXPECT_TRUE(Await([&] { return platform::FileExists(folder_ + file); })) << file;
    };
    saveWith("pilot_level", "8.5", "/io_presets/Mine.amx");
    saveWith("basic_mb_ratio", "70", "/presets/Mine.amx");

    const auto load = [&](const std::string& core, const std::string& name) {
        GetPage(engine, "/parameter/CVX/" + core + "/presetname=" + name);
        return GetPage(engine, "/parameter/CVX/io/pilot_level?get") + " " +
               GetPage(engine, "/parameter/CVX/proc/mbagc_ratio?get");
    };
    GetPage(engine, "/parameter/CVX/io/pilot_level=9");
    EXPECT_EQ(load("io", "Mine"), "8.5 70");
    EXPECT_EQ(load("proc", "Reference%20Settings"), "8.5 50");
    EXPECT_EQ(load("proc", "Mine"), "8.5 70");
    Stop(engine);
}

// Settings that were saved while another engine had the usual port.
TEST_F(EngineProcess, ReadsItsOwnSampleTitles) {
    ASSERT_TRUE(
        platform::WriteWholeFile(folder_ + "/" + name_ + " - Processing.ini",
                                 "[CVX: rds]\nread_md_url_rt=http://127.0.0.1:1/nowplaying_generator?stream=1\n"));
    platform::CProcess& engine = Run();
    const std::string address = GetPage(engine, "/parameter/CVX/rds/read_md_url_rt?get");
    std::string title;
    EXPECT_TRUE(CSimpleHTTP::Request(CWebAddress::FromSetting(address), title)) << address;
    EXPECT_NE(title, "");
    Stop(engine);
}

TEST_F(EngineProcess, OneEngineForEachPlace) {
    platform::CProcess& engine = Run();
    ASSERT_TRUE(AwaitStart());

    platform::CProcess& second = Run();
    EXPECT_EQ(second.Wait(kPatienceMs), 1);
    std::string output;
    EXPECT_TRUE(second.ReadOutput(output, kPatienceMs));
    EXPECT_EQ(output, "Corvex is already running.\n");
    Stop(engine);
}

// Without systemd the program looks after itself.
TEST_F(EngineProcess, ServiceComesBackAfterACrash) {
    platform::CProcess& supervisor = Start(CORVEX_PROGRAM, {"servicerun", "device=Simulated Audio"});
    ASSERT_TRUE(AwaitStart());
    for (const platform::ProcessInfo& process : platform::ListProcesses()) {
        if (process.parentId != supervisor.GetId()) continue;
        platform::CProcess killer;
        ASSERT_TRUE(killer.Start({.arguments = {platform::FindProgram("kill"), "-9", std::to_string(process.id)}}));
        EXPECT_EQ(killer.Wait(kPatienceMs), 0);
    }
    ASSERT_TRUE(AwaitStart(2));
    Stop(supervisor);
    EXPECT_EQ(Count(GetLog(), "NfProcBase shutdown completed."), 1);
}

TEST_F(EngineProcess, EndsWhenItsSupervisorWasKilledBeforeIt) {
    const std::string stranger = std::to_string(platform::CurrentProcessId() + 1);
    EXPECT_EQ(Start(CORVEX_PROGRAM, {"servicerun", "supervisor=" + stranger}).Wait(kPatienceMs), 0);
}

TEST_F(EngineProcess, IdentifyWritesNothingElse) {
    platform::CProcess& engine = Start(CORVEX_PROGRAM, {"identify=" + folder_ + "/identity.txt"});
    EXPECT_EQ(engine.Wait(kPatienceMs), 0);
    EXPECT_EQ(ReadFile("identity.txt"), "Corvex x64");
    EXPECT_FALSE(platform::FolderExists(folder_ + "/log"));
}

}  // namespace
