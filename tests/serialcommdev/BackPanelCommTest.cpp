#include <future>

#include <gmock/gmock.h>

#include "SimulatedCard.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "serialcommdev/link/BackPanelComm.h"
#include "support/PseudoTerminal.h"
#include "support/TempFolder.h"

namespace serialcommdev {
namespace {

using testing::ElementsAre;

std::string AsHex(const Bytes& bytes) {
    std::string text;
    for (const uint8_t byte : bytes) AppendFormat(text, "%02X ", byte);
    return text;
}

TEST(SpiFrames, HaveTheirKnownBytes) {
    EXPECT_EQ(DolbySPICrc16(Bytes{'1', '2', '3', '4', '5', '6', '7', '8', '9'}), 0xD52E);
    EXPECT_EQ(AsHex(BuildDolbySPIPacket(0, 0xF0, {})), "0B 77 0B 74 00 00 00 0C 00 F0 00 00 00 04 0E E4 ");
    EXPECT_THAT(BuildSPIFrame(0x8100, {}), ElementsAre(0x0A0A0A0A, 0x00028100, 0xFFFD7F00));
    EXPECT_EQ(AsHex(CQM432_SetParameter::Set(8, 3, 3, 0x1234).record), "08 03 03 00 00 00 06 12 34 ");
    EXPECT_EQ(AsHex(CQM432_SetParameter::Set(1, 2, "A").record), "01 02 07 00 00 00 06 41 00 ");
    EXPECT_THAT(CQM432_SetParameter::Set(1, 2, 8, 0).record, testing::IsEmpty());
}

TEST(SpiFrames, ParserPassesOverPacketsThatAreNotTheAnswer) {
    const std::string idle = "00 00 00 00 ", answer = AsHex(BuildDolbySPIPacket(5, 0x82, Bytes{1, 2})) + idle;
    for (const std::string& before : {
             AsHex(BuildDolbySPIPacket(4, 0xF1, {})) + idle,                          // an earlier one
             std::string("0B 77 0B 74 00 00 00 03 "),                                 // shorter than its own head
             std::string("0B 77 0B 74 FF FF FF FE "),                                 // longer than anything
             std::string("0B 77 0B 74 00 00 00 0C 05 F1 00 00 01 00 00 00 ") + idle,  // inner length beyond its end
         }) {
        CDolbySPIParser parser(5, 512);
        parser.ParseDolbySPIBytes(before);
        EXPECT_FALSE(parser.IsComplete()) << before;
        parser.ParseDolbySPIBytes(answer);
        ASSERT_TRUE(parser.IsComplete() && parser.HasGoodCrc()) << before;
        EXPECT_THAT(parser.GetResponse(), ElementsAre(0x82, 1, 2));
    }
}

// The test plays the card.
class ScriptedCard : public testing::Test {
protected:
    static constexpr uint32_t kPatientMs = 60000;

    void SetUp() override { ASSERT_TRUE(link.Open({.portName = line.Device(), .mode = "19200,e,7,2"})); }

    // Runs the host's work, and gives each of its commands to the card.
    template <class Work, class Card>
    auto Play(Work work, Card card) {
        auto result = std::async(std::launch::async, work);
        std::string command;
        while (result.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
            command += line.Receive(1);
            if (command.ends_with('\r')) card(std::exchange(command, {}));
        }
        line.Receive(0);
        return result.get();
    }
    // The response to "g", or the error.
    std::string Exchange(const std::vector<std::string>& pieces, uint32_t timeoutMs = kPatientMs) {
        CBackPanelMessage message{.command = "g\r", .timeoutMs = timeoutMs};
        const auto answer = [&](const std::string&) {
            for (const std::string& piece : pieces) {
                line.Send(piece);
                platform::SleepMs(1);
            }
        };
        return Play([&] { return link.SendMessage(message); }, answer) ? message.response : link.GetError();
    }

