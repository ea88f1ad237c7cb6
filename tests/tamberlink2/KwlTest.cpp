#include <numeric>
#include <random>

#include <gmock/gmock.h>

#include "Bytes.h"
#include "nfcommonlib/net/OwnPorts.h"
#include "platform/net/Socket.h"
#include "support/AllocationCounter.h"
#include "support/WaitUntil.h"
#include "tamberlink2/kwl/KWLaudio.h"
#include "tamberlink2/kwl/KWLhost.h"

using namespace tamberlink2;
using testing::ElementsAre;

namespace {

Bytes Message(int id, const Bytes& payload = {}) {
    return Numbers(4, {static_cast<int>(8 + payload.size()), id}) + payload;
}
Bytes Control(int kind, int a, int b = 0, int c = 0, int d = 0) {
    return Message(73004, Numbers(4, {kind, a, b, c, d}));
}
Bytes Counted(const Bytes& samples) {
    return Numbers(4, {static_cast<int>(samples.size())}) + samples;
}
Bytes Audio(const std::vector<int>& samples) {
    return Message(73001, Counted(Numbers(2, samples)));
}

// --- Over the network ---

class KwlHost : public testing::Test {
protected:
    KwlHost() {
        EXPECT_TRUE(taken_.Open(platform::CSocket::Kind::Tcp) && taken_.Bind({}) && taken_.Listen());
        EXPECT_EQ(host_.StartServer(taken_.GetLocalAddress().port, {.name = "Main", .sampleRate = 44100}), 0);
        host_.SetSampleBits(24);
    }
    platform::CSocket Connect(uint32_t from = kLoopback) {
        platform::CSocket socket;
        EXPECT_TRUE(socket.Open(platform::CSocket::Kind::Tcp) && socket.Bind({from, 0}) &&
                    socket.Connect({kLoopback, static_cast<uint16_t>(host_.GetPort())}));
        socket.SetTimeouts(20000, 20000);
        return socket;
    }
    static Bytes Receive(platform::CSocket& socket, size_t count) {
        Bytes bytes(count);
        size_t got = 0;
        for (int more; got < count && (more = socket.Receive(std::span(bytes).subspan(got))) > 0;) got += more;
        bytes.resize(got);
        return bytes;
    }
    static Bytes ReceiveMessage(platform::CSocket& socket) {
        const Bytes header = Receive(socket, 8);
        return header.size() == 8 ? header + Receive(socket, header[0] - 8) : Bytes();
    }
    // Returns when the host has dealt with the messages, with what it has answered.
    static Bytes Send(platform::CSocket& socket, const Bytes& messages) {
        const Bytes all = messages + Message(73007);
        EXPECT_EQ(socket.Send(all), std::ssize(all));
        Bytes answers;
        for (Bytes message; !(message = ReceiveMessage(socket)).empty() && message != Control(7, 7);) {
            if (message != Control(9, 0) && message.size() != 64)
                answers = answers + message;  // those come by the clock
        }
        return answers;
    }

