#include "nfcommonlib/idle/system/settings/IniExchange.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "support/TempFolder.h"

namespace {

class IniExchange : public CTempFolderTest {
protected:
    IniExchange() { SetIniFile(file_); }
    ~IniExchange() override { SetIniFile(""); }
    const std::string file_ = folder_ + "/a.ini";
};

TEST_F(IniExchange, ASectionIsReplacedWholeAndMissingKeysKeepTheirVariables) {
    EXPECT_EQ(ReadIniIntOrWriteDefault(12, "S", "old"), 12);
    EXPECT_EQ(ReadIniIntOrWriteDefault(5, "S", "old"), 12);
    int8_t small = -3;
    double gain = 1.5;
    std::string text(70000, 'x');
    const auto exchange = [&](IniMode mode, float* extra) {
        CBufferedINI ini(mode, file_, "S");
        ini.Add("small", &small);
        ini.Add("gain", &gain);
        ini.Add("text", &text);
        if (extra) ini.Add("extra", extra);
        return ini.Flush();
    };
    ASSERT_TRUE(exchange(IniMode::Write, nullptr));
    EXPECT_EQ(ReadIniInt(0, "S", "old"), 0);
    small = 0, gain = 0, text = "";
    float extra = 7;
    exchange(IniMode::Read, &extra);
    EXPECT_EQ(std::tuple(small, gain, text.size(), extra), std::tuple(-3, 1.5, 70000u, 7.0f));
}

TEST_F(IniExchange, AWindowKeepsItsSizeWhenOnlyItsCornerIsStoredAndItsPlaceWhenMinimised) {
    WriteIniInt(50, "Main", "wndrect_top");
    WriteIniInt(-60, "Main", "wndrect_left");
    platform::Rect rect = {1, 2, 300, 200}, minimised = {-32000, -32000, 160, 30}, read;
    ExchangeWindowRect(rect, "Main", IniMode::Read, true);
    EXPECT_EQ(rect, (platform::Rect{-60, 50, 300, 200}));
    ExchangeWindowRect(rect, "Main", IniMode::Write, false);
    ExchangeWindowRect(minimised, "Main", IniMode::Write, false);
    ExchangeWindowRect(read, "Main", IniMode::Read, true);
    EXPECT_EQ(read, rect);
}

}  // namespace
