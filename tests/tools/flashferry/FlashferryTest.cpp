#include <thread>

#include <gmock/gmock.h>

#include "desktop/idle/SimulatedDesktop.h"
#include "flashferry/windows/MainForm.h"
#include "nfguilib/messages/GuiSession.h"
#include "platform/system/Registry.h"
#include "support/SimulatedDevice.h"
#include "support/TempFolder.h"

using namespace flashferry;
using testing::ElementsAre;

namespace {

const DeviceType kSmallChip = IdentifyDevice({7, 0x93, 30, 0}, {});
const std::string kEnd = ":00000001FF\n";
// Out of order, and across the border of two pages.
const std::string kFirmware = "; a remark\r\n:02010000AABB98\r\n\r\n:04003E0001020304B4\r\n:020000040000FA\n" + kEnd;

std::string WantedFlash() {
    return std::string(8192, '\xFF').replace(0x3E, 4, "\1\2\3\4").replace(0x100, 2, "\xAA\xBB");
}

TEST(HexImage, IsCutIntoThePagesOfTheChip) {
    EXPECT_EQ(kSmallChip.makerName + kSmallChip.chipName, "AtmelATmega8");
    const HexImage image = ParseHex(kFirmware, kSmallChip);
    EXPECT_THAT(image.pages, ElementsAre(testing::Key(0), testing::Key(0x40), testing::Key(0x100)));
    EXPECT_EQ(image.programBytes, 6);
    EXPECT_EQ(ParseHex(":011FFF0055"
                       "8C\n" +
                           kEnd,
                       kSmallChip)
                  .error,
              "");
    EXPECT_EQ(FormatByteCount(1234567) + FormatByteCount(1), "1,234,567 Bytes1 Byte");
}

TEST(HexImage, ADamagedFileGivesNoPage) {
    const std::pair<std::string, std::string> cases[] = {
        {":02010000AABB99\n" + kEnd, "Checksum failure on line 1!"},
        {":02010000AABB98\n", "Unexpected end of file!"},
        {":02010000AA", "Unexpected end of file!"},
        {":0120000055"
         "8A\n" +
             kEnd,
         "Program data goes beyond chip size!"},
        {":021FFF005555"
         "36\n" +
             kEnd,
         "Program data goes beyond chip size!"},
        {":020000040001F9\n:02010000AABB98\n" + kEnd, "Extended addresses cannot be written!"}};
    for (const auto& [text, error] : cases) EXPECT_EQ(ParseHex(text, kSmallChip).error, error) << text;

    const std::string records = ":02010000AABB98\n:04003E0001020304B4\n" + kEnd;
    const auto bytesOf = [](const HexImage& image) {
        std::map<uint16_t, Bytes> bytes;
        for (const auto& [address, page] : image.pages) bytes[address] = page.bytes;
        return bytes;
    };
    for (size_t bit = 0; bit < 8 * records.size(); ++bit) {
        std::string text = records;
        text[bit / 8] ^= static_cast<char>(1 << bit % 8);
        const HexImage image = ParseHex(text, kSmallChip);
        EXPECT_EQ(bytesOf(image), bytesOf(image.error.empty() ? ParseHex(records, kSmallChip) : HexImage())) << text;
    }
}

// The device must answer within 100 ms, which a simulator on a busy machine may not. So the ticks are slowed down,
// except where the test is about a device that says nothing.
class Flashferry : public CTempFolderTest {
protected:
    Flashferry() {
        platform::SetRegistryFolders(folder_ + "/lasting", folder_ + "/volatile");
        EXPECT_TRUE(platform::WriteWholeFile("firmware.hex", kFirmware));
        EXPECT_TRUE(platform::SetSerialDevice("COM2", "/dev/null") &&
                    platform::SetSerialDevice("COM11", folder_ + "/port"));
    }
    ~Flashferry() override {
        clock_ = {};
        platform::StopTicksForTest(false);
        platform::SetTickOffsetForTest(0);
        platform::SetRegistryFolders("", "");
    }
    void Start(const std::string& profile, std::vector<std::string> options = {}) {
        options.insert(options.end(), {"--flash", folder_ + "/flash"});
        device_.emplace(BOOT_LOADER_SIMULATOR, folder_ + "/port", options);
        ASSERT_TRUE(platform::WriteWholeFile("unit.ini", profile));
        target_ = MakeTarget("unit.ini");
        platform::StopTicksForTest(true);
        clock_ = std::jthread([this](const std::stop_token& stop) {
            for (platform::TickMs now = 0; !stop.stop_requested(); platform::SleepMs(5))
                platform::SetTickOffsetForTest(now += stepMs_);
        });
    }
    Result Upload() { return flashferry::Upload(target_, ParseHex(kFirmware, kSmallChip), progress_); }
    std::string Flash() { return platform::ReadWholeFile("flash").value_or(""); }

