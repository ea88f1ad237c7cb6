#include <ctime>
#include <functional>
#include <optional>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/RawPeer.h"
#include "platform/text/TextCodec.h"
#include "stereogen/rds/RdsTestBench.h"
#include "stereogen/rds/uecp/UecpElements.h"
#include "stereogen/rds/uecp/UecpLineReader.h"
#include "stereogen/rds/uecp/UecpLinkState.h"
#include "stereogen/rds/uecp/UecpServer.h"
#include "support/NoDescriptors.h"
#include "support/TempFolder.h"

namespace {

using namespace std::string_literals;
using Bytes = std::vector<uint8_t>;

Bytes Frame(const Bytes& message, uint16_t address = 0) {
    Bytes plain = {static_cast<uint8_t>(address >> 8), static_cast<uint8_t>(address), 0,
                   static_cast<uint8_t>(message.size())};
    plain.insert(plain.end(), message.begin(), message.end());
    const uint16_t checksum = ~UecpChecksum(plain);
    plain.push_back(checksum >> 8);
    plain.push_back(checksum & 0xFF);
    Bytes frame = {0xFE};
    for (uint8_t byte : plain) {
        if (byte >= 0xFD) frame.push_back(0xFD);
        frame.push_back(byte >= 0xFD ? byte - 0xFD : byte);
    }
    frame.push_back(0xFF);
    return frame;
}

std::string CurrentText(RdsTestBench& bench, bool radioText) {
    std::string text;
    bool changed;
    bench.Take(40);
    (radioText ? StGen_GetCurrentRtText : StGen_GetCurrentPsText)(bench.rds, text, changed);
    return text.substr(0, text.find('\r'));
}

class UecpServerTest : public testing::Test {
protected:
    void Start(UecpTransport transport, bool textMode) {
        platform::CSocket probe;
        const auto kind = transport == UecpTransport::Udp ? platform::CSocket::Kind::Udp : platform::CSocket::Kind::Tcp;
        ASSERT_TRUE(probe.Open(kind) && probe.Bind({kLoopback, 0}));
        port = probe.GetLocalAddress().port;
        probe.Close();
        link.slots[2].textMode = textMode;
        server = StGen_UecpStart(2, transport, port, link, bench.rds);
    }
    platform::CSocket Connect() {
        platform::CSocket client;
        EXPECT_TRUE(WaitUntil([&] {
            return client.Open(platform::CSocket::Kind::Tcp) && client.Connect({kLoopback, port}, 100);
        }));
        return client;
    }
    static void Send(platform::CSocket& socket, std::string_view text) {
        socket.Send({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    }
    int Pi() const { return bench.rds.encoder->service.pi; }
    int Pty() const { return bench.rds.encoder->service.pty; }

    RdsTestBench bench;
    UecpLinkState link;
    uint16_t port = 0;
    std::unique_ptr<UecpServer> server;
};

}  // namespace

TEST(UecpFrame, TakesOnlySoundFrames) {
    EXPECT_EQ(UecpChecksum(Bytes{'1', '2', '3', '4', '5', '6', '7', '8', '9'}), 0x29B1);
    const Bytes pi = {0xFE, 0, 0, 0, 5, 1, 0, 0, 0x12, 0x34, 0x1D, 0x1B, 0xFF};
    ASSERT_EQ(Frame({1, 0, 0, 0x12, 0x34}), pi);

    int frames = 0;
    int sound = 0;
    Bytes last;
    const auto take = [&](std::span<const uint8_t> stuffed) {
        ++frames;
        if (const auto frame = DecodeUecpFrame(stuffed)) {
            ++sound;
            last = frame->message;
        }
    };
    UecpFrameReader reader;
    for (uint8_t byte : pi) reader.Read({&byte, 1}, take);
    EXPECT_EQ(sound, 1);

    Bytes wrong = pi;
    wrong[10] ^= 1;
    const Bytes shortLength = {0xFE, 0, 0, 0, 0, 0xFF};
    Bytes stream;
    for (const Bytes& part : {Bytes{0x00, 0xFF}, wrong, shortLength, Frame({1, 0, 0, 0xFE, 0xFD}, 0xFFFF)}) {
        stream.insert(stream.end(), part.begin(), part.end());
    }
    reader.Read(stream, take);
    EXPECT_EQ(frames, 4);
    EXPECT_EQ(sound, 2);
    EXPECT_EQ(last, (Bytes{1, 0, 0, 0xFE, 0xFD}));
}

TEST(UecpElements, ChangeWhatIsSent) {
    struct Case {
        const char* name;
        Bytes element;
        int length;
        std::function<bool(RdsTestBench&)> holds;
    };
    const auto service = [](RdsTestBench& bench) -> RdsService& { return bench.rds.encoder->service; };
    const auto network = [](RdsTestBench& bench, int entry) -> EonEntry& {
        return bench.rds.encoder->eon.GetEntry(entry);
    };
    const Case cases[] = {
        {"PI", {1, 0, 0, 0xC2, 1}, 5, [&](auto& b) { return service(b).pi == 0xC201; }},
        {"PI of another service", {1, 0, 5, 0xC2, 2}, 5, [&](auto& b) { return network(b, 5).pi == 0xC202; }},
        {"PI of another data set", {1, 9, 3, 0xC2, 3}, 5, [&](auto& b) { return service(b).pi == 0xFFFF; }},
        {"PI cut short", {1, 0, 0, 0xC2}, 0, [&](auto& b) { return service(b).pi == 0xFFFF; }},
        {"PS",
         {2, 0, 0, 'A', 'C', '/', 'D', 'C', ':', ' ', ' ', 7},
         11,
         [&](auto& b) { return CurrentText(b, false) == "AC/DC:  "; }},
        {"TA and TP", {3, 0, 0, 3}, 4, [&](auto& b) { return service(b).ta && service(b).tp; }},
        {"TA elsewhere", {3, 0, 5, 1}, 4, [&](auto& b) { return network(b, 5).ta && !service(b).ta; }},
        {"DI", {4, 0, 0, 0x0B}, 4, [&](auto& b) { return service(b).stereo && !service(b).compressed; }},
        {"PTY too large", {7, 0, 0, 32}, 4, [&](auto& b) { return service(b).pty == 0; }},
        {"RT",
         {0x0A, 0, 0, 5, 2, 'a', '/', 'b', 'c'},
         9,
         [&](auto& b) { return b.rds.encoder->service.rtEnabled && CurrentText(b, true) == "a/bc"; }},
        {"RT off", {0x0A, 0, 0, 0}, 4, [&](auto& b) { return !b.rds.encoder->service.rtEnabled; }},
        {"RT too long", {0x0A, 0, 0, 9, 2, 'a'}, 0, [&](auto& b) { return CurrentText(b, true) == "  "; }},
        {"AF",
         {0x13, 0, 0, 6, 0, 0, 226, 10, 250, 16},
         10,
         [&](auto& b) {
             return service(b).uecpAfListActive && service(b).uecpAfList[0] == 226 && service(b).uecpAfList[4] == 0 &&
                    service(b).af[0] == 10 && service(b).af[1] == 220 && service(b).af[2] == -1;
         }},
        {"language", {0x1A, 0, 0x30, 0x08}, 4, [&](auto& b) { return service(b).slowLabeling[3] == 8; }},
        {"country code, restricted",
         {0x1A, 0, 0x00, 0xE0},
         4,
         [&](auto& b) { return service(b).slowLabeling[0] == -1; }},
        {"free format",
         {0x24, 11 << 1, 0x11, 1, 2, 3, 4},
         7,
         [](auto& b) { return TextOf(b.NextOfType(22, 20)) == "FFFF B011 0102 0304"; }},
        {"group 9",
         {0x2B, 0x12, 1, 2, 3, 4},
         6,
         [](auto& b) { return TextOf(b.NextOfType(18, 20)) == "FFFF 9012 0102 0304"; }},
        {"ODA registration",
         {0x40, 22, 0xCD, 0x46, 0, 0, 7, 0},
         8,
         [](auto& b) { return TextOf(b.NextOfType(6, 20)) == "FFFF 3016 0007 CD46"; }},
        {"flags of another network",
         {0x3F, 0, 3, 0x81, 0, 9},
         5,
         [&](auto& b) { return network(b, 3).sendPs && !network(b, 3).sendAf && !network(b, 3).burst14b; }},
        {"linkage elsewhere", {0x2E, 0, 5, 0x81, 0x23}, 5, [&](auto& b) { return network(b, 5).linkage == 0x8123; }},
        {"skipped", {0x14, 0, 0, 2, 8, 8, 9}, 6, [](auto&) { return true; }},
        {"unknown", {0x21, 0, 0, 0, 0}, 0, [](auto&) { return true; }},
    };
    UecpLinkState link;
    link.filterOn = true;
    link.dataSet = 1;
    link.programmeService = 3;
    link.slowLabelingRestricted = true;
    for (const Case& test : cases) {
        RdsTestBench bench;
        StGen_SetPsText(bench.rds, "X", true);
        EXPECT_EQ(UecpApplyElement(bench.rds, link, test.element), test.length) << test.name;
        EXPECT_TRUE(test.holds(bench)) << test.name;
    }
}

TEST(UecpLineReader, ReadsLinesHoweverTheyArrive) {
    std::vector<std::string> lines;
    const auto take = [&](std::string_view line) { lines.emplace_back(line); };
    UecpLineReader reader;
    for (const char c : "PS=A\r\n\0\nPTY=10\0PI=1"s) reader.Read(BytesOf({&c, 1}), take);
    EXPECT_THAT(lines, testing::ElementsAre("PS=A", "PTY=10"));
    EXPECT_TRUE(reader.HasRest());
    reader.End(take);
    reader.End(take);
    EXPECT_THAT(lines, testing::ElementsAre("PS=A", "PTY=10", "PI=1"));

    std::string longLine = "RT=";
    while (longLine.size() < 10000) longLine += "Z\xC3\xAB";
    reader.Read(BytesOf(longLine), take);
    EXPECT_TRUE(platform::IsValidUtf8(lines.at(3))) << "not cut within a letter";
}

TEST(UecpLineReader, TheNextCommandEndsALineWithoutAnEnd) {
    std::vector<std::string> lines;
    const auto take = [&](std::string_view line) { lines.emplace_back(line); };
    UecpLineReader reader;
    for (const char* const piece : {"\n", "ps radio3", "rt now", "PS RADIO1  ", "RT Now playing", "PS=RADIO   ",
                                    "RT=", "PS=RADIO2", "RT=", "Beatles - ", "PS I love you", "\r\nRT SAN",
                                    "TA CLAUS\r\nRT ", "News at ten", "\r\nP", "TY=1", "2\r\nD", "PS=News\r\n"}) {
        reader.Read(BytesOf(piece), take);
    }
    reader.End(take);  // the client connects anew for its next title
    for (const char* const piece : {"RT Radio ", "di Napo", "li\r\n"}) reader.Read(BytesOf(piece), take);
    EXPECT_THAT(lines, testing::ElementsAre("ps radio3", "rt now", "PS RADIO1  ", "RT Now playing", "PS=RADIO   ",
                                            "RT=", "PS=RADIO2", "RT=Beatles - PS I love you", "RT SANTA CLAUS",
                                            "RT News at ten", "PTY=12", "DPS=News", "RT Radio di Napoli"));
}

TEST(UecpTextCommands, ChangeWhatIsSent) {
    RdsTestBench bench;
    UecpTextCommands commands;
    const RdsService& service = bench.rds.encoder->service;
    const auto apply = [&](std::initializer_list<const char*> lines) {
        for (const char* line : lines) commands.Apply(bench.rds, line);
    };

    apply({"pty=10", "PTYX=11", "PTY", "PTY=32", "PI:c2 01", "PI=", "TP 1", "MS=0", "DI=1"});
    EXPECT_EQ(service.pty, 10);
    EXPECT_EQ(service.pi, 0xC201);
    EXPECT_TRUE(service.tp && !service.music && service.stereo);
    apply({"AFCH=100,120 7a9"});
    EXPECT_EQ(service.af[1], 120);
    EXPECT_EQ(service.af[2], 7);
    EXPECT_EQ(service.af[3], -1);
    StGen_SetUecpAfListActive(bench.rds, true);
    apply({"AFCH=100"});
    EXPECT_FALSE(service.uecpAfListActive) << "the latest list counts, in whatever form it came";

    apply({"PS=AB/CD"});
    EXPECT_EQ(CurrentText(bench, false), " AB/CD  ");
    apply({"QUILLONPS=\\R\"/etc/hostname\"OK"});
    EXPECT_EQ(CurrentText(bench, false), "   OK   ");

    const auto tags = [&] { return TextOf(bench.NextOfType(24, 200)).substr(10); };
    apply({"TEXT=Now playing", "RT+=1,4,6"});
    EXPECT_EQ(CurrentText(bench, true), "Now playing ");
    EXPECT_EQ(tags(), "220C 0000") << "title, from 4 on, 6 more";
    apply({"RT+=1,60,10"});
    bench.Take(60);
    EXPECT_EQ(tags(), "0000 0000");
    apply({"RT+=1,0,2,4,1,2"});
    bench.Take(60);
    EXPECT_EQ(tags(), "2004 0000") << "the tags overlap";
    StGen_SetRtText(bench.rds, "Operator", true);
    EXPECT_EQ(CurrentText(bench, true), "Operator");
    apply({"RT+=1,0,2", "TEXT=Now playing"});
    EXPECT_EQ(CurrentText(bench, true), "Now playing ") << "the same text again, but it was gone";
    apply({"QUILLONRT=Script"});
    EXPECT_EQ(CurrentText(bench, true), "Script");
    apply({"RTPRUN=0", "PARSE=1", "DPS=Hello World"});
    bench.Take(60);
    EXPECT_EQ(tags(), "0000 0000");
    EXPECT_THAT(CurrentText(bench, false), testing::AnyOf("Hello Wo", "ello Wor", "llo Worl", "lo World"));
}

TEST(UecpTextCommands, TakeUtf8AndLeaveRdsCodesAlone) {
    RdsTestBench bench;
    StGen_SetRdsGroupOption(bench.rds, false);
    UecpTextCommands commands;
    const auto textAfter = [&](const std::string& line) {
        commands.Apply(bench.rds, line);
        return CurrentText(bench, line.starts_with("TEXT"));
    };
    EXPECT_EQ(textAfter("TEXT=A$AP Rocky"),
              "A\xAB"
              "AP Rocky");
    EXPECT_EQ(textAfter("TEXT=Beyonc\xC3\xA9 - 7/11"), "Beyonc\x82 - 7/11");
    EXPECT_EQ(textAfter("TEXT=Beyonc\x82 5$"), "Beyonc\x82 5$") << "not UTF-8, so RDS codes already";
    EXPECT_EQ(textAfter("PS=\xC5\xA0kr\xC3\xA9\xC3\xA9\xC3\xA9\xC3\xA9\xC3\xA9X"), "\xCCkr\x82\x82\x82\x82\x82")
        << "cut to eight characters, not bytes";
}

TEST_F(UecpServerTest, ServesTheNewestTcpClient) {
    link.useStoredOnDrop = true;
    StGen_SetPi(bench.rds, 0x1000);
    Start(UecpTransport::Tcp, false);
    platform::CSocket first = Connect();
    const Bytes frame = Frame({1, 0, 0, 0x12, 0x34, 7, 0, 0, 9});
    first.Send(std::span(frame).first(7));
    platform::SleepMs(5);
    first.Send(std::span(frame).subspan(7));
    EXPECT_TRUE(WaitUntil([&] { return Pi() == 0x1234 && Pty() == 9; }));
    EXPECT_TRUE(WaitUntil([&] { return link.slots[2].messageCount == 2; }));

    std::vector<platform::CSocket> silent;
    for (int i = 0; i < 10; ++i) silent.push_back(Connect());
    platform::CSocket second = Connect();
    first.Send(Frame({7, 0, 0, 10}));
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 10; })) << "the other has said nothing yet";
    second.Send(Frame({1, 0, 0, 0x56, 0x78}));
    uint8_t byte;
    EXPECT_LE(first.Receive({&byte, 1}), 0) << "closed by the server";
    EXPECT_TRUE(WaitUntil([&] { return Pi() == 0x5678; }));
    EXPECT_TRUE(link.slots[2].connected);

    second.Close();
    EXPECT_TRUE(WaitUntil([&] { return Pi() == 0x1000; })) << "the operator's value returns";
    StGen_UecpClose(server);
    EXPECT_FALSE(link.slots[2].connected);
    EXPECT_EQ(link.slots[2].messageCount, 0U);
}

