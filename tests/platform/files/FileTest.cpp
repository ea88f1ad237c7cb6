#include <filesystem>
#include <fstream>
#include <thread>

#include <gmock/gmock.h>
#include <sys/mman.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/text/ErrorNumbers.h"
#include "support/TempFolder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

class File : public CTempFolderTest {
protected:
    // What the operating system itself has, in UTF-8.
    void Put(const std::string& native, const std::string& content = "x") {
        const std::filesystem::path path = std::filesystem::path(folder_) / native;
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path) << content;
    }
    std::vector<std::string> Names(std::string_view path) {
        std::vector<std::string> names;
        for (const FileInfo& info : ListFolder(path)) names.push_back(info.name);
        return names;
    }
};

}  // namespace

TEST_F(File, PathsFindExistingEntries) {
    Put("Presets/Rock \u00C4.ini", "preset");
    Put("drive_d/Media/song.wav", "song");
    Put("both/a.txt", "small");
    Put("both/A.txt", "large");
    const struct {
        std::string path;
        const char* content;
    } kCases[] = {
        {"presets\\ROCK \xE4.INI", "preset"},
        {"Presets//Rock \xC4.ini", "preset"},
        {folder_ + "/PRESETS/rock \xC4.ini", "preset"},
        {"d:\\media\\Song.wav", "song"},
        {"D:/Media/song.wav", "song"},
        {"both/A.txt", "large"},
        {"both/a.txt", "small"},
    };
    for (const auto& entry : kCases) EXPECT_EQ(ReadWholeFile(entry.path), entry.content) << entry.path;
    SetHomeFolder(folder_, true);
    EXPECT_TRUE(FileExists("d:/Media/song.wav") && !FileExists("both/a.txt"));
    SetHomeFolder(folder_);

    EXPECT_FALSE(ReadWholeFile("presets/none.ini"));
    EXPECT_EQ(LastError(), kErrorFileNotFound);
    EXPECT_FALSE(ReadWholeFile(std::string("both/a.txt\0.png", 15)));
    EXPECT_TRUE(Names(std::string("both\0/", 6)).empty());
    EXPECT_FALSE(ReadWholeFile("both/a.txt", 4));
}

TEST_F(File, NamesInAnyScriptAreToldApartAndLeadBack) {
    const std::string natives[] = {"\u041C\u0438\u0440", "\u0421\u043E\u043D", "caf\xE9"};
    for (const std::string& native : natives) Put("songs/" + native + "/" + native + ".MP3", native);
    EXPECT_EQ(Names("songs").size(), 3u);
    for (const std::string& folder : Names("songs")) {
        const std::string path = "songs/" + folder + "/" + Names("songs/" + folder).at(0);
        const std::string content = ReadWholeFile(path).value_or("");
        EXPECT_EQ(NativePath(path), folder_ + "/songs/" + content + "/" + content + ".MP3");
        EXPECT_TRUE(FileExists(path.substr(0, path.size() - 3) + "mp3"));
    }
    EXPECT_TRUE(
        FileExists("songs/caf\xE9"
                   "/caf\xE9.mp3"));
    ASSERT_TRUE(WriteWholeFile(Names("songs").at(0) + ".txt", "new"));
    EXPECT_TRUE(std::filesystem::exists(folder_ + "/" + natives[2] + ".txt"));
}

TEST_F(File, NewEntriesGoIntoExistingFolders) {
    Put("Logs/old.txt");
    ASSERT_TRUE(MakeFolders("LOGS\\Event\\2024"));
    ASSERT_TRUE(WriteWholeFile("logs/event/2024/New.txt", "1"));
    EXPECT_TRUE(std::filesystem::exists(folder_ + "/Logs/Event/2024/New.txt"));
    EXPECT_EQ(NativePath("e:\\x"), folder_ + "/drive_e/x");
    std::filesystem::create_symlink("loop", folder_ + "/loop");
    EXPECT_FALSE(MakeFolders("loop/x"));  // nor into those that nobody can read
}

TEST_F(File, ListingsHoldFilesAndFoldersSortedWithoutRegardToCase) {
    for (const char* name : {"l/b.txt", "l/_c", "l/A10", "l/a2", "l/Z", "l/\u00E4", "l/sub/x"}) Put(name);
    std::filesystem::create_directory_symlink(folder_, folder_ + "/l/up");
    std::filesystem::create_symlink("b.txt", folder_ + "/l/link");
    std::filesystem::create_symlink("/dev/zero", folder_ + "/l/endless");
    const CFileLock lock("l/b.txt");
    EXPECT_THAT(Names("L"), ElementsAre("A10", "a2", "b.txt", "link", "sub", "Z", "_c", "\xE4"));
}

