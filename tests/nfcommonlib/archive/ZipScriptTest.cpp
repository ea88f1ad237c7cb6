#include <cstdlib>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfcommonlib/archive/ZipReader.h"
#include "nfcommonlib/archive/ZipScript.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "support/TempFolder.h"

namespace {

std::string printed;

class ZipScript : public CTempFolderTest {
protected:
    ZipScript() {
        printed.clear();
        SetDebugPrintCallback([](const char* text, int) { printed += text; });
        setenv("XDG_DATA_HOME", (folder_ + "/data").c_str(), 1);
        script_.SetOutput({.debugConsole = true});
    }
    ~ZipScript() override {
        SetDebugPrintCallback(nullptr);
        unsetenv("XDG_DATA_HOME");
    }

    CZipScript script_;
};

TEST_F(ZipScript, CollectsFilesUnderTheirNewNames) {
    for (const char* const name : {"a.txt", "b.log", "sub/c.txt"}) {
        ASSERT_TRUE(platform::MakeFolders("data/log/sub"));
        ASSERT_TRUE(platform::WriteWholeFile("data/log/" + std::string(name), name));
    }
    ASSERT_TRUE(platform::WriteWholeFile("collect.txt",
                                         "in=\"%localappdata%\\log\\*.txt\" destfolder=logs/\r\n"
                                         "destination=unused.zip\r\n\r\n"
                                         "in=out/*.*\r\n"
                                         "destination=\"out/my files.zip\""));
    EXPECT_TRUE(script_.RunFromCommandLine("corvex zipscript=collect.txt wait=5"));
    const std::string log = folder_ + "/data\\log\\*.txt";
    EXPECT_EQ(printed,
              "Opening zip script file collect.txt...OK\n"
              "Source path: \"" +
                  log +
                  "\" - Dest path: \"logs/\"\n"
                  "Destination File: \"unused.zip\"\n"
                  "Source path: \"out/*.*\" - Dest path: \"\"\n"
                  "Destination File: \"out/my files.zip\"\n"
                  "Creating ZIP file at out/my files.zip...OK\n"
                  "Scanning wildcard " +
                  log +
                  "...2 files found.\n"
                  "Compressing logs/a.txt - Size: 5...OK\n"
                  "Compressing logs/sub/c.txt - Size: 9...OK\n"
                  "Scanning wildcard out/*.*...found.\n"
                  "Compressing my files.zip - Size: 136...Failed\n"
                  "Done!\n");
    EXPECT_FALSE(platform::FileExists("unused.zip"));
    ZipHandle zip = ZipReaderOpen(ZipFileName{"out/my files.zip"});
    ZipItemInfo info;
    ASSERT_EQ(ZipReaderGetItem(zip, 1, info), ZipResult::Ok);
    EXPECT_EQ(info.name, "logs/sub/c.txt");
    std::string content(9, ' ');
    EXPECT_EQ(ZipReaderExtract(zip, 1, {reinterpret_cast<uint8_t*>(content.data()), content.size()}), ZipResult::Ok);
    EXPECT_EQ(content, "sub/c.txt");
}

TEST_F(ZipScript, NamesMayBeUtf8OrWindows1252) {
    for (const std::string umlaut : {"\u00FC", "\xFC"}) {
        ASSERT_TRUE(platform::WriteWholeFile("collect.txt", "in=*.txt destination=" + umlaut + ".zip"));
        EXPECT_TRUE(script_.RunScript("collect.txt"));
        EXPECT_EQ(platform::ListFolder("").back().name, "\xFC.zip");
        EXPECT_TRUE(platform::DeleteFile("\xFC.zip"));
    }
}

TEST_F(ZipScript, TellsWhatIsMissing) {
    EXPECT_FALSE(script_.RunFromCommandLine("corvex wait=5"));
    EXPECT_FALSE(script_.RunScript("none.txt"));
    ASSERT_TRUE(platform::WriteWholeFile("half.txt", "destination=x.zip\n"));
    EXPECT_FALSE(script_.RunScript("half.txt"));
    EXPECT_EQ(printed,
              "Opening zip script file none.txt...ERROR\nOpening zip script file half.txt...OK\n"
              "Destination File: \"x.zip\"\n");
    EXPECT_FALSE(platform::FileExists("x.zip"));
}

}  // namespace