TEST_F(UecpServerTest, AWebPageIsNotHeard) {
    for (const bool textMode : {true, false}) {
        link.slots[2].textMode = textMode;
        Start(UecpTransport::Tcp, textMode);
        platform::CSocket automation = Connect();
        const Bytes frame = Frame({7, 0, 0, 5}), good = Frame({7, 0, 0, 6});
        Send(automation, textMode ? "PTY=6\r\n" : std::string(good.begin(), good.end()));
        EXPECT_TRUE(WaitUntil([&] { return Pty() == 6; }));
        uint8_t byte;
        const std::string evil = textMode ? "\r\nPTY=5\r\n" : std::string(frame.begin(), frame.end());
        for (const std::string& begin : {std::string("POST / HTTP/1.1\r\n"), "GET /" + std::string(9000, 'x'),
                                         std::string("PTY / HTTP/1.1\r\n"), std::string("\x16\x03\x01\2\0\1\0", 7)}) {
            platform::CSocket page = Connect();
            Send(page, begin.substr(0, 1));
            platform::SleepMs(5);
            Send(page, begin.substr(1) + evil);
            EXPECT_LE(page.Receive({&byte, 1}), 0);
        }
        EXPECT_FALSE(automation.WaitReadable(0)) << "still connected";
        EXPECT_EQ(Pty(), 6);
        EXPECT_EQ(link.slots[2].messageCount, 1U);
        StGen_SetPty(bench.rds, 0);
        StGen_UecpClose(server);
    }
}

