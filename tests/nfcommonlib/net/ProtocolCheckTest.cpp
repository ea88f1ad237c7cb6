#include <algorithm>

#include <gtest/gtest.h>

#include "RawPeer.h"
#include "nfcommonlib/net/ProtocolCheck.h"

namespace {

using namespace std::string_view_literals;

// In pieces of this many bytes.
bool IsAdmitted(const WireProtocol& protocol, std::string_view text, size_t pieceBytes) {
    CProtocolCheck check(protocol, kLoopback);
    for (; !text.empty(); text.remove_prefix(std::min(pieceBytes, text.size()))) {
        if (!check.Admit(text.substr(0, pieceBytes))) return false;
    }
    return true;
}

TEST(ProtocolCheck, TellsOurClientsFromProgramsThatAStrangerHasSent) {
    // Up to where the stranger's own words can begin.
    constexpr std::string_view kTls = "\x16\x03\1\2\0\1\0\1\xFC\x03\x03"sv, kIceOverTcp = "\0\x5C\0\1\0\x48\x21\x12"sv;
    constexpr std::string_view kRemoteLogin = "\0me\0PS=EVIL\0xterm/38400\0"sv;  // the name is the stranger's
    const std::string longAddress = "any-Word /" + std::string(9000, 'x');
    const std::vector<std::string_view> requests = {
        "GET / HTTP/1.1\r\n", "RT / HTTP/1.1\r\n", "any-Word / HTTP/1.1\r\n", longAddress,
        "/9/any\r\n",         "CONNECT x\r\n",     "OPTIONS rtsp://a/\r",     "OPTIONS * RTSP/1.0\r\n"};
    const std::vector<std::string_view> lines = {"RT=/News/\r\n",
                                                 "RT http://a.fm\r\n",
                                                 "SRC 1",
                                                 "PS /EFG\r\n",
                                                 "TITLE Waterloo\r\n",
                                                 "LEVEL=5\rPS=A\r",
                                                 "\xFF\xFB\x1F\r\nVER\r\n",
                                                 "\xEF\xBB\xBFPS=A\n",
                                                 "PS=A\r\n\0PS=B\r\0\nPS=C\0\0rest of a buffer"sv,
                                                 "RT /News\0RT /HTTP/\0"sv,
                                                 "\b\x7F\r\n"};
    const std::vector<std::string_view> frames = {"\xFE\0\0\0\5\1\0\0\x12\x34\x1D\x1B\xFF"sv, "\0\1noise\r\n\xFE"sv,
                                                  kIceOverTcp};
    for (const size_t pieceBytes : {1, 3, 10000}) {
        for (const WireProtocol* const protocol : {&kUecpText, &kUecpFrames, &kFtp, &kRoutingProtocol, &kRemoteControl,
                                                   &kEngineCalls, &kKwl, &kSnmpAgents}) {
            const std::string where = std::string(protocol->name) + ", " + std::to_string(pieceBytes) + ": ";
            for (const std::string_view request : requests)
                EXPECT_FALSE(IsAdmitted(*protocol, request, pieceBytes)) << where << request.substr(0, 20);
            EXPECT_FALSE(IsAdmitted(*protocol, kTls, pieceBytes)) << where;
            for (const std::string_view request : {kIceOverTcp, kRemoteLogin})
                EXPECT_EQ(IsAdmitted(*protocol, request, pieceBytes), protocol == &kUecpFrames) << where;
        }
        for (const std::string_view text : lines) EXPECT_TRUE(IsAdmitted(kUecpText, text, pieceBytes)) << text;
        for (const std::string_view text : frames) EXPECT_TRUE(IsAdmitted(kUecpFrames, text, pieceBytes)) << text;
        EXPECT_TRUE(IsAdmitted(kRemoteControl, "\x08\xAB\0\0\3\x0E\0\0\0\0"sv, pieceBytes));
        EXPECT_TRUE(IsAdmitted(kKwl, "\x08\0\0\0\x2F\x1D\1\0"sv, pieceBytes));
    }
}

TEST(ProtocolCheck, ADatagramOfTextEndsAtAZero) {
    const auto admitted = [](const WireProtocol& protocol, std::string_view datagram) {
        const auto bytes = AdmitDatagram(protocol, kLoopback, BytesOf(datagram));
        return std::string(bytes.begin(), bytes.end());
    };
    EXPECT_EQ(admitted(kScriptCommands, "a=1\r\nb=2\0\0\1"sv), "a=1\r\nb=2");
    EXPECT_EQ(admitted(kScriptCommands, "a=1\n\0b=2\n"sv), "a=1\n") << "b is what an earlier command has left";
    EXPECT_EQ(admitted(kUecpFrames, "\0\xFE\0"sv), "\0\xFE\0"sv);
    // What a page makes its browser send: the user name, behind its length, is the page's.
    EXPECT_EQ(admitted(kScriptCommands, "\0\1\0\x48\x21\x12\xA4\x42 12 bytes id \0\6\0\nPS=EVIL\n:a"sv), "");
}

}  // namespace
