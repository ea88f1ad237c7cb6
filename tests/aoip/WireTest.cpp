#include <random>

#include <gmock/gmock.h>

#include "aoip/clock/PtpMessage.h"
#include "aoip/send/SxSendSocket.h"
#include "aoip/wire/MulticastSocket.h"
#include "aoip/wire/RtpPacket.h"
#include "aoip/wire/Sdp.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

using testing::ElementsAre;
using Datagram = std::vector<uint8_t>;

TEST(StreamAddress, TextsAreNormalised) {
    const struct {
        const char* typed;
        int kind;
        const char* shown;
    } kCases[] = {
        {" 21 ", kStreamStandard, "21"},
        {"239.196.0.21", kStreamSurround, "21"},
        {"239.196.0.21", kStreamStandard, "239.196.0.21"},  // "21" would read back as another stream
        {"239.192.0.0", kStreamStandard, "239.192.0.0"},
        {"TO:3", kStreamMpx, "To:3"},
        {"239.192.0.21:5006", kStreamStandard, "239.192.0.21:5006"},
        {"10.0.0.5:5004", kStreamStandard, "10.0.0.5"},
        {"7, 8", kStreamStandard, "7,8"},
        {"21 - Studio, 2 @ Console", kStreamStandard, "21"},
        {"239.204.0.1,9 - Studio", kStreamStandard, "239.204.0.1,9"},
        {"x,8", kStreamStandard, ""},
        {"239.192.0", kStreamStandard, ""},
        {"70000", kStreamStandard, ""},
        {"0", kStreamStandard, ""},
    };
    for (const auto& [typed, kind, shown] : kCases) EXPECT_EQ(NormaliseSxAddress(typed, kind), shown) << typed;
    EXPECT_EQ(ParseSxStreamAddress("65535", kStreamMpx), (Endpoint{0xEFC8FFFF, 5004}));
    EXPECT_EQ(FormatSxStreamAddress({0xEFC00015, 5004}, kStreamStandard, false), "239.192.0.21");
}

TEST(Rtp, PacketsAreBigEndianAndClipped) {
    const int32_t left[] = {0x123456, INT32_MAX}, right[] = {-2, INT32_MIN};
    const int32_t* const rows[] = {left, right};
    Datagram packet(1500);
    packet.resize(WriteRtpPacket(packet, {96, 0x0102, 0x03040506}, {2, 24}, rows, 2));
    EXPECT_EQ(packet, (Datagram{0x80, 96,   1,    2,    3,    4,    5,    6,    0,    0,    0, 0,
                                0x12, 0x34, 0x56, 0xFF, 0xFF, 0xFE, 0x7F, 0xFF, 0xFF, 0x80, 0, 0}));
    EXPECT_EQ(WriteRtpPacket(packet, {}, {1, 16}, rows, 2), 16U);
    EXPECT_THAT(std::span(packet).subspan(12, 4), ElementsAre(0x12, 0x34, 0x7F, 0xFF));
    packet.resize(1500);
    EXPECT_EQ(WriteRtpPacket(packet, {}, {2, 24}, rows, 241), 0U);
}

TEST(Rtp, OnlyThePayloadIsPlayedAndMonoFillsBothSides) {
    const Datagram datagram{0xB1, 97, 0, 9, 0, 0, 1, 0, 0, 0, 0, 0,  // padding, extension, one source
                            7,    7,  7, 7, 0, 0, 0, 1, 7, 7, 7, 7, 0x34, 0x12, 0x00, 0x80, 7, 2};
    const std::optional<RtpPacket> packet = ReadRtpPacket(datagram);
    ASSERT_TRUE(packet);
    EXPECT_EQ(packet->header.timestamp, 256U);
    int32_t samples[3][2] = {{1, 1}, {1, 1}, {1, 1}};
    int32_t* const rows[] = {samples[0], samples[1], samples[2]};
    UnpackSamples(packet->payload, {1, 16, true}, rows);
    EXPECT_THAT(samples,
                ElementsAre(ElementsAre(0x123400, -0x800000), ElementsAre(0x123400, -0x800000), ElementsAre(0, 0)));
}

