#include "RecorderBench.h"
#include "newframeworklib/audio/NfRoutingLock.h"
#include "newframeworklib/media/NfRemovableMedia.h"
#include "nfaudioout/recorder/NfAudioRec.h"
#include "nfaudioout/recorder/RecordingFiles.h"
#include "platform/files/FileRights.h"
#include "support/WaitUntil.h"

namespace {

constexpr int kPatienceMs = 60000;  // recorders work at the lowest priority

class Recorder : public CRecorderBench {
protected:
    ~Recorder() override {
        recorders.PrepareShutdown();
        recorders.Shutdown();
        tree.Destroy();
        platform::SetCalendarOffsetForTest(0);
    }

    void Start() {
        recorders.Init(setup);
        tree.Finalize();
    }
    bool Shows(const std::string& text) {
        return WaitUntil([&] { return Find("rec_status_0")->GetTitle().first.Get(0).starts_with(text); }, kPatienceMs);
    }
    bool HasListeners(CNfAudioSet& set, int count) {
        const auto hasThem = [&] {
            const CNfRoutingGuard guard("HasListeners");  // a client is counted before it gets audio
            return set.GetChannel(kNfAudioGroupAll, 0)->GetClientCount() == count;
        };
        return WaitUntil(hasThem, kPatienceMs);
    }
    std::vector<std::string> GetFiles(const std::string& folder = "Rec") {
        std::vector<std::string> paths;
        for (const auto& day : platform::ListFolder(folder)) {
            const std::string dayPath = folder + "/" + day.name + "/";
            for (const auto& file : platform::ListFolder(dayPath)) paths.push_back(dayPath + file.name);
        }
        return paths;
    }
    static void MoveCalendarTo(const platform::SystemTime& local) {
        platform::SetCalendarOffsetForTest(0);
        platform::SetCalendarOffsetForTest(platform::SystemTimeToFileTime(local) - platform::LocalOffsetFileTime() -
                                           platform::FileTimeNow());
    }

    CNfAudioSet& radio = AddSet("radio", eNfAudioSet_RF);
    CNfAudioSet& stereo = AddSet("stereo", eNfAudioSet_Stereo);
    CNfAudioSet& composite = AddSet("mpx", eNfAudioSet_MPX, 192000);
    CNfRemovableMedia disk;
    std::atomic<int64_t> freeBytes{-1};
    CNfAudioRecSettings setup = {
        {.builder = &tree, .folderChoice = true, .folder = folder_ + "/Rec"}, nullptr, 3, {"stereo", "stereo", "mpx"}};
    CNfAudioRec recorders;
};

}  // namespace

TEST(RecordingFiles, NamesCannotLeaveTheirFolder) {
    const platform::SystemTime time{.year = 2024, .month = 3, .day = 5, .hour = 14, .minute = 7, .second = 9};
    EXPECT_EQ(MakeFileNames("/rec", "", time).folder, "/rec/2024-03-05/");
    for (const auto& [name, expected] : {std::pair{" Morning Show ", "Morning Show"},
                                         {"   ", "untitled"},
                                         {"AC/DC", "AC-DC"},
                                         {"/..\\../x", "-..-..-x"}}) {
        EXPECT_EQ(MakeFileNames("/rec", name, time).file, std::string("2024-03-05 14.07.09 ") + expected);
    }
}

TEST(RecordingFiles, SplitByTheClockOrByLength) {
    for (const auto& [setting, splits] : {std::pair{0, 0}, {-1, 2}, {-2, 4}, {-3, 8}, {900, 8}, {3600, 2}}) {
        CSplitSchedule schedule;
        schedule.Start(setting, {.hour = 23, .minute = 20});
        int count = 0, seconds = 0;
        for (int minute = 23 * 60 + 20; minute <= 25 * 60 + 20; ++minute, seconds += 60) {
            if (!schedule.IsDue(seconds, {.hour = minute / 60 % 24, .minute = minute % 60})) continue;
            ++count;
            seconds = 0;
        }
        EXPECT_EQ(count, splits) << setting;
    }
}

