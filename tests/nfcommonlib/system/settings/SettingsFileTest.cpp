#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "support/TempFolder.h"

namespace {

class SettingsFile : public CTempFolderTest {
protected:
    ~SettingsFile() override {
        SetIniFile("");
        SetIniSectionSuffix("");
    }

    std::string Content() const { return platform::ReadWholeFile(file_).value_or("none"); }

    const std::string file_ = folder_ + "/prog.ini";
};

// As operators and older programs leave them: any line end, comments, spaces, quotes, a section in two places.
constexpr char kFile[] =
    "; made by hand\r\n"
    "[Default]\n"
    "  BufferSize = 512 ; frames\r\n"
    "title=\" two words \"\r\n"
    "colour=0xFF000000\r\n"
    "empty=\r\n"
    "\r\n"
    "[Console]\r\n"
    "x=-10\r\n"
    "no value\r\n"
    "\r\n"
    "\r\n"
    "[default]\r\n"
    "late=1\r\n"
    "buffersize=2\r\n"
    "[Last]";

}  // namespace

TEST_F(SettingsFile, ReadsWhatOthersWrote) {
    ASSERT_TRUE(platform::WriteWholeFile(file_, std::string("\xEF\xBB\xBF") + kFile));
    SetIniFile(file_);
    EXPECT_EQ(ReadIniInt(7, nullptr, "buffersize"), 512);
    EXPECT_EQ(ReadIniString("", "DEFAULT", "Title"), " two words ");
    EXPECT_EQ(ReadIniInt(7, nullptr, "colour"), static_cast<int>(0xFF000000));
    EXPECT_EQ(ReadIniInt(7, nullptr, "late"), 1);
    EXPECT_EQ(ReadIniInt(7, nullptr, "empty"), 7);
    EXPECT_EQ(ReadIniString("x", nullptr, "empty"), "");
    EXPECT_EQ(ReadIniInt(7, "Console", "X"), -10);
    EXPECT_EQ(ReadIniInt(7, "Console", "no value"), 7);
    EXPECT_EQ(ReadIniInt(7, "Console", "title"), 7);
}

TEST_F(SettingsFile, WritesOneLineAndKeepsTheRest) {
    SetIniFile(file_);
    ASSERT_TRUE(platform::WriteWholeFile(file_, kFile));
    EXPECT_TRUE(WriteIniInt(-3, nullptr, "new"));
    EXPECT_TRUE(WriteIniString("512 ; frames", nullptr, "buffersize"));  // as it is
    EXPECT_TRUE(WriteIniString("a=b\r\n[Evil]", "console", "X"));
    EXPECT_TRUE(WriteIniString(nullptr, nullptr, "COLOUR"));
    SetIniSectionSuffix("2");
    EXPECT_TRUE(WriteIniInt(1, "Last", "y"));
    EXPECT_EQ(Content(),
              "; made by hand\r\n"
              "[Default]\n"
              "  BufferSize = 512 ; frames\r\n"
              "title=\" two words \"\r\n"
              "empty=\r\n"
              "new=-3\r\n"
              "\r\n"
              "[Console]\r\n"
              "x=a=b  [Evil]\r\n"
              "no value\r\n"
              "\r\n"
              "\r\n"
              "[default]\r\n"
              "late=1\r\n"
              "buffersize=2\r\n"
              "[Last]\r\n"
              "[Last2]\r\n"
              "y=1\r\n");

    EXPECT_TRUE(WriteProfileSection(file_, "default", {{"only", "1"}}));
    EXPECT_EQ(ReadProfileText(file_, "Default", "late"), std::nullopt);
    EXPECT_EQ(ReadProfileInt(file_, "Default", "only", 0), 1);
    EXPECT_EQ(ReadProfileInt(file_, "Last2", "y", 0), 1);
    for (const char* key : {"", "a=b", "a\nb", "[x]", ";x"}) EXPECT_FALSE(WriteIniInt(1, nullptr, key)) << key;
}

TEST_F(SettingsFile, AFailedReadNeverCostsTheFile) {
    SetIniFile(folder_ + "/none/prog.ini");
    EXPECT_FALSE(WriteIniInt(1, nullptr, "a"));
    const std::string large(17u << 20, 'x');
    ASSERT_TRUE(platform::WriteWholeFile(file_, large));
    SetIniFile(file_);
    EXPECT_FALSE(WriteIniInt(1, nullptr, "a"));
    EXPECT_EQ(Content(), large);
}

TEST_F(SettingsFile, WritersAtTheSameTimeLoseNothing) {
    constexpr int kWriters = 4, kKeys = 25;
    {
        std::vector<std::jthread> writers;
        for (int writer = 0; writer < kWriters; ++writer) {
            writers.emplace_back([this, writer] {
                for (int i = 0; i < kKeys; ++i) {
                    const std::string key = std::to_string(writer) + '_' + std::to_string(i);
                    EXPECT_TRUE(WritePrivateProfileInt("All", key.c_str(), i, file_));
                }
            });
        }
    }
    for (int writer = 0; writer < kWriters; ++writer) {
        for (int i = 0; i < kKeys; ++i) {
            const std::string key = std::to_string(writer) + '_' + std::to_string(i);
            EXPECT_EQ(ReadProfileInt(file_, "All", key, -1), i);
        }
    }
}