TEST(Rtp, RawHeaders) {
    Datagram datagram(kRawHeaderBytes + 300);
    WriteRawHeaders(datagram, 0x0A000001, {0xEFC00015, 5004}, 0x1234);
    EXPECT_THAT(std::span(datagram).first(kRawHeaderBytes),
                ElementsAre(0x45, 184, 0x01, 0x48, 0x12, 0x34, 0, 0, 64, 17, 0x6C, 0xE3, 10, 0, 0, 1, 239, 192, 0, 21,
                            0x13, 0x8C, 0x13, 0x8C, 0x01, 0x34, 0, 0));
    WriteRawHeaders(std::span(datagram).first(kRawHeaderBytes + 256), 1, {}, 0);
    EXPECT_EQ(datagram[1], 192);
}

constexpr char kDualSdp[] =
    "v=0\r\no=- 1 1 IN IP4 10.0.0.9\r\ns=12\" Studio\r\nc=IN IP4 239.69.1.2/32\r\na=group:DUP p s\r\n"
    "m=audio 5006 RTP/AVP 98\r\nc=IN IP4 239.69.2.2/32\r\na=rtpmap:98 L24/48000/2\r\na=mid:s\r\n"
    "m=video 9 RTP/AVP 96\r\na=rtpmap:96 raw/90000\r\n"
    "m=audio 5004 RTP/AVP 97\r\na=rtpmap:97 L24/48000/2\r\na=mid:p\r\n"
    "a=source-filter: incl IN IP4 239.69.1.2 10.0.0.9\r\n";

TEST(Sdp, ReadsADualStreamAndItsOwnStoredForm) {
    SxSdpInfo info, again;
    ASSERT_TRUE(CSxSDP_Parse().Parse(kDualSdp, info, false));
    EXPECT_EQ(info.stream, (SxStreamAddress{0xEF450102, 2, 48000, 5004, 97, 24, {0x0A000009}}));
    EXPECT_EQ(info.stream.twin, (SxStreamAddress{0xEF450202, 2, 48000, 5006, 98, 24, {}}));
    EXPECT_EQ(info.lines[0], "AES67: 12\" Studio");
    ASSERT_TRUE(CSxSDP_Parse().Parse(info.JoinLines(), again, true));
    EXPECT_EQ(again.lines, info.lines);
    EXPECT_EQ(again.stream, info.stream);
}

TEST(Sdp, SaysWhatIsWrong) {
    const char* const kCases[][3] = {
        {"c=IN IP4 239.69.1.2/32", "", "c= tag missing"},
        {"IP4 239.69.1.2/", "IP6 ff02::1/", "source not ipv4"},
        {"239.69.1.2/", "10.0.0.1/", "a= session type missing"},
        {"a=mid:s", "a=mid:x", "DUP needs two MIDs"},
        {"5004 RTP/AVP", "5004 RTP/SAVP", "Only RTP/AVP supported"},
        {"audio 5004", "audio 99999999999", "port number missing"},
        {"97 L24/48000/2", "97 L24/48000", "rtp stream info invalid"},
        {"97 L24", "97 L20", "L20 not supported"},
        {"97 L24/48000", "97 L24/24000", "sample rate unsupported"},
        {"97 L24/48000/2", "97 L24/48000/16", "unsupported channel count"},
        {"97 L24/48000/2", "97 L24/48000/8", "DUP audio format mismatch"},
    };
    for (const auto& [good, bad, error] : kCases) {
        std::string text = kDualSdp;
        SearchReplace(text, good, bad);
        CSxSDP_Parse parser;
        SxSdpInfo info;
        EXPECT_FALSE(parser.Parse(text, info, false));
        EXPECT_EQ(parser.GetErrorText(), error);
    }
}