    platform::CSocket taken_;
    CKWLhost host_;
};

TEST_F(KwlHost, TakesTheNextFreePortAndDescribesItself) {
    EXPECT_GT(host_.GetPort(), taken_.GetLocalAddress().port);
    EXPECT_EQ(host_.GetStatusText(), "Listening for connection at port " + std::to_string(host_.GetPort()));
    platform::CSocket sender = Connect();
    const Bytes buffers = Numbers(4, {512, 512, 2048, 1536, 8192, 65536});
    EXPECT_EQ(Send(sender, {}), Message(73005, Bytes{'M', 'a', 'i', 'n'} + Bytes(60) + Numbers(4, {2, 0}) + buffers +
                                                   buffers + Numbers(4, {44100})) +
                                    Message(73006, Numbers(4, {0, 0}) + Bytes(32)) +
                                    Message(73006, Numbers(4, {1, 0}) + Bytes(32)));
    EXPECT_EQ(host_.GetStatusText(), "Connected!");
    const int port = host_.GetPort();
    host_.Stop();
    EXPECT_EQ(host_.GetStatusText(), "CKWLhost not initialized!");
    SetOwnPorts({{port, "the web pages"}});  // which open it later
    EXPECT_EQ(host_.StartServer(port, {}), CKWLhost::kListening);
    EXPECT_GT(host_.GetPort(), port);
    host_.Stop();
    EXPECT_EQ(host_.StartServer(0, {}), CKWLhost::kNoPort);
}

TEST_F(KwlHost, MixesEachChannelModeWithItsGains) {
    const struct {
        Bytes messages;
        int32_t left, right;
    } cases[] = {
        {Audio({1000, -32768}), 256000, -8388608},
        {Control(7, 1, 4095, 2048) + Audio({1000, 1000}), 256000, 128000},
        {Control(7, 5, 1) + Audio({-3}), -768, -768},
        {Control(7, 5, 6) + Audio({1, 2, 4096, 30000, 10, 20}), (1 + 2896 + 10) * 256, (2 + 2896 + 20) * 256},
        {Control(7, 5, 1 << 30) + Audio({1, 2}), 256, 512},
        {Control(7, 1, INT32_MAX, INT32_MIN) + Audio({32767, 32767}), 1 << 25, -(1 << 25)},
        {Message(73001, Numbers(4, {1 << 30}) + Numbers(2, {5, 6})), 1280, 1536},
        {Control(7, 2, 1) + Audio({5, 6}), 7, 7},
        {Message(73001, Numbers(4, {-4}) + Numbers(2, {5, 6})), 7, 7},
    };
    for (const auto& [messages, wantedLeft, wantedRight] : cases) {
        platform::CSocket sender = Connect();
        Send(sender, messages);
        int32_t left = 7, right = 7;
        EXPECT_EQ(host_.MixSet(&left, &right, 1), wantedLeft != 7);
        EXPECT_THAT((std::array{left, right}), ElementsAre(wantedLeft, wantedRight));
        sender.Close();
        ASSERT_TRUE(WaitUntil([&] { return host_.GetConnectionCount() == 0; }));
    }
}

TEST_F(KwlHost, FiveSendersAreHeardButNoSixthAndNoStranger) {
    std::array<uint8_t, 8> nothing{};
    EXPECT_EQ(Connect(kStranger).Receive(nothing), 0);
    std::vector<platform::CSocket> senders, silent;
    for (int i = 0; i < 6; ++i) silent.push_back(Connect());  // these make room
    for (int i = 1; i <= 5; ++i) Send(senders.emplace_back(Connect()), Audio({i, 0, i, 0}));
    EXPECT_EQ(Connect().Receive(nothing), 0);
    int32_t left = 1, right = 0;
    EXPECT_EQ(host_.MixAdd(&left, &right, 1), 5);
    EXPECT_EQ(left, 1 + 15 * 256);
    EXPECT_EQ(host_.MixSet(&left, &right, 1), 5);
    EXPECT_EQ(left, 5 * 256);
}

TEST_F(KwlHost, AWebPageInASendersBrowserIsNotHeard) {
    const Bytes audio = Audio(std::vector<int>(1000, 1));
    const std::string_view post = "POST / HTTP/1.1\r\n\r\n";
    // As an HTTP request, and as anything else that would be skipped until the page's own bytes come.
    for (const Bytes& beginning : {Bytes(post.begin(), post.end()), Message(4711)}) {
        platform::CSocket page = Connect();
        page.Send(beginning + audio);
        std::array<uint8_t, 8> nothing{};
        EXPECT_LE(page.Receive(nothing), 0);
        int32_t left = 0, right = 0;
        EXPECT_EQ(host_.MixSet(&left, &right, 1), 0);
    }
    platform::CSocket sender = Connect();
    Send(sender, Message(73007) + Message(4711) + audio);  // of a newer type. Returns with the answer to the first
    int32_t left = 0, right = 0;
    EXPECT_TRUE(WaitUntil([&] { return host_.MixSet(&left, &right, 1) == 1; }));
}

TEST_F(KwlHost, ReportsWhatTheAudioThreadHasPlayedEvenInOneLongBlock) {
    constexpr int kFrames = 10000, kQuarter = 524286;
    platform::CSocket sender = Connect();
    for (int i = 0; i < 10; ++i) Send(sender, Audio(std::vector<int>(16000, 1)));
    Send(sender, Control(0, kFrames));
    std::vector<int32_t> left(kFrames), right(kFrames);
    EXPECT_EQ(host_.MixSet(left.data(), right.data(), kFrames), 1);
    EXPECT_THAT(right, testing::Each(256));
    Bytes message;
    while (!(message = ReceiveMessage(sender)).empty() && (message.size() == 64 || message == Control(9, 0))) continue;
    EXPECT_EQ(message, Control(1, kQuarter - 280000, 40000, 0, 280000));
}

// --- One connection's FIFO, without threads ---

class KwlAudio : public testing::Test, public CKWLaudio::Connection {
protected:
    KwlAudio() { platform::StopTicksForTest(true); }
    ~KwlAudio() override {
        platform::StopTicksForTest(false);
        platform::SetTickOffsetForTest(0);
    }
    void Report(SimpleComm::CPackage message) override {
        const auto frame = *message.GetFrame(SimpleComm::HeaderForm::Fixed);
        reports_.emplace_back(frame.begin(), frame.end());
    }
    bool WaitForRoom() override { return ++waits_ < 3; }

    void Put(int frames) {
        std::vector<int> samples(2 * frames);
        std::iota(samples.begin(), samples.end(), next_);
        next_ += 2 * frames;
        audio_.OnAudio(Counted(Numbers(2, samples)));
    }
    std::vector<int16_t> Read(int frames) {  // empty when it plays nothing
        std::vector<int16_t> samples(2 * frames, -1);
        const long allocations = AllocationCount();
        const bool plays = audio_.ReadAudio(samples, 2);
        EXPECT_EQ(AllocationCount(), allocations);
        audio_.SendDueFifoStatus();
        return plays ? samples : std::vector<int16_t>();
    }
    std::vector<Bytes> TakeReports() { return std::exchange(reports_, {}); }