TEST_F(File, WholeFilesAreReplacedAtOnce) {
    const std::string first(100'000, 'a'), second(100'000, 'b');
    ASSERT_TRUE(WriteWholeFile("f", first));
    std::filesystem::permissions(folder_ + "/f", std::filesystem::perms(0600));
    const auto write = [&](const std::string& content) {
        for (int i = 0; i < 15; ++i) EXPECT_TRUE(WriteWholeFile("f", content));
    };
    std::thread one(write, first), two(write, second);
    for (int i = 0; i < 200; ++i) {
        const auto content = ReadWholeFile("f");
        ASSERT_TRUE(content == first || content == second);
    }
    one.join();
    two.join();
    EXPECT_EQ(std::filesystem::status(folder_ + "/f").permissions(), std::filesystem::perms(0600));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_), {}), 1) << "left-over files";
}

TEST_F(File, RenamesAndCopies) {
    Put("a.txt", "a");
    Put("b.txt", "b");
    EXPECT_FALSE(RenameFile("a.txt", "B.TXT", false));
    EXPECT_EQ(LastError(), kErrorAlreadyExists);
    EXPECT_TRUE(RenameFile("a.txt", "A.txt", false));
    EXPECT_THAT(Names(""), ElementsAre("A.txt", "b.txt"));
    EXPECT_TRUE(RenameFile("a.txt", "B.TXT", true));
    EXPECT_EQ(ReadWholeFile("b.txt"), "a");

    constexpr int64_t kTime = 133'000'000'000'000'000;
    ASSERT_TRUE(SetFileTimes("b.txt", kTime));
    ASSERT_TRUE(CopyFile("b.txt", "c.txt"));
    EXPECT_EQ(ReadWholeFile("c.txt"), "a");
    EXPECT_EQ(GetFileInfo("c.txt")->writeTime, kTime);
}

TEST_F(File, RemovingATreeLeavesLinkedFoldersAndHome) {
    Put("keep/x");
    Put("tree/sub/y");
    std::filesystem::create_directory_symlink(folder_ + "/keep", folder_ + "/tree/link");
    EXPECT_FALSE(RemoveFolder("tree"));
    ASSERT_TRUE(MakeFolders("empty"));
    { const CFileLock leavesItsFile("empty/settings"); }
    EXPECT_TRUE(RemoveFolder("empty"));
    EXPECT_TRUE(RemoveFolderTree("tree"));
    EXPECT_FALSE(RemoveFolderTree(""));
    EXPECT_FALSE(RemoveFolderTree("."));
    EXPECT_THAT(Names(""), ElementsAre("keep"));
    EXPECT_TRUE(FileExists("keep/x"));
}

// The program's own memory reads like a disk with a bad sector: well at first, and then not at all.
TEST_F(File, AFailureOnTheWayIsNoEnd) {
    const auto page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
    void* const memory = mmap(nullptr, 2 * page, PROT_READ, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    ASSERT_NE(memory, MAP_FAILED);
    ASSERT_EQ(munmap(static_cast<std::byte*>(memory) + page, page), 0);
    CFile file;
    ASSERT_TRUE(file.Open("/proc/self/mem", CFile::Mode::Read) && file.Seek(reinterpret_cast<uint64_t>(memory)));
    std::vector<uint8_t> buffer(2 * page);
    EXPECT_EQ(file.Read(buffer), -1);
    munmap(memory, page);
}

TEST_F(File, StreamsReadWriteAndAppend) {
    CFile file;
    ASSERT_TRUE(file.Open("s", CFile::Mode::ReadWrite));
    EXPECT_TRUE(file.Write("0123456789"));
    EXPECT_TRUE(file.Seek(2) && file.Write("ab") && file.Truncate(6) && file.Flush());
    EXPECT_EQ(file.GetPosition(), 4u);
    ASSERT_TRUE(file.Open("s", CFile::Mode::Append));
    EXPECT_TRUE(file.Write("!"));
    EXPECT_EQ(file.GetSize(), 7u);
    EXPECT_EQ(ReadWholeFile("s"), "01ab45!");
    EXPECT_FALSE(file.Open(".", CFile::Mode::Read));
    EXPECT_EQ(LastError(), kErrorAccessDenied);
}