TEST_F(UecpServerTest, TakesLinesWithoutAnEnd) {
    link.unendedLineMs = 200;
    Start(UecpTransport::Tcp, true);
    platform::CSocket client = Connect();
    Send(client, "\xEF\xBB\xBFPI=12AB\r\nPTY=10\r\nPTY=11");
    EXPECT_TRUE(WaitUntil([&] { return Pi() == 0x12AB && Pty() == 11; })) << "after a pause";
    Send(client, "PTY=12");
    client = Connect();
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 12; })) << "of a client that leaves";
    EXPECT_EQ(link.slots[2].messageCount, 4U);

    Send(client, "PTY=1");
    platform::CSocket next = Connect(), slow = Connect();
    Send(next, "PI 77\r\n");
    EXPECT_TRUE(WaitUntil([&] { return Pi() == 0x77 && Pty() == 1; })) << "of a client that gives way to the next one";
    Send(slow, "PT");
    platform::SleepMs(300);
    Send(slow, "Y=13\r\n");
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 13; })) << "cut within the word that makes it the client";
    client = Connect();
    Send(client, "TEXT /News");
    EXPECT_TRUE(WaitUntil([&] { return CurrentText(bench, true) == "/News "; })) << "no web page's request after all";
}

TEST_F(UecpServerTest, APauseDoesNotEndALine) {
    Start(UecpTransport::Tcp, true);
    platform::CSocket client = Connect();
    Send(client, "PTY=4\r\nPTY=1");
    platform::SleepMs(500);
    Send(client, "2\r\n");
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 12; }));
    EXPECT_EQ(link.slots[2].messageCount, 2U);

    Send(client, "PTY=7\r\nPI=12AB");
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 7; }));
    Send(client, "PTY=13");
    EXPECT_TRUE(WaitUntil([&] { return Pi() == 0x12AB && Pty() == 13; })) << "from clients that send no line ends";

    Send(client, "\r\nRT=");
    platform::SleepMs(50);
    Send(client, "PS I love you\r\n");
    EXPECT_TRUE(WaitUntil([&] { return CurrentText(bench, true).starts_with("PS I love you"); }));
}