    std::optional<CSimulatedDevice> device_;
    Target target_;
    CProgress progress_;
    std::atomic<int> stepMs_{1};
    std::jthread clock_;
};

TEST_F(Flashferry, FindsTheDeviceAndUploadsFromItsWindowsThoughBlocksAreRefused) {
    Start("");
    device_->Order("refuse 3");
    platform::CSimulatedDesktop desktop;
    const nfgui::CGuiSession session(desktop);
    EXPECT_EQ(TMainForm({.hexPath = "firmware.hex", .profilePath = "unit.ini"}).Run(), Result::Done);
    EXPECT_TRUE(device_->AwaitLine("application started"));
    EXPECT_TRUE(Flash() == WantedFlash());
}

TEST_F(Flashferry, GivesUpOnAWrongDeviceAndOnABlockThatFailsFourTimes) {
    Start("[Device]\nRequireCorrectDeviceID=1\nDeviceID1=7\nDeviceID2=0x93\nDeviceID3=30\nDeviceID4=2\n");
    EXPECT_EQ(Upload(), Result::WrongId);
    target_.profile.id[3] = 1;
    device_->Order("refuse 4");
    EXPECT_EQ(Upload(), Result::BlockFailed);
    EXPECT_EQ(progress_.Get().status, "Fatal error: Writing block 0 failed! (error: 3)  Upload aborted.");
    EXPECT_EQ(flashferry::Upload(target_, ParseHex(kFirmware.substr(0, 40), kSmallChip), progress_), Result::Cancelled);
    EXPECT_THAT(device_->GetLines("page"), ElementsAre());
    EXPECT_EQ(target_.lastPort, 11);
}

TEST_F(Flashferry, RemembersWhereItFoundTheDeviceAndFinishesABlockThoughCancelled) {
    Start("");
    ASSERT_TRUE(DetectDevice(target_, progress_));
    EXPECT_EQ(target_.lastPort, 11);
    EXPECT_TRUE(device_->AwaitLine("application started"));

    CConnection connection(target_, progress_);
    ASSERT_TRUE(connection.OpenPort(11, CConnection::Purpose::Device));
    connection.GetDevice().EnterBootstrap();
    progress_.Cancel();
    EXPECT_EQ(connection.GetDevice().WriteBlock(0x40, Bytes(64, 0x55)), 0);
    EXPECT_TRUE(device_->AwaitLine("page 0040"));
}

TEST_F(Flashferry, ADeviceComesBackFromTheBootLoaderUnlessItHadWaitedThere) {
    Start("[Device]\nForceWakeup=1\n");
    const std::jthread line([this](const std::stop_token& stop) {  // the simulator cannot see a break
        for (; !stop.stop_requested(); platform::SleepMs(1)) {
            if (progress_.TakeLog().find("Sending break.") != std::string::npos) device_->Order("break");
        }
    });
    ASSERT_TRUE(DetectDevice(target_, progress_));
    EXPECT_TRUE(device_->AwaitLine("application started", 1));
    target_.profile.forcesReset = true;
    ASSERT_TRUE(DetectDevice(target_, progress_));
    EXPECT_TRUE(device_->AwaitLine("application started", 2));

    device_->Order("break");
    ASSERT_TRUE(device_->AwaitLine("boot loader entered", 3));
    ASSERT_TRUE(DetectDevice(target_, progress_));
    target_.profile.forcesReset = false;
    ASSERT_TRUE(DetectDevice(target_, progress_));
    EXPECT_EQ(device_->GetLines("application started").size(), 2U);
}

TEST_F(Flashferry, ScansANetworkProgramsOneNodeAndPassesTheTokenOn) {
    Start("[Comm]\nMultiMaster=1\nComPort=11\n", {"--traffic", "--nodes", "9", "5", "3"});
    EXPECT_EQ(Upload(), Result::Cancelled) << "no node is chosen";
    stepMs_ = 10;
    ASSERT_EQ(ScanNetwork(target_, progress_), Result::Done);
    ASSERT_EQ(target_.nodes.size(), 3U);
    EXPECT_EQ(target_.nodes[5].name, "Node 5");
    EXPECT_EQ(target_.node, 3);

    progress_.SetStatus("");
    std::jthread slower([this] {  // once the token was picked up from the silent network
        WaitUntil([this] { return progress_.TakeLog().find("off the ground") != std::string::npos; }, 100000);
        stepMs_ = 1;
    });
    EXPECT_EQ(Upload(), Result::Done);
    EXPECT_EQ(progress_.Get().status, "Upload complete.  You may need to cycle the power to the device.");
    EXPECT_TRUE(Flash() == WantedFlash());
    EXPECT_TRUE(device_->AwaitLine("token passed", 2));
    EXPECT_THAT(device_->GetLines("token"),
                ElementsAre("token given to the host", "token passed to 3", "token passed to 5"));
}

TEST_F(Flashferry, TheProgramSaysByItsExitCodeWhyItDidNotBegin) {
    const std::pair<std::vector<std::string>, int> cases[] = {
        {{"firmware.bin"}, 1}, {{"firmware.HEX", "missing.ini"}, 2}, {{"firmware.hex"}, 10}};
    for (auto [arguments, code] : cases) {
        arguments.insert(arguments.begin(), FLASHFERRY_PROGRAM);
        platform::CProcess process;
        ASSERT_TRUE(process.Start({.arguments = arguments, .environment = {"DISPLAY=", "XDG_DATA_HOME=" + folder_}}));
        EXPECT_EQ(process.Wait(), code) << arguments[1];
    }
}

}  // namespace