TEST(Sdp, DescribesAComposite) {
    const std::string text = WriteSdp({7,
                                       "MPX\nx",
                                       "host",
                                       "Out",
                                       "id",
                                       kStreamMpx,
                                       50,
                                       720,
                                       {{{0xEFC80001, 5004}, 0x0A000001, 111}},
                                       {{0x0011223344556677, 3}}},
                                      2);
    EXPECT_EQ(text,
              "v=0\no=- 7 2 IN IP4 10.0.0.1\ns=MPX x @ host\ni=Out\nt=0 0\na=type:multicast\nm=audio 5004 RTP/AVP 111\n"
              "c=IN IP4 239.200.0.1/127\na=source-filter: incl IN IP4 239.200.0.1 10.0.0.1\na=rtpmap:111 L16/192000/1\n"
              "a=fmtp:111 fm_stereo_mpx; emphasis=50\na=framecount:720\na=ptime:3.750\n"
              "a=ts-refclk:ptp=IEEE1588-2008:00-11-22-33-44-55-66-77:3\na=mediaclk:direct=0\na=sync-time:0\n");
    SxSdpInfo info;
    ASSERT_TRUE(CSxSDP_Parse().Parse(text, info, false));
    EXPECT_TRUE(info.isMpx);
    EXPECT_EQ(info.emphasisUs, 50);
}

TEST(Sdp, OnlyTheAdministratorLeavesTheGroups) {
    for (const char* const text :
         {"", "21", "To:7", "239.69.1.2:5006", "ch=21", "AES67: A\xA7v=0\xA7o=- 1 1 IN IP4 10.0.0.5",
          "v=0\\nc=IN IP4 239.1.1.1/32\\nm=audio 5004 RTP/AVP 96"})
        EXPECT_TRUE(NamesOnlyGroups(text)) << text;
    for (const char* const text :
         {"10.0.0.5", "127.0.0.1:7380", "10.0.0.5:5004\nx", "21,10.0.0.5", "239.1.1.1,10.0.0.5", "ch=\"10.0.0.5\"",
          "AES67: A\xA7v=0\xA7"
          "c= IN IP4 10.0.0.5\xA7m=audio 5004 RTP/AVP 96",
          "v=0\\nc=IN IP4 239.1.1.1\\nm=audio 5004 RTP/AVP 96\\nc=IN IP4  10.0.0.5\\n"})
        EXPECT_FALSE(NamesOnlyGroups(text)) << text;
}

TEST(Sdp, ALongTextHoldsUpNobody) {
    std::string text;
    while (text.size() < 450000) text += "c=";  // as much as a package of the remote link brings
    const platform::TickMs start = platform::TickCount();
    EXPECT_TRUE(NamesOnlyGroups(text));
    EXPECT_LT(platform::TickCount() - start, 5000U);
}

TEST(MulticastSocket, SharesGroupsAlone) {
    constexpr uint32_t kLoopback = 0x7F000001, kGroup = 0xEFC00001;
    for (const uint32_t ip : {kLoopback, kGroup}) {
        platform::CSocket first, second;
        ASSERT_TRUE(first.Open(platform::CSocket::Kind::Udp) && first.Bind({ip, 0}));
        const uint16_t port = first.GetLocalAddress().port;
        first.Close();
        CSxMulticastSocket socket;
        ASSERT_FALSE(socket.Open({{ip, port}, kLoopback}));
        ASSERT_TRUE(second.Open(platform::CSocket::Kind::Udp));
        EXPECT_EQ(second.Bind({ip, port}, true), ip == kGroup);
    }
}

// Most telling under the address sanitizer.
TEST(Wire, ReadersSurviveDamagedInput) {
    std::mt19937 random(1);
    for (int round = 0; round < 10000; ++round) {
        Datagram datagram(random() % 100);
        for (uint8_t& byte : datagram) byte = static_cast<uint8_t>(random() % 2 ? random() : 0);
        if (const auto packet = ReadRtpPacket(datagram)) {
            ASSERT_FALSE(packet->payload.empty());
            ASSERT_LE(packet->payload.data() + packet->payload.size(), datagram.data() + datagram.size());
        }
        if (const auto message = ReadPtpMessage(datagram)) {
            ASSERT_GE(PtpIntervalMs(message->logInterval), 0);
        }

        std::string text = kDualSdp;
        for (int i = 0; i < 3; ++i) text.replace(random() % text.size(), random() % 6, 1, "\n =:/;09a"[random() % 9]);
        CSxSDP_Parse parser;
        SxSdpInfo info;
        if (!parser.Parse(text, info, false) || !parser.IsSdp()) continue;
        const SxStreamAddress& stream = info.stream;
        ASSERT_TRUE(stream.group != 0 && stream.port != 0 && stream.channels >= 1 && stream.channels <= 8) << text;
    }
}

}  // namespace

}  // namespace aoip
