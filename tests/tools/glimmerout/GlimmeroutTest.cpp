#include <mutex>
#include <random>

#include <gmock/gmock.h>

#include "glimmerout/CrystalFontz.h"
#include "support/SimulatedDevice.h"
#include "support/TempFolder.h"

namespace glimmerout {
namespace {

using testing::ElementsAre;

constexpr int kPixels = kLcdWidth * kLcdHeight;

TEST(LcdCommands, PacketsAndRuns) {
    const std::string_view digits = "123456789";
    EXPECT_EQ(Crc16X25(Bytes(digits.begin(), digits.end())), 0x906E);
    const std::pair<Bytes, Bytes> cases[] = {
        {{7, 7, 7, 1}, {7, 7, 7, 1}},
        {{7, 7, 7, 7}, {7, 7, 7, 7}},
        {{3, 4, 4, 3, 4}, {4, 4, 3, 3}},
        {Bytes(301, 9), {4, 255, 9, 4, 45, 9, 9}},
    };
    for (const auto& [pixels, code] : cases) EXPECT_EQ(EncodeRuns(pixels), code);
}

TEST(ShownPicture, ARestlessBandDoesNotStarveTheRowsBelow) {
    CShownPicture shown;
    Bytes picture(kPixels);
    shown.Take(picture, {0, kLcdHeight});
    EXPECT_FALSE(shown.FindChange(picture));
    std::fill_n(picture.begin() + 2 * kLcdWidth, 20 * kLcdWidth, 1);
    picture.back() = 1;
    std::vector<int> bands;
    for (int i = 0; i < 4; ++i) {
        const CShownPicture::Band band = shown.FindChange(picture).value();
        bands.insert(bands.end(), {band.firstRow, band.rowCount});
    }
    EXPECT_THAT(bands, ElementsAre(2, 17, 19, 3, 67, 1, 2, 17));
}

class Glimmerout : public CTempFolderTest {
protected:
    Glimmerout() {
        platform::SetRegistryFolders(folder_ + "/registry", folder_ + "/volatile");
        EXPECT_TRUE(levels.Open());
    }
    ~Glimmerout() override {
        driver.reset();
        platform::SetRegistryFolders("", "");
    }

    void Start(uint32_t answerLimitMs, uint32_t pingMs) {
        const auto capture = [this] {
            const std::scoped_lock lock(mutex);
            return screen;
        };
        driver.emplace(CCrystalFontz::Setup{.portName = lcd.GetPort(),
                                            .capture = capture,
                                            .answerLimitMs = answerLimitMs,
                                            .pingMs = pingMs,
                                            .reopenMs = 20});
    }
    // Runs of all lengths, of values that include the escape.
    void Scribble(int firstRow, int rowCount) {
        const std::scoped_lock lock(mutex);
        for (int at = firstRow * kLcdWidth, value = 0; at < (firstRow + rowCount) * kLcdWidth; ++at) {
            if (random() % 25 == 0) value = random() % 2 == 0 ? random() % 6 : random() % 256;
            screen[at] = static_cast<uint8_t>(value);
        }
    }
    bool Shows(Bytes picture) const {
        std::ranges::replace(picture, 4, 3);
        const std::string pixels(picture.begin(), picture.end());
        return WaitUntil([&] { return platform::ReadWholeFile("lcd.pgm").value_or("").ends_with(pixels); }, 60000);
    }

    CSimulatedDevice lcd{LCD_SIMULATOR, folder_ + "/port", {"--picture", folder_ + "/lcd.pgm"}};
    serialcommdev::CCrystalFontzCtrl levels;
    std::mt19937 random;
    std::mutex mutex;
    Bytes screen = Bytes(kPixels);
    std::optional<CCrystalFontz> driver;
};

TEST_F(Glimmerout, SendsWhatChangesAndLeavesTheModuleDark) {
    Scribble(0, kLcdHeight);
    Start(60000, 600000);
    ASSERT_TRUE(Shows(screen) && lcd.AwaitLine("picture", 4));
    EXPECT_THAT(lcd.GetLines("lights"), ElementsAre("lights 50 0"));
    EXPECT_THAT(lcd.GetLines("contrast"), ElementsAre("contrast 150"));
    EXPECT_EQ(lcd.GetLines("led").size(), 8);
    EXPECT_EQ(levels.GetFirmware(), "LCD244:h1.0,f2.1");
    EXPECT_EQ(levels.GetSerialNumber(), "SIMULATED00000017");

    lcd.Forget();
    levels.SetLed(3, 256);
    levels.SetLed(5, 40);
    ASSERT_TRUE(lcd.AwaitLine("led"));
    levels.SetBacklight(150);
    ASSERT_TRUE(lcd.AwaitLine("lights"));
    Scribble(30, 2);
    ASSERT_TRUE(lcd.AwaitLine("picture"));
    EXPECT_THAT(lcd.GetLines(""), ElementsAre("led 5 40", "lights 100 0", "picture 244x2+0+30"));

    levels.SetBacklight(0);
    ASSERT_TRUE(Shows(Bytes(kPixels)));
    levels.SetContrast(1);
    ASSERT_TRUE(lcd.AwaitLine("contrast"));
    lcd.Forget();
    driver.reset();
    ASSERT_TRUE(lcd.AwaitLine("led"));
    EXPECT_THAT(lcd.GetLines(""), ElementsAre("clear", "lights 0 0", "led 5 0"));
}

TEST_F(Glimmerout, RecoversFromEveryFaultOfTheLine) {
    Start(150, 100);
    int contrast = 0;
    for (const char* const fault : {"fault cut 8", "fault double 9", "fault damage 3", "fault split 9", "fault late",
                                    "fault drop 14", "refuse 8", "reset", "plug"}) {
        SCOPED_TRACE(fault);
        lcd.Order(fault);
        levels.SetContrast(++contrast);
        Scribble(0, kLcdHeight);
        ASSERT_TRUE(Shows(screen));
        levels.SetKeypad(contrast);
        ASSERT_TRUE(lcd.AwaitLine("lights 50 " + std::to_string(contrast)));
    }
}

TEST_F(Glimmerout, TheVersionOfTheBootScreenIsStoredLastAndOnce) {
    const auto save = [&](const std::string& port) {
        platform::CProcess program;
        EXPECT_TRUE(program.Start({.arguments = {GLIMMEROUT_PROGRAM, "savedefaults=258", "port=" + port}}));
        return program.Wait(60000);
    };
    EXPECT_EQ(save(folder_ + "/missing"), 1);
    EXPECT_EQ(save(lcd.GetPort()), 0);
    const std::vector<std::string> lines = lcd.GetLines("");
    ASSERT_GT(lines.size(), 20);
    EXPECT_THAT(std::vector(lines.end() - 3, lines.end()),
                ElementsAre("led 11 0", "boot state stored", "flash 0802010000bbbbbbbb"));
    const Bytes logo = ReadPicture(GetBootScreenPng(), false).value();
    EXPECT_GT(std::ranges::count_if(logo, [](uint8_t grey) { return grey > 128; }), 1000);
    EXPECT_TRUE(Shows(logo));

    lcd.Forget();
    EXPECT_EQ(save(lcd.GetPort()), 0);
    EXPECT_THAT(lcd.GetLines(""), ElementsAre());
}

}  // namespace
}  // namespace glimmerout