TEST_F(Recorder, GoesOnInTheNextDaysFolderAtMidnightAndFinishesItsFileAtShutdown) {
    Store("rec_format_0", "0");
    Store("rec_split_0", "-1");
    Store("record_0", "1");
    Start();
    EXPECT_EQ(Find("record_0")->GetValue(), 0);
    EXPECT_TRUE(Shows("Source: PCM"));
    EXPECT_EQ(Find("nfaudiorec_audio_sel_0")->GetMultistringItemCount(), 2);

    const Samples tone = Tone(3 * kRate);
    MoveCalendarTo({.year = 2031, .month = 12, .day = 31, .hour = 23, .minute = 30});
    Set("record_0", "1");
    ASSERT_TRUE(HasListeners(stereo, 1));
    EXPECT_TRUE(Find("nfaudiorec_audio_sel_0")->IsGrayed());
    Play(stereo, std::span(tone).first(2 * kRate));
    EXPECT_TRUE(Shows("Recording: 00:00:01"));
    EXPECT_TRUE(Find("record_0")->GetTitle().first.Get(0).ends_with(" GB free)"));
    MoveCalendarTo({.year = 2032, .month = 1, .day = 1});
    ASSERT_TRUE(WaitUntil([&] { return GetFiles().size() == 2; }));
    Play(stereo, std::span(tone).subspan(2 * kRate));
    recorders.Shutdown();

    EXPECT_TRUE(GetFiles().back().starts_with("Rec/2032-01-01/2032-01-01 00.00.")) << GetFiles().back();
    EXPECT_TRUE(Read(GetFiles()) == tone);
}

TEST_F(Recorder, StartAllTakesThoseWithANameAlong) {
    setup.browseForFolder = [](CNfParameter& folder) { folder.SetText(folder.GetValueText() + "2/"); };
    Start();
    Set("start_all_0", "1");
    Set("rec_name_1", "  ");
    Set("rec_name_2", "Air");
    Set("rec_gain_2", "-3.01");
    Set("rec_vox_delay_2", "0");
    Find("rec_browse_2")->TriggerCommand(nullptr);
    EXPECT_TRUE(Find("record_2")->IsGrayed());
    Set("record_0", "1");
    EXPECT_EQ(Find("record_1")->GetValue(), 0);
    ASSERT_TRUE(HasListeners(composite, 1));
    Play(composite, Tone(kRate, 1));
    Set("record_0", "0");
    EXPECT_TRUE(HasListeners(composite, 0));
    recorders.Shutdown();

    const auto files = GetFiles("Rec2");
    ASSERT_EQ(files.size(), 1u);
    EXPECT_TRUE(files[0].ends_with(" Air.flac"));
    EXPECT_NEAR(signals::Db(signals::Rms<int32_t>(Read(files)) / signals::Rms<int32_t>(Tone(kRate, 1))), -6.02, 0.05);
}

TEST_F(Recorder, WaitsForADiskWithRoom) {
    disk.Init({.polls = false, .getFreeBytes = [this](const std::string&) {
                   return freeBytes < 0 ? std::nullopt : std::optional<uint64_t>(freeBytes);
               }});
    const auto setRoom = [this](int64_t bytes) {
        freeBytes = bytes;
        disk.Poll();
    };
    setup.watcher = &disk;
    Start();
    setRoom(-1);
    Set("record_0", "1");
    EXPECT_TRUE(Shows("No Media"));
    setRoom(1 << 30);
    ASSERT_TRUE(HasListeners(stereo, 1));
    Play(stereo, Tone(kRate));
    setRoom(99 << 20);
    EXPECT_TRUE(Shows("Disk Full"));
    EXPECT_FALSE(stereo.IsInUse());
    EXPECT_EQ(Read(GetFiles()).size(), size_t{kRate});
    setRoom(1 << 30);
    EXPECT_TRUE(HasListeners(stereo, 1));
}

TEST_F(Recorder, APulledStickIsNotMistakenForTheDiskThatItWasMountedOn) {
    ASSERT_TRUE(platform::MakeFolders("media") && platform::MakeReadOnly("media"));
    if (platform::MakeFolders("media/probe")) GTEST_SKIP() << "The administrator may write anywhere";
    setup.folder = folder_ + "/media/Stick/Rec";
    Start();
    Set("record_0", "1");
    EXPECT_TRUE(Shows("No Media"));
    ASSERT_TRUE(platform::MakeFolderPrivate("media") && platform::MakeFolders("media/Stick"));
    EXPECT_TRUE(HasListeners(stereo, 1));
}

TEST_F(Recorder, ShowsAFailureUntilANewTrySucceeds) {
    ASSERT_TRUE(platform::WriteWholeFile("Rec", "a file where the folder should be"));
    Start();
    Set("record_0", "1");
    EXPECT_TRUE(Shows("Error Writing"));
    ASSERT_TRUE(platform::DeleteFile("Rec"));
    EXPECT_TRUE(HasListeners(stereo, 1));

    Find("nfaudiorec_audio_sel_1")->SetValue(nullptr, 77);
    Set("record_1", "1");
    EXPECT_TRUE(WaitUntil([&] { return Find("record_1")->GetValue() == 0; }));
}