    CKWLaudio audio_{*this, {}, 100};  // holds 24 frames
    std::vector<Bytes> reports_;
    int waits_ = 0, next_ = 1;
};

TEST_F(KwlAudio, PlaysFromAnEighthOnAndAgainAfterAnUnderrun) {
    audio_.HandleControl({0, 1000});
    Put(3);
    EXPECT_THAT(Read(2), ElementsAre());
    Put(1);
    EXPECT_THAT(Read(3), ElementsAre(1, 2, 3, 4, 5, 6));
    audio_.OnAudio(Counted(Numbers(2, {next_++})));  // half a frame
    EXPECT_THAT(Read(2), ElementsAre(7, 8, 0, 0));
    EXPECT_THAT(TakeReports(), ElementsAre(Control(1, 24), Control(1, 22, 16, 0, 2)));
    Put(2);
    EXPECT_THAT(Read(1), ElementsAre());
    Put(1);
    EXPECT_THAT(Read(1), ElementsAre(9, 10));
}

TEST_F(KwlAudio, ClearAndFlushBeginTheCountAnew) {
    Put(6);
    Read(1);
    audio_.HandleControl({0, 1000});
    audio_.HandleControl({7, 0});
    Put(4);
    audio_.HandleControl({7, 6});
    Put(2);
    EXPECT_THAT(Read(3), ElementsAre(13, 14, 15, 16, 17, 18));
    EXPECT_THAT(TakeReports(), ElementsAre(Control(1, 4, 4, 0, 20), Control(1, 24)));
    Read(2);
    EXPECT_THAT(TakeReports(), ElementsAre(Control(1, 20, 8, 0, 4)));
}

TEST_F(KwlAudio, AFullFifoHoldsTheSenderBackOnlyWhileItIsPlayed) {
    Put(24);
    Put(1);
    EXPECT_EQ(std::exchange(waits_, 0), 3);
    audio_.HandleControl({7, 2, 1});
    Put(1);
    audio_.HandleControl({7, 2, 0});
    platform::SetTickOffsetForTest(5001);  // the sound device has stopped
    Put(1);
    EXPECT_EQ(waits_, 0);

    audio_.OnMultichannelBlock(Numbers(2, {8193}) + Bytes{1});
    Read(12);
    audio_.OnTimer();
    EXPECT_THAT(TakeReports(),
                ElementsAre(Control(9, 0), Message(73008, Numbers(4, {0, 1, 0, 0, 3, 100}) + Bytes(32))));
    platform::SetTickOffsetForTest(6000);
    audio_.OnTimer();
    EXPECT_THAT(TakeReports(), ElementsAre());
}

// --- Multichannel blocks ---

const Bytes kBlock = Numbers(2, {3}) + Bytes{2} +                      //
                     Bytes{9, 0, 1, 1, 200, 0xE8, 0x03, 0x19, 0x80} +  // ADPCM from the last step and 1000
                     Bytes{10, 0, 0, 0} + Numbers(2, {1, -2, 3});

TEST(KwlMultichannel, DecodesBothCodingsAndLeavesOtherChannelsSilent) {
    CKwlMultichannel blocks;
    blocks.SetSize(3, 5);
    EXPECT_EQ(blocks.OnBlock(kBlock), CKwlMultichannel::Result::Stored);
    EXPECT_EQ(blocks.OnBlock(kBlock), CKwlMultichannel::Result::NoRoom);
    std::array<std::array<int32_t, 3>, 3> rows{};
    blocks.GetFifo().GetSamples(std::array{rows[0].data(), rows[1].data(), rows[2].data()}.data(), 12, false);
    EXPECT_THAT(rows, ElementsAre(ElementsAre(1, -2, 3), ElementsAre(32767, 14636, 15406), ElementsAre(0, 0, 0)));
}

TEST(KwlMultichannel, StoresNothingOfACutBlockAndSurvivesDamagedOnes) {
    CKwlMultichannel blocks;
    blocks.SetSize(2, 16384);
    for (size_t size = 0; size < kBlock.size(); ++size) {
        EXPECT_EQ(blocks.OnBlock(Bytes(kBlock.begin(), kBlock.begin() + size)), CKwlMultichannel::Result::Malformed);
    }
    EXPECT_EQ(blocks.GetFifo().GetFill(), 0);
    std::mt19937 dice(1);
    for (int i = 0; i < 5000; ++i) {
        Bytes block = kBlock;
        for (int k = 0; k < 2; ++k) block[dice() % block.size()] = static_cast<uint8_t>(dice());
        const bool isStored = blocks.OnBlock(block) == CKwlMultichannel::Result::Stored;
        ASSERT_EQ(blocks.GetFifo().GetFill() > 0, isStored);
        blocks.GetFifo().Clear();
    }
}

}  // namespace
