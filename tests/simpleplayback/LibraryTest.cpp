#include <set>

#include <gtest/gtest.h>

#include "simpleplayback/library/PlaybackLibrary.h"
#include "simpleplayback/library/ReleasedFiles.h"
#include "support/TempFolder.h"

namespace {

using Names = std::vector<std::string>;

class Library : public CTempFolderTest {
protected:
    static void Make(const Names& files) {
        for (const std::string& file : files) {
            ASSERT_TRUE(platform::MakeFolders("d:/m/" + file.substr(0, file.rfind('/') + 1)));
            ASSERT_TRUE(platform::WriteWholeFile("d:/m/" + file, ""));
        }
    }
    std::string Song() { return library_.GetCurrent()->songs.CurrentEntryPath(); }

    const CPlaybackPaths paths_{"d:\\m", true};
    CPlaybackLibrary library_{paths_, 4};
};

TEST_F(Library, SortsFilesIntoTheirTopFolders) {
    Make({"r.mp3", "notes.txt", "Jazz/b.FLAC", "Jazz/A.wav", "Jazz/live/c.mp2", "Jazz/station ids/x/id.mp3",
          "Rock/d.fla", "Station IDs/e.wave", "Zydeco/f.mp3"});
    library_.Scan();
    EXPECT_EQ(library_.GetFolderNames(), (Names{"Root", "Jazz", "Rock", "Station IDs"}));
    library_.SelectFolder(1);
    library_.AddFile("d:/m/JAZZ/Station IDs/x/id.mp3");  // sent once more
    EXPECT_EQ(library_.GetCurrent()->songs.paths,
              (Names{"d:/m/Jazz/A.wav", "d:/m/Jazz/b.FLAC", "d:/m/Jazz/live/c.mp2"}));
    EXPECT_EQ(library_.GetCurrent()->stationIds.paths, Names{"d:/m/Jazz/station ids/x/id.mp3"});
    EXPECT_TRUE(platform::FolderExists("d:/m/Rock/Station IDs"));

    for (const char* path : {"d:/m/Pop", "d:/m/Pop/Station IDs", "d:/m/Pop/a/b"})
        EXPECT_TRUE(paths_.AllowCreateFolder(path));
    for (const char* path : {"d:/m/Station IDs", "d:/m/Pop/a/Station IDs", "d:/more/Pop", ""}) {
        EXPECT_FALSE(paths_.AllowCreateFolder(path)) << path;
    }
}

TEST_F(Library, KeepsItsPlaceWhileFilesComeAndGo) {
    Make({"A/1.mp3", "B/a.mp3", "B/b.mp3", "B/d.mp3"});
    library_.Scan();
    library_.SelectFolder(1);
    library_.GetCurrent()->songs.Step(-1);
    Make({"B/c.mp3", "C/1.mp3", "0/1.mp3"});
    library_.AddFile("d:/m/B/c.mp3");
    library_.AddFile("d:/m/C/1.mp3");
    library_.RemoveFile("d:/m/A/1.mp3");
    library_.RemoveFile("d:/m/b/A.mp3");
    EXPECT_EQ(library_.GetFolderNames(), (Names{"B", "C"}));
    EXPECT_EQ(Song(), "d:/m/B/d.mp3");
    library_.Scan();
    EXPECT_EQ(library_.GetCurrentIndex(), 2);
    EXPECT_EQ(Song(), "d:/m/B/d.mp3");

    library_.SelectFolder(3);
    library_.RemoveFile("d:/m/C/1.mp3");
    EXPECT_EQ(Song(), "d:/m/0/1.mp3");
}

TEST_F(Library, RandomChoiceAvoidsWhatWasPlayedLately) {
    for (int i = 0; i < 30; ++i) library_.AddFile("d:/m/" + std::to_string(i) + ".mp3");
    Names played;
    for (int i = 0; i < 600; ++i) {
        library_.PickRandom();
        EXPECT_EQ(std::count(played.end() - std::min(i, 20), played.end(), Song()), 0);
        played.push_back(Song());
        library_.RecordPlayed(Song());
    }
    EXPECT_EQ(std::set(played.begin(), played.end()).size(), 30u);
}

TEST_F(Library, AFileIsFreeAgainWhenItsUploadHasBrokenOff) {
    Make({"A.mp3"});
    CReleasedFiles released;
    released.Add("d:/m/A.mp3");
    ASSERT_TRUE(platform::WriteWholeFile("d:/m/A.mp3", "it grows"));
    platform::SetTickOffsetForTest(CReleasedFiles::kRestMs);
    EXPECT_TRUE(released.Contains("d:/m/a.MP3"));
    platform::SetTickOffsetForTest(2 * CReleasedFiles::kRestMs);
    EXPECT_FALSE(released.Contains("d:/m/A.mp3"));
    platform::SetTickOffsetForTest(0);
}

}  // namespace
