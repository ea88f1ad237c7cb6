#include <array>
#include <numeric>
#include <thread>

#include <gmock/gmock.h>

#include "platform/serial/SerialPort.h"
#include "platform/system/Registry.h"
#include "support/PseudoTerminal.h"
#include "support/TempFolder.h"

using namespace platform;

namespace {

constexpr uint32_t kPatienceMs = 20000;
constexpr SerialMode kFast{.baud = 1843200};

class SerialPort : public CTempFolderTest {
protected:
    SerialPort() { SetRegistryFolders(folder_ + "/lasting", folder_ + "/volatile"); }
    ~SerialPort() override { SetRegistryFolders("", ""); }

    CPseudoTerminal line_;
    CSerialPort port_;
    std::array<uint8_t, 512> buffer_{};
};

TEST_F(SerialPort, OpensOnlyWhatTheTableNamesAndOnlyOnce) {
    EXPECT_EQ(port_.Open("COM1", kFast), SerialOpenResult::NoSuchPort);
    EXPECT_EQ(port_.Open("/dev/null", kFast), SerialOpenResult::Unavailable);
    ASSERT_TRUE(SetSerialDevice("COM12", line_.Device()) && SetSerialDevice("com3", line_.Device()));
    ASSERT_TRUE(SetSerialDevice("COM4", folder_ + "/unplugged") && SetSerialDevice("LPT1", line_.Device()));
    EXPECT_THAT(ListSerialPorts(), testing::ElementsAre(3, 12));

    EXPECT_EQ(port_.Open("COM3", {.baud = 0}), SerialOpenResult::ModeRefused);
    EXPECT_EQ(port_.Open("COM3", kFast), SerialOpenResult::Opened);
    CSerialPort second;
    EXPECT_EQ(second.Open("COM12", kFast), SerialOpenResult::Unavailable);
    port_.Close();
    EXPECT_EQ(second.Open("COM12", kFast), SerialOpenResult::Opened);
}

TEST_F(SerialPort, CarriesEveryByteUnchangedAlsoBeyondTheDriversBuffer) {
    ASSERT_EQ(port_.Open(line_.Device(), kFast), SerialOpenResult::Opened);
    std::string sent(200000, 0), received;
    std::iota(sent.begin(), sent.end(), uint8_t{0});
    std::jthread writer([&] { EXPECT_TRUE(port_.Write(sent, kPatienceMs) && port_.Drain(kPatienceMs)); });
    for (std::string more; received.size() < sent.size() && !(more = line_.Receive(kPatienceMs)).empty();)
        received += more;
    writer.join();
    EXPECT_TRUE(received == sent);

    sent.resize(256);
    received.clear();
    ASSERT_TRUE(line_.Send(sent));
    while (received.size() < sent.size()) {
        const size_t count = port_.Read(buffer_, kPatienceMs).value_or(0);
        ASSERT_GT(count, 0u);
        received.append(buffer_.begin(), buffer_.begin() + count);
    }
    EXPECT_EQ(received, sent);
}

TEST_F(SerialPort, WaitingEndsWithTheTimeAStopOrTheAdapter) {
    ASSERT_EQ(port_.Open(line_.Device(), {.baud = 100000000}), SerialOpenResult::Opened);
    EXPECT_EQ(port_.Read(buffer_, 5), 0u);
    EXPECT_FALSE(port_.Write(std::string(1000000, 'x'), 5));  // nobody takes them

    CEvent stop(ResetMode::Manual, true);
    EXPECT_EQ(port_.Read(buffer_, kForever, &stop), 0u);
    EXPECT_FALSE(port_.Write(std::string(1000000, 'x'), kForever, &stop));

    std::jthread reader([&] { EXPECT_EQ(port_.Read(buffer_, kForever), std::nullopt); });
    line_.Unplug();
    reader.join();
    EXPECT_FALSE(port_.Write("x", kForever));
}

TEST(SerialModeText, IsReadOrRefused) {
    EXPECT_EQ(ParseSerialMode("19200,e,7,2"), (SerialMode{19200, 'E', 7, 2}));
    EXPECT_EQ(ParseSerialMode("115200"), (SerialMode{115200, 'N', 8, 1}));
    for (const char* text : {"", "0,n,8,1", "fast,n,8,1", "9600,x,8,1", "9600,n,9,1", "9600,n,8,3", "-1"}) {
        EXPECT_EQ(ParseSerialMode(text), std::nullopt) << text;
    }
}

}  // namespace
