#include "corvexlib/processor/ProcessorBench.h"
#include "newframeworklib/presets/NfPresetIO.h"
#include "nfaudioout/SoundFixtures.h"
#include "simpleplayback/SimplePlaybackNf.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

namespace {

// Programme and songs are steady levels.
class PlaybackBlock : public CTempFolderTest, public CProcessorTree, private CSimplePlaybackNf_Callback {
protected:
    static constexpr int32_t kProgramme = -1000000, kSong = 2000000, kDither = 100;

    ~PlaybackBlock() override {
        block_.Stop();
        builder.Stop();
    }

    static void WriteSong(const std::string& folder, int32_t level, int seconds = 30) {
        ASSERT_TRUE(platform::MakeFolders("m/" + folder));
        WriteFlac("m/" + folder + "/song.flac", std::vector<int32_t>(seconds * kRate, level), 1, 24, kRate);
    }
    void Start() {
        block_.Init(builder,
                    {.owner = this, .sampleRate = kRate, .root = "m", .wideSamples = true, .stationIdMode = true});
        builder.Finalize();
    }
    bool Hears(int32_t level) {
        return WaitUntil([&] {
            for (const int c : {0, 1}) std::fill_n(out_[c], kBlock, kProgramme);
            block_.ProcessBlock(out_.Get(), kBlock);
            for (const int32_t sample : std::span(out_[0], kBlock)) {
                largestStep_ = std::max(largestStep_, std::abs(sample - std::exchange(last_, sample)));
            }
            return std::abs(last_ - level) < kDither;
        });
    }

    CSimplePlaybackNf block_;
    CChannelRows out_{2, kBlock};
    int32_t last_ = kProgramme, largestStep_ = 0;

private:
    void OnAddParametersBeforeEnable(CNfBuilder&) override {}
    void OnAddParametersAfterEnable(CNfBuilder&) override {}
};

}  // namespace

TEST_F(PlaybackBlock, ReplacesTheProgrammeAndGivesItBackWithoutAClick) {
    WriteSong("Jazz", kSong);
    Start();
    ASSERT_TRUE(Hears(kProgramme));
    Set("pb_enabled", 1);
    EXPECT_TRUE(Hears(kSong));
    Set("pb_enabled", 0);
    EXPECT_TRUE(Hears(kProgramme));
    EXPECT_LT(largestStep_, kSong / 100);
}

TEST_F(PlaybackBlock, ASingleFileSwitchesItselfOffUnlessItStandsIn) {
    WriteSong("Jazz", kSong, 2);
    Start();
    Set("pb_mode2", static_cast<int>(PlaybackMode::SingleFile));
    block_.SetStandIn(true);
    for (int times = 0; times < 3; ++times) EXPECT_TRUE(Hears(kSong) && Hears(kProgramme)) << times;
    Set("pb_enabled", 0);
    EXPECT_TRUE(Hears(kSong)) << "a preset that switches it off is not heard";
    block_.SetStandIn(true);
    EXPECT_EQ(Get("pb_enabled").GetValue(), 1);
    CNfParameterList list;
    list.Add(&Get("pb_enabled"));
    CVirtualPreset_file file;
    file.ConstructEmpty();
    EXPECT_FALSE(CNfPresetIO::Write(file, "preset", list)) << "it would start it some other day";
    Get("pb_enabled").CopyToStored();
    block_.SetStandIn(false);
    EXPECT_EQ(Get("pb_enabled").GetValue(), 0);
    EXPECT_EQ(Get("pb_enabled").GetStoredValue(), 0) << "so would the backup preset";

    block_.SetStandIn(true);
    Set("pb_enabled", 0);
    Set("pb_enabled", 1);
    block_.SetStandIn(false);
    EXPECT_EQ(Get("pb_enabled").GetValue(), 1) << "somebody has switched it on himself";
    EXPECT_TRUE(WaitUntil([this] { return Hears(kProgramme) && Get("pb_enabled").GetValue() == 0; }));
}

TEST_F(PlaybackBlock, FoldersWhoseSafeNamesAreAlikeAreToldApart) {
    WriteSong("Cafe", kSong);
    WriteSong("Caf\xE9", 2 * kSong);
    Start();
    Set("pb_enabled", 1);
    ASSERT_TRUE(Hears(kSong));
    const std::string storedForFirst = Get("pb_folder").GetValueText();
    Set("pb_folder", 1);
    EXPECT_TRUE(Hears(2 * kSong));
    EXPECT_EQ(Get("pb_folder").GetValue(), 1);
    EXPECT_NE(Get("pb_folder").GetValueText(), storedForFirst);
}

TEST_F(PlaybackBlock, ADiskThatIsMountedLateIsFoundAndTheChosenFolderPlays) {
    WriteSong("Blues", kSong);
    WriteSong("Jazz", 2 * kSong);
    ASSERT_TRUE(platform::RenameFile("m", "unmounted", false));
    Start();
    ASSERT_TRUE(WaitUntil([this] { return Get("pb_filename").GetValueText() == "Library Empty"; }));
    Get("pb_folder").SetValueText(nullptr, "Jazz");  // as the settings have it
    Set("pb_enabled", 1);
    ASSERT_TRUE(platform::RenameFile("unmounted", "m", false));
    platform::SetTickOffsetForTest(60'000);
    EXPECT_TRUE(Hears(2 * kSong));
    EXPECT_EQ(Get("pb_folder").GetValueText(), "Jazz");
    platform::SetTickOffsetForTest(0);
}

TEST_F(PlaybackBlock, OnlyMusicGetsIntoTheLibrary) {
    using enum quayserve::FtpEvent;
    WriteSong("Jazz", kSong);
    Start();
    const struct {
        quayserve::FtpEvent question;
        const char *path, *oldPath;
        bool isAllowed;
    } kCases[] = {{MayUpload, "m/a.MP3", "", true},
                  {MayUpload, "m/a.txt", "", false},
                  {MayRenameTo, "m/a.flac", "m/Jazz/song.flac", true},
                  {MayRenameTo, "m/a.sh", "m/Jazz/song.flac", false},
                  {MayRenameTo, "m/Blues", "m/Jazz", true},
                  {MayCreateFolder, "m/12\" Mixes/Station IDs", "", true},
                  {MayCreateFolder, "m/Station IDs", "", false},
                  {MayCreateFolder, "log/Jazz", "", false}};
    for (const auto& [question, path, oldPath, isAllowed] : kCases) {
        EXPECT_EQ(block_.HandleFileServerEvent(question, path, oldPath), isAllowed) << path;
    }
}