    CPseudoTerminal line;
    CBackPanelComm link;
};

TEST_F(ScriptedCard, OnlyACommandsOwnAnswerCounts) {
    const std::string response = "0x5A\n\rOk\n\r", reply = "g\r\n\r" + response, other = "a \r\n\r1\n\rOk\n\r";
    for (size_t cut = 0; cut < reply.size(); ++cut) {
        EXPECT_EQ(Exchange({reply.substr(0, cut)}, 20), "QM424 timeout") << cut;
        EXPECT_EQ(Exchange({reply.substr(0, cut), reply.substr(cut)}), response) << cut;
    }
    EXPECT_EQ(Exchange({other, reply}), response) << "a late answer to the command before";
    EXPECT_EQ(Exchange({reply + other}), response);
    EXPECT_EQ(Exchange({reply + reply}), response);
    EXPECT_EQ(Exchange({"g\r\n\rOk\n\r"}), "Ok\n\r");
    EXPECT_EQ(Exchange({"g\r\n\rERROR: Unrecognized Command\n\r"}), "QM424 Unrecognized Command");
    EXPECT_EQ(Exchange({"g\r\n\r" + std::string(1100, 'x') + "Ok\n\r"}), "Invalid response length");
}

TEST_F(ScriptedCard, RegisterRepliesAreChecked) {
    const struct {
        const char *header, *words;
        SpiResult result;
    } cases[] = {
        {"00 03 81 10 ", "00 00 00 24 FF FC 7E CC ", SpiResult::Ok},
        {"00 03 81 10 ", "00 00 00 25 FF FC 7E CC ", SpiResult::BadChecksum},
        {"00 03 81 10 ", "00 00 00 2x FF FC 7E CC ", SpiResult::ReadFailed},
        {"00 03 81 10 ", "00 00 00 24 ", SpiResult::ReadFailed},
        {"FF FF FF FF ", "", SpiResult::BadHeader},
        {"00 03-81 10 ", "", SpiResult::BadHeader},
        {"00 03 ", "", SpiResult::BadHeader},
        {"00 01 81 10 ", "", SpiResult::TooShort},
        {"00 40 81 10 ", "", SpiResult::TooLong},
    };
    for (const auto& test : cases) {
        int reads = 0;
        const auto card = [&](const std::string& command) {
            std::string answer;
            if (command.starts_with("s 7 05"))
                answer = reads++ == 0 ? "00 00 00 00 " + std::string(test.header) : test.words;
            line.Send(command + "\n\r" + answer + "\n\rOk\n\r");
        };
        CBackPanelSPIMessage read{.address = 0x8110, .timeoutMs = kPatientMs};
        EXPECT_EQ(Play([&] { return link.SendSPIMessage(read, 63); }, card), test.result) << test.header << test.words;
    }
}

TEST_F(ScriptedCard, APortThatVanishesEndsTheWait) {
    CBackPanelMessage message{.command = "p\r", .timeoutMs = 3600000};
    EXPECT_FALSE(Play([&] { return link.SendMessage(message); }, [&](const std::string&) { line.Unplug(); }));
    EXPECT_TRUE(link.IsLost());
}

using Identification = CTempFolderTest;

TEST_F(Identification, TellsWhatIsOnThePort) {
    const struct {
        std::vector<std::string> options;
        bool needsFpga;
        InitResult result;
        double version;
    } cases[] = {
        {{"--card", "QM426"}, true, InitResult::Ready, 1.0},
        {{"--card", "QM468", "--version", "2.25", "--no-fpga"}, false, InitResult::Ready, 2.25},
        {{"--version", "0.1"}, false, InitResult::FirmwareTooOld, 0.1},
        {{"--identification", "1234"}, true, InitResult::NoFpga, 1.3},
    };
    CBackPanelComm link;
    for (const auto& test : cases) {
        CSimulatedCard card(folder_ + "/port", test.options);
        EXPECT_EQ(link.InitBoard(card.GetPort(), kCardMode, test.needsFpga), test.result) << link.GetError();
        EXPECT_DOUBLE_EQ(link.GetFirmwareVersion(), test.version);
        EXPECT_EQ(link.Send("p\r"), test.result == InitResult::Ready) << "a failure closes the port";
    }
    EXPECT_EQ(link.InitBoard(folder_ + "/port", kCardMode, false), InitResult::NoLine);
    const CPseudoTerminal silent;
    EXPECT_EQ(link.InitBoard(silent.Device(), kCardMode, false), InitResult::NotABoard);
    EXPECT_EQ(link.GetError(), "Not a QM424 board - No response to 'i'.");
}

}  // namespace
}  // namespace serialcommdev