TEST_F(UecpServerTest, SendsTheSameTextAgainAfterTheOperatorsOwn) {
    link.useStoredOnDrop = true;
    StGen_SetRtText(bench.rds, "Operator", true);
    StGen_SetRtEnabled(bench.rds, true);
    Start(UecpTransport::Tcp, true);
    for (int round = 0; round < 2; ++round) {
        platform::CSocket client = Connect();
        Send(client, "TEXT=Song\r\n");
        EXPECT_TRUE(WaitUntil([&] { return CurrentText(bench, true) == "Song"; })) << round;
        client.Close();
        EXPECT_TRUE(WaitUntil([&] { return CurrentText(bench, true) == "Operator"; })) << round;
    }
}

TEST_F(UecpServerTest, ALeavingClientTakesNothingFromAUdpSender) {
    link.useStoredOnDrop = true;
    Start(UecpTransport::Tcp, true);
    std::unique_ptr<UecpServer> udpServer = StGen_UecpStart(0, UecpTransport::Udp, port, link, bench.rds);
    platform::CSocket client = Connect(), sender;
    Send(client, "PTY=3\r\n");
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 3; }));
    client.Close();
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 0; })) << "nothing has come over UDP yet";

    client = Connect();
    Send(client, "PTY=4\r\n");
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 4; }));
    ASSERT_TRUE(sender.Open(platform::CSocket::Kind::Udp));
    sender.SendTo(Frame({1, 0, 0, 0x12, 0x34}), {kLoopback, port});
    EXPECT_TRUE(WaitUntil([&] { return link.slots[0].connected.load(); }));
    client.Close();
    client = Connect();
    Send(client, "PTY=5\r\n");
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 5; }));
    EXPECT_EQ(Pi(), 0x1234);
    client.Close();
    EXPECT_TRUE(WaitUntil([&] { return !link.slots[2].connected; }));
    StGen_UecpClose(udpServer);
    EXPECT_NE(Pi(), 0x1234) << "the last one";
}

