#include <random>

#include "StreamServer.h"
#include "bassstreaming/decoding/NetStream.h"
#include "bassstreaming/net/StreamUrls.h"
#include "bassstreaming/net/TestHttpStream.h"
#include "bassstreaming/net/UrlRanking.h"
#include "bassstreaming/receiver/StreamFeed.h"
#include "bassstreaming/receiver/StreamPlayout.h"
#include "platform/text/TextCodec.h"
#include "support/SineAnalysis.h"
#include "support/WaitUntil.h"

namespace bassstreaming {
namespace {

struct Heard {
    StreamFormat format;
    std::vector<double> right;  // of the last sample rate
    std::string title, error;
};

Heard Listen(const std::string& url, uint32_t bindAddress = 0) {
    CNetStream stream({CWebAddress::FromSetting(url), "Test", bindAddress});
    Heard heard;
    EXPECT_TRUE(WaitUntil(
        [&] {
            std::array<float, 16384> stereo;
            const int frames = stream.GetData(stereo);
            if (std::exchange(heard.format.rateHz, stream.GetRateHz()) != stream.GetRateHz()) heard.right.clear();
            for (int i = 0; i < frames; ++i) heard.right.push_back(stereo[2 * i + 1]);
            return frames < 0;
        },
        60000));
    heard.format.codec = stream.GetFormat().codec;
    heard.title = stream.GetTitle();
    heard.error = stream.GetError();
    return heard;
}

// Between these two seconds.
void ExpectTone(const Heard& heard, double fromS, double toS) {
    const double rateHz = heard.format.rateHz;
    ASSERT_GT(heard.right.size(), toS * rateHz);
    std::vector<double> part(heard.right.begin() + int(fromS * rateHz), heard.right.begin() + int(toS * rateHz));
    EXPECT_NEAR(TakeOutTone(part, 1000 / rateHz), 0.5, 0.04);
    EXPECT_LT(Rms(part), 0.03);
}

TEST(NetStream, DecodesEachCodecWhateverTheServerCallsIt) {
    struct Case {
        const char *file, *codec;
        int rateHz;
        size_t joinedAt;
        const char* title;
    };
    constexpr Case kCases[] = {{"tone.mp3", "MP3", 44100, 101, ""},
                               {"tone.mp2", "MP2", 48000, 7, ""},
                               {"tone.aac", "AAC", 32000, 55, ""},
                               {"tone.m4a", "AAC", 32000, 0, ""},
                               {"tone.flac", "FLAC", 8000, 0, ""},
                               {"vorbis.ogg", "Vorbis", 44100, 0, "Zo\xEB - Two"},
                               {"opus.ogg", "OPUS", 48000, 0, "Zo\xEB - Two"},
                               {"flac.ogg", "FLAC", 8000, 0, "Zo\xEB - Two"}};
    CStreamServer server;
    for (const Case& c : kCases) {
        SCOPED_TRACE(c.file);
        server.Answer("GET /", kOk + "Content-Type: audio/mpeg\r\n\r\n" + ReadTone(c.file).substr(c.joinedAt));
        const Heard heard = Listen(server.Url("/"));
        EXPECT_STREQ(CodecName(heard.format.codec), c.codec);
        ASSERT_EQ(heard.format.rateHz, c.rateHz) << heard.error;
        EXPECT_EQ(heard.title, c.title);
        EXPECT_EQ(heard.error, "No more data");
        ExpectTone(heard, 0.2, 0.4);
        ExpectTone(heard, 0.65, 0.85);
    }
}

TEST(NetStream, FollowsPlaylistsAndTakesTheMetadataOut) {
    const std::string audio = ReadTone("tone.mp3");
    std::string metadata = "StreamTitle='It's 100% - Live';", body;
    metadata.resize(48);
    for (size_t i = 0; i < audio.size(); i += 1000)
        body += audio.substr(i, 1000) + (i == 3000 ? "\3" + metadata : std::string(1, 0));
    CStreamServer server;
    server.Answer("GET /a.m3u8", kOk + "\r\n#EXTM3U\r\n/etc/passwd\r\n" + server.Url("/b") + "\r\n");
    server.Answer("GET /b", kOk + "Content-Type: audio/x-scpls\r\n\r\n[playlist]\nFile1=" + server.Url("/c?d=e"));
    server.Answer("GET /c?d=e", "HTTP/1.1 307 Elsewhere\r\nLocation: /live\r\n\r\n");
    server.Answer("GET /live", "ICY 200 OK\r\nicy-metaint:1000\r\n\r\n" + body);

    const Heard heard = Listen(server.Url("/a.m3u8"), ResolveBindAddress("127.0.0.9"));
    EXPECT_EQ(heard.title, "It's 100% - Live");
    ExpectTone(heard, 0.1, 0.9);
    EXPECT_EQ(server.GetLastPeer(), 0x7F000009U);
}

// As from a station that sends each song and jingle as it is.
TEST(NetStream, GoesOnAtAnotherSampleRate) {
    CStreamServer server;
    server.Answer("GET /", kOk + "\r\n" + ReadTone("tone.mp3") + ReadTone("tone.mp2"));
    const Heard heard = Listen(server.Url("/"));
    EXPECT_EQ(heard.format.rateHz, 48000);
    EXPECT_EQ(heard.error, "No more data");
    ExpectTone(heard, 0.2, 0.8);
}

// A file waits at the server while the playout is full. Blocks of a lower sample rate need more room there.
TEST(StreamFeed, NeverPutsMoreThanThereIsRoomFor) {
    std::string file = ReadTone("tone.mp2");
    for (int i = 0; i < 50; ++i) file += "\xFF\xF3\x88" + std::string(285, '\0');  // silent MP3 frames at 16 kHz
    CStreamServer server;
    server.Answer("GET /",
                  kOk + "Accept-Ranges: bytes\r\nContent-Length: " + std::to_string(file.size()) + "\r\n\r\n" + file);
    CNetStream stream({CWebAddress::FromSetting(server.Url("/")), "Test"});
    ASSERT_TRUE(WaitUntil([&] { return stream.GetState() == CNetStream::State::Open; }));

    CStreamPlayout playout;
    playout.Create({.minFifoFrames = 0});
    playout.SetTarget(16000);
    CStreamFeed feed(playout);
    feed.Begin(stream, 48000, 4096);
    EXPECT_TRUE(WaitUntil([&] {
        const int before = playout.GetRoom();
        return feed.Carry(stream) == CStreamFeed::Result::Fed && playout.GetRoom() == before;  // full
    }));
    EXPECT_GE(playout.GetRoom(), 0);
}

// Says so in the header of one of the two titles, whose page gets its new checksum.
std::string WithCodebooks(std::string ogg, int title, int count) {
    constexpr std::string_view kHeader = "\x05vorbis";
    size_t at = ogg.find(kHeader);
    for (int i = 0; i < title; ++i) at = ogg.find(kHeader, at + 1);
    ogg[at + kHeader.size()] = static_cast<char>(count - 1);
    const size_t page = ogg.rfind("OggS", at), checksum = page + 22, end = std::min(ogg.find("OggS", at), ogg.size());
    std::fill_n(ogg.begin() + checksum, 4, 0);
    uint32_t crc = 0;
    for (size_t i = page; i < end; ++i) {
        crc ^= static_cast<uint32_t>(static_cast<uint8_t>(ogg[i])) << 24;
        for (int bit = 0; bit < 8; ++bit) crc = crc << 1 ^ (crc >> 31 ? 0x04C11DB7 : 0);
    }
    for (int i = 0; i < 4; ++i) ogg[checksum + i] = static_cast<char>(crc >> 8 * i);
    return ogg;
}

// Each codebook can take 1 MB, however short its header is.
TEST(NetStream, RefusesMoreCodebooksThanAnyEncoderWrites) {
    const std::string tone = ReadTone("vorbis.ogg");
    CStreamServer server;
    for (const int title : {0, 1}) {
        server.Answer("GET /", kOk + "\r\n" + WithCodebooks(tone, title, 65));
        const Heard heard = Listen(server.Url("/"));
        EXPECT_EQ(heard.error, "Unsupported file format");
        EXPECT_EQ(heard.right.empty(), title == 0);
    }
}

// Each track can take 23 MB, however short its description is.
TEST(NetStream, RefusesMp4FilesWithTheirIndexAtTheEndOrManyTracks) {
    const std::string tone = ReadTone("tone.m4a");
    const size_t index = tone.find("moov") - 4, track = tone.find("trak") - 4, audio = tone.find("free") - 4;
    std::string manyTracks = tone;
    for (int i = 0; i < 5; ++i) manyTracks.insert(audio, tone, track, audio - track);
    const size_t indexBytes = audio - index + manyTracks.size() - tone.size();
    manyTracks[index + 2] = static_cast<char>(indexBytes >> 8);
    manyTracks[index + 3] = static_cast<char>(indexBytes);

    CStreamServer server;
    server.Answer("GET /a",
                  kOk + "\r\n" + tone.substr(0, index) + tone.substr(audio) + tone.substr(index, audio - index));
    server.Answer("GET /b", kOk + "\r\n" + manyTracks);
    EXPECT_EQ(Listen(server.Url("/a")).error, "The MP4 file has its index at the end, so it cannot be streamed");
    EXPECT_EQ(Listen(server.Url("/b")).error, "Unsupported file format");
}

TEST(NetStream, PlaysNothingOfAHostileServerNorOfTheDisk) {
    std::string noise(300000, 0);
    std::ranges::generate(noise, std::mt19937(1));
    const std::string file = TONES_FOLDER "tone.mp3", list = kOk + "Content-Type: audio/x-mpegurl\r\n\r\n";
    CStreamServer server;
    const std::pair<std::string, const char*> cases[] = {
        {kOk + "Content-Type: audio/mpeg\r\n\r\n" + noise, "Unsupported file format"},
        {"HTTP/1.0 302 Found\r\nLocation: /\r\n\r\n", "too many redirects"},
        {"HTTP/1.0 302 Found\r\nLocation: file://" + file + "\r\n\r\n", "invalid URL"},
        {list + server.Url("/"), "No stream in the playlist"},
        {list + "file://" + file, "No stream in the playlist"},
        {kOk + "\r\nffconcat version 1.0\nfile " + file + std::string(5000, '\n'), "Unsupported file format"}};
    for (const auto& [reply, error] : cases) {
        server.Answer("GET /", reply);
        const Heard heard = Listen(server.Url("/"));
        EXPECT_EQ(heard.error, error);
        EXPECT_TRUE(heard.right.empty());
    }
    EXPECT_EQ(Listen("file://" + file).error, "invalid URL");
}

TEST(NetStream, FindsTheCodecBehindAnyCoverPicture) {
    using namespace std::string_literals;
    const std::string cover = "ID3\3\0\0\0\x7F\0\0"s + std::string(0x7F << 14, 'x'),
                      text = "ID3 " + std::string(300000, 'x');
    CStreamServer server;
    for (const char* const file : {"tone.mp3", "tone.aac", "tone.flac"}) {
        server.Answer("GET /", kOk + "\r\n" + cover + ReadTone(file));
        ExpectTone(Listen(server.Url("/")), 0.2, 0.4);
    }
    server.Answer("GET /", kOk + "\r\n" + text);
    EXPECT_EQ(Listen(server.Url("/")).error, "Unsupported file format");
}

// The demuxer keeps all of them, as long as a server goes on sending.
TEST(NetStream, PlaysAfterCoverPicturesButNotAfterEndlessOnes) {
    constexpr size_t kBeforeBlocks = 42;  // the mark and the first header block
    using namespace std::string_literals;
    const std::string tone = ReadTone("tone.flac"), head = "\0\0\0\x03\0\0\0\x09image/png"s + std::string(20, 0),
                      data(0x7FFFD7, 0), picture = "\x06\x80\0\0"s + head + "\0\x7F\xFF\xD7"s + data;
    ASSERT_EQ(picture.size(), 4U + (8 << 20));
    CStreamServer server;
    for (const auto& [pictures, plays] : {std::pair(1, true), {5, false}}) {
        std::string reply = kOk + "\r\n" + tone.substr(0, kBeforeBlocks);
        for (int i = 0; i < pictures; ++i) reply += picture;
        server.Answer("GET /", reply + tone.substr(kBeforeBlocks));
        EXPECT_EQ(!Listen(server.Url("/")).right.empty(), plays);
    }
}

// It has no time limit of its own: if the destructor did not interrupt it, this would never end.
TEST(NetStream, EndsWhereverTheServerStalls) {
    CStreamServer server;
    for (const std::string& reply : {std::string(), kOk, kOk + "\r\n" + ReadTone("tone.mp3")}) {
        server.Answer("GET /", reply, CStreamServer::kStall);
        const int requests = server.GetRequestCount();
        const CNetStream stream({CWebAddress::FromSetting(server.Url("/")), "Test"});
        const auto state = reply.size() > kOk.size() ? CNetStream::State::Open : CNetStream::State::Connecting;
        EXPECT_TRUE(
            WaitUntil([&] { return server.GetRequestCount() > requests && stream.GetState() == state; }, 60000));
    }
}

TEST(StreamTexts, TitlesAndAddresses) {
    EXPECT_EQ(TitleFromIcyMetadata("StreamTitle='" + std::string(511, 'a') + "';"), std::string(511, 'a'));
    EXPECT_EQ(TitleFromIcyMetadata("StreamTitle='" + std::string(600, 'a') + "';"), "");
    EXPECT_EQ(TitleFromIcyMetadata("StreamTitle='cut"), std::nullopt);
    EXPECT_EQ(TitleFromComments({"artist=A"}), std::nullopt);
    EXPECT_EQ(TitleFromComments({"artist=\u0141", "title=\u00F3d\u017A"}),
              platform::TextFromName("\u0141 - \u00F3d\u017A"));
    EXPECT_EQ(SplitUrlList(" a:8000/b  https://c "), (std::vector<std::string>{"http://a:8000/b", "https://c"}));
    constexpr char kPlaylist[] = "[playlist]\nFile1=http://a\nFile2=http://b\n";
    EXPECT_EQ(FindPlaylistEntry(kPlaylist, 0) + FindPlaylistEntry(kPlaylist, 1) + FindPlaylistEntry(kPlaylist, 2),
              "http://ahttp://bhttp://a");
    for (const char* const text : {"eth0", "10.0.0.*", "02:00:00:12:34:56"}) {
        EXPECT_EQ(ResolveBindAddress(text), kUnusableBindAddress) << text;
    }
}

TEST(TestHttpStream, AsksEachKindOfServerInItsOwnWay) {
    struct Case {
        std::string path, head, page, pageText;
        bool isUsable;
        const char *name, *status;
    };
    const std::string refusal = "HTTP/1.0 400 Bad Request\r\n\r\n";
    const Case cases[] = {
        {"/a", kOk + "ICY-Name:Radio\r\n\r\n", "", "", true, "Radio", ""},
        {"/a", kOk + "Content-Type: audio/aacp\r\n\r\n", "", "", false, "", "Not an audio stream"},
        {"/a", "HTTP/1.0 403 No\r\n\r\n", "", "", false, "", "Error HTTP/1.0 403 No"},
        {"/a", refusal, "", "", true, "Server does not support HEAD", "HTTP/1.0 400 Bad Request"},
        {"/a", "HTTP/1.1 405 No\r\n\r\n", "", "", true, "Server does not support HEAD", "HTTP/1.1 405 No"},
        {"/a?b", refusal, "/a.xspf?b", "<playlist>Stream Title: K\xC3\xB6ln\n", true, "K\xF6ln (XSPF)", ""},
        {"/a", refusal, "/a.xspf", "<playlist>", false, "", "Stream Unavailable (XSPF)"},
        {"/", kOk + "\r\n", "/7.html", "<body>3,1,9,32,3,128,A, B</body>", true, "128 kbps (SC 1.x)", ""},
        {"/", kOk + "\r\n", "/7.html", "<body>0,0,9,32,0,0,</body>", false, "", "Stream Down (SC 1.x)"},
        {"/", "", "/7.html", "<body>3,1,9,32,3,128,A, B</body>", true, "128 kbps (SC 1.x)", ""},
        {"/;a.mp3", "ICY 404 No\r\n\r\n", "/7.html", "<body>3,1,9,32,3,96,A</body>", true, "96 kbps (SC 1.x)", ""},
        {"/", "HTTP/1.0 404 No\r\n\r\n", "/7.html", "<body>3,1,9,32,3,64,A</body>", true, "64 kbps (SC 1.x)", ""},
        {"/", "", "/other", "", false, "", "Error connection closed before the reply"}};
    for (const Case& c : cases) {
        CStreamServer server;
        server.Answer("HEAD " + c.path, c.head);
        server.Answer("GET " + c.page, kOk + "\r\n" + c.pageText);
        CTestHttpStream test;
        EXPECT_EQ(test.Test(CWebAddress::FromSetting(server.Url(c.path)), 0), c.isUsable) << c.name << c.status;
        EXPECT_EQ(test.name, c.name);
        EXPECT_EQ(test.status, c.status);
    }
}

TEST(UrlRanking, PutsTheFastestLiveAddressFirstAndKeepsTheOrderOtherwise) {
    using enum UrlTestResult::Status;
    using Urls = std::vector<std::string>;
    EXPECT_EQ(RankUrls({{"a", "", kFailed, 1},
                        {"b", "", kRefusesHead, 2},
                        {"c", "", kUsable, 90},
                        {"d", "", kUsable, 80},
                        {"e", "", kUsable, 9}}),
              (Urls{"e", "c", "d", "b", "a"}));
    EXPECT_EQ(RankUrls({{"a", "", kFailed, 9}, {"b", "", kFailed, 1}}), (Urls{"a", "b"}));
}

// The stream has begun to connect by then, and a new order would make it connect once more.
TEST(UrlRanking, ATestThatEndsAfterTheCallChangesNothing) {
    CStreamServer server;
    server.Answer("HEAD /a", "", CStreamServer::kStall);
    CUrlRanking ranking;
    ranking.Reset(server.Url("/a"), "");
    ranking.SetActive(true);
    ranking.Start("Test");
    ASSERT_TRUE(WaitUntil([&] { return server.GetRequestCount() == 1; }));
    ranking.SetActive(false);
    ranking.Stop();
    EXPECT_EQ(ranking.GetRankedList(), "");
}

}  // namespace
}  // namespace bassstreaming