TEST_F(UecpServerTest, RestsWhileThereIsNoDescriptorForACaller) {
    Start(UecpTransport::Tcp, true);
    platform::CSocket before = Connect();
    Send(before, "PTY=4\r\n");
    ASSERT_TRUE(WaitUntil([&] { return Pty() == 4; })) << "or the port itself might still need a descriptor";
    before.Close();
    platform::CSocket client;
    ASSERT_TRUE(client.Open(platform::CSocket::Kind::Tcp));
    std::optional<CNoDescriptors> noDescriptors(std::in_place);
    EXPECT_TRUE(client.Connect({kLoopback, port}, 100));
    const std::clock_t begin = std::clock();
    platform::SleepMs(300);
    EXPECT_LT(std::clock() - begin, CLOCKS_PER_SEC / 10) << "processor time of this program";
    noDescriptors.reset();
    Send(client, "PTY=5\r\n");
    EXPECT_TRUE(WaitUntil([&] { return Pty() == 5; }));
}

using UecpPort = CTempFolderTest;

TEST_F(UecpPort, IsNamedInTheLogWhenAnotherProgramHasIt) {
    CLogMgr logs;
    logs.Configure({.logs = {{.name = "Event"}}, .programName = "Corvex", .folder = folder_});
    SetGlobalLogMgr(&logs);
    for (const UecpTransport transport : {UecpTransport::Tcp, UecpTransport::Udp}) {
        const bool isUdp = transport == UecpTransport::Udp;
        platform::CSocket other;
        ASSERT_TRUE(other.Open(isUdp ? platform::CSocket::Kind::Udp : platform::CSocket::Kind::Tcp));
        ASSERT_TRUE(other.Bind({kLoopback, 0}, isUdp) && (isUdp || other.Listen()));
        const int port = other.GetLocalAddress().port;
        RdsTestBench bench;
        UecpLinkState link;
        const std::unique_ptr<UecpServer> server = StGen_UecpStart(0, transport, port, link, bench.rds);
        const auto isNamed = [&] {
            logs.Flush();
            const auto files = platform::ListFolder(folder_ + "/Event logs");
            return !files.empty() && platform::ReadWholeFile(folder_ + "/Event logs/" + files[0].name)
                                             .value_or("")
                                             .find("port " + std::to_string(port)) != std::string::npos;
        };
        EXPECT_TRUE(WaitUntil(isNamed));
    }
    SetGlobalLogMgr(nullptr);
}

TEST_F(UecpServerTest, AsksWhoMayConnect) {
    std::atomic<bool> open{false};
    link.mayConnect = [&](uint32_t ip) { return ip == kLoopback && open; };
    Start(UecpTransport::Udp, true);
    platform::CSocket client;
    ASSERT_TRUE(client.Open(platform::CSocket::Kind::Udp));
    const auto send = [&](std::string_view text) {
        client.SendTo({reinterpret_cast<const uint8_t*>(text.data()), text.size()}, {kLoopback, port});
    };
    for (int i = 0; i < 20; ++i) {
        send("PTY=1");
        platform::SleepMs(1);
    }
    EXPECT_EQ(Pty(), 0);
    open = true;
    EXPECT_TRUE(WaitUntil([&] {
        send("PTY=3\r\nPI=77");
        return Pty() == 3 && Pi() == 0x77;
    }));
}
